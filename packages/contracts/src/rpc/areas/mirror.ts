import { unsettledParams } from "../shared/building-blocks.ts";

export const mirrorParams = {
  "mirror.callGraph": unsettledParams,
  "mirror.drift": unsettledParams,
  "mirror.getComponent": unsettledParams,
  "mirror.grep": unsettledParams,
  "mirror.history": unsettledParams,
  "mirror.lint": unsettledParams,
  "mirror.mentions": unsettledParams,
  "mirror.planGraph": unsettledParams,
  "mirror.search": unsettledParams,
  "mirror.stats": unsettledParams,
  "mirror.tree": unsettledParams,
  "mirror.whoUses": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface MirrorResults {}
