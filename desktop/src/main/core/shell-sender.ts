/** Only the shell window's own page may speak to the main process, never a frame inside it. */
import type { Sender } from "../platform/types.ts";
import { SHELL_ORIGIN } from "./shell-scheme.ts";

export function isShellMainFrame(
  sender: Omit<Sender, "files">,
  { isShell, devServerUrl }: { isShell(pageId: number): boolean; devServerUrl: string | null },
): boolean {
  if (!isShell(sender.pageId) || !sender.mainFrame) return false;
  const origin = originOf(sender.url);
  return (
    origin === SHELL_ORIGIN ||
    (origin !== null && devServerUrl !== null && origin === originOf(devServerUrl))
  );
}

/** The platform's own URL parser has one and the same origin, "null", for all `app:` addresses. */
function originOf(address: string): string | null {
  return /^[a-z][a-z0-9+.-]*:\/\/[^/?#]*/i.exec(address)?.[0].toLowerCase() ?? null;
}
