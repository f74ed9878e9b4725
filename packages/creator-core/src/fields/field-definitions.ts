/**
 * A planned field as a definition of the application model, with the settings that Creator gives a
 * new field of its type; and back.
 */
import type { FieldType } from "@torvel/contracts/features/change-vocabulary";
import type { FieldSpec } from "@torvel/contracts/features/field-spec";
import { dsQuote, isQuoted, unquote } from "../ds/values.ts";
import type { DsDataType, DsField, DsLookup } from "../model/app-model.ts";
import {
  dsTypeFor,
  FIELD_TYPES,
  isCurrencyType,
  type PlannedField,
  takesChoices,
} from "./field-types.ts";

export { dsTypeFor as dsTypeOf } from "./field-types.ts";

/**
 * Holds only words that differ from the planned type's name. `picklist` and `list` are absent
 * because their meaning depends on the lookup, and words such as `email` are found in
 * `FIELD_TYPES` under the same name.
 */
const SPEC_TYPE_OF_DS: Readonly<Record<string, FieldType>> = {
  radiobuttons: "radio",
  phonenumber: "phone",
  percentage: "percent",
  richtext: "rich_text",
  "upload file": "file",
  grid: "subform",
  plaintext: "notes",
  autonumber: "auto_number",
};

/** The planned type of a model field. What no plan knows reads as text. */
export function fieldTypeOf(def: Pick<DsField, "type" | "lookup">): FieldType {
  // Currencies come first, since their codes are in neither table. So `EUR` gives `currency`,
  // `grid` gives `subform`, and a `picklist` turns into `lookup` only when the definition has one.
  if (isCurrencyType(def.type)) return "currency";
  if (def.type === "picklist") return def.lookup ? "lookup" : "dropdown";
  if (def.type === "list") return def.lookup ? "multi_lookup" : "multiselect";
  // `Object.hasOwn` keeps a word such as `constructor` from being found on the object's prototype.
  if (Object.hasOwn(SPEC_TYPE_OF_DS, def.type)) return SPEC_TYPE_OF_DS[def.type] ?? "text";
  return Object.hasOwn(FIELD_TYPES, def.type) ? (def.type as FieldType) : "text";
}

/**
 * Keyed by the export's words, not by planned types. A word that is missing here, such as `text`
 * or `radiobuttons`, reads as `string`.
 */
const DATA_TYPES: Readonly<Record<string, DsDataType>> = {
  checkboxes: "list",
  number: "bigint",
  autonumber: "bigint",
  decimal: "decimal",
  percentage: "decimal",
  checkbox: "bool",
  date: "date",
  datetime: "datetime",
  time: "time",
  formula: "unknown",
  grid: "rows",
  name: "map",
  address: "map",
  image: "file",
  "upload file": "file",
  section: "none",
  plaintext: "none",
};

/**
 * What a script sees for a new field. The parser reads exports by a wider table of its own, which
 * also knows lookups shown as radio buttons or checkboxes.
 */
export function dataTypeOf(dsType: string, hasLookup: boolean): DsDataType {
  // The lookup matters for two words only: a `picklist` is `record_id` with one and `string`
  // without, a `list` is `record_id_list` or `list`.
  if (isCurrencyType(dsType)) return "decimal";
  if (dsType === "picklist") return hasLookup ? "record_id" : "string";
  if (dsType === "list") return hasLookup ? "record_id_list" : "list";
  return Object.hasOwn(DATA_TYPES, dsType) ? (DATA_TYPES[dsType] ?? "string") : "string";
}

/**
 * Pairs of link name and display name, in the order in which the parts appear in the field.
 */
const NAME_PARTS = [
  ["prefix", "Prefix"],
  ["first_name", "First Name"],
  ["last_name", "Last Name"],
  ["suffix", "Suffix"],
] as const;

/**
 * The link names go into the model exactly as they stand, including the capital in `postal_Code`.
 */
const ADDRESS_PARTS = [
  ["address_line_1", "Address Line 1"],
  ["address_line_2", "Address Line 2"],
  ["district_city", "City / District"],
  ["state_province", "State / Province"],
  ["postal_Code", "Postal Code"],
  ["country", "Country"],
  ["latitude", "latitude"],
  ["longitude", "longitude"],
] as const;

/**
 * One set serves both kinds of field, as their parts share no link name.
 */
const HIDDEN_PARTS = new Set(["prefix", "suffix", "latitude", "longitude"]);

