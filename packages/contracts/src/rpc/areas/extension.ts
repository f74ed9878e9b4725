import { unsettledParams } from "../shared/building-blocks.ts";

export const extensionParams = {
  "extension.cancelPairing": unsettledParams,
  "extension.clients": unsettledParams,
  "extension.confirmPairing": unsettledParams,
  "extension.importLegacy": unsettledParams,
  "extension.openInChrome": unsettledParams,
  "extension.startPairing": unsettledParams,
  "extension.status": unsettledParams,
  "extension.unpair": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ExtensionResults {}
