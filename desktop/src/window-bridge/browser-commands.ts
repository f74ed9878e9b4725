/**
 * The window is an application, not a page to print, reload or open twice. The browser's own
 * commands are taken away, but only after the interface had every chance to use their keys.
 */
import { afterThePage } from "./after-the-page.ts";

/** Ctrl+W among them: one press more than there are files would close Torvel. */
const COMMAND_KEYS = new Set(["d", "g", "h", "j", "n", "o", "p", "r", "s", "t", "u", "w"]);
const PLAIN_KEYS = new Set(["F5", "F7"]);
const DEVELOPER_KEYS = new Set(["c", "i", "j"]);

type Keys = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "shiftKey" | "altKey">;

export function isBrowserCommand(event: Keys, devTools: boolean): boolean {
  const key = event.key.length === 1 ? event.key.toLowerCase() : event.key;
  const command = event.ctrlKey || event.metaKey;
  const developer = key === "F12" || (command && event.shiftKey && DEVELOPER_KEYS.has(key));
  if (developer) return !devTools;
  return PLAIN_KEYS.has(key) || (command && COMMAND_KEYS.has(key));
}

export function removeBrowserCommands(devTools: boolean): void {
  afterThePage("keydown", (event) => {
    if (isBrowserCommand(event, devTools)) event.preventDefault();
  });
  // Text keeps the browser's menu with its clipboard and spelling entries.
  afterThePage("contextmenu", (event) => {
    const target = event.composedPath()[0];
    const isText =
      target instanceof HTMLInputElement ||
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLElement && target.isContentEditable) ||
      getSelection()?.isCollapsed === false;
    if (!isText && !devTools) event.preventDefault();
  });
}
