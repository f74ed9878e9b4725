import * as v from "valibot";
import { eitherRecord } from "../either-record.ts";
import { id } from "../rpc/shared/building-blocks.ts";
import { changing } from "./component-base.ts";

export const reportRowSchema = v.object({
  field: id,
  /** Absent means ascending. */
  direction: v.optional(v.picklist(["asc", "desc"])),
});
export type ReportRow = v.InferOutput<typeof reportRowSchema>;

export const reportFilterClauseSchema = v.object({ field: id, operator: id, value: v.string() });
export type ReportFilterClause = v.InferOutput<typeof reportFilterClauseSchema>;

const filterGroupSchema = v.object({
  clauses: v.pipe(v.array(reportFilterClauseSchema), v.minLength(1)),
  /** Absent means `&&`. */
  join: v.optional(v.picklist(["&&", "||"])),
});

export const reportFilterSchema = eitherRecord(
  reportFilterClauseSchema,
  "clauses",
  filterGroupSchema,
);
export type ReportFilter = v.InferOutput<typeof reportFilterSchema>;

const columns = v.array(v.string());
/** Absent leaves the rows as they are; an empty list takes them away. */
const rows = v.optional(v.array(reportRowSchema));
/** Absent leaves the filter as it is; null takes it away. */
const filter = v.optional(v.nullable(reportFilterSchema));

export const reportComponentSchema = v.object({
  ...changing("report"),
  name: id,
  displayName: v.optional(v.string()),
  form: id,
  reportType: v.optional(v.string(), "list"),
  /** In order, each `Field` or `Field as "Label"`. */
  columns: v.optional(columns, []),
  /** As Creator writes criteria. */
  criteria: v.optional(v.string()),
  /** Markdown for what the other fields can't say; makes guided steps. */
  spec: v.optional(v.string()),
  sort: rows,
  group: rows,
  filter,
  kanbanField: v.optional(v.string()),
  calendar: v.optional(
    v.object({ start: v.string(), end: v.optional(v.string()), title: v.string() }),
  ),
  /** The report as the draft saw it. Live differs: somebody else changed it meanwhile. */
  previous: v.optional(
    v.object({
      displayName: v.optional(v.string()),
      columns: v.optional(columns),
      sort: rows,
      group: rows,
      filter,
    }),
  ),
});
export type ReportComponent = v.InferOutput<typeof reportComponentSchema>;
