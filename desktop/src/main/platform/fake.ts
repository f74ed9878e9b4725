/**
 * The platform in memory, for tests: no browser, no dialogs, nothing left on the desktop.
 * `hands` does what a person or the system would do, and shows what came of it.
 */
import { createChannelTable } from "./channels.ts";
import { createLife } from "./life.ts";
import { PlatformError } from "./platform-error.ts";
import { createSignal, isHeld } from "./signal.ts";
import { createTheme } from "./theme.ts";
import type {
  Dialogs,
  PickOptions,
  Platform,
  SchemeHandler,
  Sender,
  ShellWindow,
  WindowOptions,
} from "./types.ts";

export interface FakeWindow {
  readonly window: ShellWindow;
  readonly options: WindowOptions;
  /** "" until the first page is loaded. */
  readonly url: string;
  readonly open: boolean;
  readonly background: string;
  /** What the page was sent, oldest first. */
  readonly sent: { channel: string; payload: unknown }[];
  /** The user clicks the window's close button; true when the window is gone. */
  clickClose(): boolean;
  /** The page dies, as after a crash of its process. */
  crash(reason?: string, exitCode?: number): void;
  setFocused(on: boolean): void;
}

export interface AskedDialog {
  kind: "file" | "folder" | "save" | "ask";
  options: PickOptions | Parameters<Dialogs["ask"]>[0];
}

export interface FakeNotification {
  title: string;
  body: string;
  silent: boolean;
  click(): void;
}

/**
 * Tests drive the fake through this and read the results from it. The lists are the same arrays
 * the platform uses, so a kept reference sees later entries too.
 */
export interface FakeHands {
  /** The user's next answers, in order; without one every dialog is cancelled. */
  readonly answers: (string | number | null)[];
  readonly asked: AskedDialog[];
  readonly windows: FakeWindow[];
  readonly notifications: FakeNotification[];
  /** Addresses and paths that were opened or shown outside the application. */
  readonly opened: string[];
  readonly clipboard: string;
  readonly badge: number;
  readonly awake: boolean;
  /** The application has quit. */
  readonly ended: boolean;
  /** A message of a page; without a sender it comes from the first window's main frame. */
  request(channel: string, message: unknown, from?: Partial<Sender>): Promise<unknown>;
  post(channel: string, message: unknown, from?: Partial<Sender>): void;
  answerAtLoad(channel: string, pageId?: number): unknown;
  /** Asks the handler of `serve` as a page of the window would. */
  fetchPage(url: string, method?: string): ReturnType<SchemeHandler>;
  startAgain(): void;
  shutDownSystem(): void;
  wakeSystem(): void;
  setDark(on: boolean): void;
  setKeyring(state: "open" | "locked" | "missing"): void;
}

export interface FakePlatform extends Platform {
  readonly hands: FakeHands;
}

export interface FakePlatformOptions {
  /** Another instance runs already. */
  secondInstance?: boolean;
}