/** The parts of a new name or address field. */
export function compositeParts(type: string): DsField[] {
  // Any type but `name` gets the parts of an address, so callers must check the type first, as
  // `fieldSpecToDef` does. Each part uses its link name as its type too.
  const parts = type === "name" ? NAME_PARTS : ADDRESS_PARTS;
  return parts.map(([linkName, displayName]) => ({
    linkName,
    type: linkName,
    displayName,
    dataType: "string",
    mandatory: false,
    unique: false,
    ...(linkName === "prefix" && { choices: ["Mr.", "Mrs.", "Ms.", "Dr."] }),
    flags: hiddenWhen(HIDDEN_PARTS.has(linkName)),
    extra: {},
  }));
}

/**
 * A part that isn't hidden carries no flag at all instead of `visibility: true`.
 */
function hiddenWhen(hidden: boolean): DsField["flags"] {
  return hidden ? { visibility: false } : {};
}

/** The lines of a rich-text field's toolbar block. */
export const RICHTEXT_TOOLBAR = [
  "style, strike-through, indent, font-color, background-color, remove-formatting, alignment, link",
  "font-size : {1, 2, 3, 4, 5, 6, 7},",
  'font-family : {"Lato", "OpenSans", "Serif", "Tinos"}',
] as const;

const ALL_DAYS = "0,1,2,3,4,5,6";

/**
 * The values are in the export's own notation, so a time format has its double quotes inside the
 * text. The toolbar's lines are joined by blanks into a single setting.
 */
const IMPLIED_EXTRAS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  datetime: { timedisplayoptions: '"hh:mm:ss"', alloweddays: ALL_DAYS },
  date: { alloweddays: ALL_DAYS },
  time: { timedisplayoptions: '"hh:mm:ss"' },
  image: {
    source: "file,camera",
    "aspect ratio": "original",
    camera: "primary",
    "show gallery": "true",
    "switch camera": "true",
  },
  "upload file": { browse: "local_drive" },
  richtext: { height: "200px", toolbar: "enable", "toolbar items": RICHTEXT_TOOLBAR.join(" ") },
  address: { capture_coordinates: "false", adjust_using_map: "false" },
};

/** The settings that Creator gives a new field of a type. */
export function impliedExtras(dsType: string): Record<string, string> {
  // Currency codes are tested by their form, since the table has no entry for them.
  if (isCurrencyType(dsType)) return { format: "commadotwestern" };
  // Hands out a copy, so that a caller who changes the result doesn't change the settings of later
  // fields.
  return Object.hasOwn(IMPLIED_EXTRAS, dsType) ? { ...IMPLIED_EXTRAS[dsType] } : {};
}

/**
 * Types whose default is a quoted literal. Defaults of the others, such as numbers and decision
 * boxes, are written bare.
 */
const QUOTED_DEFAULT: ReadonlySet<FieldType> = new Set<FieldType>([
  "text",
  "textarea",
  "email",
  "phone",
  "url",
  "dropdown",
  "radio",
  "rich_text",
  "date",
  "datetime",
  "time",
]);

/** A planned default as the export writes it. */
export function initialValueOf(spec: Pick<FieldSpec, "type" | "defaultValue">): string | undefined {
  // An empty default counts as none, while the text `0` is kept. A default that already has quotes
  // isn't quoted twice: `New` on a text field gains quotes, `5` on a number field stays `5`.
  const value = spec.defaultValue;
  if (!value) return undefined;
  return QUOTED_DEFAULT.has(spec.type) && !isQuoted(value) ? dsQuote(value) : value;
}

/**
 * Optional members are spread in only when they apply, so a missing one is absent and not present
 * as undefined. A display name equal to the link name is left out. Choice fields get a list even
 * without planned choices, and a formula field without a formula gets the two quotes of an empty
 * text.
 */
export function fieldSpecToDef(spec: PlannedField): DsField {
  const type = dsTypeFor(spec);
  const lookup = lookupOf(spec);
  const initialValue = initialValueOf(spec);
  return {
    linkName: spec.linkName,
    type,
    ...(spec.displayName &&
      spec.displayName !== spec.linkName && { displayName: spec.displayName }),
    dataType: dataTypeOf(type, lookup !== undefined),
    mandatory: spec.mandatory ?? false,
    unique: spec.unique ?? false,
    ...(takesChoices(spec.type) && { choices: [...(spec.choices ?? [])] }),
    ...(lookup && { lookup }),
    ...(spec.type === "formula" && { formula: spec.formula ?? '""' }),
    ...(initialValue !== undefined && { initialValue }),
    ...(spec.helpText && { description: { type: "help_text", message: spec.helpText } }),
    ...((spec.type === "name" || spec.type === "address") && {
      subfields: compositeParts(spec.type),
    }),
    ...(spec.type === "subform" && { subform: { inline: true, fields: [] } }),
    flags: spec.type === "section" ? { visibility: true } : {},
    extra: {
      ...(spec.maxChars !== undefined && { maxchar: String(spec.maxChars) }),
      ...(spec.decimalPlaces !== undefined && { decimalplace: String(spec.decimalPlaces) }),
      ...impliedExtras(type),
    },
  };
}

