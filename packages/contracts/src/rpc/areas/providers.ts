import * as v from "valibot";
import { fullAddress, noParams } from "../shared/building-blocks.ts";
import { providerParam } from "../shared/model-selection.ts";

const provider = providerParam;
const LOOPBACK = /^https?:\/\/(127\.0\.0\.1|localhost|\[::1\])(:\d+)?(\/|$)/i;

export const providersParams = {
  "providers.list": noParams,
  "providers.setKey": v.pipe(
    v.object({
      provider,
      key: v.string(),
      baseUrl: v.optional(fullAddress),
      /** Keep the key even when the provider could not be asked about it. */
      saveUnverified: v.optional(v.boolean()),
    }),
    // A key must never be sent to an address that somebody slipped in.
    v.check(
      ({ provider, baseUrl }) =>
        baseUrl === undefined || (provider === "local" && LOOPBACK.test(baseUrl)),
      "baseUrl is only allowed for the local provider and must be a loopback URL",
    ),
  ),
  "providers.verifyKey": v.object({ provider }),
  "providers.removeKey": v.object({ provider }),
  "providers.setEnabled": v.object({ provider, enabled: v.boolean() }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ProvidersResults {}
