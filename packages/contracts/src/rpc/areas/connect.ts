import { unsettledParams } from "../shared/building-blocks.ts";

export const connectParams = {
  "connect.start": unsettledParams,
  "connect.copyExtensionFolder": unsettledParams,
  "connect.revealExtensionFolder": unsettledParams,
  "connect.oldCopies": unsettledParams,
  "connect.revealOldCopies": unsettledParams,
  "connect.status": unsettledParams,
  "connect.cancel": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ConnectResults {}
