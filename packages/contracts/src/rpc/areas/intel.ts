import { unsettledParams } from "../shared/building-blocks.ts";

export const intelParams = {
  "intel.buildSummaries": unsettledParams,
  "intel.cancel": unsettledParams,
  "intel.component": unsettledParams,
  "intel.estimateSummaries": unsettledParams,
  "intel.overview": unsettledParams,
  "intel.refresh": unsettledParams,
  "intel.status": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface IntelResults {}
