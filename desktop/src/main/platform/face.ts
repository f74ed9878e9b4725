/**
 * The browser process that shows Torvel's windows. It loads pages from the shell's own address
 * only, and opens no window that the layer did not ask for.
 */
import type { Protocol } from "devtools-protocol";
import { SHELL_ORIGIN, isBelow, toOwnAddress } from "./addresses.ts";
import { startBrowser } from "./browser.ts";
import type { Browser, BrowserExit } from "./browser.ts";
import type { PipeSession } from "./pipe.ts";
import { PlatformError } from "./platform-error.ts";
import type { Rect, SchemeHandler } from "./types.ts";

const WINDOW_LIMIT_MS = 20_000;
/** An empty page of the layer's own, for a question that has no window to stand in. */
export const EMPTY_PAGE = "app://torvel/.empty";

/** Permissions that a page of the shell gets; each other one in the list is refused. */
const PERMISSIONS: Record<string, Protocol.Browser.PermissionSetting> = {
  "clipboard-write": "granted",
  notifications: "granted",
  "clipboard-read": "denied",
  geolocation: "denied",
  camera: "denied",
  microphone: "denied",
  midi: "denied",
  "idle-detection": "denied",
  "local-fonts": "denied",
  "window-management": "denied",
  "storage-access": "denied",
};

export interface FacePage {
  readonly targetId: string;
  readonly session: PipeSession;
  readonly browser: PipeSession;
}

/** What a window does at its page's turning points. */
export interface PageHost {
  /** The page exists and waits; its first document comes only after this has ended. */
  attached(page: FacePage): Promise<void>;
  /** The page's process is gone; its window stands and can load again. */
  crashed(reason: string, exitCode: number): void;
  /** The page or the whole browser is gone; an exit means the latter. */
  detached(exit: BrowserExit | null): void;
}

export interface FaceOptions {
  program: string | null;
  profile: string;
  /** The colour of a window that shows nothing yet. */
  background(): string;
  devTools: boolean;
  /** Lets tools look into the window through a port on this machine; 0 takes any free one. */
  debuggingPort?: number | null;
}

export interface Face {
  /** Starts the browser unless it runs. */
  start(): Promise<void>;
  product(): string | null;
  workArea(): Rect | null;
  serve(handler: SchemeHandler): void;
  /** Opens a window that shows this address (in the browser's terms). */
  openPage(address: string, host: PageHost): Promise<void>;
  /** Shows a text on the application's icon where the system can. */
  setDockBadge(text: string): boolean;
  close(): Promise<void>;
}

interface HostedPage {
  host: PageHost;
  /** The origin of the page's first address; its documents stay there. */
  origin: string;
  sessionId: string;
  ready: Promise<void>;
}

/** The window with which a browser starts. It is empty until somebody has a page for it. */
interface FirstWindow {
  address: string;
  /** Null when the window is gone before it could be used. */
  page: PromiseWithResolvers<FacePage | null>;
  isFree: boolean;
}

interface ExpectedPage {
  address: string;
  host: PageHost;
  attached(): void;
}