export function createFakePlatform(options: FakePlatformOptions = {}): FakePlatform {
  const windows: FakeWindow[] = [];
  const answers: (string | number | null)[] = [];
  const asked: AskedDialog[] = [];
  const notifications: FakeNotification[] = [];
  const opened: string[] = [];
  const { theme, systemIs } = createTheme(false);
  const table = createChannelTable();
  let clipboard = "";
  let badge = 0;
  let awakeRequests = 0;
  let ended = false;
  let loginItem = false;
  let keyring: "open" | "locked" | "missing" = "open";
  let pageHandler: SchemeHandler | null = null;
  let onSecondStart = (): void => {};

  const { life, notices } = createLife({
    takeSingleInstance: async (secondStart) => {
      onSecondStart = secondStart;
      return options.secondInstance !== true;
    },
    ready: async () => {},
    // Closed windows stay in the list, so its length says nothing about whether one is still open.
    hasWindow: () => windows.some((entry) => entry.open),
    end: () => (ended = true),
  });

  // Builds a window around local variables that the ShellWindow and its FakeWindow entry share:
  // the application acts on the first, a test on the second, and both see one state. Entries
  // aren't removed on closing, so length plus one gives a new id each time: 1, then 2, even when
  // the first has closed.
  function openWindow(windowOptions: WindowOptions): ShellWindow {
    const id = windows.length + 1;
    const close = createSignal<[hold: () => void]>();
    const closed = createSignal();
    const loaded = createSignal();
    const gone = createSignal<[{ reason: string; exitCode: number }]>();
    const sent: FakeWindow["sent"] = [];
    let url = "";
    let open = true;
    let alive = false;
    let focused = false;
    let background = windowOptions.background;

    async function load(address: string): Promise<void> {
      if (!open) throw new Error("The window is closed");
      url = address;
      // The address changes at once, while the page comes alive only a microtask later. Messages
      // sent in between on a first load are dropped.
      await Promise.resolve();
      alive = true;
      loaded.emit();
    }

    // Both the close button and close() end here. A second call does nothing, so closed fires once
    // per window. The state changes before the signal, so listeners already find the window
    // closed, and the notice about the last window comes after them.
    function end(): void {
      if (!open) return;
      open = false;
      alive = false;
      closed.emit();
      if (!windows.some((entry) => entry.open)) notices.allWindowsClosed();
    }

    const window: ShellWindow = {
      id,
      load,
      reload: () => load(url),
      send(channel, payload) {
        if (alive) sent.push({ channel, payload });
      },
      show: () => {},
      focus: () => void (focused = open),
      isFocused: () => focused && open,
      bounds: () => windowOptions.size,
      setBackground: (color) => void (background = color),
      onClose: close.on,
      close: end,
      onClosed: closed.on,
      onLoaded: loaded.on,
      onRendererGone: gone.on,
    };
    windows.push({
      window,
      options: windowOptions,
      // Getters, because these values change after the entry is made; plain properties would keep
      // those of the moment of opening.
      get url() {
        return url;
      },
      get open() {
        return open;
      },
      get background() {
        return background;
      },
      sent,
      clickClose() {
        // Only a click gives the onClose listeners a chance to hold the window; close() skips
        // them. The result is read from the state, so it is also true when the window had closed
        // before.
        if (!isHeld(close)) end();
        return !open;
      },
      crash(reason = "crashed", exitCode = 139) {
        // The window stays open with a dead page: it still counts for hasWindow, but send drops
        // messages until load or reload brings a page back.
        alive = false;
        gone.emit({ reason, exitCode });
      },
      setFocused: (on) => void (focused = on),
    });
    return window;
  }

  // Records the question before taking the answer, so asked shows it even when nothing was queued.
  // The result is then undefined, which the callers turn into a cancel.
  function answer(kind: AskedDialog["kind"], dialogOptions: AskedDialog["options"]) {
    asked.push({ kind, options: dialogOptions });
    return answers.shift();
  }

  async function pick(kind: AskedDialog["kind"], dialogOptions: PickOptions) {
    // A queued null and an empty queue both mean cancelled. A number becomes text, so 5 gives the
    // path "5".
    const path = answer(kind, dialogOptions) ?? null;
    return path === null ? null : String(path);
  }

  // Fills in what a test left out. The sender is the first window still open: with window 1 closed
  // and 2 open, pageId is 2; with none open it is 0. Fields in from are spread last and win.
  function sender(from: Partial<Sender>): Sender {
    const first = windows.find((entry) => entry.open);
    return {
      pageId: first?.window.id ?? 0,
      mainFrame: true,
      url: first?.url ?? "",
      files: new Set(),
      ...from,
    };
  }

  // Throws unless the keyring is open, with different messages for locked and missing. encrypt and
  // decrypt call it before they touch their input.
  function needKeyring(): void {
    if (keyring === "open") return;
    throw new Error(
      keyring === "locked"
        ? "The system keyring is temporarily unavailable"
        : "No system keyring was found",
    );
  }

  const hands: FakeHands = {
    answers,
    asked,
    windows,
    notifications,
    opened,
    get clipboard() {
      return clipboard;
    },
    get badge() {
      return badge;
    },
    get awake() {
      return awakeRequests > 0;
    },
    get ended() {
      return ended;
    },
    request: (channel, message, from = {}) => table.request(channel, message, sender(from)),
    post: (channel, message, from = {}) => table.post(channel, message, sender(from)),
    answerAtLoad: (channel, pageId = sender({}).pageId) => table.answersAtLoad(pageId)[channel],
    async fetchPage(url, method = "GET") {
      if (!pageHandler) throw new Error("Nobody serves the window's pages");
      return pageHandler({ url, method, body: async () => "" });
    },
    // Wrapped, since the callback is replaced when the single instance is taken; passing the
    // variable itself would keep the empty first one.
    startAgain: () => onSecondStart(),
    shutDownSystem: notices.shutdown,
    wakeSystem: notices.resume,
    setDark: systemIs,
    setKeyring: (state) => void (keyring = state),
  };

  return {
    hands,
    versions: { shell: "fake", engine: "fake" },
    life,
    channels: table.channels,
    serve: (_scheme, handler) => void (pageHandler = handler),
    openWindow: async (windowOptions) => openWindow(windowOptions),
    session() {
      throw new PlatformError("not_implemented", "Web sessions are not built yet");
    },
    fetch,
    theme,
    workArea: () => ({ x: 0, y: 0, width: 1920, height: 1080 }),
    dialogs: {
      pickFile: (o) => pick("file", o),
      pickFolder: (o) => pick("folder", o),
      pickSave: (o) => pick("save", o),
      // Only a missing or null answer falls back to the escape button; a queued 0 is an answer and
      // stays 0.
      ask: async (o) => Number(answer("ask", o) ?? o.escape),
    },
    desktop: {
      notify: (o, onClick) => void notifications.push({ ...o, click: onClick }),
      badge: (count) => void (badge = count),
      keepAwake() {
        // Lets each request be given back only once. With two requests the count is 2; calling one
        // release twice leaves 1, so awake stays true until the other is released too.
        let held = true;
        awakeRequests += 1;
        return () => {
          if (held) awakeRequests -= 1;
          held = false;
        };
      },
      openExternal: async (url) => void opened.push(url),
      openPath: async (path) => (opened.push(path), ""),
      reveal: (path) => void opened.push(path),
      moveToTrash: async () => false,
      copyText: async (text) => void (clipboard = text),
      loginItem: { get: () => loginItem, set: (on) => void (loginItem = on) },
      setMenu: () => {},
    },
    strings: {
      available: async () => true,
      backend: async () => (keyring === "missing" ? "basic_text" : "fake"),
      // Not the plain text, so that a test that finds it in a file has found a leak.
      async encrypt(text) {
        needKeyring();
        return Buffer.from(`fake:${Buffer.from(text).toString("base64")}`);
      },
      async decrypt(bytes) {
        needKeyring();
        const stored = Buffer.from(bytes).toString();
        if (!stored.startsWith("fake:")) throw new Error("Not encrypted by this platform");
        // Cuts off the five characters of "fake:" and decodes the rest, so the stored "fake:aGk="
        // gives "hi" again.
        return { text: Buffer.from(stored.slice(5), "base64").toString(), reEncrypt: false };
      },
    },
  };
}