/**
 * A lookup on a field of any other type is dropped, and `dataTypeOf` then sees none. The display
 * field `Name` is stored as `[Name]`, the form from which `fieldDefToSpec` reads it back.
 */
function lookupOf(spec: PlannedField): DsLookup | undefined {
  if (!spec.lookup || (spec.type !== "lookup" && spec.type !== "multi_lookup")) return undefined;
  const { form, criteria, displayField } = spec.lookup;
  return {
    form,
    ...(criteria && { criteria }),
    ...(displayField && { displayFormat: `[${displayField}]` }),
    sortOrder: "ascending",
    multi: spec.type === "multi_lookup",
  };
}

/**
 * Goes back from definition to plan, but not without loss: subfields, flags, and extras other than
 * the two numbers have no place in the result. Choices are left out when there is a lookup, and a
 * description counts only if it is a help text.
 */
export function fieldDefToSpec(def: DsField): FieldSpec {
  // Takes the first name after a square bracket, so `[First_Name + Last_Name]` gives `First_Name`.
  // Without a display format nothing matches and the member is left out.
  const displayField = /\[\s*([A-Za-z_]\w*)/.exec(def.lookup?.displayFormat ?? "")?.[1];
  const maxChars = finiteNumber(def.extra["maxchar"]);
  const decimalPlaces = finiteNumber(def.extra["decimalplace"]);
  return {
    linkName: def.linkName,
    displayName: def.displayName ?? builderName(def.linkName),
    type: fieldTypeOf(def),
    ...(def.choices && !def.lookup && { choices: [...def.choices] }),
    ...(def.lookup && {
      lookup: {
        form: def.lookup.form,
        ...(displayField && { displayField }),
        ...(def.lookup.criteria && { criteria: def.lookup.criteria }),
      },
    }),
    mandatory: def.mandatory,
    unique: def.unique,
    ...(def.initialValue !== undefined && { defaultValue: unquote(def.initialValue) }),
    ...(def.formula !== undefined && { formula: def.formula }),
    ...(isCurrencyType(def.type) && { currency: def.type }),
    ...(maxChars !== undefined && { maxChars }),
    ...(decimalPlaces !== undefined && { decimalPlaces }),
    ...(def.description?.type === "help_text" &&
      def.description.message && { helpText: def.description.message }),
  };
}

/**
 * Extras are texts: `255` becomes the number 255, while a missing setting or one such as `abc`
 * ends as NaN and gives undefined.
 */
function finiteNumber(setting: string | undefined): number | undefined {
  const value = setting === undefined ? Number.NaN : Number(setting);
  return Number.isFinite(value) ? value : undefined;
}

/** Where a definition departs from a plan in what makes it another field; empty when nowhere. */
export function fieldDifferences(def: DsField, spec: PlannedField): string[] {
  const differences: string[] = [];
  const type = dsTypeFor(spec);
  // Compares the exact word that a new field would get. A dropdown and a lookup are both
  // `picklist`, so this test can't tell them apart; for a planned lookup the form comparison below
  // does, with `-` for a missing form.
  if (def.type !== type) differences.push(`type ${def.type} != ${type}`);
  if (spec.type === "lookup" || spec.type === "multi_lookup") {
    const [live, planned] = [def.lookup?.form ?? "-", spec.lookup?.form ?? "-"];
    if (live !== planned) differences.push(`lookup ${live} != ${planned}`);
  } else if (spec.choices) {
    // Sorts copies, so neither list changes and the order of choices doesn't count, though
    // repeated ones do. JSON keeps `a,b` as one choice apart from `a` and `b` as two.
    const sorted = (choices: readonly string[]): string => JSON.stringify([...choices].sort());
    if (sorted(def.choices ?? []) !== sorted(spec.choices)) differences.push("choices differ");
  }
  // A plan that leaves the setting out means false. The message gives the live value: `mandatory
  // true` says that the field is mandatory and the plan doesn't want it so.
  if (def.mandatory !== (spec.mandatory ?? false)) {
    differences.push(`mandatory ${String(def.mandatory)}`);
  }
  if (def.unique !== (spec.unique ?? false)) differences.push(`unique ${String(def.unique)}`);
  return differences;
}

/** The name that Creator shows for a component without a display name of its own. */
export function builderName(linkName: string): string {
  // Replaces every underscore, so `Order_Line_Items` shows as `Order Line Items`. Capitals stay as
  // they are.
  return linkName.replaceAll("_", " ");
}
