/** Reads forms with their fields and buttons. */
import { isCurrencyType } from "../fields/field-types.ts";
import type {
  DsButton,
  DsDataType,
  DsDescription,
  DsField,
  DsFieldLayout,
  DsForm,
  DsLookup,
} from "../model/app-model.ts";
import { inferFormulaTypes } from "./formula-types.ts";
import { type DsGroup, type DsItem, groupInner, groupText, readGroup } from "./items.ts";
import { type DsContext, rangeOf } from "./parse-context.ts";
import { definedOnly, setEntry } from "./records.ts";
import {
  asKeyValue,
  compactInner,
  findGroup,
  normKey,
  normWs,
  parseList,
  unquote,
} from "./values.ts";

const FORM_HEADER = /^form (\w+)$/i;
/**
 * The order of the prefixes is fixed: "must have unique Email" gives both marks and the name
 * Email, while "unique must have Email" doesn't match.
 */
const FIELD_HEADER = /^(must have )?(unique )?([A-Za-z_]\w*)$/i;

const FLAG_KEYS: ReadonlySet<string> = new Set([
  "private",
  "personal data",
  "visibility",
  "searchable",
  "advanced field search",
  "others option",
]);

/**
 * These types get a subfields list even when no parts are nested in them; it is then empty.
 */
const COMPOSITE_TYPES: ReadonlySet<string> = new Set(["name", "address"]);
/**
 * Decides both the multi mark of a lookup and its data type, so a lookup marked multi outside a
 * grid also gets "record_id_list".
 */
const MULTI_LOOKUP_TYPES: ReadonlySet<string> = new Set(["list", "checkboxes", "multiselect"]);

export function parseFormsSection(context: DsContext, items: DsItem[]): DsForm[] {
  const forms: DsForm[] = [];
  for (const item of items) {
    const linkName = FORM_HEADER.exec(normWs(item.header))?.[1];
    // A form needs a body in curly brackets; an item without one is reported as unknown instead of
    // being dropped silently.
    if (linkName !== undefined && item.body?.kind === "{") {
      forms.push(parseForm(context, linkName, item, item.body));
    } else {
      context.unknown(item, "forms");
    }
  }
  return forms;
}

function parseForm(context: DsContext, linkName: string, item: DsItem, group: DsGroup): DsForm {
  const place = `forms › ${linkName}`;
  // This literal fixes the order of the members in the result. Optional ones start as undefined to
  // hold their place, and definedOnly removes those still unset at the end.
  const form: DsForm = {
    linkName,
    displayName: null,
    successMessage: undefined,
    stateless: false,
    fields: [],
    actions: { onAdd: [], onEdit: [] },
    range: rangeOf(context, item),
    extra: {},
  };
  for (const part of readGroup(context.source, group)) {
    const { body } = part;
    const setting = asKeyValue(part.header);
    if (body) {
      // A function, so that the group's text is cut out only in the branches that store it.
      const text = () => compactInner(groupText(context.source, body));
      const key = normKey(part.header);
      // The kind of bracket separates a field from the buttons: "actions" before a round bracket
      // is a field of that name, before a curly one it holds the buttons.
      if (body.kind === "(" && FIELD_HEADER.test(normWs(part.header))) {
        form.fields.push(parseField(context, part, body, place));
      } else if (body.kind === "{" && key === "actions") {
        parseButtons(context, body, form.actions, `${place} › actions`);
      } else if (setting) {
        // A setting that also has a group keeps both in one entry, the value first and the
        // bracketed text after a blank.
        setEntry(form.extra, setting.key, `${setting.value} ${text()}`);
      } else {
        setEntry(form.extra, key || "(group)", text());
      }
    } else if (!setting) {
      // A bare word such as "hidden" is kept as "true"; a part with neither header nor body leaves
      // no entry.
      if (part.header !== "") setEntry(form.extra, normKey(part.header), "true");
    } else if (setting.key === "displayname") {
      form.displayName = unquote(setting.value);
    } else if (setting.key === "success message") {
      form.successMessage = unquote(setting.value);
    } else if (setting.key === "store data in zc") {
      // Only the value "false", in any letter case, makes the form stateless; without the setting
      // it stays false.
      form.stateless = setting.value.toLowerCase() === "false";
    } else {
      setEntry(form.extra, setting.key, setting.value);
    }
  }
  // Has to wait until the loop has gathered the fields, since a formula may refer to a field that
  // stands below it.
  inferFormulaTypes(form.fields);
  return definedOnly(form);
}

