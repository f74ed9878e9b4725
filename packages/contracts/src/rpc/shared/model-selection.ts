import * as v from "valibot";
import { id, textUpTo } from "./building-blocks.ts";

export const providerParam = v.picklist(["anthropic", "openai", "google", "openrouter", "local"]);
export type Provider = v.InferOutput<typeof providerParam>;

/** `mock` is the scripted model of demo and test runs. */
export const modelProviderParam = v.picklist([...providerParam.options, "mock"]);
export type ModelProvider = v.InferOutput<typeof modelProviderParam>;

export const effortSchema = v.picklist(["low", "medium", "high", "xhigh", "max"]);
export type Effort = v.InferOutput<typeof effortSchema>;

/** A model as it is kept. Only a caller's choice must name one. */
export const modelSelectionSchema = v.object({
  provider: modelProviderParam,
  modelId: v.string(),
  effort: v.optional(effortSchema),
});
export type ModelSelection = v.InferOutput<typeof modelSelectionSchema>;

export const modelSelectionParam = v.object({ ...modelSelectionSchema.entries, modelId: id });

/** Models by provider, a colon and the model's id. */
export const modelKeys = (maxLength: number) =>
  v.pipe(v.array(textUpTo(200)), v.maxLength(maxLength));

export function sameSelection(a: ModelSelection, b: ModelSelection): boolean {
  return a.provider === b.provider && a.modelId === b.modelId && a.effort === b.effort;
}
