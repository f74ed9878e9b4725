/**
 * Creator names a field's type in three ways: the word in the `.ds` export (`picklist`), the label in
 * the form builder ("Drop Down") and the type of a planned field (`dropdown`). This table ties them
 * together; the functions translate, and compare a planned field with a live one.
 */
import type { FieldType } from "@torvel/contracts/features/change-vocabulary";
import type { FieldSpec } from "@torvel/contracts/features/field-spec";
import { unquote } from "../ds/values.ts";
import type { DsField } from "../model/app-model.ts";

interface FieldTypeRow {
  /** What the form builder calls it. */
  label: string;
  /** Words of the export; the first is the one that a new field gets. */
  ds: readonly [string, ...string[]];
}

/** In an order that counts: a type of the export belongs to the first row that has its word. */
export const FIELD_TYPES: Readonly<Record<FieldType, FieldTypeRow>> = {
  text: { label: "Single Line", ds: ["text"] },
  textarea: { label: "Multi Line", ds: ["textarea"] },
  email: { label: "Email", ds: ["email"] },
  phone: { label: "Phone", ds: ["phonenumber", "phone"] },
  url: { label: "URL", ds: ["url"] },
  number: { label: "Number", ds: ["number"] },
  decimal: { label: "Decimal", ds: ["decimal"] },
  percent: { label: "Percent", ds: ["percentage", "percent"] },
  // A currency field's word is its currency's code.
  currency: { label: "Currency", ds: ["USD"] },
  date: { label: "Date", ds: ["date"] },
  datetime: { label: "Date-Time", ds: ["datetime"] },
  time: { label: "Time", ds: ["time"] },
  checkbox: { label: "Decision Box", ds: ["checkbox"] },
  dropdown: { label: "Drop Down", ds: ["picklist"] },
  radio: { label: "Radio", ds: ["radiobuttons", "radio"] },
  multiselect: { label: "Multi Select", ds: ["list"] },
  checkboxes: { label: "Checkboxes", ds: ["checkboxes"] },
  lookup: { label: "Lookup", ds: ["picklist"] },
  multi_lookup: { label: "Lookup", ds: ["list", "checkboxes"] },
  formula: { label: "Formula", ds: ["formula"] },
  rich_text: { label: "Rich Text", ds: ["richtext"] },
  name: { label: "Name", ds: ["name"] },
  address: { label: "Address", ds: ["address"] },
  file: { label: "File Upload", ds: ["upload file", "upload", "file"] },
  image: { label: "Image", ds: ["image"] },
  subform: { label: "Subform", ds: ["grid"] },
  section: { label: "Section", ds: ["section"] },
  notes: { label: "Add Notes", ds: ["plaintext"] },
  auto_number: { label: "Auto Number", ds: ["autonumber"] },
  users: { label: "Users", ds: ["users", "user"] },
};

/** Fields that shape the form and hold no data. */
export const LAYOUT_FIELD_TYPES: ReadonlySet<FieldType> = new Set<FieldType>(["section", "notes"]);

/** Stands where the live label of a field can't be read. */
export const UNKNOWN_LABEL = "(unknown)";

const CHOICE_TYPES: ReadonlySet<FieldType> = new Set<FieldType>([
  "dropdown",
  "radio",
  "multiselect",
  "checkboxes",
]);

/** Whether a field of this type carries a list of choices. */
export function takesChoices(type: FieldType): boolean {
  return CHOICE_TYPES.has(type);
}

/** Whether a type of the export is a currency's code, such as `USD`. */
export function isCurrencyType(dsType: string): boolean {
  return /^[A-Z]{3}$/.test(dsType);
}

/** A field of the live application, as far as the comparison needs it. */
export interface LiveFieldFacts {
  /** As the export writes it. */
  type: string;
  choices?: string[];
  lookup?: { form: string; multi?: boolean; displayField?: string };
  mandatory?: boolean;
  unique?: boolean;
  /** Absent or blank when it can't be read. */
  displayName?: string;
  /** As the export writes it, maybe quoted. */
  defaultValue?: string;
  helpText?: string;
}

/** A field spec as code writes it: what is left out is false. */
export type PlannedField = Omit<FieldSpec, "mandatory" | "unique"> &
  Partial<Pick<FieldSpec, "mandatory" | "unique">>;

type TypedField = Pick<FieldSpec, "type" | "lookup" | "currency">;

/** What the form builder shows for a planned field. */
export function fieldTypeLabel(spec: TypedField): string {
  const { label } = FIELD_TYPES[spec.type];
  switch (spec.type) {
    case "lookup":
      return spec.lookup ? `${label} (${spec.lookup.form})` : label;
    case "multi_lookup":
      return spec.lookup ? `${label} (${spec.lookup.form}, multi)` : `${label} (multi)`;
    case "currency":
      return `${label} (${spec.currency ?? "USD"})`;
    default:
      return label;
  }
}

/**
 * The export's word for a field to create. A code is turned to upper case, since only three capitals
 * are read as a currency.
 */
