/**
 * Writes forms, reports and pages as Creator's `.ds` export does, down to its mix of tabs and blanks:
 * Creator's own reader is strict about some of it, so the indents below are copied, not designed.
 */
import { isCurrencyType } from "../fields/field-types.ts";
import { impliedExtras, RICHTEXT_TOOLBAR } from "../fields/field-definitions.ts";
import type {
  DsButton,
  DsCustomAction,
  DsField,
  DsFieldLayout,
  DsForm,
  DsLookup,
  DsPage,
  DsReport,
  DsReportColumn,
} from "../model/app-model.ts";
import { dsQuote } from "./values.ts";

/** The lines of a text being written. */
export class Lines {
  /**
   * An entry may hold line feeds of its own, since `line` stores the text as it is given.
   */
  readonly #lines: string[] = [];

  line(text: string): void {
    this.#lines.push(text);
  }

  /**
   * Puts line feeds between entries and none after the last, so a caller that needs a final one
   * adds it.
   */
  toString(): string {
    return this.#lines.join("\n");
  }
}

export function tabs(count: number): string {
  return "\t".repeat(count);
}

export function spaces(count: number): string {
  return " ".repeat(count);
}

/**
 * An empty list gives `{}`, which `parseList` reads back as no elements. A comma inside a value
 * does no harm, because each value is quoted before the join.
 */
export function quoteList(values: readonly string[]): string {
  return `{${values.map(dsQuote).join(",")}}`;
}

/**
 * The form `Desk` with the criteria `Total > 100` gives `Desk[Total > 100].ID`; without criteria
 * the brackets go too.
 */
export function lookupValues(lookup: Pick<DsLookup, "form" | "criteria">): string {
  return `${lookup.form}${lookup.criteria ? `[${lookup.criteria}]` : ""}.ID`;
}

/** Page markup as the export stores it: escaped like JSON, slashes and all but ASCII too. */
export function encodeDsString(text: string): string {
  // The order matters: `JSON.stringify` doubles backslashes, so slashes get theirs afterwards. The
  // outer quotes are cut off because `emitPage` writes its own. The last pattern works on UTF-16
  // units, so an emoji becomes two escapes.
  return JSON.stringify(text)
    .slice(1, -1)
    .replaceAll("/", "\\/")
    .replace(/[\u007f-\uffff]/g, (unit) => {
      return `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`;
    });
}

const ENTITIES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&apos;",
};

/** Script code placed inside a page's markup. */
export function encodeEntities(text: string): string {
  // One pass over the text, so the `&` of an entity just written isn't escaped again.
  return text.replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);
}

/** A value placed in an HTML attribute. */
export function escapeAttr(text: string): string {
  // An `&apos;` that was already in the text isn't touched here, since its `&` has become `&amp;`
  // by now.
  return encodeEntities(text).replaceAll("&apos;", "&#39;");
}

export const CHOICE_TYPES: ReadonlySet<string> = new Set([
  "picklist",
  "list",
  "radiobuttons",
  "checkboxes",
]);

/** Types whose line starts with four blanks before its tabs. */
const SPACE_TYPES: ReadonlySet<string> = new Set([
  "text",
  "checkbox",
  "datetime",
  "textarea",
  "formula",
  "date",
  "url",
  "plaintext",
  "email",
  "name",
  "percentage",
  "phonenumber",
  "address",
  "upload file",
  "time",
  "image",
  "richtext",
]);

/** Settings that have a fixed place among a type's lines. */
function impliedExtraKeys(dsType: string): ReadonlySet<string> {
  // Keys in this set are held back from the general loop over `authoredExtras`. `emitTypeBlock`
  // writes the ones added below in their own places, so `emitField` would write a key twice if it
  // were missing here.
  const keys = new Set(Object.keys(impliedExtras(dsType)));
  if (CHOICE_TYPES.has(dsType)) keys.add("layout");
  if (dsType === "formula") keys.add("display type").add("format");
  if (dsType === "plaintext") keys.add("value");
  return keys;
}

/** The settings that somebody gave the field, in their order. */
function authoredExtras(field: DsField, more: readonly string[]): [string, string][] {
  const implied = impliedExtraKeys(field.type);
  // `more` names the keys that the caller writes itself: `maxchar` in `emitField`, `width` in
  // `emitSubfield`.
  return Object.entries(field.extra).filter(([key]) => !implied.has(key) && !more.includes(key));
}