export function createFace(options: FaceOptions): Face {
  const pagesByTarget = new Map<string, HostedPage>();
  const expected: ExpectedPage[] = [];
  let firstWindow: FirstWindow | null = null;
  let starting: Promise<Browser> | null = null;
  let product: string | null = null;
  let workArea: Rect | null = null;
  let handler: SchemeHandler | null = null;

  function running(): Promise<Browser> {
    starting ??= start().catch((error: unknown) => {
      starting = null;
      throw error;
    });
    return starting;
  }

  async function start(): Promise<Browser> {
    if (options.program === null) {
      throw new PlatformError(
        "not_found",
        "No browser was found. Install Chromium, Chrome or Edge, or name one in TORVEL_BROWSER.",
      );
    }
    const address = emptyWindow(options.background());
    const browser = await startBrowser({
      program: options.program,
      profile: options.profile,
      firstPage: address,
      flags: debuggingFlags(options.debuggingPort),
    });
    const session = browser.pipe.browser;
    product = browser.product;
    const first: FirstWindow = { address, page: Promise.withResolvers(), isFree: true };
    firstWindow = first;
    session.on("Fetch.requestPaused", (request) => void answer(session, request));
    session.on("Target.attachedToTarget", (event) => void attach(browser, event));
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      for (const [targetId, page] of pagesByTarget) {
        if (page.sessionId !== sessionId) continue;
        pagesByTarget.delete(targetId);
        page.host.detached(null);
      }
    });
    session.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      pagesByTarget.get(targetId)?.host.crashed(status, errorCode);
    });
    void browser.exited.then((exit) => {
      starting = null;
      first.isFree = false;
      first.page.resolve(null);
      const hosts = [...pagesByTarget.values()].map((page) => page.host);
      pagesByTarget.clear();
      for (const host of hosts) host.detached(exit);
    });
    const [screens] = await Promise.all([
      session.send("Emulation.getScreenInfos").catch(() => null),
      // On the browser, before the first window: a page's own session would hear of it too late.
      session.send("Fetch.enable", {
        patterns: [
          { urlPattern: `${SHELL_ORIGIN}/*` },
          { urlPattern: "*", resourceType: "Document" },
        ],
      }),
      session.send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] }),
      session.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "page" }],
      }),
    ]);
    workArea = workAreaOf(screens?.screenInfos ?? []);
    for (const [name, setting] of Object.entries(PERMISSIONS)) {
      // A browser that doesn't know a permission can't grant it either.
      void session
        .send("Browser.setPermission", { permission: { name }, setting, origin: SHELL_ORIGIN })
        .catch(() => {});
    }
    return browser;
  }

  async function attach(
    browser: Browser,
    { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent,
  ): Promise<void> {
    const session = browser.pipe.session(sessionId);
    const { targetId, url } = targetInfo;
    if (url === firstWindow?.address) {
      const first = firstWindow;
      first.page.resolve({ targetId, session, browser: browser.pipe.browser });
      browser.pipe.browser.on("Target.detachedFromTarget", (event) => {
        if (event.sessionId === sessionId) first.isFree = false;
      });
      return;
    }
    const index = expected.findIndex((page) => page.address === url);
    const [page] = index === -1 ? [] : expected.splice(index, 1);
    try {
      if (page) {
        void give({ targetId, session, browser: browser.pipe.browser }, page.host, url);
        page.attached();
      } else if (!(options.devTools && url.startsWith("devtools://"))) {
        // A new window or tab that a page or a browser key asked for.
        await browser.pipe.browser.send("Target.closeTarget", { targetId });
        return;
      }
      await session.send("Runtime.runIfWaitingForDebugger");
    } catch {
      // The page went away meanwhile, which its host hears by itself.
    }
  }

  /** From now on the page is the host's; resolves when it may load its first document. */
  function give(page: FacePage, host: PageHost, address: string): Promise<void> {
    const ready = host.attached(page);
    // A page that dies meanwhile is reported to its host in any case.
    ready.catch(() => {});
    const { origin } = new URL(address);
    pagesByTarget.set(page.targetId, { host, origin, sessionId: page.session.id ?? "", ready });
    return ready;
  }

  async function answer(
    session: PipeSession,
    { requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent,
  ): Promise<void> {
    const page = pagesByTarget.get(frameId);
    const isShell = isBelow(request.url, SHELL_ORIGIN);
    try {
      if (resourceType === "Document") {
        if (!page || !isBelow(request.url, page.origin)) {
          // "Aborted" leaves the page as it is; other reasons put an error page in its place.
          await session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
          return;
        }
        await page.ready;
      }
      if (!isShell) {
        await session.send("Fetch.continueRequest", { requestId });
        return;
      }
      const { status, headers, body } = await serve(request);
      await session.send("Fetch.fulfillRequest", {
        requestId,
        responseCode: status,
        responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
        body: Buffer.from(body).toString("base64"),
      });
    } catch {
      // The page that asked is gone.
    }
  }

  async function serve(request: Protocol.Network.Request): ReturnType<SchemeHandler> {
    const missing = { status: 404, headers: {}, body: "" };
    const { method, postData = "" } = request;
    const url = toOwnAddress(request.url);
    if (url === EMPTY_PAGE) {
      const headers = { "content-type": "text/html; charset=utf-8" };
      return { status: 200, headers, body: "<!doctype html><html lang=en><title>Torvel</title>" };
    }
    if (!handler) return missing;
    return handler({ url, method, body: async () => postData }).catch(() => ({
      ...missing,
      status: 500,
    }));
  }

  async function openPage(address: string, host: PageHost): Promise<void> {
    const browser = await running();
    const first = firstWindow?.isFree ? firstWindow : null;
    if (first) first.isFree = false;
    const page = await first?.page.promise;
    if (page) {
      await give(page, host, address);
      await page.session.send("Page.navigate", { url: address });
      return;
    }
    const exit = await Promise.race([openWindow(browser, address, host), browser.exited]);
    if (!exit) return;
    if (exit.code !== 0) {
      throw new PlatformError("internal", `The browser has ended: ${exit.output}`);
    }
    // It was just ending with its last window; the next one begins with a window.
    await openPage(address, host);
  }

  async function openWindow(browser: Browser, address: string, host: PageHost): Promise<void> {
    let limit: NodeJS.Timeout | undefined;
    const attached = new Promise<void>((resolve, reject) => {
      expected.push({ address, host, attached: resolve });
      limit = setTimeout(
        () => reject(new PlatformError("timeout", "The browser opened no window")),
        WINDOW_LIMIT_MS,
      );
    });
    try {
      await Promise.all([attached, browser.openApp(address)]);
    } finally {
      clearTimeout(limit);
      const index = expected.findIndex((page) => page.host === host);
      if (index !== -1) expected.splice(index, 1);
    }
  }

  return {
    async start() {
      await running();
    },
    product: () => product,
    workArea: () => workArea,
    serve: (pages) => (handler = pages),
    openPage,
    setDockBadge(badgeLabel) {
      if (process.platform !== "darwin") return false;
      void starting
        ?.then((browser) => browser.pipe.browser.send("Browser.setDockTile", { badgeLabel }))
        .catch(() => {});
      return true;
    },
    close: async () => (await starting?.catch(() => null))?.close(),
  };
}

function emptyWindow(background: string): string {
  const page = `<!doctype html><title>Torvel</title><body style="background:${background}">`;
  return `data:text/html,${encodeURIComponent(page)}`;
}

function workAreaOf(screens: Protocol.Emulation.ScreenInfo[]): Rect | null {
  const screen = screens.find((candidate) => candidate.isPrimary) ?? screens[0];
  if (!screen) return null;
  const { availLeft: x, availTop: y, availWidth: width, availHeight: height } = screen;
  return { x, y, width, height };
}

function debuggingFlags(port: number | null | undefined): string[] {
  return port == null ? [] : [`--remote-debugging-port=${port}`];
}
