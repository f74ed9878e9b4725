/** What the parts that close the application know in common, one record for each context. */
import type { CloseGate } from "./close-gate.ts";
import type { ServiceContext } from "./service-context.ts";
import type { UnsavedEditsChannel } from "./unsaved-edits-channel.ts";

export type ExitReason = "quit" | "update";

/** The close gate let an exit through: nobody is asked again. */
export interface ExitPass {
  reason: ExitReason;
  attempt: number;
}

export interface ShutdownState {
  pass: ExitPass | null;
  channel: UnsavedEditsChannel | null;
  gate: CloseGate | null;
  /** Answers whether the application may end; for a restart to update. */
  exitGate: ((reason: ExitReason) => Promise<boolean>) | null;
  /** The exit did not happen after all. */
  exitFailed: ((reason: ExitReason, pass?: ExitPass | null) => void) | null;
  /** The window's page is known to be dead, so it is asked nothing. */
  shellGone: boolean;
  /** The operating system is going down: nobody is asked anything. */
  systemGoesDown: boolean;
  /** Exits that went to the close gate. */
  exitAttempts: number;
}

const stateByContext = new WeakMap<ServiceContext, ShutdownState>();

export function shutdownOf(ctx: ServiceContext): ShutdownState {
  let state = stateByContext.get(ctx);
  if (!state) {
    state = {
      pass: null,
      channel: null,
      gate: null,
      exitGate: null,
      exitFailed: null,
      shellGone: false,
      systemGoesDown: false,
      exitAttempts: 0,
    };
    stateByContext.set(ctx, state);
  }
  return state;
}
