import { unsettledParams } from "../shared/building-blocks.ts";

export const zohoParams = {
  "zoho.status": unsettledParams,
  "zoho.accounts": unsettledParams,
  "zoho.disconnect": unsettledParams,
  "zoho.listApps": unsettledParams,
  "zoho.detectApp": unsettledParams,
  "zoho.capabilities": unsettledParams,
  "zoho.captureStart": unsettledParams,
  "zoho.captureStop": unsettledParams,
  "zoho.captureList": unsettledParams,
  "zoho.captureDelete": unsettledParams,
  "zoho.captureValidate": unsettledParams,
  "zoho.requestLog": unsettledParams,
  "zoho.setWritesEnabled": unsettledParams,
  "zoho.writeGrants": unsettledParams,
  "zoho.scratchRunStatus": unsettledParams,
  "zoho.setScratchRuns": unsettledParams,
  "zoho.protectedApps": unsettledParams,
  "zoho.setAppProtected": unsettledParams,
  "zoho.saveFunction": unsettledParams,
  "zoho.saveWorkflowScript": unsettledParams,
  "zoho.savePageScript": unsettledParams,
  "zoho.confirmSave": unsettledParams,
  "zoho.prepareRun": unsettledParams,
  "zoho.runFunction": unsettledParams,
  "zoho.prepareScratch": unsettledParams,
  "zoho.runScratch": unsettledParams,
  "zoho.nativeStatus": unsettledParams,
  "zoho.contractCheck": unsettledParams,
  "zoho.readProbe": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ZohoResults {}
