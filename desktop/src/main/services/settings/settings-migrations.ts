/**
 * Brings a stored settings record up to date. A step that has shipped never changes: the next one
 * mends it. What a step leaves out of place is for `salvage` to sort out.
 */
import { isJsonObject } from "@torvel/contracts/json-object";
import { type ModelSelection, sameSelection } from "@torvel/contracts/rpc/shared/model-selection";
import { LEGACY_PROTECTED } from "@torvel/contracts/settings/settings-paths";
import {
  HARNESS_IDS,
  onboardingStepSchema,
  UI_SCALES,
} from "@torvel/contracts/settings/settings-schema";

export const SETTINGS_VERSION = 3;

type JsonObject = Record<string, unknown>;

interface SettingsMigration {
  /** Runs on records of this version and older ones. */
  from: number;
  /** Changes the record in place and notes what it did. */
  apply(record: JsonObject, note: (change: string) => void): void;
}

export const MIGRATIONS: readonly SettingsMigration[] = [
  {
    from: 0,
    apply(record, note) {
      const { appearance, onboarding } = record;
      if (isJsonObject(appearance)) {
        if (appearance["theme"] === "auto") {
          appearance["theme"] = "system";
          note("appearance.theme auto -> system");
        }
        const { uiScale, codeFontSize } = appearance;
        if (uiScale !== undefined && !UI_SCALES.includes(uiScale as never)) {
          const scale = nearestScale(uiScale);
          if (scale === null) delete appearance["uiScale"];
          else appearance["uiScale"] = scale;
          note("appearance.uiScale normalised");
        }
        if (typeof codeFontSize === "number") {
          appearance["codeFontSize"] = Math.min(20, Math.max(10, codeFontSize));
          if (appearance["codeFontSize"] !== codeFontSize) note("appearance.codeFontSize clamped");
        }
      }
      if (isJsonObject(onboarding) && onboarding["step"] !== undefined) {
        if (!onboardingStepSchema.options.includes(onboarding["step"] as never)) {
          onboarding["step"] = "welcome";
          note("onboarding.step reset");
        }
      }
      for (const path of LEGACY_PROTECTED) {
        const [section = "", key = ""] = path.split(".");
        const values = record[section];
        if (!isJsonObject(values) || !Object.hasOwn(values, key)) continue;
        delete values[key];
        note(`${path} removed (write permission is not a setting)`);
      }
    },
  },
  {
    from: 1,
    apply({ zoho }, note) {
      if (!isJsonObject(zoho) || zoho["autoSyncMinutes"] !== 0) return;
      zoho["autoSyncMinutes"] = 30;
      note("zoho.autoSyncMinutes 0 -> 30 (background sync is on by default)");
    },
  },
  {
    from: 2,
    apply({ models }, note) {
      if (isJsonObject(models)) moveRolesIntoPreset(models, note);
    },
  },
];

/** The record is copied; `changes` says what was done to the copy. */
export function migrate(
  stored: JsonObject,
  storedVersion: number,
): { record: JsonObject; changes: string[] } {
  const record = structuredClone(stored);
  const changes: string[] = [];
  for (const { from, apply } of MIGRATIONS) {
    if (from >= storedVersion) apply(record, (change) => changes.push(change));
  }
  return { record, changes };
}

/** Scales were once free numbers, some of them percentages. */
function nearestScale(value: unknown): number | null {
  if (typeof value !== "number" || !Number.isFinite(value)) return null;
  const scale = value > 5 ? value / 100 : value;
  // The normal scale comes first: it wins a tie. Rounding keeps 0.95 a tie.
  const distance = (option: number) => Math.round(Math.abs(option - scale) * 1e9);
  return [1, ...UI_SCALES].reduce((best, option) =>
    distance(option) < distance(best) ? option : best,
  );
}

/** Models were once chosen role by role; now each preset has its own choice for each role. */
function moveRolesIntoPreset(models: JsonObject, note: (change: string) => void): void {
  const preset = HARNESS_IDS.find((id) => id === models["preset"]) ?? "smart";
  const overrides: JsonObject = {};
  for (const role of ["planner", "builder", "reviewer", "utility"]) {
    if (isJsonObject(models[role])) overrides[role] = models[role];
  }
  const { planner, builder } = overrides as Record<string, ModelSelection | undefined>;
  if (planner && builder && sameSelection(planner, builder)) {
    overrides["main"] = { ...builder };
    note(`models.harnesses.${preset}.main set from the old planner and builder (same model)`);
  }
  models["defaultHarness"] = preset;
  const roles = Object.keys(overrides);
  if (roles.length > 0) {
    const harnesses = isJsonObject(models["harnesses"]) ? models["harnesses"] : {};
    const before = isJsonObject(harnesses[preset]) ? harnesses[preset] : {};
    models["harnesses"] = { ...harnesses, [preset]: { ...before, ...overrides } };
    note(`models role overrides (${roles.join(", ")}) moved to the ${preset} Harness`);
  }
  for (const key of ["preset", "planner", "builder", "reviewer", "utility"]) delete models[key];
  note("models.preset -> models.defaultHarness");
}
