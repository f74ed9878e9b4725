import { unsettledParams } from "../shared/building-blocks.ts";

export const reviewParams = {
  "review.list": unsettledParams,
  "review.resolveFinding": unsettledParams,
  "review.run": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ReviewResults {}
