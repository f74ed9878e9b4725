/** Closing the window asks first. On macOS the application outlives it, elsewhere it ends too. */
import type { ShellWindow } from "../platform/types.ts";
import { closeGateOf } from "./close-gate-of-context.ts";
import { installExitGate } from "./exit-gate.ts";
import type { ServiceContext } from "./service-context.ts";
import { shutdownOf } from "./shutdown-state.ts";

export function guardWindowClose(
  window: ShellWindow,
  ctx: ServiceContext,
  system: NodeJS.Platform = process.platform,
): void {
  installExitGate(ctx);
  let allowed = false;
  let open = true;
  window.onClosed(() => void (open = false));
  window.onClose((hold) => {
    // With a pass the close gate has already agreed to an exit, so the window closes unasked.
    if (allowed || ctx.flags.e2e || shutdownOf(ctx).pass) return;
    hold();
    if (system === "darwin") void closeWhenAsked();
    else ctx.platform.life.quit();
  });

  async function closeWhenAsked(): Promise<void> {
    // The window may have gone while the answer was awaited, so open is read only afterwards.
    if (!(await closeGateOf(ctx).run("close", { stopsApp: false })) || !open) return;
    // Set before closing, or the handler above would hold this close and ask again.
    allowed = true;
    window.close();
  }
}
