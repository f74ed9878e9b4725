import { unsettledParams } from "../shared/building-blocks.ts";

export const diagnosticsParams = {
  "diagnostics.preview": unsettledParams,
  "diagnostics.setEnabled": unsettledParams,
  "diagnostics.discardPreview": unsettledParams,
  "diagnostics.outbox": unsettledParams,
  "diagnostics.status": unsettledParams,
  "diagnostics.sendNow": unsettledParams,
  "diagnostics.forget": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface DiagnosticsResults {}
