/**
 * A window of the shell: one page of the face browser, with the channels to it. The window outlives
 * its page: after a crash of the page or of the whole browser, `reload` brings it back.
 */
import { PAGE_LINK } from "@torvel/contracts/page-link";
import type { FromPage, PageServices, PageStart, ToPage } from "@torvel/contracts/page-link";
import { readFile } from "node:fs/promises";
import type { Protocol } from "devtools-protocol";
import { SHELL_ORIGIN, isBelow, toBrowserAddress, toOwnAddress } from "./addresses.ts";
import type { BrowserExit } from "./browser.ts";
import type { ChannelTable } from "./channels.ts";
import type { Face, FacePage, PageHost } from "./face.ts";
import { createSignal, isHeld } from "./signal.ts";
import type { Theme } from "./theme.ts";
import type { Sender, ShellWindow, WindowOptions } from "./types.ts";

const BINDING = "torvelSend";
const LINK = `globalThis[Symbol.for(${JSON.stringify(PAGE_LINK)})]`;

export interface WindowSurroundings {
  id: number;
  face: Face;
  table: ChannelTable;
  theme: Theme;
  bridgeScript: string;
  devTools: boolean;
  onClosed(): void;
}

/** A window as the rest of the layer uses it. */
export interface LayerWindow extends ShellWindow {
  /** Whether a living page can run scripts. */
  hasPage(): boolean;
  /** Has the page do something for the main process. */
  page<S extends keyof PageServices>(
    name: S,
    ...args: Parameters<PageServices[S]>
  ): Promise<Awaited<ReturnType<PageServices[S]>>>;
  /** The path of the file that the user picks. */
  pickFile(accept: string): Promise<string | null>;
  setTitle(title: string): void;
}

interface PageContext {
  uniqueId: string;
  frameId: string;
}

