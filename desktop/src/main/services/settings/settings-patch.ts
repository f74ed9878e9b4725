/** What a patch of the settings may touch, how it is merged, and what its result must obey. */
import type { RecordProblem } from "@torvel/contracts/check-record";
import { isJsonObject } from "@torvel/contracts/json-object";
import {
  PROTECTED_SETTINGS_PATHS,
  RECORD_PATHS,
  WHOLE_VALUE_PATH,
} from "@torvel/contracts/settings/settings-paths";
import {
  HARNESS_IDS,
  HARNESS_ROLES,
  type Settings,
} from "@torvel/contracts/settings/settings-schema";

type JsonObject = Record<string, unknown>;

/** A new record. Null removes a key, which validation then gives its default back. */
export function deepMerge(base: JsonObject, patch: JsonObject, path = ""): JsonObject {
  const merged = new Map(Object.entries(base));
  for (const [key, value] of Object.entries(patch)) {
    const keyPath = join(path, key);
    const current = merged.get(key);
    if (value === null) merged.delete(key);
    else if (isJsonObject(value) && isJsonObject(current) && !WHOLE_VALUE_PATH.test(keyPath)) {
      merged.set(key, deepMerge(current, value, keyPath));
    } else merged.set(key, value);
  }
  return Object.fromEntries(merged);
}

/** Paths in the patch that the shape, the default settings, does not have. */
export function unknownPathsInPatch(patch: JsonObject, shape: JsonObject, path = ""): string[] {
  return Object.entries(patch).flatMap(([key, value]) => {
    const keyPath = join(path, key);
    if (!Object.hasOwn(shape, key)) return [keyPath];
    const inner = shape[key];
    if (RECORD_PATHS.has(keyPath) || !isJsonObject(value) || !isJsonObject(inner)) return [];
    return unknownPathsInPatch(value, inner, keyPath);
  });
}

/** Protected paths that the patch would set, replace or remove. */
export function protectedPathsInPatch(patch: JsonObject, path = ""): string[] {
  return Object.entries(patch).flatMap(([key, value]) => {
    const keyPath = join(path, key);
    const isProtected = PROTECTED_SETTINGS_PATHS.some(
      (guarded) => keyPath === guarded || keyPath.startsWith(`${guarded}.`),
    );
    if (isProtected) return [keyPath];
    if (isJsonObject(value)) return protectedPathsInPatch(value, keyPath);
    return PROTECTED_SETTINGS_PATHS.filter((guarded) => guarded.startsWith(`${keyPath}.`));
  });
}

/** Rules between keys. They hold for what is written, never for what is read. */
export function crossFieldIssues(settings: Settings): RecordProblem[] {
  const issues: RecordProblem[] = [];
  const { threadSoftUsd, threadHardUsd } = settings.agent.budgets;
  if (threadSoftUsd > threadHardUsd) {
    issues.push({
      path: "agent.budgets.threadSoftUsd",
      message: "The soft limit must not be above the hard stop",
    });
  }
  const { harnesses, disabledModels } = settings.models;
  for (const preset of HARNESS_IDS) {
    for (const role of HARNESS_ROLES) {
      const selection = harnesses[preset][role];
      if (selection && disabledModels.includes(`${selection.provider}:${selection.modelId}`)) {
        issues.push({
          path: `models.harnesses.${preset}.${role}`,
          message: `${selection.modelId} is turned off in Enabled models`,
        });
      }
    }
  }
  return issues;
}

function join(path: string, key: string): string {
  return path === "" ? key : `${path}.${key}`;
}
