import { unsettledParams } from "../shared/building-blocks.ts";

export const transferParams = {
  "transfer.apply": unsettledParams,
  "transfer.export": unsettledParams,
  "transfer.inspect": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface TransferResults {}
