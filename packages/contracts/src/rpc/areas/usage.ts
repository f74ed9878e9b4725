import * as v from "valibot";
import { id, integer } from "../shared/building-blocks.ts";

export const usageParams = {
  "usage.summary": v.object({
    scope: v.picklist(["thread", "feature", "day", "month"]),
    scopeId: v.optional(v.string()),
  }),
  "usage.ledger": v.object({
    from: v.string(),
    to: v.string(),
    limit: v.optional(integer(-Infinity, 5000)),
  }),
  "usage.continuePastBudget": v.object({ threadId: id }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface UsageResults {}
