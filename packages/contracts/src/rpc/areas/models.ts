import { unsettledParams } from "../shared/building-blocks.ts";

export const modelsParams = {
  "models.catalog": unsettledParams,
  "models.harnesses": unsettledParams,
  "models.setVisibility": unsettledParams,
  "models.refreshCatalog": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ModelsResults {}
