import { unsettledParams } from "../shared/building-blocks.ts";

export const providersParams = {
  "providers.list": unsettledParams,
  "providers.setKey": unsettledParams,
  "providers.verifyKey": unsettledParams,
  "providers.removeKey": unsettledParams,
  "providers.setEnabled": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ProvidersResults {}