/** Fields without a place of their own follow the last section: its row, the column beside it. */
export function resolveLayouts(fields: readonly DsField[]): Required<DsFieldLayout>[] {
  // The row last used, carried from field to field; 0 means that nothing has been placed yet.
  let row = 0;
  return fields.map(({ type, layout }) => {
    const isSection = type === "section";
    // A given row also moves the carried one. Text, text in row 5, text, section therefore come
    // out in rows 1, 5, 5 and 6.
    if (layout?.row !== undefined) row = layout.row;
    else if (isSection || row === 0) row += 1;
    // A column counts only together with a row; given alone, it yields to the default, 0 for a
    // section and 1 for other fields. The width is kept either way.
    const column = layout?.row === undefined ? undefined : layout.column;
    return { row, column: column ?? (isSection ? 0 : 1), width: layout?.width ?? "medium" };
  });
}

/**
 * `base` is the tab depth of the field's name. The line stands one step deeper, either with one
 * more tab or with four blanks in front of `base` tabs.
 */
export function typeLine(field: DsField, base: number): string {
  if (SPACE_TYPES.has(field.type)) return `${spaces(4)}${tabs(base)}type = ${field.type}`;
  // These types end their line with a tab. A picklist does so only when it takes its values from a
  // lookup.
  const tabbed =
    field.type === "list" ||
    field.type === "checkboxes" ||
    (field.type === "picklist" && field.lookup !== undefined);
  return `${tabs(base + 1)}type = ${field.type}${tabbed ? "\t" : ""}`;
}

const T3 = tabs(3);
const T4 = tabs(4);
const T5 = tabs(5);
/**
 * Four blanks in place of the fourth tab, for lines that are siblings of those with `T4`.
 */
const S4T3 = spaces(4) + T3;
const S4T4 = spaces(4) + T4;

/** The type line and the display name, which a currency field has the other way round. */
function emitTypeAndName(w: Lines, field: DsField, base: number): void {
  // A null or empty display name yields no line at all, for currency fields as well.
  const name = `${tabs(base + 1)}displayname = ${dsQuote(field.displayName ?? "")}`;
  const named = Boolean(field.displayName);
  const isCurrency = isCurrencyType(field.type);
  if (named && isCurrency) w.line(name);
  w.line(typeLine(field, base));
  if (named && !isCurrency) w.line(name);
}

/**
 * Writes the name and a bracketed block. The type's own lines come before the authored extras,
 * then follow the description, the flags and the place. `layout` must be complete, as
 * `resolveLayouts` returns it, since nothing is defaulted here.
 */
export function emitField(w: Lines, field: DsField, layout: Required<DsFieldLayout>): void {
  // With both marks the line reads `must have unique Name`, in this order.
  const marks = `${field.mandatory ? "must have " : ""}${field.unique ? "unique " : ""}`;
  w.line(`${T3}${marks}${field.linkName}`);
  w.line(`${T3}(`);
  emitTypeAndName(w, field, 3);
  // Written ahead of the type's lines, and therefore named to `authoredExtras` below so that it
  // doesn't appear twice.
  if (field.extra["maxchar"] !== undefined) w.line(`${T4}maxchar = ${field.extra["maxchar"]}`);
  emitTypeBlock(w, field);
  for (const [key, value] of authoredExtras(field, ["maxchar"])) w.line(`${T4}${key} = ${value}`);
  if (field.description) {
    w.line(`${S4T3}description`);
    w.line(`${S4T3}[`);
    w.line(`${S4T4}type = ${field.description.type}`);
    // The message is quoted and the type is not; a missing message becomes `""`.
    w.line(`${S4T3} \tmessage = ${dsQuote(field.description.message ?? "")}`);
    w.line(`${S4T3}]`);
  }
  if (field.flags["private"] === true) w.line(`${T4}private = true`);
  // This line and the next have a blank between their tabs, and the column line ends in three
  // blanks; an editor that tidies white space would change the output.
  w.line(`\t ${T3}row = ${String(layout.row)}`);
  w.line(`\t ${T3}column = ${String(layout.column)}   `);
  w.line(`${T4}width = ${layout.width}`);
  if (field.flags["personal data"] === true) w.line(`${T4}personal data = true`);
  w.line(`${T3})`);
}

/**
 * Choice and currency types are finished before the switch and return early, so a case for them
 * below would never run.
 */
