/*
 * Names the RPC methods for planning a shipment, running it step by step, verifying it and rolling
 * it back. All use one shared parameter schema, and the answers have no types yet.
 */
import { unsettledParams } from "../shared/building-blocks.ts";

/**
 * Nothing here holds the methods to a sequence or a run state; a `ship.resume` with no paused run,
 * for instance, is for the handler to judge.
 */
export const shipParams = {
  "ship.askFix": unsettledParams,
  "ship.cancel": unsettledParams,
  "ship.confirmDelete": unsettledParams,
  "ship.copyStepCode": unsettledParams,
  "ship.declineDelete": unsettledParams,
  "ship.get": unsettledParams,
  "ship.getPlan": unsettledParams,
  "ship.list": unsettledParams,
  "ship.markStepDone": unsettledParams,
  "ship.passGate": unsettledParams,
  "ship.pause": unsettledParams,
  "ship.plan": unsettledParams,
  "ship.preflight": unsettledParams,
  "ship.proof": unsettledParams,
  "ship.resume": unsettledParams,
  "ship.retryStep": unsettledParams,
  "ship.rollback": unsettledParams,
  "ship.rollbackPaths": unsettledParams,
  "ship.setOptions": unsettledParams,
  "ship.skipStep": unsettledParams,
  "ship.start": unsettledParams,
  "ship.verify": unsettledParams,
  "ship.verifyAll": unsettledParams,
  "ship.verifyStep": unsettledParams,
  "ship.verifyWithDs": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ShipResults {}
