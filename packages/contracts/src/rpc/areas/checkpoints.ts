import { unsettledParams } from "../shared/building-blocks.ts";

export const checkpointsParams = {
  "checkpoints.list": unsettledParams,
  "checkpoints.preview": unsettledParams,
  "checkpoints.redo": unsettledParams,
  "checkpoints.restore": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface CheckpointsResults {}
