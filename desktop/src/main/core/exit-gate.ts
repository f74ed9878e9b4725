/** An exit that the close gate let through holds a pass, so that the user is asked only once. */
import { closeGateOf } from "./close-gate-of-context.ts";
import type { ServiceContext } from "./service-context.ts";
import { shutdownOf, type ExitPass, type ExitReason } from "./shutdown-state.ts";
import { writesOf } from "./write-registry.ts";

export async function passCloseGate(ctx: ServiceContext, reason: ExitReason): Promise<boolean> {
  const state = shutdownOf(ctx);
  if (state.pass) return true;
  const attempt = ++state.exitAttempts;
  const passed = await closeGateOf(ctx).run(reason, { stopsApp: true });
  if (passed) state.pass ??= { reason, attempt };
  return passed;
}

/** The exit did not happen: everything that closing forbade is allowed again. */
export function failExit(ctx: ServiceContext, reason: ExitReason, pass?: ExitPass | null): void {
  const state = shutdownOf(ctx);
  const recorded = state.pass;
  if (!recorded || recorded.reason !== reason || (pass && pass !== recorded)) return;
  ctx.log.warn("exit did not happen: the close gate pass is revoked", { ...recorded });
  state.pass = null;
  writesOf(ctx).hold(false);
  ctx.bus.emit("app.closeState", { phase: "idle" });
}

export function installExitGate(ctx: ServiceContext): void {
  const state = shutdownOf(ctx);
  state.exitGate ??= (reason) => passCloseGate(ctx, reason);
  state.exitFailed ??= (reason, pass) => failExit(ctx, reason, pass);
}
