/**
 * What the main process asks of the desktop: windows, web sessions, dialogs, encryption.
 * Services import this file alone; that a browser is driven underneath is nobody else's business.
 */
export type Off = () => void;
export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}
/** `url` is in the application's own terms (app://torvel/index.html). */
export interface Sender {
  pageId: number;
  mainFrame: boolean;
  url: string;
  /** Paths of the files that the user dropped into the page or picked there. */
  files: ReadonlySet<string>;
}

export interface Platform {
  versions: { shell: string; engine: string };
  life: Life;
  channels: Channels;
  dialogs: Dialogs;
  desktop: Desktop;
  strings: StringEncryption;
  serve(scheme: "app", handler: SchemeHandler): void; // before the first window
  openWindow(o: WindowOptions): Promise<ShellWindow>; // appears with its first page, at 'load'
  session(partition: string): WebSession; // 'persist:…' survives restarts
  fetch: typeof fetch; // outside any session
  theme: {
    dark(): boolean;
    setSource(s: "system" | "light" | "dark"): void;
    onChange(f: () => void): Off;
  };
  workArea(): Rect | null;
}
export interface Life {
  takeSingleInstance(): Promise<boolean>;
  onSecondStart(f: () => void): Off;
  ready(): Promise<void>;
  onBeforeQuit(f: (hold: () => void) => void): Off; // hold() keeps the application open
  onAllWindowsClosed(f: () => void): Off;
  onActivate(f: () => void): Off;
  onShutdown(f: () => void): Off;
  onResume(f: () => void): Off;
  quit(): void;
}
export interface Channels {
  answer(name: string, f: (message: unknown, from: Sender) => Promise<unknown>): void;
  take(name: string, f: (message: unknown, from: Sender) => void): void;
  atLoad(name: string, f: (pageId: number) => unknown): void; // the synchronous channel
}
export interface WindowOptions {
  title: string;
  size: Rect;
  minimum: { width: number; height: number };
  background: string;
  args: string[]; // what the bridge script finds as its arguments
}
export interface ShellWindow {
  id: number;
  load(url: string): Promise<void>;
  reload(): Promise<void>;
  send(channel: string, payload: unknown): void;
  show(): void;
  focus(): void;
  isFocused(): boolean;
  bounds(): Rect;
  setBackground(color: string): void;
  onClose(f: (hold: () => void) => void): Off; // hold() vetoes; close() goes through
  close(): void;
  onClosed(f: () => void): Off;
  onLoaded(f: () => void): Off;
  onRendererGone(f: (e: { reason: string; exitCode: number }) => void): Off;
}
export interface Cookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite?: "Strict" | "Lax" | "None";
  expires?: number;
} // no dot = host-only
export interface WebSession {
  partition: string;
  cookies: {
    all(domain?: string): Promise<Cookie[]>;
    set(c: Cookie): Promise<boolean>;
    flush(): Promise<void>;
    onRemoved(f: (name: string, cause: "removed" | "expired") => void): Off;
  };
  clear(): Promise<void>;
  setUserAgent(edit: (agent: string) => string): void;
  allow(rule: (permission: string, url: string) => boolean): void; // everything else is refused
  filter(rule: (r: { url: string; method: string; viewId: number | null }) => boolean): Off; // false cancels
  serve(scheme: string, handler: SchemeHandler): void;
  onDownload(f: (d: Download) => void): Off;
  fetch: typeof fetch; // with this session's cookies
  open(o?: { size?: { width: number; height: number } }): Promise<WebView>;
}
export type SchemeHandler = (r: {
  url: string;
  method: string;
  body(): Promise<string>;
}) => Promise<{ status: number; headers: Record<string, string>; body: Uint8Array | string }>;
export interface Download {
  url: string;
  name: string;
  saveTo(path: string): void;
  cancel(): void;
  onProgress(f: (received: number, total: number) => void): Off;
  done: Promise<"completed" | "cancelled" | "failed">;
}
export interface WebView {
  id: number;
  url(): string;
  title(): string;
  loading(): boolean;
  canGo(d: -1 | 1): boolean;
  alive(): boolean;
  load(url: string): Promise<void>;
  go(d: -1 | 1): void;
  reload(): void;
  download(url: string): void;
  run(code: string, world: "page" | "isolated"): Promise<unknown>; // awaits a promise, returns JSON
  navigation(rule: (n: { url: string; mainFrame: boolean; redirect: boolean }) => boolean): void; // false cancels
  newWindow(rule: (url: string) => "deny" | "popup"): void;
  onKey(rule: (k: KeyPress) => boolean): void; // true = the page does not see it
  onChange(f: () => void): Off;
  onGone(f: (crashed: boolean) => void): Off;
  onReady(f: () => void): Off;
  place(window: ShellWindow, r: Rect): void;
  show(on: boolean): void;
  picture(): Promise<string | null>;
  devtools(): ProtocolSession | null;
  close(): void;
}
export interface KeyPress {
  type: "down" | "up";
  key: string;
  control: boolean;
  meta: boolean;
  shift: boolean;
  alt: boolean;
  repeat: boolean;
}
export interface ProtocolSession {
  send(method: string, params?: object): Promise<unknown>;
  on(event: string, f: (params: unknown) => void): Off;
  onDetached(f: () => void): Off;
  detach(): void;
}
export interface StringEncryption {
  available(): Promise<boolean>;
  backend(): Promise<string>; // 'basic_text' = no keyring
  encrypt(text: string): Promise<Uint8Array>;
  decrypt(bytes: Uint8Array): Promise<{ text: string; reEncrypt: boolean }>;
}
export interface Dialogs {
  pickFile(o: PickOptions): Promise<string | null>;
  pickFolder(o: PickOptions): Promise<string | null>;
  pickSave(o: PickOptions): Promise<string | null>;
  ask(o: {
    title?: string;
    message: string;
    detail?: string;
    buttons: string[];
    default: number;
    escape: number;
  }): Promise<number>;
}
export interface PickOptions {
  title?: string;
  start?: string;
  filters?: { name: string; extensions: string[] }[];
}
export interface Desktop {
  notify(o: { title: string; body: string; silent: boolean }, onClick: () => void): void;
  badge(count: number): void;
  keepAwake(): Off;
  openExternal(url: string): Promise<void>;
  openPath(path: string): Promise<string>;
  reveal(path: string): void;
  moveToTrash(path: string): Promise<boolean>; // false: it is still where it was
  copyText(text: string): Promise<void>;
  loginItem: { get(): boolean; set(on: boolean): void };
  setMenu(template: unknown): void;
}
