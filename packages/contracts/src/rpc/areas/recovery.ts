import { unsettledParams } from "../shared/building-blocks.ts";

export const recoveryParams = {
  "recovery.drop": unsettledParams,
  "recovery.get": unsettledParams,
  "recovery.list": unsettledParams,
  "recovery.put": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface RecoveryResults {}