function emitTypeBlock(w: Lines, field: DsField): void {
  // Writes the stored text unquoted. An empty string still gives a line, while only a missing key
  // gives none.
  const setting = (key: string): void => {
    const value = field.extra[key];
    if (value !== undefined) w.line(`${T4}${key} = ${value}`);
  };
  // Unlike `setting`, this leaves out an empty value. The text is written as it stands, so the
  // quotes of a string must already be in it.
  const initialValue = (): void => {
    if (field.initialValue) w.line(`${T4}initial value = ${field.initialValue}`);
  };

  if (CHOICE_TYPES.has(field.type)) {
    if (field.lookup) {
      const { bidirectional, displayFormat, sortOrder } = field.lookup;
      // A lookup's line has two blanks before the equals sign, a list of choices has one.
      w.line(`${T4}values  = ${lookupValues(field.lookup)}`);
      if (bidirectional) w.line(`${S4T3}bidirectional = ${bidirectional}`);
      if (displayFormat) w.line(`${S4T3}displayformat = ${displayFormat}`);
      if (sortOrder) w.line(`${T4}sortorder = ${sortOrder}`);
    } else {
      w.line(`${T4}values = ${quoteList(field.choices ?? [])}`);
    }
    initialValue();
    setting("layout");
    return;
  }
  if (isCurrencyType(field.type)) {
    setting("format");
    initialValue();
    return;
  }
  switch (field.type) {
    case "section":
      // Only the marked state gets a line: a section says when the flag is true, a formula when it
      // is false.
      if (field.flags["visibility"] === true) w.line(`${T4}visibility = true`);
      break;
    case "formula":
      w.line(`${T4}value =  ${field.formula ?? ""}`);
      if (field.flags["visibility"] === false) w.line(`${T4}visibility = false`);
      setting("display type");
      setting("format");
      break;
    case "datetime":
      initialValue();
      setting("timedisplayoptions");
      setting("alloweddays");
      break;
    case "date":
      initialValue();
      setting("alloweddays");
      break;
    case "time":
      initialValue();
      if (field.extra["timedisplayoptions"] !== undefined) {
        // Ends in a blank, which `setting` would not write.
        w.line(`${T4}timedisplayoptions = ${field.extra["timedisplayoptions"]} `);
      }
      break;
    case "url":
      // A bare mark without a value, spelled with two blanks although the flag's key has one.
      if (field.flags["enable linkname"]) w.line(`${T4}enable  linkname`);
      break;
    case "image":
      if (field.extra["source"] !== undefined) w.line(`${T4}source  = ${field.extra["source"]}`);
      for (const key of ["aspect ratio", "camera", "show gallery", "switch camera"]) setting(key);
      break;
    case "upload file":
      setting("browse");
      break;
    case "plaintext":
      setting("value");
      break;
    case "richtext":
      setting("height");
      setting("toolbar");
      // The bracketed tool list belongs to an enabled toolbar; any other value ends with its own
      // line.
      if (field.extra["toolbar"] === "enable") {
        w.line(`${T4}[`);
        for (const line of RICHTEXT_TOOLBAR) w.line(`${T5}${line}`);
        w.line(`${T4}]`);
      }
      break;
    case "name":
    case "address":
      emitComposite(w, field, 3);
      break;
    case "grid":
      // A grid that shows another form names just that form. An inline one, or one without a form
      // name, lists its own fields, and a grid without a subform adds nothing.
      if (field.subform && !field.subform.inline && field.subform.form) {
        w.line(`${T4}values  = ${field.subform.form}.ID`);
      } else {
        for (const subfield of field.subform?.fields ?? []) emitSubfield(w, subfield);
      }
      break;
    default:
      initialValue();
  }
}

/** A field of a subform that declares its own fields. */
export function emitSubfield(w: Lines, field: DsField): void {
  w.line(`${T4}${field.linkName}`);
  w.line(`${T4}(`);
  emitTypeAndName(w, field, 4);
  // The lookup or the choices decide here, not the type as in `emitTypeBlock`; a lookup wins when
  // both are present.
  if (field.lookup) {
    const { displayFormat, sortOrder } = field.lookup;
    w.line(`${T5}values  = ${lookupValues(field.lookup)}`);
    if (displayFormat) w.line(`${S4T4}displayformat = ${displayFormat}`);
    if (sortOrder) w.line(`${T5}sortorder = ${sortOrder}`);
  } else if (field.choices) {
    w.line(`${T5}values = ${quoteList(field.choices)}`);
  }
  if (isCurrencyType(field.type) && field.extra["format"] !== undefined) {
    w.line(`${T5}format = ${field.extra["format"]}`);
  }
  for (const [key, value] of authoredExtras(field, ["width"])) w.line(`${T5}${key} = ${value}`);
  // The extra setting comes first, then the layout's width, then `medium`. The loop above skips
  // `width` so that it is written once.
  w.line(`${T5}width = ${field.extra["width"] ?? field.layout?.width ?? "medium"}`);
  w.line(`${T4})`);
}

