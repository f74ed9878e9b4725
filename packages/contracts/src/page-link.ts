/**
 * What a window's page and the main process say to each other underneath the named channels.
 * The page's end of the link lies under `Symbol.for(PAGE_LINK)` in the page's global object.
 */
export const PAGE_LINK = "torvel.link";

export type FromPage =
  | { kind: "request"; id: number; channel: string; message?: unknown }
  | { kind: "post"; channel: string; message?: unknown }
  /** Asks for the paths of the files that the page holds ready under this number. */
  | { kind: "paths"; id: number; count: number }
  | { kind: "state"; focused: boolean; dark: boolean };

export type ToPage =
  | { kind: "answer"; id: number; result?: unknown }
  | { kind: "failure"; id: number; message: string }
  | { kind: "event"; channel: string; payload?: unknown };

/** What the bridge script finds under the name `pageStart`, hidden from the page. */
export interface PageStart {
  send(text: string): void;
  /** The main process's answers to what pages ask while they load, by channel. */
  atLoad: Record<string, unknown>;
  args: string[];
  platform: string;
  devTools: boolean;
}

/** What the main process has a page do for it, beyond the interface's own work. */
export interface PageServices {
  ask(dialog: PageDialog): Promise<DialogAnswer>;
  /** The file that the user picked with the system's dialog, null when cancelled. */
  pickFile(accept: string): Promise<object | null>;
  /** Shows a notification; true once it is clicked, false once it is gone. */
  notify(notification: { title: string; body: string; silent: boolean }): Promise<boolean>;
  copyText(text: string): Promise<void>;
  setTitle(title: string): void;
  /** Makes the browser ask before it closes the page. */
  askBeforeClose(): void;
}

export interface PageDialog {
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** The buttons that Enter and Escape stand for. */
  default: number;
  escape: number;
  /** Things to choose from, each a button of its own. */
  entries?: string[];
  /** The first content of a text field; without one there is no field. */
  text?: string;
}

export interface DialogAnswer {
  button: number;
  /** Set when an entry was chosen instead of a button. */
  entry?: string;
  text?: string;
}
