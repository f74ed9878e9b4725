/** The user's preferences: one record, whole at any time, because every key has a default. */
import * as v from "valibot";
import { idUpTo, integer, textUpTo } from "../rpc/shared/building-blocks.ts";
import { pushPolicySchema } from "../features/change-vocabulary.ts";
import { isJsonObject } from "../json-object.ts";
import { mapOf } from "../map-of.ts";
import { modelKeys, modelSelectionSchema } from "../rpc/shared/model-selection.ts";

export const UI_SCALES = [0.9, 1, 1.1] as const;
/**
 * settings-paths.ts joins these ids and the roles below into a regular expression without escaping
 * them, so keep them to plain letters. A new id also needs its own key under `harnesses`, and a
 * new role one in `harnessRolesSchema`, since both are written out by hand.
 */
export const HARNESS_IDS = ["max", "smart", "economy"] as const;
export const HARNESS_ROLES = ["main", "planner", "builder", "reviewer", "utility"] as const;
export const MAX_SAVED_PROMPTS = 50;
/** The name of a saved prompt, typed after a slash. */
export const SAVED_PROMPT_NAME = /^[a-z][a-z0-9-]{0,29}$/;

export const harnessIdSchema = v.picklist(HARNESS_IDS);
export type HarnessId = v.InferOutput<typeof harnessIdSchema>;
export type HarnessRole = (typeof HARNESS_ROLES)[number];

export const agentModeSchema = v.picklist(["ask", "plan", "build"]);
export type AgentMode = v.InferOutput<typeof agentModeSchema>;

export const onboardingStepSchema = v.picklist([
  "welcome",
  "keys",
  "connect",
  "pick-app",
  "sync",
  "import",
  "done",
]);
export type OnboardingStep = v.InferOutput<typeof onboardingStepSchema>;

/**
 * In this and the helpers below, the default replaces a missing value only. Null is not missing
 * and is refused, except by `orNull`.
 */
const flag = (byDefault: boolean) => v.optional(v.boolean(), byDefault);
const text = (maxLength: number) => v.optional(textUpTo(maxLength), "");
/**
 * Takes fractions, as the default font size of 12.5 needs; `count` takes whole numbers only. Both
 * bounds are inclusive.
 */
const real = (min: number, max: number, byDefault: number) =>
  v.optional(v.pipe(v.number(), v.minValue(min), v.maxValue(max)), byDefault);
const count = (min: number, max: number, byDefault: number) =>
  v.optional(integer(min, max), byDefault);
/**
 * There is no upper bound, so `finite` is what keeps Infinity out. Zero passes.
 */
const usd = v.pipe(v.number(), v.finite(), v.minValue(0));
/**
 * `const T` keeps the options as literals without `as const` at each call. `NoInfer` leaves T to
 * be worked out from the options alone, so a default that isn't among them fails to compile.
 */
const oneOf = <const T extends readonly (string | number)[]>(
  options: T,
  byDefault: NoInfer<T[number]>,
) => v.optional(v.picklist(options), byDefault);
/**
 * A missing value and null both read as null, so the key is there in every parsed record.
 */
const orNull = <S extends v.GenericSchema>(schema: S) => v.optional(v.nullable(schema), null);

/**
 * The name starts with a lower-case letter and has at most 30 characters. The prompt itself may
 * not be empty.
 */
export const savedPromptSchema = v.object({
  name: v.pipe(v.string(), v.regex(SAVED_PROMPT_NAME)),
  description: text(200),
  prompt: idUpTo(20_000),
  /** The mode to switch to before sending; null keeps the current one. */
  mode: orNull(agentModeSchema),
});
export type SavedPrompt = v.InferOutput<typeof savedPromptSchema>;

/** The models that override a preset's own choice, role by role. */
export const harnessRolesSchema = v.object({
  main: orNull(modelSelectionSchema),
  planner: orNull(modelSelectionSchema),
  builder: orNull(modelSelectionSchema),
  reviewer: orNull(modelSelectionSchema),
  utility: orNull(modelSelectionSchema),
});
export type HarnessRoles = v.InferOutput<typeof harnessRolesSchema>;

const appearance = v.object({
  theme: oneOf(["system", "dark", "light"], "system"),
  density: oneOf(["compact", "comfortable"], "compact"),
  uiScale: oneOf(UI_SCALES, 1),
  codeFontSize: real(10, 20, 12.5),
  codeLigatures: flag(false),
  reduceMotion: flag(false),
});

/**
 * Valibot runs a default through the schema it wraps, so `{}` is completed like a stored section.
 * With nothing stored, `harnesses.economy` becomes a record of five roles, each null.
 */
const models = v.object({
  defaultHarness: v.optional(harnessIdSchema, "smart"),
  harnesses: v.optional(
    v.object({
      max: v.optional(harnessRolesSchema, {}),
      smart: v.optional(harnessRolesSchema, {}),
      economy: v.optional(harnessRolesSchema, {}),
    }),
    {},
  ),
  favorites: v.optional(v.array(v.string()), []),
  disabledModels: v.optional(modelKeys(500), []),
  optedInDiscoveredModels: v.optional(modelKeys(200), []),
});

/**
 * Because of the transform, the output type of `viewMode` has only `normal` and `verbose`, though
 * `summary` is still taken as input. The budgets default to 5 and 15 for a thread and to null for
 * the month.
 */
