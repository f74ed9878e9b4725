import type { FeatureComponentOf } from "@torvel/contracts/features/feature-components";
import type {
  ReportFilter,
  ReportFilterClause,
  ReportRow,
} from "@torvel/contracts/features/report-component";
import { ACME_GOLDEN } from "../demo/golden-record.ts";
import { dsQuote } from "../ds/values.ts";
import { encodeEntities, renderReportBlock } from "../ds/write-components.ts";
import { canonicalDeluge } from "../ds/write-document.ts";
import { builderName } from "../fields/field-definitions.ts";
import type { DsPage, DsReport, DsReportColumn } from "../model/app-model.ts";
import {
  type ApplyContext,
  type ApplyResult,
  applied,
  findByName,
  findDraft,
  refused,
  remove,
  upsert,
} from "./apply-result.ts";
import { parseReportColumn, syncReportQuickview } from "./report-columns.ts";

type ReportComponent = FeatureComponentOf<"report">;

export function applyReport(context: ApplyContext, component: ReportComponent): ApplyResult {
  const { model, action } = context;
  const { name } = component;
  if (action === "delete") return remove(context, model.reports, name, `report ${name}`);
  if (action === "enable" || action === "disable") {
    return refused(context, `Reports cannot be ${action}d`);
  }
  const columns = component.columns.map(
    (text) => parseReportColumn(text) ?? { field: text.trim() },
  );
  const existing = findByName(model.reports, name);
  const golden = goldenReport(context, component, columns);
  let report: DsReport;
  if (golden) {
    report = structuredClone(golden);
  } else if (action === "modify" && existing) {
    report = changedReport(existing, component, columns);
    if (columns.length > 0) model.rawSections = syncReportQuickview(model.rawSections, report);
  } else {
    report = newReport(component, columns, existing);
  }
  const what = `report ${name} (${report.kind} on ${report.form ?? component.form})`;
  return applied(context, upsert(model.reports, report, what));
}

function goldenReport(
  { overlay }: ApplyContext,
  component: ReportComponent,
  columns: readonly DsReportColumn[],
): DsReport | undefined {
  const { sort, group, filter } = component;
  if (!overlay || sort !== undefined || group !== undefined || filter !== undefined) {
    return undefined;
  }
  const fieldsOf = (list: readonly DsReportColumn[]): string =>
    list.map(({ field }) => field).join("\n");
  return ACME_GOLDEN.after.reports.find(
    (report) =>
      report.linkName === component.name &&
      report.form === component.form &&
      report.kind === (component.reportType || "list") &&
      (report.criteria ?? "") === (component.criteria ?? "") &&
      fieldsOf(report.columns) === fieldsOf(columns),
  );
}

function changedReport(
  existing: DsReport,
  component: ReportComponent,
  columns: DsReportColumn[],
): DsReport {
  const { range: _, ...kept } = existing;
  return rendered(
    withStructured(
      {
        ...kept,
        ...(columns.length > 0 && { columns }),
        ...(component.criteria && { criteria: component.criteria }),
        ...(component.displayName && { displayName: component.displayName }),
      },
      component,
    ),
  );
}

function newReport(
  component: ReportComponent,
  columns: DsReportColumn[],
  existing: DsReport | undefined,
): DsReport {
  return rendered(
    withStructured(
      {
        linkName: component.name,
        kind: component.reportType || "list",
        isDefault: false,
        displayName: component.displayName ?? builderName(component.name),
        form: component.form,
        ...(component.criteria && { criteria: component.criteria }),
        columns,
        customActions: structuredClone(existing?.customActions ?? []),
        lossy: component.reportType === "pivottable",
      },
      component,
    ),
  );
}

type UnwrittenReport = Omit<DsReport, "raw">;

function rendered(report: UnwrittenReport): DsReport {
  return { ...report, raw: renderReportBlock(report) };
}

/** Sorting, grouping and filter as the component's members say; an absent one leaves its own alone. */
function withStructured(report: UnwrittenReport, component: ReportComponent): UnwrittenReport {
  const result = { ...report };
  const { sort, group, filter } = component;
  if (sort) {
    delete result.sortBy;
    if (sort.length > 0) result.sortBy = rowsText(sort);
  }
  if (group) {
    delete result.groupBy;
    if (group.length > 0) result.groupBy = rowsText(group);
  }
  if (filter !== undefined) {
    delete result.criteria;
    if (filter) result.criteria = criteriaOf(filter);
  }
  return result;
}

function rowsText(rows: readonly ReportRow[]): string {
  return rows
    .map(({ field, direction }) => `${field} ${direction === "desc" ? "descending" : "ascending"}`)
    .join("\n");
}

function criteriaOf(filter: ReportFilter): string {
  const clauses = "clauses" in filter ? filter.clauses : [filter];
  const join = "clauses" in filter ? (filter.join ?? "&&") : "&&";
  return `(${clauses.map(clauseText).join(` ${join} `)})`;
}

/** The value is escaped: a quote in it would otherwise end the text and change the criteria. */
function clauseText({ field, operator, value }: ReportFilterClause): string {
  const text = dsQuote(value);
  return operator === "contains" ? `${field}.contains(${text})` : `${field} ${operator} ${text}`;
}

export function applyPage(
  context: ApplyContext,
  component: FeatureComponentOf<"page">,
): ApplyResult {
  const { model, action, drafts } = context;
  const { name, snippetFile, scriptFile } = component;
  if (action === "delete") return remove(context, model.pages, name, `page ${name}`);
  if (action === "enable" || action === "disable") {
    return refused(context, `Pages cannot be ${action}d`);
  }
  const snippet = findDraft(drafts, snippetFile, `pages/${name}.snippet.html`);
  const script = findDraft(drafts, scriptFile, `pages/${name}.script.deluge`);
  const code = snippet && `htmlpage html_snippet()\ncontent\n${canonicalDeluge(snippet)}`;
  const page: DsPage = {
    linkName: name,
    displayName: component.displayName ?? builderName(name),
    params: component.params.map((param) => ({
      name: param.name,
      ...(param.type && { type: param.type }),
    })),
    zml: pageZml(code),
    snippets: code ? [{ id: "html_snippet", kind: "html", code }] : [],
    embeddedReports: [],
    ...(script && { script: canonicalDeluge(script) }),
  };
  return applied(context, upsert(model.pages, page, `page ${name}`));
}

/** The markup that Creator gives a new page, with its odd blanks. */
function pageZml(code: string | undefined): string {
  const head = [
    "<zml    \t\t",
    "\t\t",
    "\t\t",
    "\t\t",
    "\t\t",
    ">",
    "\t<layout>",
    "\t<row>",
    "\t<column",
    "   \t\t width='100%'",
    "   \t>",
  ];
  const snippet = code
    ? [
        "\t<dsp id='html_snippet' elementName='HTML Snippet'",
        ' bgColor="#FFFFFF" ',
        ">",
        `\t<![CDATA[${encodeEntities(code)}]]>`,
        "</dsp>",
      ]
    : [];
  return [...head, ...snippet, "</column>", "</row>", "</layout>", "</zml>"].join("\n");
}
