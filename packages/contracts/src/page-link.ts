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