function parseButtons(
  context: DsContext,
  group: DsGroup,
  actions: DsForm["actions"],
  place: string,
): void {
  // The map holds the very arrays of the form's actions, so a push here fills the form and nothing
  // needs to be returned.
  const byEvent = new Map([
    ["on add", actions.onAdd],
    ["on edit", actions.onEdit],
  ]);
  for (const item of readGroup(context.source, group)) {
    const buttons = byEvent.get(normKey(item.header));
    if (buttons && item.body?.kind === "{") {
      for (const button of readGroup(context.source, item.body)) {
        if (button.body) buttons.push(parseButton(context, button, button.body, place));
        else context.unknown(button, place);
      }
    } else if (item.body?.kind === "(") {
      // A form that stores no records lists its buttons without an event.
      actions.onAdd.push(parseButton(context, item, item.body, place));
    } else {
      context.unknown(item, place);
    }
  }
}

function parseButton(context: DsContext, item: DsItem, group: DsGroup, place: string): DsButton {
  // The type stays an empty string when the button doesn't state one.
  const button: DsButton = { name: normWs(item.header), type: "" };
  for (const part of readGroup(context.source, group)) {
    // A part with a body never counts as a setting here, so it is reported as unknown even if its
    // header reads like one.
    const setting = part.body ? null : asKeyValue(part.header);
    if (setting?.key === "type") button.type = setting.value;
    else if (setting?.key === "displayname") button.displayName = unquote(setting.value);
    else context.unknown(part, `${place} › ${button.name}`);
  }
  return button;
}

/** Settings whose place in the field depends on its type, which may follow them. */
interface PendingSettings {
  value?: string;
  lookup?: DsLookup;
  displayformat?: string;
  bidirectional?: string;
  sortorder?: string;
}

function parseField(context: DsContext, item: DsItem, group: DsGroup, formPlace: string): DsField {
  // An absent prefix leaves its group undefined, which is how mandatory and unique are told below.
  // Both callers test the header against the same pattern first, so the empty fallbacks only
  // satisfy the types.
  const [, mustHave, unique, linkName = ""] = FIELD_HEADER.exec(normWs(item.header)) ?? [];
  const place = `${formPlace} › ${linkName}`;
  const nested: DsField[] = [];
  const layout: DsFieldLayout = {};
  const pending: PendingSettings = {};
  const field: DsField = {
    linkName,
    type: "",
    displayName: undefined,
    dataType: "unknown",
    mandatory: mustHave !== undefined,
    unique: unique !== undefined,
    choices: undefined,
    lookup: undefined,
    formula: undefined,
    initialValue: undefined,
    description: undefined,
    subfields: undefined,
    subform: undefined,
    layout: undefined,
    flags: {},
    extra: {},
    range: rangeOf(context, item),
  };

  for (const part of readGroup(context.source, group)) {
    const { body } = part;
    const setting = asKeyValue(part.header);
    if (body) {
      // Takes the group without its outer brackets, unlike the form's own extra entries, which
      // keep them.
      const inner = () => compactInner(groupInner(context.source, body));
      const key = normKey(part.header);
      if (setting) {
        // "toolbar = enable" with a group of a and b gives two entries: toolbar is "enable" and
        // "toolbar items" is "a b".
        setEntry(field.extra, setting.key, setting.value);
        setEntry(field.extra, `${setting.key} items`, inner().replaceAll("\n", " "));
      } else if (key === "description" && body.kind === "[") {
        field.description = parseDescription(context, body, `${place} › description`);
      } else if (body.kind === "(" && FIELD_HEADER.test(normWs(part.header))) {
        // Nested fields are read by the same method and only gathered; whether they are subfields
        // or the columns of a grid depends on the type, which may not be known yet.
        nested.push(parseField(context, part, body, place));
      } else {
        setEntry(field.extra, key || "(group)", inner());
      }
    } else if (setting) {
      applySetting(field, layout, pending, setting.key, setting.value);
    } else if (part.header !== "") {
      // A bare word in a field becomes a flag, whereas in a form it goes to extra.
      setEntry(field.flags, normKey(part.header), true);
    }
  }

  // Must run after the loop, because it reads field.type, and "type" may stand below the settings
  // that depend on it.
  placePending(field, pending, nested);
  if (Object.keys(layout).length > 0) field.layout = orderedLayout(layout);
  return definedOnly(field);
}

