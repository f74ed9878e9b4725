import * as v from "valibot";
import { mapOf } from "../../map-of.ts";

/** Non-empty text: every id and every identifying name. */
export const id = v.pipe(v.string(), v.nonEmpty("must not be empty"));

/** Lengths count UTF-16 units. */
export const textUpTo = (maxLength: number) => v.pipe(v.string(), v.maxLength(maxLength));
export const idUpTo = (maxLength: number) => v.pipe(id, v.maxLength(maxLength));

/** A whole number; the bounds are inclusive. */
export const integer = (min = -Infinity, max = Infinity) =>
  v.pipe(v.number(), v.integer(), v.minValue(min), v.maxValue(max));

/** An address with its scheme, such as `https:`. */
export const fullAddress = v.pipe(v.string(), v.url("must be a full address"));

/** The method takes nothing: an empty record or null is refused. */
export const noParams = v.undefined("takes no parameters");

/**
 * Parameters that nobody has settled yet: any record, or none. Whoever builds the method puts its
 * real schema here, so a search for this name lists what is still open.
 */
export const unsettledParams = v.optional(mapOf(v.unknown()));