const agent = v.object({
  defaultMode: v.optional(agentModeSchema, "build"),
  defaultPushPolicy: v.optional(pushPolicySchema, "ask"),
  viewMode: v.optional(
    v.pipe(
      v.picklist(["normal", "verbose", "summary"]),
      // "summary" was a mode once; records that hold it stay readable.
      v.transform((mode) => (mode === "summary" ? "normal" : mode)),
    ),
    "normal",
  ),
  sendKey: oneOf(["enter", "mod-enter"], "enter"),
  suggestPrompts: flag(true),
  autoCompactAt: real(0.5, 0.98, 0.9),
  budgets: v.optional(
    v.object({
      threadSoftUsd: v.optional(usd, 5),
      threadHardUsd: v.optional(usd, 15),
      monthlyUsd: orNull(usd),
    }),
    {},
  ),
  crossLabReview: oneOf(["off", "manual", "before-ship"], "manual"),
  planReview: oneOf(["auto", "off"], "auto"),
  buildReview: oneOf(["auto", "off"], "auto"),
  autoApply: flag(true),
  autoApplyScope: oneOf(["auto-only", "all"], "auto-only"),
  autoApplySeverity: oneOf(["high", "high-medium", "all"], "high-medium"),
  autoApplyMaxPasses: oneOf([1, 2, 3], 2),
  stepBuild: oneOf(["auto", "off"], "auto"),
  instructions: v.optional(
    v.object({
      standards: text(20_000),
      planner: text(10_000),
      builder: text(10_000),
      reviewer: text(10_000),
    }),
    {},
  ),
  savedPrompts: v.optional(v.pipe(v.array(savedPromptSchema), v.maxLength(MAX_SAVED_PROMPTS)), []),
});

/**
 * The three intervals accept 0, whereas `maxParallelPushes` and `keepDsSnapshots` start at 1.
 * `reuseReadSeconds` takes just the four listed values, so 30 is refused. `agentRuns` and
 * `activityData` have free keys; settings-paths.ts lists them among the maps from which a patch
 * removes an entry with null.
 */
const zoho = v.object({
  agentRuns: v.optional(mapOf(v.boolean()), {}),
  activityData: v.optional(mapOf(v.boolean()), {}),
  updateStrategy: oneOf(["auto", "captured", "editor", "guided"], "auto"),
  maxParallelPushes: count(1, 5, 3),
  mirrorRoot: orNull(v.string()),
  keepDsSnapshots: count(1, 500, 30),
  autoSyncMinutes: count(0, 1440, 240),
  autoRefreshMinutes: count(0, 1440, 15),
  syncOnOpenIfOlderThanHours: count(0, 720, 24),
  push: v.optional(v.object({ reuseReadSeconds: oneOf([0, 15, 60, 300], 15) }), {}),
  timestampHeader: v.optional(
    v.object({
      enabled: flag(false),
      template: v.optional(v.string(), "// Torvel Updated: {datetime}"),
      timeZone: orNull(v.string()),
    }),
    {},
  ),
});

const notifications = v.object({
  os: flag(true),
  sound: flag(false),
  onlyWhenUnfocused: flag(true),
  dockBadge: flag(true),
  keepAwake: flag(true),
});

const onboarding = v.object({
  completed: flag(false),
  step: v.optional(onboardingStepSchema, "welcome"),
});

const appSetup = v.object({
  queue: v.optional(v.array(v.string()), []),
  step: oneOf(["sync", "context", "sample"], "sync"),
  sampleAnswered: flag(false),
});

/**
 * The 64 units of `presenceName` hold 32 emoji of two units each. `diagnostics` is among the
 * protected paths, so an ordinary patch may not change it.
 */
const privacy = v.object({
  showSecretPreviews: flag(false),
  crashReports: flag(false),
  teamPresence: flag(true),
  presenceName: text(64),
  diagnostics: flag(false),
});

/**
 * Old records may hold other keys here, such as those in `LEGACY_PROTECTED`. `v.object` drops keys
 * it doesn't name, so they are gone after parsing.
 */
const experimental = v.object({
  zohoMcp: flag(false),
  nativeMessagingBridge: flag(false),
  onePush: flag(true),
});

// A missing section is read as an empty one, so that the defaults inside it apply.
export const settingsSchema = v.object({
  appearance: v.optional(appearance, {}),
  models: v.optional(models, {}),
  agent: v.optional(agent, {}),
  zoho: v.optional(zoho, {}),
  notifications: v.optional(notifications, {}),
  shortcuts: v.optional(mapOf(v.string()), {}),
  onboarding: v.optional(onboarding, {}),
  appSetup: v.optional(appSetup, {}),
  privacy: v.optional(privacy, {}),
  experimental: v.optional(experimental, {}),
});
/**
 * The output type: sections and keys with a default are not optional in it.
 */
export type Settings = v.InferOutput<typeof settingsSchema>;

/**
 * Parses anew on each call, so the caller owns the record and may change it. A default that broke
 * its own schema would make this throw.
 */
export function defaultSettings(): Settings {
  return v.parse(settingsSchema, {});
}

/** What Torvel starts with and returns to: the defaults, in the dark. */
export function torvelDefaults(): Settings {
  // Parses `{ appearance: { theme: "dark" } }`, so the schema's `system` never gets to apply.
  return v.parse(settingsSchema, withThemeDefault({}));
}

/** A stored record from before the theme was kept means the dark one. */
export function withThemeDefault(raw: Record<string, unknown>): Record<string, unknown> {
  // A missing section counts as an empty one and gets the theme, too.
  const stored = "appearance" in raw ? raw["appearance"] : {};
  // A section that isn't an object, such as null, is handed back as it is, so that the schema
  // check can report it. A stored theme is kept whatever its value.
  if (!isJsonObject(stored) || "theme" in stored) return raw;
  // Copies the record and the section; the caller's `raw` stays unchanged.
  return { ...raw, appearance: { ...stored, theme: "dark" } };
}