function applySetting(
  field: DsField,
  layout: DsFieldLayout,
  pending: PendingSettings,
  key: string,
  value: string,
): void {
  switch (key) {
    case "type":
      field.type = value;
      break;
    case "displayname":
      field.displayName = unquote(value);
      break;
    case "values":
      applyValues(field, pending, value);
      break;
    case "value":
    case "displayformat":
    case "bidirectional":
    case "sortorder":
      // These keys are spelled like the members of PendingSettings, so the key itself picks the
      // member.
      pending[key] = value;
      break;
    case "initial value":
      // Kept as written, quotes included, unlike displayname.
      field.initialValue = value;
      break;
    case "row":
    case "column":
      layout[key] = toInt(value);
      break;
    case "width":
      layout.width = value;
      break;
    default:
      // A key that no case knows still ends up in flags or extra, so its setting stays visible in
      // the model.
      if (FLAG_KEYS.has(key)) field.flags[key] = flagValue(value);
      else setEntry(field.extra, key, value);
  }
}

/** `values` lists the choices, or names the form whose records are offered. */
function applyValues(field: DsField, pending: PendingSettings, value: string): void {
  if (value.startsWith("{")) {
    field.choices = parseList(value);
    return;
  }
  const lookup = parseLookupValues(value);
  if (lookup) {
    const { form, criteria } = lookup;
    // multi is a placeholder here; placePending sets it once the type is known.
    pending.lookup =
      criteria === undefined ? { form, multi: false } : { form, criteria, multi: false };
  }
  // A lookup by ID is fully described by form and criteria. Otherwise the text is kept as well:
  // "Customers.Email" gives a lookup and an extra entry, "Customers.ID + 1" only the entry.
  if (lookup?.field !== "ID") setEntry(field.extra, "values", value);
}

function placePending(field: DsField, pending: PendingSettings, nested: DsField[]): void {
  const type = field.type.toLowerCase();
  const { value, lookup, displayformat, bidirectional, sortorder } = pending;
  if (value !== undefined) {
    // For a formula the value is its expression. Otherwise a list in curly brackets serves as
    // choices unless "values" already gave some, and what remains goes to extra.
    if (type === "formula") field.formula = value;
    else if (value.startsWith("{") && !field.choices) field.choices = parseList(value);
    else setEntry(field.extra, "value", value);
  }

  if (type === "grid") {
    // A grid uses the lookup only for the name of the other form; without one its nested fields
    // are its columns.
    field.subform = lookup
      ? { inline: false, form: lookup.form, fields: [] }
      : { inline: true, fields: nested };
  } else if (lookup) {
    // The spread comes first so that the multi found from the type replaces the placeholder.
    field.lookup = definedOnly<DsLookup>({
      ...lookup,
      multi: MULTI_LOOKUP_TYPES.has(type),
      displayFormat: displayformat,
      bidirectional,
      sortOrder: sortorder,
    });
  }
  if (!field.lookup) {
    // Without a lookup, as in a grid too, these settings have no member of their own and move to
    // extra under their source names.
    Object.assign(field.extra, definedOnly({ displayformat, bidirectional, sortorder }));
  }
  // Needs field.lookup to be settled. A formula gets "unknown" here; parseForm has its type
  // inferred later.
  field.dataType = dataTypeOf(field.type, field.lookup !== undefined);
  const hasParts = COMPOSITE_TYPES.has(type) || (nested.length > 0 && type !== "grid");
  if (hasParts) field.subfields = nested;
}

/**
 * Puts the members in one order, whatever order the source had them in.
 */
