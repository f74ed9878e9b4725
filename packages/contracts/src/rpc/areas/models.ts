import * as v from "valibot";
import { noParams, textUpTo } from "../shared/building-blocks.ts";
import { modelProviderParam } from "../shared/model-selection.ts";

/** Each the provider, a colon and the model's id. */
const modelKeys = (maxLength: number) =>
  v.optional(v.pipe(v.array(textUpTo(200)), v.maxLength(maxLength)));

export const modelsParams = {
  "models.catalog": v.optional(
    v.object({
      provider: v.optional(modelProviderParam),
      includeDiscovered: v.optional(v.boolean()),
    }),
    {},
  ),
  "models.harnesses": noParams,
  "models.setVisibility": v.object({
    disable: modelKeys(500),
    enable: modelKeys(500),
    optIn: modelKeys(200),
    optOut: modelKeys(200),
    resetAffectedRoles: v.optional(v.boolean()),
  }),
  "models.refreshCatalog": noParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ModelsResults {}