/** The parts of a name or address field. */
export function emitComposite(w: Lines, field: DsField, base: number): void {
  // Five blanks stand before the tabs, and the inner lines put one more tab in front of those
  // blanks.
  const outer = spaces(5) + tabs(base);
  const inner = `\t${outer}`;
  const isAddress = field.type === "address";
  if (isAddress) {
    for (const key of ["capture_coordinates", "adjust_using_map"]) {
      if (field.extra[key] !== undefined) w.line(`${outer}${key} = ${field.extra[key]}`);
    }
  }
  // Address parts have two blanks before `type` and `displayname`, name parts one. The other lines
  // of a part have one in both.
  const gap = isAddress ? "  " : " ";
  for (const part of field.subfields ?? []) {
    const name = dsQuote(part.displayName || part.linkName);
    w.line(`${outer}${part.linkName}`);
    w.line(`${outer}(`);
    w.line(`${inner}${gap}type = ${part.type}`);
    // A name part has no blank after the equals sign: `displayname ="First"`.
    w.line(`${inner}${gap}displayname =${isAddress ? " " : ""}${name}`);
    if (part.flags["visibility"] === false) w.line(`${inner} visibility = false`);
    // Choices are written for name parts only, under `value` rather than `values`.
    if (!isAddress && part.choices) w.line(`${inner} value = ${quoteList(part.choices)}`);
    w.line(`${outer}) `);
  }
}

/**
 * `base` is the depth of the button's name: 4 directly under `actions`, 5 inside an event. An
 * empty display name falls back to the name.
 */
export function emitButton(w: Lines, button: DsButton, base: number): void {
  const inner = spaces(3) + tabs(base + 1);
  w.line(`${tabs(base)}${button.name}`);
  w.line(`${tabs(base)}(`);
  w.line(`${inner}type = ${button.type}`);
  w.line(`${inner}displayname = ${dsQuote(button.displayName || button.name)}`);
  w.line(`${tabs(base)})`);
}

export function emitForm(w: Lines, form: DsForm): void {
  w.line(`${tabs(2)}form ${form.linkName}`);
  w.line(`${tabs(2)}{`);
  if (form.displayName) w.line(`${T3}displayname = ${dsQuote(form.displayName)}`);
  if (form.stateless) w.line(`${T3}store data in zc = false`);
  for (const [key, value] of Object.entries(form.extra)) w.line(`${T3}${key} = ${value}`);
  // An empty message is still written, as `""`; only an undefined one leaves no line.
  if (form.successMessage !== undefined) {
    w.line(`${T3}success message = ${dsQuote(form.successMessage)}`);
  }
  // Resolved for the whole list at once, because a field's row can depend on the fields before it.
  const layouts = resolveLayouts(form.fields);
  for (const [index, field] of form.fields.entries()) {
    const layout = layouts[index];
    if (layout) emitField(w, field, layout);
  }
  // A line that holds a single tab, not an empty one.
  w.line("\t");
  w.line(`${T3}actions`);
  w.line(`${T3}{`);
  // A stateless form has no events: its buttons stand directly under `actions` and come from
  // `onAdd`.
  if (form.stateless) {
    for (const button of form.actions.onAdd) emitButton(w, button, 4);
  } else {
    const events = [
      ["on add", form.actions.onAdd],
      ["on edit", form.actions.onEdit],
    ] as const;
    // Both events get their block even when they have no buttons.
    for (const [event, buttons] of events) {
      w.line(`${T4}${event}`);
      w.line(`${T4}{`);
      for (const button of buttons) emitButton(w, button, 5);
      w.line(`${T4}}`);
    }
  }
  w.line(`${T3}}`);
  w.line(`${tabs(2)}}`);
}

