/*
 * Pins how field types and properties are read, compared and converted. Tables of input and
 * expected result drive the first three tests; the last two go through the conversions, from a
 * planned field to a definition and back again. Plans and live fields share the label "F" by
 * default, so a row spells out just what matters to its case. No differences, as an empty list or
 * an empty text, means that both sides agree.
 */
import { expect, test } from "vitest";
import type { DsField } from "../model/app-model.ts";
import { fieldDefToSpec, fieldDifferences, fieldSpecToDef } from "./field-definitions.ts";
import {
  compareFieldProps,
  describeDifferences,
  fieldTypeFromDs,
  liveFieldLike,
  parseFieldTypeLabel,
  type PlannedField,
} from "./field-types.ts";

/**
 * `more` is spread last, so a case can replace even the label, as the section row does with
 * "Other".
 */
const planned = (type: PlannedField["type"], more: Partial<PlannedField> = {}): PlannedField => ({
  linkName: "F",
  displayName: "F",
  type,
  ...more,
});

// Null is the answer for a blank label and for a word that merely begins like a type, such as
// `textual`.
test("types are read from what people write", () => {
  const labels = {
    URL: { type: "url" },
    INT: { type: "currency", currency: "INT" },
    "**Drop-down**": { type: "dropdown" },
    "Lookup (Customers, multi)": { type: "multi_lookup", lookupForm: "Customers" },
    "Lookup (multi)": { type: "multi_lookup" },
    "Lookup → Orders": { type: "lookup", lookupForm: "Orders" },
    "Currency (EUR)": { type: "currency", currency: "EUR" },
    usd: { type: "currency", currency: "USD" },
    money: { type: "currency" },
    "Multi-line text": { type: "textarea" },
    textual: null,
    timestamp: { type: "datetime" },
    "Phone number": { type: "phone" },
    checkboxes: { type: "checkboxes" },
    Signature: null,
    " ": null,
  };
  for (const [label, guess] of Object.entries(labels)) {
    expect(parseFieldTypeLabel(label), label).toEqual(guess);
  }
});

// A `picklist` with a lookup reads as `lookup`, without one as `dropdown`.
test("a live type tells its planned type, by its lookup where the word is shared", () => {
  const lookup = { form: "Customers" };
  const types = [
    [{ type: "EUR" }, "currency"],
    [{ type: "picklist", lookup }, "lookup"],
    [{ type: "picklist" }, "dropdown"],
    [{ type: "checkboxes", lookup }, "multi_lookup"],
    [{ type: "Upload File" }, "file"],
    [{ type: "signature" }, null],
  ] as const;
  for (const [live, type] of types) expect(fieldTypeFromDs(live)).toBe(type);
});

test("differences between a live field and its plan", () => {
  const live = (type: string, more = {}) => ({ type, displayName: "F", ...more });
  const lookup = { form: "Customers" };
  // Each text reads from live to planned. The empty ones fix what doesn't count: a section's
  // label, blanks around choices, their order and repeats, quotes around a default, and an empty
  // checkbox default against "false".
  const cases: [PlannedField, ReturnType<typeof live>, string][] = [
    [planned("section", { displayName: "Other" }), live("section"), ""],
    [planned("notes"), live("text"), "type Single Line → Add Notes"],
    [
      planned("lookup", { lookup }),
      live("list", { lookup: { ...lookup, multi: true } }),
      "type Lookup (Customers, multi) → Lookup (Customers)",
    ],
    [
      planned("dropdown", { choices: [" A", "B", "B"] }),
      live("picklist", { choices: ["B", "A"] }),
      "",
    ],
    [planned("text", { defaultValue: "Open" }), live("text", { defaultValue: '"Open"' }), ""],
    [planned("checkbox", { defaultValue: "" }), live("checkbox", { defaultValue: "false" }), ""],
    [
      planned("text", { mandatory: true, displayName: "Order Date" }),
      live("text", { displayName: "" }),
      "mandatory false → true; label (unknown) → Order Date",
    ],
  ];
  for (const [spec, field, text] of cases) {
    expect(describeDifferences(compareFieldProps(spec, field))).toBe(text);
  }
});

test("a planned field becomes a definition that agrees with it, and comes back", () => {
  const specs: PlannedField[] = [
    planned("currency", { currency: "eur" }),
    planned("dropdown", { choices: ["A", "B"], defaultValue: "A", maxChars: 100 }),
    planned("text", { defaultValue: '5" pipe \\ 2m' }),
    planned("multi_lookup", { lookup: { form: "Customers", displayField: "Name" } }),
    planned("rich_text", { helpText: "Why", mandatory: true }),
    planned("formula", { formula: "input.A" }),
    planned("name", { displayName: "Full Name", unique: true }),
  ];
  for (const spec of specs) {
    const def = fieldSpecToDef(spec);
    expect(fieldDifferences(def, spec)).toEqual([]);
    expect(compareFieldProps(spec, liveFieldLike(def))).toEqual([]);
    // The match is partial, so the way back may add properties but not lose any. The currency is
    // the exception to an exact return: "eur" comes back as "EUR". Without a currency the spread
    // adds nothing.
    expect(fieldDefToSpec(def)).toMatchObject({
      ...spec,
      ...(spec.currency && { currency: "EUR" }),
    });
  }
});

test("checkboxes with a lookup stay checkboxes in a definition", () => {
  // The lookup is added after the conversion, so `dataType` still comes from the plain checkboxes.
  // A live field with this pair reads as `multi_lookup` instead.
  const def: DsField = {
    ...fieldSpecToDef(planned("checkboxes", { choices: ["A"] })),
    lookup: { form: "Customers", multi: true },
  };
  expect(fieldDefToSpec(def)).toMatchObject({ type: "checkboxes", lookup: { form: "Customers" } });
  expect(def.dataType).toBe("list");
});
