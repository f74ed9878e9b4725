import { unsettledParams } from "../shared/building-blocks.ts";

export const updatesParams = {
  "updates.check": unsettledParams,
  "updates.openDownload": unsettledParams,
  "updates.restart": unsettledParams,
  "updates.setChannel": unsettledParams,
  "updates.state": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface UpdatesResults {}