/** A column as reports and layouts list it. */
export function columnText({ field, label }: Pick<DsReportColumn, "field" | "label">): string {
  return label ? `${field} as ${dsQuote(label)}` : field;
}

/** The text of one report, which the model keeps beside the report's structured members. */
export function renderReportBlock(report: Omit<DsReport, "raw">): string {
  // Collects into its own `Lines` and returns the text, where the emitters add to the caller's.
  const w = new Lines();
  w.line(`${tabs(2)}${report.isDefault ? "default " : ""}${report.kind} ${report.linkName}`);
  w.line(`${tabs(2)}{`);
  // Without a display name, `Open_Tasks` is shown as `Open Tasks`.
  const name = report.displayName || report.linkName.replaceAll("_", " ");
  w.line(`${T3}displayName = ${dsQuote(name)}`);
  const rows = `${T3}show all rows from ${report.form ?? ""}`;
  // Criteria have two blanks on either side of their brackets; without them the line ends in four
  // blanks.
  w.line(report.criteria ? `${rows}  [${report.criteria}]  ` : `${rows}    `);
  w.line(`${T3}(`);
  for (const column of report.columns) {
    w.line(T4 + columnText(column));
    const options = Object.entries(column.options ?? {});
    if (options.length > 0) {
      w.line(`${T4}(`);
      for (const [key, value] of options) w.line(`${T5}${key} = ${value}`);
      w.line(`${T4})`);
    }
  }
  w.line(`${T3})`);
  const clauses = [
    ["filters", report.filters],
    ["group by", report.groupBy],
    ["sort by", report.sortBy],
  ] as const;
  for (const [clause, text] of clauses) {
    if (!text) continue;
    w.line(`${T3}${clause}`);
    w.line(`${T3}(`);
    for (const line of text.split("\n")) w.line(`${T4}${line}`);
    w.line(`${T3})`);
  }
  // Those in the column list belong to a column's block, which only the stored text has.
  const menuActions = report.customActions.filter(({ options }) => options?.["column"] !== "true");
  if (menuActions.length > 0) {
    w.line(`${T3}custom actions`);
    w.line(`${T3}(`);
    for (const action of menuActions) emitCustomAction(w, action);
    w.line(`${T3})`);
  }
  w.line(`${tabs(2)}}`);
  return w.toString();
}

function emitCustomAction(w: Lines, action: DsCustomAction): void {
  // These two keys describe the action's place among the columns and are not written as options.
  const options = Object.entries(action.options ?? {}).filter(
    ([key]) => key !== "column" && key !== "column header",
  );
  w.line(`${T4}${dsQuote(action.label)}`);
  w.line(`${T4}(`);
  w.line(`\t  ${T3}workflow = ${action.workflow}`);
  // One-line options come first, then the condition, then options of several lines as blocks. Both
  // loops test for a line feed, so each option is written exactly once.
  for (const [key, value] of options) {
    if (!value.includes("\n")) w.line(`${T4}${key} = ${value}`);
  }
  if (action.condition) w.line(`${T4}condition = (${action.condition})`);
  for (const [key, value] of options) {
    if (!value.includes("\n")) continue;
    w.line(`${T4}${key}`);
    w.line(`${T4}(`);
    for (const line of value.split("\n")) w.line(`${T5}${line}`);
    w.line(`${T4})`);
  }
  w.line(`${T4})`);
}

export function emitPage(w: Lines, page: DsPage): void {
  // A parameter without a type is its bare name, and a page without parameters gets no brackets.
  const params = page.params.map(({ type, name }) => (type ? `${type} ${name}` : name)).join(", ");
  w.line(`${tabs(2)}page ${page.linkName}${params ? `(${params})` : ""}`);
  w.line(`${tabs(2)}{`);
  if (page.displayName !== undefined) w.line(`${T3}displayname = ${dsQuote(page.displayName)}`);
  // The encoding turns line feeds into `\n`, so the whole markup stays on one line. `dsQuote`
  // would leave them as they are.
  w.line(`${T3}Content="${encodeDsString(page.zml)}"`);
  if (page.script !== undefined) {
    w.line(`${T3}script`);
    w.line(`${T3}{`);
    // Blank lines stay empty instead of carrying four tabs.
    for (const line of page.script.split("\n")) w.line(line === "" ? "" : `${T4}${line}`);
    w.line(`${T3}}`);
  }
  w.line(`${tabs(2)}}`);
}
