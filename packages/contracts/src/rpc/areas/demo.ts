import { unsettledParams } from "../shared/building-blocks.ts";

export const demoParams = {
  "demo.ensureWorkspace": unsettledParams,
  "demo.reset": unsettledParams,
  "demo.simulateStep": unsettledParams,
  "demo.status": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface DemoResults {}
