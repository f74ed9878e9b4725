import * as v from "valibot";
import type { Settings } from "../../settings/settings-schema.ts";
import { noParams } from "../shared/building-blocks.ts";

export const settingsParams = {
  "settings.get": noParams,
  "settings.update": v.object({ patch: v.record(v.string(), v.unknown()) }),
  "settings.reset": v.object({ section: v.optional(v.string()) }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface SettingsResults {
  "settings.get": Settings;
  "settings.update": Settings;
  "settings.reset": Settings;
}
