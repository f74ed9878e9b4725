/**
 * What a feature creates, changes or deletes in an application, and the gates and manual steps of its
 * roll-out. Drafted code never stands here: a component names its file in the feature's folder.
 */
import * as v from "valibot";
import { id } from "../rpc/shared/building-blocks.ts";
import { changing, componentBase } from "./component-base.ts";
import { fieldSpecSchema, partialFieldSpecSchema } from "./field-spec.ts";
import { pageComponentSchema } from "./page-component.ts";
import { reportComponentSchema } from "./report-component.ts";
import { verifySpecSchema } from "./verify-spec.ts";
import { fieldConditionSchema } from "./workflow-condition.ts";

const text = v.string();
const optionalText = v.optional(text);

/** The live code that a draft started from. */
export const draftBaseSchema = v.object({
  contentHash: text,
  /** When a sync brought that code. */
  pulledAt: text,
  mirrorCommit: optionalText,
  /** When the draft took this base; it may be later than the sync. */
  adoptedAt: optionalText,
});
export type DraftBase = v.InferOutput<typeof draftBaseSchema>;

export const functionComponentSchema = v.object({
  ...changing("function"),
  qname: id,
  file: text,
  base: v.optional(draftBaseSchema),
  /** Callers are affected. */
  signatureChanged: v.optional(v.boolean()),
});

export const formComponentSchema = v.object({
  ...changing("form"),
  form: v.object({
    linkName: id,
    displayName: id,
    /** It stores no records. */
    stateless: v.optional(v.boolean(), false),
    fields: v.optional(v.array(fieldSpecSchema), []),
  }),
  /** Data to create the form from. */
  csvFile: optionalText,
});

export const fieldComponentSchema = v.object({
  ...changing("field"),
  form: id,
  field: fieldSpecSchema,
  previous: v.optional(partialFieldSpecSchema),
});

export const workflowComponentSchema = v.object({
  ...changing("workflow"),
  name: id,
  displayName: optionalText,
  form: id,
  recordEvent: v.optional(v.picklist(["on add", "on edit", "on add or edit", "on delete"])),
  /** As Creator names it, such as `on validate`. */
  event: text,
  /** The field whose input triggers it. */
  field: optionalText,
  scriptFile: optionalText,
  createDisabled: v.optional(v.boolean(), false),
  /** When a new workflow's script runs; absent means always. */
  criteria: v.optional(fieldConditionSchema),
  /** A condition that is no single comparison; it is always made by hand. */
  criteriaText: v.optional(id),
});

export const scheduleComponentSchema = v.object({
  ...changing("schedule"),
  name: id,
  displayName: optionalText,
  form: optionalText,
  criteria: optionalText,
  /** `yyyy-MM-dd HH:mm:ss`, or the date field of a form. */
  start: text,
  frequency: optionalText,
  timeZone: optionalText,
  scriptFile: optionalText,
  // Unlike a workflow, a schedule would run by itself at once.
  createDisabled: v.optional(v.boolean(), true),
  /** The schedule as the draft saw it. Live differs: somebody else changed it meanwhile. */
  previous: v.optional(v.object({ start: optionalText, frequency: optionalText })),
});

/** A custom action of a form's reports. */
export const actionComponentSchema = v.object({
  ...changing("action"),
  name: id,
  displayName: optionalText,
  form: id,
  reports: v.optional(v.array(text), []),
  executionType: v.optional(
    v.picklist(["for each record", "collection of records"]),
    "for each record",
  ),
  scriptFile: optionalText,
});

/** Always made by hand. */
export const genericWorkflowComponentSchema = v.object({
  ...changing("approval", "blueprint", "batch"),
  name: id,
  form: optionalText,
  /** Markdown that describes the process. */
  spec: v.optional(text, ""),
});

/** The user runs its tests and passes it; then what it unlocks is switched on. */
export const gateComponentSchema = v.object({
  kind: v.literal("gate"),
  ...componentBase,
  title: id,
  tests: v.optional(v.array(v.object({ id: text, text })), []),
  unlocks: v.optional(v.array(text), []),
});

export const manualComponentSchema = v.object({
  kind: v.literal("manual"),
  ...componentBase,
  title: id,
  instructions: text,
  /** Values to copy into Creator; the instructions refer to them. */
  copyValues: v.optional(v.array(v.object({ label: text, value: text })), []),
  creatorUrl: optionalText,
  /** Absent means that the user confirms it. */
  verify: v.optional(verifySpecSchema),
});

export const featureComponentSchema = v.variant("kind", [
  functionComponentSchema,
  formComponentSchema,
  fieldComponentSchema,
  workflowComponentSchema,
  scheduleComponentSchema,
  reportComponentSchema,
  pageComponentSchema,
  actionComponentSchema,
  genericWorkflowComponentSchema,
  gateComponentSchema,
  manualComponentSchema,
]);
export type FeatureComponent = v.InferOutput<typeof featureComponentSchema>;
export type FeatureComponentKind = FeatureComponent["kind"];
export type FeatureComponentOf<Kind extends FeatureComponentKind> = Extract<
  FeatureComponent,
  { kind: Kind }
>;
