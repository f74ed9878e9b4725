import * as v from "valibot";

/** Non-empty text: every id and every identifying name. */
export const id = v.pipe(v.string(), v.nonEmpty("must not be empty"));

/** The method takes nothing: an empty record or null is refused. */
export const noParams = v.undefined("takes no parameters");

/**
 * Parameters that nobody has settled yet: any record, or none. Whoever builds the method puts its
 * real schema here, so a search for this name lists what is still open.
 */
export const unsettledParams = v.optional(v.record(v.string(), v.unknown()));
