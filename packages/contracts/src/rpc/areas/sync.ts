import { unsettledParams } from "../shared/building-blocks.ts";

export const syncParams = {
  "sync.cancel": unsettledParams,
  "sync.history": unsettledParams,
  "sync.importDs": unsettledParams,
  "sync.quickCheck": unsettledParams,
  "sync.refresh": unsettledParams,
  "sync.start": unsettledParams,
  "sync.status": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface SyncResults {}
