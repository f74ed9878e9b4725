/**
 * The value type of a formula field, guessed from its expression: an export doesn't state it.
 * References lead through lookups into other forms, so the final types need all forms.
 */
import type { DsDataType, DsField, DsForm } from "../model/app-model.ts";

/** The type of what a dotted path of field names leads to; null when it leads nowhere. */
type ResolvePath = (path: string[]) => DsDataType | null;

const TYPE_BY_TEXT: readonly [RegExp, DsDataType][] = [
  [/"|\.toString\s*\(/i, "string"],
  [/\.toDate\s*\(/i, "date"],
  [/\.to(?:DateTime|Time)\s*\(/i, "datetime"],
  [/\.(?:toDecimal|round)\s*\(/i, "decimal"],
  [/\.(?:toLong|count|size|length)\s*\(/i, "bigint"],
];

const REFERENCE = /(?<![\w.])([A-Za-z_]\w*(?:\.[A-Za-z_]\w*)*)(\s*\()?/g;

const SYSTEM_VALUES: ReadonlyMap<string, DsDataType> = new Map([
  ["zoho.currentdate", "date"],
  ["zoho.currenttime", "datetime"],
]);

/** Types the formulas of one form by its own fields. */
export function inferFormulaTypes(fields: DsField[]): void {
  const byName = fieldsByName(fields);
  inferTypes(fields, ([first = ""]) => byName.get(first.toLowerCase())?.dataType ?? null);
}

export function inferFormulaTypesAcrossForms(forms: DsForm[]): void {
  const fieldsByForm = new Map(
    forms.map((form) => [form.linkName.toLowerCase(), fieldsByName(form.fields)]),
  );
  for (const form of forms) {
    inferTypes(form.fields, (path) => resolvePath(fieldsByForm, form.linkName, path));
  }
}

function fieldsByName(fields: DsField[]): Map<string, DsField> {
  return new Map(fields.map((field) => [field.linkName.toLowerCase(), field]));
}

function inferTypes(fields: DsField[], resolve: ResolvePath): void {
  const formulas = fields.filter((field) => field.type.toLowerCase() === "formula");
  // The second round lets a formula see the type of a later one.
  for (let round = 0; round < 2; round += 1) {
    for (const field of formulas) {
      if (field.formula === undefined) continue;
      field.dataType = inferExpressionType(field.formula, resolve, field.extra);
    }
  }
}

function resolvePath(
  fieldsByForm: ReadonlyMap<string, Map<string, DsField>>,
  form: string,
  path: string[],
): DsDataType | null {
  let fields = fieldsByForm.get(form.toLowerCase());
  let type: DsDataType | null = null;
  for (const name of path) {
    const field = fields?.get(name.toLowerCase());
    // Exports leave out some parts of composite fields. All of them are texts.
    if (!field) return type === "map" ? "string" : null;
    type = field.dataType;
    if (field.lookup) fields = fieldsByForm.get(field.lookup.form.toLowerCase());
    else if (field.subfields) fields = fieldsByName(field.subfields);
    else return type;
  }
  return type;
}

export function inferExpressionType(
  expression: string,
  resolve: ResolvePath,
  extra: Record<string, string>,
): DsDataType {
  for (const [pattern, type] of TYPE_BY_TEXT) {
    if (pattern.test(expression)) return type;
  }
  const referred = referredTypes(expression, resolve);
  const plain = referred.filter((type) => type !== "record_id" && type !== "record_id_list");
  const types = new Set(plain.length > 0 ? plain : referred);
  const [only] = types;
  if (types.has("string")) return "string";
  if (types.has("decimal")) return "decimal";
  if (types.size === 1 && only === "bigint") return expression.includes("/") ? "decimal" : "bigint";
  if (types.has("datetime")) return "datetime";
  if (types.has("date")) return "date";
  if (types.size === 1 && only) return only;

  if (extra["format"] === "commadotwestern" || extra["decimalplace"] !== undefined)
    return "decimal";
  return extra["display type"] === "text" ? "string" : "unknown";
}

function referredTypes(expression: string, resolve: ResolvePath): DsDataType[] {
  const types: DsDataType[] = [];
  for (const [, chain = "", call] of expression.matchAll(REFERENCE)) {
    const path = chain.replace(/^input\./i, "").split(".");
    // The last name of a call is the method.
    if (call !== undefined) path.pop();
    if (path.length === 0) continue;
    const type = SYSTEM_VALUES.get(path.join(".").toLowerCase()) ?? resolve(path);
    if (type !== null && type !== "unknown" && type !== "none") types.push(type);
  }
  return types;
}