export function dsTypeFor(spec: Pick<FieldSpec, "type" | "currency">): string {
  if (spec.type === "currency" && spec.currency) return spec.currency.toUpperCase();
  return FIELD_TYPES[spec.type].ds[0];
}

type TypedLiveField = Pick<LiveFieldFacts, "type" | "lookup">;

export function dsTypeMatches(spec: TypedField, live: TypedLiveField): boolean {
  const type = live.type.trim();
  const word = type.toLowerCase();
  switch (spec.type) {
    case "currency":
      return isCurrencyType(type) && (!spec.currency || spec.currency.toUpperCase() === type);
    case "dropdown":
      return word === "picklist" && !live.lookup;
    case "lookup":
      return word === "picklist" && live.lookup !== undefined && !live.lookup.multi;
    case "multi_lookup":
      return (word === "list" || word === "checkboxes") && live.lookup !== undefined;
    case "multiselect":
      return word === "list" && !live.lookup;
    case "checkboxes":
      return word === "checkboxes" && !live.lookup;
    default:
      return FIELD_TYPES[spec.type].ds.includes(word);
  }
}

/** The planned type that a live field corresponds to; null for a type that can't be planned. */
export function fieldTypeFromDs(live: TypedLiveField): FieldType | null {
  const type = live.type.trim();
  if (isCurrencyType(type)) return "currency";
  const word = type.toLowerCase();
  if (word === "picklist") return live.lookup ? "lookup" : "dropdown";
  if (word === "list") return live.lookup ? "multi_lookup" : "multiselect";
  if (word === "checkboxes") return live.lookup ? "multi_lookup" : "checkboxes";
  for (const [fieldType, row] of Object.entries(FIELD_TYPES) as [FieldType, FieldTypeRow][]) {
    if (row.ds.some((dsWord) => dsWord.toLowerCase() === word)) return fieldType;
  }
  return null;
}

export interface FieldTypeGuess {
  type: FieldType;
  /** Of a currency, when the label names one. */
  currency?: string;
  /** Of a lookup, when the label names one. */
  lookupForm?: string;
}

/** What people write for a type, tried in this order on a label in lower case. */
const LABEL_PATTERNS: readonly (readonly [string, FieldType])[] = [
  ["single[\\s-]*line|text|string|varchar|char", "text"],
  ["multi[\\s-]*line|textarea|long text", "textarea"],
  ["e-?mail", "email"],
  ["phone ?number|phone", "phone"],
  ["url|link|website", "url"],
  ["number|integer|int|bigint|smallint|long|whole number", "number"],
  ["decimal|float", "decimal"],
  ["percent|percentage", "percent"],
  ["currency|money|usd|eur|gbp|cad|aud|inr", "currency"],
  ["date[\\s-]*time|timestamp", "datetime"],
  ["date", "date"],
  ["time", "time"],
  ["decision[\\s-]*box|checkbox|boolean|bool|yes/no|toggle", "checkbox"],
  ["drop[\\s-]*down|picklist|select|single select|choice", "dropdown"],
  ["radio ?buttons?|radio", "radio"],
  ["multi[\\s-]*select|multiple select|list", "multiselect"],
  ["checkboxes", "checkboxes"],
  ["look[\\s-]*up|relation|reference", "lookup"],
  ["formula", "formula"],
  ["rich[\\s-]*text", "rich_text"],
  ["name", "name"],
  ["address", "address"],
  ["file[\\s-]*upload|upload|file|attachment", "file"],
  ["image|photo", "image"],
  ["sub[\\s-]*form|grid", "subform"],
  ["section", "section"],
  ["(?:add )?notes?|plain ?text", "notes"],
  ["auto[\\s-]*number", "auto_number"],
  ["users?", "users"],
];

const LABEL_TABLE = LABEL_PATTERNS.map(
  ([words, type]) => [new RegExp(`^(?:${words})(?![a-z0-9_])`), type] as const,
);

