import { unsettledParams } from "../shared/building-blocks.ts";

export const testParams = {
  "test.setRpcFixtures": unsettledParams,
  "test.emit": unsettledParams,
  "test.networkLog": unsettledParams,
  "test.perf": unsettledParams,
  "test.presenceNoteSaved": unsettledParams,
  "test.nativeRead": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface TestResults {}
