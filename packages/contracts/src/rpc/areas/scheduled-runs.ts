import { unsettledParams } from "../shared/building-blocks.ts";

export const scheduledRunsParams = {
  "scheduledRuns.status": unsettledParams,
  "scheduledRuns.prepare": unsettledParams,
  "scheduledRuns.save": unsettledParams,
  "scheduledRuns.setOn": unsettledParams,
  "scheduledRuns.runNow": unsettledParams,
  "scheduledRuns.remove": unsettledParams,
  "scheduledRuns.pauseAll": unsettledParams,
  "scheduledRuns.resumeAccount": unsettledParams,
  "scheduledRuns.cycles": unsettledParams,
  "scheduledRuns.calls": unsettledParams,
  "scheduledRuns.setOpenAtLogin": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ScheduledRunsResults {}
