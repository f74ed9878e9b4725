import * as v from "valibot";
import { isJsonObject } from "../../json-object.ts";
import type { Settings } from "../../settings/settings-schema.ts";
import { noParams } from "../shared/building-blocks.ts";

/** As it came: a schema would drop the keys that have to be refused. */
const patch = v.custom<Record<string, unknown>>(isJsonObject, "must be an object");

export const settingsParams = {
  "settings.get": noParams,
  "settings.update": v.object({ patch }),
  "settings.reset": v.object({ section: v.optional(v.string()) }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface SettingsResults {
  "settings.get": Settings;
  "settings.update": Settings;
  "settings.reset": Settings;
}
