/*
 * Checks the calls that read the model catalog, refresh it and change which models are visible.
 */
import * as v from "valibot";
import { noParams } from "../shared/building-blocks.ts";
import { modelKeys, modelProviderParam } from "../shared/model-selection.ts";

/**
 * `models.catalog` without parameters is parsed as `{}`. The lists of `models.setVisibility` are
 * checked one by one, so a key standing in both `disable` and `enable` passes.
 */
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
    disable: v.optional(modelKeys(500)),
    enable: v.optional(modelKeys(500)),
    optIn: v.optional(modelKeys(200)),
    optOut: v.optional(modelKeys(200)),
    resetAffectedRoles: v.optional(v.boolean()),
  }),
  "models.refreshCatalog": noParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ModelsResults {}
