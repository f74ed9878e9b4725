import { unsettledParams } from "../shared/building-blocks.ts";

export const pushParams = {
  "push.pending": unsettledParams,
  "push.setLightning": unsettledParams,
  "push.setOnSave": unsettledParams,
  "push.start": unsettledParams,
  "push.status": unsettledParams,
  "push.undo": unsettledParams,
  "push.warm": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface PushResults {}
