/** Reads reports: their form, columns, clauses and custom actions. The whole block stays in `raw`. */
import type { DsCustomAction, DsReport, DsReportColumn } from "../model/app-model.ts";
import { type DsGroup, type DsItem, groupInner, itemText, readGroup } from "./items.ts";
import { type DsContext, rangeOf } from "./parse-context.ts";
import { definedOnly, setEntry, unlessEmpty } from "./records.ts";
import { asKeyValue, compactInner, findGroup, normKey, normWs, unquote } from "./values.ts";

/**
 * Has single literal spaces, so it is matched against the output of normWs. `default list
 * All_Orders` gives the flag, the kind `list` and the link name.
 */
const REPORT_HEADER = /^(default )?([A-Za-z_][\w-]*) ([A-Za-z_]\w*)$/i;
/**
 * Has no end anchor: parseReport uses the length of the match to find the filter that may follow
 * the form's name.
 */
const ROWS_HEADER = /^show\s+all\s+rows\s+from\s+([A-Za-z_]\w*)/i;
/**
 * Captures the label with its quotes. The pattern steps over backslash pairs, so an escaped quote
 * inside the label doesn't end it.
 */
const COLUMN_ACTION_HEADER = /^custom\s+action\s+("[^"\\]*(?:\\[^][^"\\]*)*")$/i;
/**
 * Case matters here, unlike in the patterns above: only a lower-case `as` before a closing quoted
 * string splits off a label.
 */
const COLUMN_LABEL = /^([^]*\S)\s+as\s+("[^"\\]*(?:\\[^][^"\\]*)*")$/;

/** Kinds whose structured members don't describe the report. */
const LOSSY_KINDS: ReadonlySet<string> = new Set(["pivottable", "pivotchart"]);

/**
 * An item needs both a matching header and a brace body to become a report; otherwise it is handed
 * to `context.unknown`. Reports keep their source order.
 */
export function parseReportsSection(context: DsContext, items: DsItem[]): DsReport[] {
  const reports: DsReport[] = [];
  for (const item of items) {
    const header = REPORT_HEADER.exec(normWs(item.header));
    if (header && item.body?.kind === "{") {
      const [, isDefault, kind = "", linkName = ""] = header;
      const names = { linkName, kind, isDefault: isDefault !== undefined };
      reports.push(parseReport(context, names, item, item.body));
    } else {
      context.unknown(item, "reports");
    }
  }
  return reports;
}

/**
 * Builds the record by filling in a preset one as the parts are read, in source order. A repeated
 * clause replaces the earlier text, but columns and custom actions add up. Only parts that are
 * recognised reach the structured members; the rest can be found in `raw`, so an unfamiliar part
 * raises no diagnostic.
 */
function parseReport(
  context: DsContext,
  names: Pick<DsReport, "linkName" | "kind" | "isDefault">,
  item: DsItem,
  group: DsGroup,
): DsReport {
  const report: DsReport = {
    ...names,
    displayName: undefined,
    form: undefined,
    criteria: undefined,
    columns: [],
    filters: undefined,
    sortBy: undefined,
    groupBy: undefined,
    customActions: [],
    lossy: LOSSY_KINDS.has(names.kind.toLowerCase()),
    raw: itemText(context.source, item),
    range: rangeOf(context, item),
  };
  for (const part of readGroup(context.source, group)) {
    const rows = ROWS_HEADER.exec(part.header);
    if (rows) {
      // What follows the form's name may hold a bracketed filter. For `show all rows from Orders
      // [Total > 1]`, `rest` is ` [Total > 1]` and the criteria become `Total > 1`; without a
      // group they stay undefined.
      const rest = part.header.slice(rows[0].length);
      const filter = findGroup(rest, "[");
      report.form = rows[1];
      report.criteria = filter ? rest.slice(filter.open + 1, filter.close).trim() : undefined;
      if (part.body?.kind === "(") parseColumns(context, part.body, report);
    } else if (part.body) {
      parseReportGroup(context, part.header, part.body, report);
    } else {
      const setting = asKeyValue(part.header);
      if (setting?.key === "displayname") report.displayName = unquote(setting.value);
    }
  }
  return definedOnly(report);
}

/**
 * Changes `report` in place. A header that matches no case is passed over without a diagnostic.
 */
function parseReportGroup(
  context: DsContext,
  header: string,
  group: DsGroup,
  report: DsReport,
): void {
  // A function rather than a value, so the group's text is compacted only for the clauses that
  // keep it.
  const clause = () => compactInner(groupInner(context.source, group));
  switch (normKey(header)) {
    case "filters":
      report.filters = clause();
      break;
    case "sort by":
      report.sortBy = clause();
      break;
    case "group by":
      report.groupBy = clause();
      break;
    case "custom actions":
      for (const item of readGroup(context.source, group)) {
        if (!item.body) continue;
        // Each action needs an options object of its own, because parseCustomAction writes into
        // the one it is given.
        report.customActions.push(parseCustomAction(context, item.body, unquote(item.header), {}));
      }
      break;
  }
}

/**
 * Splits the parenthesised list in two: `custom action "…"` items with a body join the report's
 * custom actions, and other items with a header become columns.
 */
function parseColumns(context: DsContext, group: DsGroup, report: DsReport): void {
  for (const item of readGroup(context.source, group)) {
    const header = item.header.trim();
    const action = COLUMN_ACTION_HEADER.exec(header)?.[1];
    if (action !== undefined && item.body) {
      const label = unquote(action);
      // Marks an action that stood among the columns, which tells it apart from one in the `custom
      // actions` group.
      const options = { column: "true" };
      report.customActions.push(parseCustomAction(context, item.body, label, options));
      continue;
    }
    if (header === "") continue;
    // Without a label the match is null, so the empty array lets `field` fall back to the whole
    // header and leaves `label` undefined.
    const [, field = header, label] = COLUMN_LABEL.exec(header) ?? [];
    const column: DsReportColumn = { field: normWs(field) };
    if (label !== undefined) column.label = unquote(label);
    if (item.body) column.options = parseColumnOptions(context, item.body);
    report.columns.push(column);
  }
}

/**
 * Turns every option into a string: `width = 10` gives `10`, and a bare `sortable` gives `true`. A
 * group after a setting is appended to its value with a space; a group after a plain word becomes
 * the value itself.
 */
function parseColumnOptions(context: DsContext, group: DsGroup): Record<string, string> {
  const options: Record<string, string> = {};
  for (const item of readGroup(context.source, group)) {
    const setting = asKeyValue(item.header);
    const inner = item.body && compactInner(groupInner(context.source, item.body));
    if (setting) {
      const value = inner === null ? setting.value : `${setting.value} ${inner}`;
      setEntry(options, setting.key, value);
    } else if (item.header !== "") {
      setEntry(options, normKey(item.header), inner ?? "true");
    }
  }
  return options;
}

/**
 * Takes out the workflow and condition and puts every other entry into `options`, which it
 * changes. Without a workflow setting, `workflow` is an empty string.
 */
function parseCustomAction(
  context: DsContext,
  group: DsGroup,
  label: string,
  options: Record<string, string>,
): DsCustomAction {
  let workflow = "";
  let condition: string | undefined;
  for (const item of readGroup(context.source, group)) {
    // An item with a body isn't read as a setting: its header becomes the key and its compacted
    // body the value, as with `message ( … )`.
    const setting = item.body ? null : asKeyValue(item.header);
    if (setting?.key === "workflow") {
      workflow = setting.value;
    } else if (setting?.key === "condition") {
      condition = stripParens(setting.value);
    } else if (setting) {
      setEntry(options, setting.key, setting.value);
    } else if (item.header !== "" || item.body) {
      const inner = item.body ? compactInner(groupInner(context.source, item.body)) : "true";
      setEntry(options, normKey(item.header), inner);
    }
  }
  return definedOnly<DsCustomAction>({ label, workflow, condition, options: unlessEmpty(options) });
}

/** Takes away one pair of parentheses, if it encloses the whole value. */
function stripParens(value: string): string {
  const text = value.trim();
  const group = findGroup(text, "(");
  // The first group must span the whole text. In `(a) && (b)` it closes after `a`, so nothing is
  // removed; `(Status == "Open")` loses its outer pair.
  const enclosed = group?.open === 0 && group.close === text.length - 1;
  return enclosed ? text.slice(1, -1).trim() : text;
}