export function createShellWindow(
  options: WindowOptions,
  { id, face, table, theme, bridgeScript, devTools, onClosed }: WindowSurroundings,
): LayerWindow {
  const close = createSignal<[hold: () => void]>();
  const closed = createSignal();
  const loaded = createSignal();
  const gone = createSignal<[{ reason: string; exitCode: number }]>();
  const contexts = new Map<number, PageContext>();
  const urlByFrame = new Map<string, string>();
  const files = new Set<string>();
  const outgoing = new Map<string, string[]>();
  const waitingForLoad = new Set<{ resolve(): void; reject(error: Error): void }>();

  let page: FacePage | null = null;
  let alive = false;
  let closing = false;
  let isClosed = false;
  let url = "";
  let title = options.title;
  let background = options.background;
  let bounds = options.size;
  let focused = false;
  let bridgeId: string | null = null;
  /** The main frame is going to another document just now, which it may or may not. */
  let leaving: "allowed" | "refused" | null = null;
  let checkingBounds = false;
  let guarded = Promise.resolve();

  const host: PageHost = { attached, crashed, detached };

  async function attached(newPage: FacePage): Promise<void> {
    page = newPage;
    alive = true;
    bridgeId = null;
    const { session, targetId } = newPage;
    const isMain = (frameId: string): boolean => frameId === targetId;

    session.on("Runtime.executionContextCreated", ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
      if (isDefault) contexts.set(context.id, { uniqueId: context.uniqueId, frameId });
    });
    session.on("Runtime.executionContextDestroyed", (event) => {
      contexts.delete(event.executionContextId);
    });
    session.on("Runtime.executionContextsCleared", () => contexts.clear());
    session.on("Runtime.bindingCalled", hear);
    session.on("Page.frameNavigated", ({ frame }) => {
      urlByFrame.set(frame.id, frame.url);
      if (isMain(frame.id)) leaving = null;
    });
    session.on("Page.navigatedWithinDocument", (event) => {
      urlByFrame.set(event.frameId, event.url);
    });
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      const staysInDocument = navigationType.toLowerCase().endsWith("samedocument");
      if (isMain(frameId) && !staysInDocument) leave(navigationType.startsWith("reload"));
    });
    session.on("Page.frameRequestedNavigation", ({ frameId, disposition, reason }) => {
      if (isMain(frameId) && disposition === "currentTab") leave(reason === "reload");
    });
    for (const over of [
      "Page.frameClearedScheduledNavigation",
      "Page.frameStoppedLoading",
    ] as const) {
      session.on(over, ({ frameId }) => {
        if (isMain(frameId)) leaving = null;
      });
    }
    session.on("Page.domContentEventFired", () => {
      guarded = guardDocument();
    });
    session.on("Page.loadEventFired", () => {
      // The browser's first window shows an empty page before it gets its own.
      const isOwn = isBelow(urlByFrame.get(targetId) ?? "", new URL(url).origin);
      if (isOwn) void guarded.then(pageLoaded);
    });
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type === "beforeunload") askedToLeave(newPage);
    });

    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: BINDING }),
      renewBridge(),
      place(newPage),
      applyBackground(),
      applyTheme(),
    ]);
  }

  function pageLoaded(): void {
    if (!alive) return;
    for (const waiting of waitingForLoad) waiting.resolve();
    waitingForLoad.clear();
    loaded.emit();
  }

  async function place({ browser, targetId }: FacePage): Promise<void> {
    const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId });
    const { x: left, y: top, width, height } = options.size;
    await browser.send("Browser.setWindowBounds", {
      windowId,
      bounds: { left, top, width, height },
    });
  }

  /**
   * Gives the next document its bridge, with what the main process answers at this moment. It must
   * be done before the navigation: the page's own session is deaf while one is under way.
   */
  async function renewBridge(): Promise<void> {
    const bridge = await readFile(bridgeScript, "utf8");
    if (!page || !alive) return;
    const start: Omit<PageStart, "send"> = {
      atLoad: table.answersAtLoad(id),
      args: options.args,
      platform: process.platform,
      devTools,
    };
    // Frames inside the page get no bridge, and no page sees the binding itself.
    const source = `(() => {
const pageStart = { send: globalThis.${BINDING}, ...${JSON.stringify(start)} };
delete globalThis.${BINDING};
if (window !== window.top) return;
${bridge}
})();`;
    const old = bridgeId;
    const { session } = page;
    const [added] = await Promise.all([
      session.send("Page.addScriptToEvaluateOnNewDocument", { source }),
      old && session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier: old }),
    ]);
    bridgeId = added.identifier;
  }

  /** Until this is done, the browser would close the window without asking. */
  async function guardDocument(): Promise<void> {
    alive = true;
    await Promise.allSettled([
      evaluateService("setTitle", [title], true),
      evaluateService("askBeforeClose", [], true),
    ]);
  }

  /**
   * Notes a navigation that this layer did not begin. A page may be loaded again, by its own button
   * or by a tool; to another address only a development server's page may go.
   */
  function leave(isReload: boolean): void {
    leaving ??= isReload || !isBelow(url, SHELL_ORIGIN) ? "allowed" : "refused";
  }

  /** The page is about to go: because somebody leaves it, or because the window closes. */
  function askedToLeave({ session }: FacePage): void {
    const accept = leaving === null ? !isHeld(close) : leaving === "allowed";
    leaving = null;
    void session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
  }

  function crashed(reason: string, exitCode: number): void {
    alive = false;
    leaving = null;
    failLoads("The window's page has crashed");
    gone.emit({ reason, exitCode });
  }

  function detached(exit: BrowserExit | null): void {
    page = null;
    alive = false;
    contexts.clear();
    failLoads("The window's page is gone");
    // A browser that ends in good order was closed by the user, and its windows with it.
    if (exit === null || exit.code === 0 || closing) {
      finish();
      return;
    }
    const reason = exit.signal === "SIGKILL" ? "killed" : "crashed";
    gone.emit({ reason, exitCode: exit.code ?? -1 });
  }

  function failLoads(reason: string): void {
    for (const waiting of waitingForLoad) waiting.reject(new Error(reason));
    waitingForLoad.clear();
  }

  function closeNow(): void {
    closing = true;
    if (!page) finish();
    else void page.browser.send("Target.closeTarget", { targetId: page.targetId }).catch(() => {});
  }

  function finish(): void {
    if (isClosed) return;
    isClosed = true;
    stopTheme();
    closed.emit();
    onClosed();
  }

  async function applyBackground(): Promise<void> {
    const color = colorOf(background);
    await page?.session.send("Emulation.setDefaultBackgroundColorOverride", { color });
  }

  async function applyTheme(): Promise<void> {
    const source = theme.source();
    const value = source === "system" ? "" : source;
    await page?.session.send("Emulation.setEmulatedMedia", {
      features: [{ name: "prefers-color-scheme", value }],
    });
  }

  const stopTheme = theme.theme.onChange(() => void applyTheme().catch(() => {}));

  function hear({ payload, executionContextId }: Protocol.Runtime.BindingCalledEvent): void {
    const context = contexts.get(executionContextId);
    const message = readMessage(payload);
    if (!context || !message) return;
    const mainFrame = context.frameId === page?.targetId;
    const address = urlByFrame.get(context.frameId) ?? "";
    const from: Sender = { pageId: id, mainFrame, url: toOwnAddress(address), files };
    if (message.kind === "post") table.post(message.channel, message.message, from);
    else if (message.kind === "state") void stateChanged(message);
    else {
      const work =
        message.kind === "request"
          ? table.request(message.channel, message.message, from)
          : pathsOf(message, context);
      work
        .then((result) => say(context, { kind: "answer", id: message.id, result }))
        .catch((error: unknown) => {
          const reason = error instanceof Error ? error.message : String(error);
          say(context, { kind: "failure", id: message.id, message: reason });
        });
    }
  }

  async function pathsOf(
    { id: request, count }: FromPage & { kind: "paths" },
    { uniqueId }: PageContext,
  ): Promise<string[]> {
    const session = page?.session;
    const pathOf = async (index: number): Promise<string> => {
      const expression = `${LINK}.file(${JSON.stringify(request)}, ${index})`;
      const file = await session?.send("Runtime.evaluate", {
        expression,
        uniqueContextId: uniqueId,
      });
      const objectId = file?.result.objectId;
      if (!objectId) return "";
      const path = (await session?.send("DOM.getFileInfo", { objectId }))?.path ?? "";
      if (path !== "") files.add(path);
      return path;
    };
    return Promise.all(Array.from({ length: count }, (_, index) => pathOf(index)));
  }

  async function stateChanged(state: FromPage & { kind: "state" }): Promise<void> {
    focused = state.focused;
    // What a page sees tells of the system only while nothing is forced on it.
    if (theme.source() === "system") theme.systemIs(state.dark);
    if (checkingBounds) return;
    checkingBounds = true;
    await keepMinimum().catch(() => {});
    checkingBounds = false;
  }

  /** No call gives a window a minimum size, so a smaller one springs back. */
  async function keepMinimum(): Promise<void> {
    if (!page) return;
    const { browser, targetId } = page;
    const now = await browser.send("Browser.getWindowForTarget", { targetId });
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState } = now.bounds;
    bounds = { x, y, width, height };
    if (windowState !== "normal") return;
    const wanted = {
      width: Math.max(width, options.minimum.width),
      height: Math.max(height, options.minimum.height),
    };
    if (wanted.width === width && wanted.height === height) return;
    await browser.send("Browser.setWindowBounds", { windowId: now.windowId, bounds: wanted });
    bounds = { x, y, ...wanted };
  }

  /**
   * What the page hears goes to the document that it was meant for, or nowhere: after a reload,
   * an old answer must not settle a new call of the same number.
   */
  function say({ uniqueId }: PageContext, message: ToPage): void {
    const text = JSON.stringify(message);
    const waiting = outgoing.get(uniqueId);
    if (waiting) {
      waiting.push(text);
      return;
    }
    // All that is said in one go travels in one call.
    outgoing.set(uniqueId, [text]);
    queueMicrotask(() => {
      const items = outgoing.get(uniqueId) ?? [];
      outgoing.delete(uniqueId);
      const expression = `${LINK}.receive(${JSON.stringify(`[${items.join(",")}]`)})`;
      void page?.session
        .send("Runtime.evaluate", { expression, uniqueContextId: uniqueId })
        .catch(() => {});
    });
  }

  async function load(address: string): Promise<void> {
    url = toBrowserAddress(address);
    await open((session) => session.send("Page.navigate", { url }));
  }

  /** Has the page go to its next document, or opens a page, and waits until it is loaded. */
  async function open(navigate: (session: FacePage["session"]) => Promise<unknown>): Promise<void> {
    const settled = new Promise<void>((resolve, reject) => waitingForLoad.add({ resolve, reject }));
    const begin = async (): Promise<void> => {
      if (page) {
        await renewBridge();
        leaving = "allowed";
        await navigate(page.session);
      } else {
        await face.openPage(url, host);
      }
    };
    await Promise.all([begin(), settled]);
  }

  async function toFront(): Promise<void> {
    if (!page) return;
    const { browser, session, targetId } = page;
    const { windowId, bounds: now } = await browser.send("Browser.getWindowForTarget", {
      targetId,
    });
    if (now.windowState === "minimized") {
      await browser.send("Browser.setWindowBounds", {
        windowId,
        bounds: { windowState: "normal" },
      });
    }
    await session.send("Page.bringToFront");
  }

  async function evaluateService(
    name: keyof PageServices,
    args: unknown[],
    returnByValue: boolean,
  ): Promise<Protocol.Runtime.RemoteObject> {
    if (!page || !alive) throw new Error("The window has no living page");
    const { result, exceptionDetails } = await page.session.send("Runtime.evaluate", {
      expression: `${LINK}.${name}(...${JSON.stringify(args)})`,
      awaitPromise: true,
      returnByValue,
      // A page that the user has not touched may neither ask before it closes nor open a picker.
      userGesture: true,
    });
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    return result;
  }

  async function pickFile(accept: string): Promise<string | null> {
    const { objectId } = await evaluateService("pickFile", [accept], false);
    if (!objectId || !page) return null;
    return (await page.session.send("DOM.getFileInfo", { objectId })).path;
  }

  return {
    id,
    load,
    reload: () => open((session) => session.send("Page.reload")),
    send(channel, payload) {
      const main = [...contexts.values()].find((context) => context.frameId === page?.targetId);
      if (main) say(main, { kind: "event", channel, payload });
    },
    show: () => void toFront().catch(() => {}),
    focus: () => void toFront().catch(() => {}),
    isFocused: () => focused && page !== null,
    bounds: () => bounds,
    setBackground(color) {
      background = color;
      void applyBackground().catch(() => {});
    },
    onClose: close.on,
    close: closeNow,
    onClosed: closed.on,
    onLoaded: loaded.on,
    onRendererGone: gone.on,
    hasPage: () => page !== null && alive,
    page: async (name, ...args) => (await evaluateService(name, args, true)).value as never,
    pickFile,
    setTitle(wanted) {
      title = wanted;
      evaluateService("setTitle", [title], true).catch(() => {});
    },
  };
}

/** A page could send anything on the raw binding, from a frame of its own making. */
function readMessage(text: string): FromPage | null {
  try {
    const message = JSON.parse(text) as FromPage | null;
    return typeof message?.kind === "string" ? message : null;
  } catch {
    return null;
  }
}

/** "#0B0A0F" as the browser wants it. */
function colorOf(hex: string): Protocol.DOM.RGBA {
  const [r = 255, g = 255, b = 255] = (hex.match(/[0-9a-f]{2}/gi) ?? []).map((part) =>
    Number.parseInt(part, 16),
  );
  return { r, g, b };
}
