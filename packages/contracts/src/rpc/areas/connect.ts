/*
 * Checks the parameters of the calls that start, follow and cancel a connection; only the start
 * takes any input.
 */
import * as v from "valibot";
import { dataCenterParam } from "../../creator/app-ref.ts";
import { id, noParams } from "../shared/building-blocks.ts";

/**
 * `connect.start` may be called without parameters: undefined becomes `{}`, which passes because
 * each field is optional. Null is still refused.
 */
export const connectParams = {
  "connect.start": v.optional(
    v.object({
      accountId: v.optional(id),
      dc: v.optional(dataCenterParam),
      pairAgain: v.optional(v.boolean()),
      addExtension: v.optional(v.boolean()),
    }),
    {},
  ),
  "connect.copyExtensionFolder": noParams,
  "connect.revealExtensionFolder": noParams,
  "connect.oldCopies": noParams,
  "connect.revealOldCopies": noParams,
  "connect.status": noParams,
  "connect.cancel": noParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ConnectResults {}
