import type { AppInfo, AppState, ShellNotice } from "../../app-state.ts";
import { unsettledParams } from "../shared/building-blocks.ts";

export const appParams = {
  "app.getInfo": unsettledParams,
  "app.getState": unsettledParams,
  "app.pickFolder": unsettledParams,
  "app.pickFile": unsettledParams,
  "app.openExternal": unsettledParams,
  "app.unlockSavedKeys": unsettledParams,
  "app.revealPath": unsettledParams,
  "app.completeOnboarding": unsettledParams,
  "app.setOnboardingStep": unsettledParams,
  "app.registerAttachment": unsettledParams,
  "app.saveAttachment": unsettledParams,
  "app.saveFile": unsettledParams,
  "app.exportDiagnostics": unsettledParams,
  "app.unsavedReply": unsettledParams,
  "app.cancelClose": unsettledParams,
  "app.shellNotice": unsettledParams,
  "app.legalNotices": unsettledParams,
  "app.openChromiumLicenses": unsettledParams,
  "app.dbRecovery.status": unsettledParams,
  "app.dbRecovery.copyDiagnostics": unsettledParams,
  "app.dbRecovery.restoreFromBackup": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface AppResults {
  "app.completeOnboarding": AppState;
  "app.getInfo": AppInfo;
  "app.getState": AppState;
  "app.pickFile": string | null;
  "app.pickFolder": string | null;
  "app.setOnboardingStep": AppState;
  "app.shellNotice": ShellNotice | null;
}
