/*
 * Keeps the windows by their page id; a page counts as the shell's for as long as its entry is
 * here.
 */
import type { ShellWindow } from "../platform/types.ts";

export interface WindowEntry {
  pageId: number;
  /** Does nothing once the window is gone. */
  send(channel: string, payload: unknown): void;
  isFocused(): boolean;
}

export interface WindowRegistry {
  main: ShellWindow | null;
  add(entry: WindowEntry): void;
  remove(pageId: number): void;
  isShell(pageId: number): boolean;
  all(): WindowEntry[];
}

export function createWindowRegistry(): WindowRegistry {
  const entries = new Map<number, WindowEntry>();
  return {
    main: null,
    add: (entry) => void entries.set(entry.pageId, entry),
    remove: (pageId) => void entries.delete(pageId),
    // Uses no "this", since callers pass it on as a bare function.
    isShell: (pageId) => entries.has(pageId),
    // A copy, so windows may come and go while a caller loops.
    all: () => [...entries.values()],
  };
}