function orderedLayout({ row, column, width }: DsFieldLayout): DsFieldLayout {
  return definedOnly<DsFieldLayout>({ row, column, width });
}

function parseDescription(context: DsContext, group: DsGroup, place: string): DsDescription {
  // The type stays "none" when the description doesn't name one.
  const description: DsDescription = { type: "none" };
  for (const item of readGroup(context.source, group)) {
    const setting = item.body ? null : asKeyValue(item.header);
    if (setting?.key === "type") description.type = setting.value;
    else if (setting?.key === "message") description.message = unquote(setting.value);
    else context.unknown(item, place);
  }
  return description;
}

/** Reads `Customers[Active == true].ID`; null when the value is anything else. */
export function parseLookupValues(
  value: string,
): { form: string; criteria?: string; field: string } | null {
  // The match includes blanks after the name, so its length is where a filter or the dot must
  // begin.
  const form = /^([A-Za-z_]\w*)\s*/.exec(value);
  if (!form?.[1]) return null;
  const after = form[0].length;
  // The filter is skipped as a whole, so a dot inside it can't be taken for the field's. In
  // Customers[Kind == "a.ID"].ID the brackets stand at 9 and 24, and the field is read from ".ID"
  // at 25.
  const filter = value.charAt(after) === "[" ? findGroup(value, "[", after) : null;
  // The pattern is anchored at both ends, so anything after the field name, as in "Customers.ID +
  // 1", makes the result null.
  const field = /^\s*\.\s*([A-Za-z_]\w*)$/.exec(value.slice(filter ? filter.close + 1 : after));
  if (!field?.[1]) return null;
  const criteria = filter ? value.slice(filter.open + 1, filter.close).trim() : undefined;
  return definedOnly({ form: form[1], criteria, field: field[1] });
}

/**
 * Keys are lowercase because dataTypeOf lowers the type before looking it up. Types whose result
 * depends on a lookup, such as picklist, are decided there and are absent here.
 */
const DATA_TYPES: Readonly<Record<string, DsDataType>> = {
  number: "bigint",
  autonumber: "bigint",
  decimal: "decimal",
  percentage: "decimal",
  currency: "decimal",
  checkbox: "bool",
  date: "date",
  datetime: "datetime",
  time: "time",
  image: "file",
  "upload file": "file",
  "file upload": "file",
  upload: "file",
  signature: "file",
  audio: "file",
  video: "file",
  grid: "rows",
  name: "map",
  address: "map",
  section: "none",
  plaintext: "none",
  button: "none",
  text: "string",
  textarea: "string",
  email: "string",
  phonenumber: "string",
  url: "string",
  richtext: "string",
  prefix: "string",
  first_name: "string",
  last_name: "string",
  suffix: "string",
  address_line_1: "string",
  address_line_2: "string",
  district_city: "string",
  state_province: "string",
  postal_code: "string",
  country: "string",
  latitude: "string",
  longitude: "string",
  users: "string",
  signature_text: "string",
};

/** The type of the value that a script sees for a field type of the export. */
export function dataTypeOf(type: string, isLookup: boolean): DsDataType {
  // Must see the type in its original case: "USD" is a currency, but "usd" ends as "unknown".
  if (isCurrencyType(type)) return "decimal";
  const word = type.toLowerCase();
  if (word === "picklist" || word === "radiobuttons") return isLookup ? "record_id" : "string";
  if (MULTI_LOOKUP_TYPES.has(word)) return isLookup ? "record_id_list" : "list";
  // hasOwn keeps inherited names out: "constructor" gives "unknown" instead of a member of
  // Object.prototype.
  return Object.hasOwn(DATA_TYPES, word) ? DATA_TYPES[word]! : "unknown";
}

function toInt(value: string): number {
  // parseInt reads leading digits and ignores the rest, so "2x" gives 2, while "y" gives NaN and
  // thus 0.
  const number = parseInt(value, 10);
  return Number.isNaN(number) ? 0 : number;
}

function flagValue(value: string): boolean | string {
  const word = value.toLowerCase();
  // "TRUE" becomes true; a word such as "soon" is returned unchanged.
  return word === "true" || word === "false" ? word === "true" : value;
}