/** Reads a type from what a person wrote, such as "Lookup (Customers, multi)". */
export function parseFieldTypeLabel(label: string): FieldTypeGuess | null {
  const written = label.trim();
  if (written === "") return null;
  if (isCurrencyType(written) && written !== "URL") return { type: "currency", currency: written };
  const plain = written.toLowerCase().replace(/[`*]/g, "").trim();
  const type = LABEL_TABLE.find(([pattern]) => pattern.test(plain))?.[1];
  if (!type) return null;
  if (type === "currency") return currencyGuess(written);
  if (type === "lookup") return lookupGuess(written);
  return { type };
}

function currencyGuess(written: string): FieldTypeGuess {
  const code =
    /\b[A-Z]{3}\b/.exec(written.replace(/^currency\b/i, ""))?.[0] ??
    /^(?:usd|eur|gbp|cad|aud|inr)\b/i.exec(written)?.[0].toUpperCase();
  return { type: "currency", ...(code && { currency: code }) };
}

function lookupGuess(written: string): FieldTypeGuess {
  // "(multi)" tells how many records a lookup without a form takes; it names no form.
  const named =
    /\(\s*(?!multi\s*\))([A-Za-z_]\w*)\s*(?:,[^)]*)?\)|(?:→|->|to)\s*([A-Za-z_]\w*)/.exec(written);
  const lookupForm = named?.[1] ?? named?.[2];
  const multi = /\bmulti|\bmany\b|\blist\b|checkboxes/i.test(written);
  return { type: multi ? "multi_lookup" : "lookup", ...(lookupForm && { lookupForm }) };
}

/** A field's readable label; absent when the live application has none that can be read. */
export function liveLabelOf(field: {
  linkName: string;
  displayName?: unknown;
}): string | undefined {
  if (field.displayName === undefined) return field.linkName;
  return knownLabel(field.displayName) ? field.displayName : undefined;
}

/** A model field as the comparison sees it. */
export function liveFieldLike(field: DsField): LiveFieldFacts {
  const displayName = liveLabelOf(field);
  const help = field.description;
  return {
    type: field.type,
    ...(field.choices && { choices: field.choices }),
    ...(field.lookup && { lookup: { form: field.lookup.form, multi: field.lookup.multi } }),
    mandatory: field.mandatory,
    unique: field.unique,
    ...(displayName !== undefined && { displayName }),
    ...(field.initialValue && { defaultValue: field.initialValue }),
    ...(help && help.type !== "none" && help.message && { helpText: help.message }),
  };
}

export interface FieldDifference {
  property: "type" | "choices" | "lookup" | "mandatory" | "unique" | "label" | "default" | "help";
  /** The live value. */
  before: string;
  /** The planned value. */
  after: string;
  /** The live label can't be read, so nobody knows whether it differs. */
  unknown?: true;
}

/** The properties in which a live field departs from its plan; empty when it fits. */
export function compareFieldProps(spec: PlannedField, live: LiveFieldFacts): FieldDifference[] {
  const differences: FieldDifference[] = [];
  const compare = (
    property: FieldDifference["property"],
    before: string,
    after: string,
    same = before === after,
  ): void => {
    if (!same) differences.push({ property, before, after });
  };

  compare("type", liveTypeLabel(live), fieldTypeLabel(spec), dsTypeMatches(spec, live));
  if (LAYOUT_FIELD_TYPES.has(spec.type)) return differences;

  if (takesChoices(spec.type) && spec.choices) {
    const choices = live.choices ?? [];
    compare(
      "choices",
      choices.join(", "),
      spec.choices.join(", "),
      comparableChoices(choices) === comparableChoices(spec.choices),
    );
  }
  if ((spec.type === "lookup" || spec.type === "multi_lookup") && spec.lookup) {
    const form = live.lookup?.form ?? "";
    compare(
      "lookup",
      form || "(none)",
      spec.lookup.form,
      form.toLowerCase() === spec.lookup.form.toLowerCase(),
    );
  }
  compare("mandatory", String(live.mandatory ?? false), String(spec.mandatory ?? false));
  compare("unique", String(live.unique ?? false), String(spec.unique ?? false));

  const label = normLabel(spec.displayName);
  if (knownLabel(live.displayName)) compare("label", normLabel(live.displayName), label);
  else differences.push({ property: "label", before: UNKNOWN_LABEL, after: label, unknown: true });

  if (spec.defaultValue !== undefined) {
    const before = defaultOf(live.defaultValue ?? "", spec.type);
    compare(
      "default",
      before,
      spec.defaultValue,
      before === defaultOf(spec.defaultValue, spec.type),
    );
  }
  if (spec.helpText !== undefined) {
    const before = live.helpText ?? "";
    compare("help", before, spec.helpText, norm(before) === norm(spec.helpText));
  }
  return differences;
}

function liveTypeLabel(live: LiveFieldFacts): string {
  const type = fieldTypeFromDs(live);
  if (!type) return live.type;
  return fieldTypeLabel({
    type,
    currency: live.type.trim(),
    ...(live.lookup && { lookup: { form: live.lookup.form } }),
  });
}

function comparableChoices(choices: readonly string[]): string {
  return JSON.stringify([...new Set(choices.map(norm))].sort());
}

export function norm(text: string): string {
  return text.trim();
}

export function normLabel(text: string): string {
  return text.trim().replace(/\s+/g, " ");
}

export function knownLabel(value: unknown): value is string {
  return typeof value === "string" && value.trim() !== "";
}

/** A default without its quotes. An unticked decision box is the same as none. */
export function defaultOf(value: string, type: FieldType): string {
  const bare = unquote(value);
  return type === "checkbox" && bare === "false" ? "" : bare;
}

/** The differences in one line, for people. */
export function describeDifferences(differences: readonly FieldDifference[]): string {
  return differences
    .map(({ property, before, after }) => `${property} ${before || "—"} → ${after || "—"}`)
    .join("; ");
}

/** An entry by its key, or by the first key that differs in case only. */
export function lookupCi<T>(
  record: Readonly<Record<string, T>> | null | undefined,
  key: string,
): { key: string; value: T } | null {
  if (!record) return null;
  const found = Object.hasOwn(record, key)
    ? key
    : Object.keys(record).find((candidate) => candidate.toLowerCase() === key.toLowerCase());
  return found === undefined ? null : { key: found, value: record[found] as T };
}
