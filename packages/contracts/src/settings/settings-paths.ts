/** Dotted paths into the settings that a patch may not touch, or treats in a way of their own. */
import { HARNESS_IDS, HARNESS_ROLES } from "./settings-schema.ts";

/** Keys of old records. Permission to write into Creator is a grant for one application. */
export const LEGACY_PROTECTED = [
  "zoho.writesEnabled",
  "zoho.writeGrants",
  "experimental.capturedFunctionUpdate",
  "experimental.editorDriveUpdate",
] as const;

/** Changed only by the service that owns them, after its own confirmation. */
export const PROTECTED_SETTINGS_PATHS: readonly string[] = [
  ...LEGACY_PROTECTED,
  "privacy.diagnostics",
  "models.disabledModels",
  "models.optedInDiscoveredModels",
];

/** Maps with free keys: a patch adds any key, and null removes an entry. */
export const RECORD_PATHS: ReadonlySet<string> = new Set([
  "shortcuts",
  "zoho.agentRuns",
  "zoho.activityData",
]);

/** Replaced whole: merged into the old selection, a dropped `effort` would stay. */
export const WHOLE_VALUE_PATH = new RegExp(
  `^models\\.harnesses\\.(${HARNESS_IDS.join("|")})\\.(${HARNESS_ROLES.join("|")})$`,
);
