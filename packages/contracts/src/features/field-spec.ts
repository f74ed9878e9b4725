import * as v from "valibot";
import { id, integer } from "../rpc/shared/building-blocks.ts";
import { fieldTypeSchema } from "./change-vocabulary.ts";

const flag = v.optional(v.boolean(), false);

/** One form field as a feature plans it. Whoever reads a spec takes only what its type has. */
export const fieldSpecSchema = v.object({
  linkName: id,
  displayName: id,
  type: fieldTypeSchema,
  choices: v.optional(v.array(v.string())),
  lookup: v.optional(
    v.object({
      form: v.string(),
      displayField: v.optional(v.string()),
      /** Limits the records that are offered. */
      criteria: v.optional(v.string()),
    }),
  ),
  mandatory: flag,
  unique: flag,
  defaultValue: v.optional(v.string()),
  formula: v.optional(v.string()),
  /** A currency code; absent means `USD`. */
  currency: v.optional(v.string()),
  maxChars: v.optional(integer(1)),
  decimalPlaces: v.optional(integer(0)),
  helpText: v.optional(v.string()),
  /** The section of the form that the field goes into. */
  section: v.optional(v.string()),
  /** The link name of the field before it. */
  afterField: v.optional(v.string()),
});
export type FieldSpec = v.InferOutput<typeof fieldSpecSchema>;

const { mandatory: _mandatory, unique: _unique, ...withoutDefaults } = fieldSpecSchema.entries;

/**
 * Some properties of a field. What is absent stays absent: a default filled in here would show the
 * user a change that nobody made.
 */
export const partialFieldSpecSchema = v.partial(
  v.object({ ...withoutDefaults, mandatory: v.boolean(), unique: v.boolean() }),
);
export type PartialFieldSpec = v.InferOutput<typeof partialFieldSpecSchema>;
