import * as v from "valibot";
import { id, noParams, textUpTo } from "../shared/building-blocks.ts";
import { functionArgumentsParam, typedNameParam } from "../shared/function-arguments.ts";
import { schedulePattern } from "../shared/schedule-pattern.ts";

export const scheduledRunsParams = {
  "scheduledRuns.status": noParams,
  "scheduledRuns.prepare": v.object({ workspaceId: id, qname: id }),
  "scheduledRuns.save": v.object({
    /** Of the schedule to change; absent for a new one. */
    id: v.optional(id),
    workspaceId: id,
    qname: id,
    args: functionArgumentsParam,
    pattern: schedulePattern,
    approvalId: id,
    allowChange: v.boolean(),
    typedName: typedNameParam,
  }),
  "scheduledRuns.setOn": v.object({ id, on: v.boolean() }),
  "scheduledRuns.runNow": v.object({ id }),
  "scheduledRuns.remove": v.object({ id }),
  "scheduledRuns.pauseAll": v.object({ paused: v.boolean() }),
  "scheduledRuns.resumeAccount": v.object({ accountKey: id }),
  /** Pages back from `before`. */
  "scheduledRuns.cycles": v.object({ id, before: v.optional(textUpTo(40)) }),
  "scheduledRuns.calls": v.object({ cycleId: id }),
  "scheduledRuns.setOpenAtLogin": v.object({ on: v.boolean() }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ScheduledRunsResults {}
