import { unsettledParams } from "../shared/building-blocks.ts";

export const usageParams = {
  "usage.summary": unsettledParams,
  "usage.ledger": unsettledParams,
  "usage.continuePastBudget": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface UsageResults {}
