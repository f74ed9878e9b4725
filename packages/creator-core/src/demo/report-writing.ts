/** Short notation for the reports of the sample application and of its example feature. */
import { renderReportBlock } from "../ds/write-components.ts";
import type { DsCustomAction, DsReport, DsReportColumn } from "../model/app-model.ts";

export interface ReportNotes extends Partial<Omit<DsReport, "columns" | "raw">> {
  form: string;
  /** Each a field's path, maybe with a label ("Order.Order_Number as Order #"), or a whole column. */
  columns: (string | DsReportColumn)[];
  /** Lines of the report's conditional formatting. */
  formats?: string[];
}

export function report(
  linkName: string,
  displayName: string,
  { formats, ...notes }: ReportNotes,
): DsReport {
  const complete = {
    kind: "list",
    isDefault: false,
    customActions: [],
    lossy: false,
    ...notes,
    linkName,
    displayName,
    columns: notes.columns.map((column) => {
      if (typeof column !== "string") return column;
      const [field = "", label] = column.split(" as ");
      return { field, ...(label && { label }) };
    }),
  };
  const lines = renderReportBlock(complete).split("\n");
  if (formats) {
    const block = ["conditional formatting", "(", ...formats.map((line) => `\t${line}`), ")"];
    lines.splice(-1, 0, ...block.map((line) => `\t\t\t${line}`));
  }
  return { ...complete, raw: lines.join("\n") };
}

/** A format of the rows that meet a condition, shown on one field. */
export function rowFormat(
  label: string,
  condition: string,
  field: string,
  style: string,
): string[] {
  return [
    `"${label}"`,
    "(",
    `\tcondition = (${condition})`,
    `\tfields = [${field}]`,
    `\tformat = "${style}"`,
    ")",
  ];
}

/** An entry in a record's menu that runs a report action. */
export function menuAction(
  label: string,
  workflow: string,
  notes: { condition?: string; confirmation?: string } = {},
): DsCustomAction {
  const { condition, confirmation } = notes;
  return {
    label,
    workflow,
    ...(condition && { condition }),
    options: {
      "show action in edit record menu": "true",
      ...(confirmation && {
        confirmation: `message = "${confirmation}"\nconfirm = "Yes"\ncancel = "No"`,
      }),
    },
  };
}
