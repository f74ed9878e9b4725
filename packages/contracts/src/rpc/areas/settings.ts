import type { Settings } from "../../settings/settings-schema.ts";
import { unsettledParams } from "../shared/building-blocks.ts";

export const settingsParams = {
  "settings.get": unsettledParams,
  "settings.update": unsettledParams,
  "settings.reset": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface SettingsResults {
  "settings.get": Settings;
  "settings.reset": Settings;
  "settings.update": Settings;
}
