/** When the window's page dies: the first time it is loaded again, soon after that the user decides. */
import type { ShellWindow } from "../platform/types.ts";
import { messageOf } from "./error-shape.ts";
import type { ServiceContext } from "./service-context.ts";
import { shutdownOf } from "./shutdown-state.ts";
import { pause } from "./with-timeout.ts";

export const AUTO_RELOAD_WINDOW_MS = 60_000;
const LOST = "Unsaved edits in that window were lost.";
const KEPT = "Saved changes, threads and push history are on this computer.";

export function watchShellRenderer(window: ShellWindow, ctx: ServiceContext): void {
  // With no reload so far, the first death can't count as recent and leads to a reload.
  let lastReloadAt = Number.NEGATIVE_INFINITY;
  let asking = false;
  let open = true;
  window.onClosed(() => void (open = false));
  window.onLoaded(() => void (shutdownOf(ctx).shellGone = false));

  window.onRendererGone(({ reason, exitCode }) => {
    if (!open || reason === "clean-exit") return;
    // After an automatic reload at 0, a death at 60,000 ms still asks, while one at 60,001 ms
    // reloads again.
    const recent = Date.now() - lastReloadAt <= AUTO_RELOAD_WINDOW_MS;
    // Asking stays true while the dialog is open and during the wait after a failed dialog, so
    // further deaths then start nothing new.
    const decision = asking ? "ignore" : recent ? "ask" : "reload";
    ctx.log.error("shell renderer gone", { reason, exitCode, decision });
    if (decision === "reload") reloadWithNotice();
    if (decision === "ask") void ask();
  });

  // Leaves lastReloadAt alone: after the user picks Reload, the next death is still measured from
  // the last automatic reload.
  function reload(): void {
    if (!open) return;
    window.reload().catch((error: unknown) => {
      ctx.log.error("shell reload failed", { message: messageOf(error) });
    });
  }

  function reloadWithNotice(): void {
    lastReloadAt = Date.now();
    ctx.services.find("app")?.setShellNotice({
      id: `shell-reloaded-${lastReloadAt}`,
      title: "Torvel reloaded this window",
      body: `Torvel reloaded after a problem. ${LOST} ${KEPT}`,
      at: new Date(lastReloadAt).toISOString(),
    });
    reload();
  }

  async function ask(): Promise<void> {
    asking = true;
    try {
      const choice = await ctx.platform.dialogs.ask({
        title: "Torvel",
        message: "This window stopped again",
        detail: `It stopped twice in 60 seconds. ${LOST} ${KEPT}`,
        buttons: ["Reload", "Quit Torvel"],
        default: 0,
        escape: 0,
      });
      // Cleared before reloading, so that another death of the new page is handled and not
      // ignored.
      asking = false;
      if (choice === 1) quit();
      else reload();
    } catch (error) {
      // Waits out the rest of the minute: with a reload at 0 and a failed dialog at 20,000 ms, the
      // pause is 40,000 ms. This keeps a page that dies at once from being reloaded in a tight
      // loop.
      const delayMs = Math.max(0, lastReloadAt + AUTO_RELOAD_WINDOW_MS - Date.now());
      ctx.log.warn("renderer crash dialog failed", { message: messageOf(error), delayMs });
      await pause(delayMs);
      asking = false;
      if (open) reloadWithNotice();
    }
  }

  function quit(): void {
    // Set before the quit begins, since a dead page can't answer for its text. A later successful
    // load clears it.
    shutdownOf(ctx).shellGone = true;
    ctx.log.info("quit from the crash dialog: the shell is not asked for unsaved text");
    // Listens before asking to quit, so that no phase is missed. If the close state returns to
    // idle, the application is staying, and its dead page has to be loaded again.
    const off = ctx.bus.on("app.closeState", ({ phase }) => {
      if (phase !== "idle") return;
      off();
      reload();
    });
    ctx.platform.life.quit();
  }
}
