import * as v from "valibot";
import { id } from "../rpc/shared/building-blocks.ts";

const text = v.string();
const optionalText = v.optional(text);
const texts = v.optional(v.array(text), []);

export const planStepSchema = v.object({
  /** Kept when the plan is revised. */
  id: text,
  title: text,
  detail: optionalText,
  componentIds: texts,
  testCases: texts,
  /** Steps that must be built first, beyond what the components imply. */
  dependsOn: v.optional(v.array(text)),
  /** The acceptance criteria that this step delivers. */
  requirementIds: v.optional(v.array(text)),
});
export type PlanStep = v.InferOutput<typeof planStepSchema>;

/** An acceptance criterion. */
export const requirementSchema = v.object({
  id: text,
  text: id,
  componentIds: texts,
  testCaseIds: texts,
  status: v.optional(v.picklist(["implemented", "partial", "missing", "unknown"])),
});
export type Requirement = v.InferOutput<typeof requirementSchema>;

export const planFlowKindSchema = v.picklist([
  "triggers",
  "calls",
  "reads",
  "writes",
  "lookup",
  "embeds",
  "connects",
]);
export type PlanFlowKind = v.InferOutput<typeof planFlowKindSchema>;

/** An arrow between two components: qualified names, or `component:` and a component's id. */
export const planFlowSchema = v.object({
  from: id,
  to: id,
  kind: planFlowKindSchema,
  label: optionalText,
});
export type PlanFlow = v.InferOutput<typeof planFlowSchema>;

export const planSchema = v.object({
  status: v.optional(v.picklist(["draft", "approved", "superseded"]), "draft"),
  summary: v.optional(text, ""),
  requirements: v.optional(v.array(requirementSchema), []),
  /** Markdown; diagrams in blocks of the language `mermaid`. */
  approach: v.optional(text, ""),
  steps: v.optional(v.array(planStepSchema), []),
  risks: texts,
  openQuestions: texts,
  rollout: optionalText,
  approvedAt: optionalText,
  plannedBy: optionalText,
  reviewedBy: optionalText,
  flows: v.optional(v.array(planFlowSchema)),
});
export type Plan = v.InferOutput<typeof planSchema>;

export const todoStatusSchema = v.picklist(["pending", "in_progress", "done", "blocked"]);
export type TodoStatus = v.InferOutput<typeof todoStatusSchema>;

export const todoSchema = v.object({
  id: text,
  content: text,
  status: todoStatusSchema,
  componentId: optionalText,
  blockedReason: optionalText,
});
export type Todo = v.InferOutput<typeof todoSchema>;
