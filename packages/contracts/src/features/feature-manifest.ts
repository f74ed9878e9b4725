/** A feature: a planned change to one application. Its folder's manifest holds this record. */
import * as v from "valibot";
import { componentRefParam } from "../creator/component-ref.ts";
import { id, integer } from "../rpc/shared/building-blocks.ts";
import { dataCenterSchema, featureStatusSchema, pushPolicySchema } from "./change-vocabulary.ts";
import { featureComponentSchema } from "./feature-components.ts";
import { featureDisplayIdSchema } from "./feature-display-id.ts";
import { planSchema, todoSchema } from "./feature-plan.ts";

const text = v.string();
const optionalText = v.optional(text);

export const featureKindSchema = v.picklist(["feature", "enhancement", "fix", "review"]);
export type FeatureKind = v.InferOutput<typeof featureKindSchema>;

export const featureSourceSchema = v.picklist([
  "agent",
  "manual",
  "legacy-folder",
  "extension",
  "bundle-json",
  "chat-promotion",
]);
export type FeatureSource = v.InferOutput<typeof featureSourceSchema>;

export const featureManifestSchema = v.object({
  schemaVersion: v.literal(1),
  id,
  /** Sorts features; an enhancement shares its parent's. */
  number: integer(0),
  displayId: v.optional(featureDisplayIdSchema),
  kind: v.optional(featureKindSchema, "feature"),
  parentFeatureId: optionalText,
  /** Names the folder, after the display id. */
  slug: id,
  title: id,
  summary: v.optional(text, ""),
  status: v.optional(featureStatusSchema, "draft"),
  app: v.object({ dc: dataCenterSchema, owner: text, app: text }),
  createdAt: text,
  updatedAt: text,
  pushPolicy: v.optional(pushPolicySchema, "ask"),
  components: v.optional(v.array(featureComponentSchema), []),
  /** Context for the feature's agent threads; never shipped. */
  references: v.optional(v.array(componentRefParam), []),
  quickLinks: v.optional(v.array(v.object({ name: text, url: text })), []),
  plan: v.optional(planSchema),
  todos: v.optional(v.array(todoSchema), []),
  provenance: v.optional(
    v.object({
      source: featureSourceSchema,
      importedFrom: optionalText,
      legacyDialect: optionalText,
      importedAt: optionalText,
    }),
    { source: "manual" },
  ),
  /** The last run that shipped it with every check matching. */
  shipped: v.optional(v.object({ at: text, runId: text, target: text })),
});
export type FeatureManifest = v.InferOutput<typeof featureManifestSchema>;
