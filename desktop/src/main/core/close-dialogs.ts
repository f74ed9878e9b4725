/** The questions that Torvel asks before it closes. */
import type { Dialogs } from "../platform/types.ts";
import { countEdits, type CloseReason, type UnsavedChoice } from "./close-gate.ts";
import type { ServiceContext } from "./service-context.ts";
import { shutdownOf } from "./shutdown-state.ts";
import type { UnsavedEdit } from "./unsaved-edits-channel.ts";

type Question = Parameters<Dialogs["ask"]>[0];

/**
 * These words end the question "Save before …?", so they have to read on from it.
 */
const ACTION: Record<CloseReason, string> = {
  close: "closing",
  quit: "quitting",
  update: "restarting to update",
};
const MAX_LABELS = 5;

/** What each button of the unsaved-edits question means, in their order. */
export const UNSAVED_CHOICES: readonly UnsavedChoice[] = ["save-all", "discard", "cancel"];

/**
 * The order of the buttons must match UNSAVED_CHOICES, because the answer comes back as an index.
 * With six edits labelled a to f, the detail begins "a, b, c, d, e, and 1 more."
 */
export function unsavedDialog(
  reason: CloseReason,
  unsaved: readonly UnsavedEdit[],
  schedulesOn: number,
): Question {
  const are = unsaved.length === 1 ? "is" : "are";
  const labels = unsaved.slice(0, MAX_LABELS).map(({ label }) => label);
  const more = unsaved.length - labels.length;
  // Closing the window alone does not end Torvel, so schedules go unmentioned then.
  const schedules = reason === "close" ? null : quitWarning(schedulesOn);
  return {
    message: `${countEdits(unsaved.length)} ${are} not saved. Save before ${ACTION[reason]}?`,
    detail: [
      `${labels.join(", ")}${more > 0 ? `, and ${more} more` : ""}.`,
      "Save all saves them on this computer. With Push on save on, they also push before Torvel closes.",
      ...(schedules ? [schedules.detail] : []),
    ].join("\n\n"),
    buttons: ["Save all", "Discard", "Cancel"],
    default: 0,
    escape: 2,
  };
}

/** Null when no schedule is on. */
export function quitWarning(schedulesOn: number): { message: string; detail: string } | null {
  if (schedulesOn === 0) return null;
  const stop = schedulesOn === 1 ? "1 schedule stops" : `${schedulesOn} schedules stop`;
  return {
    message: "Scheduled runs stop while Torvel is closed",
    detail: `${stop} until you open Torvel again. Each one then runs once at most and returns to its pattern.`,
  };
}

/**
 * An end-to-end run and a system that is going down get no question, and the schedules are not
 * even counted.
 */
export async function mayQuit(ctx: ServiceContext): Promise<boolean> {
  if (ctx.flags.e2e || shutdownOf(ctx).systemGoesDown) return true;
  const warning = quitWarning(await schedulesOn(ctx));
  if (!warning) return true;
  const choice = await ctx.platform.dialogs.ask({
    ...warning,
    buttons: ["Keep Torvel open", "Quit anyway"],
    default: 0,
    escape: 0,
  });
  // Return and Escape both mean button 0, which keeps Torvel open, so quitting takes a deliberate
  // choice of the other button.
  return choice === 1;
}

/** 0 also when the service is missing or can't say: a warning must not keep Torvel from closing. */
export async function schedulesOn(ctx: ServiceContext): Promise<number> {
  try {
    // The await has to stay inside the try: without it, a rejected count would pass the catch and
    // reach the close gate as a failure.
    return (await ctx.services.find("scheduledRuns")?.onCount()) ?? 0;
  } catch {
    return 0;
  }
}
