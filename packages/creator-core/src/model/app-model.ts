/**
 * The application model: everything that Creator's `.ds` export declares, as plain records.
 *
 * Nothing of an export is lost: what isn't understood is kept as text in `unparsedSections`. Only
 * credentials are taken out; a secret placeholder stands in their place. Members stand in the order
 * in which the parser builds them, which is also their order in a stored `model.json`. A member that
 * the export doesn't give is absent, never null, unless its type says so.
 *
 * A "raw" value is the text after the item's `=`, trimmed, with its quotes and escapes. The keys of
 * all maps are lower case with single blanks.
 */

import type { AppRef } from "@torvel/contracts/creator/app-ref";

export type { AppRef };

export interface AppModel {
  formatVersion: 1;
  app?: AppRef;
  header: DsHeader;
  forms: DsForm[];
  reports: DsReport[];
  pages: DsPage[];
  variables: DsVariable[];
  functions: DsFunction[];
  workflows: DsFormWorkflow[];
  schedules: DsSchedule[];
  /** Workflows of type functions: what a report's custom action runs on the form's records. */
  actions: DsAction[];
  approvals: DsGenericWorkflow[];
  blueprints: DsGenericWorkflow[];
  batchWorkflows: DsGenericWorkflow[];
  connections: DsConnection[];
  connectors: DsConnector[];
  /** Known sections that Torvel never edits, kept as text. */
  rawSections: DsRawSection[];
  /** Sections and items that the parser doesn't know, kept as text. */
  unparsedSections: DsRawSection[];
}

/**
 * First and last line of an item in the export, counted from 1. Items that Torvel made or changed
 * have none: they stand in no export yet.
 */
export interface DsRange {
  startLine: number;
  endLine: number;
}

export interface DsHeader {
  /** Empty when the export has no application block. */
  displayName: string;
  author?: string;
  /** As written, such as "09-Oct-2026 14:05:12". */
  generatedOn?: string;
  version?: string;
  dateFormat?: string;
  timeZone?: string;
  timeFormat?: string;
  /** Every other setting of the application block, raw. */
  extra?: Record<string, string>;
}

export interface DsForm {
  linkName: string;
  displayName: string | null;
  successMessage?: string;
  /** The form stores no records. */
  stateless: boolean;
  fields: DsField[];
  /** A stateless form's buttons are all in `onAdd`. */
  actions: { onAdd: DsButton[]; onEdit: DsButton[] };
  range?: DsRange;
  extra: Record<string, string>;
}

export interface DsButton {
  name: string;
  type: string;
  displayName?: string;
}

/** The type of the value that a script sees for a field. */
export type DsDataType =
  | "string"
  | "list"
  | "record_id"
  | "record_id_list"
  | "bigint"
  | "decimal"
  | "bool"
  | "date"
  | "datetime"
  | "time"
  | "file"
  /** The rows of a grid. */
  | "rows"
  /** A composite field, such as a name with its parts. */
  | "map"
  /** The field holds no value, such as a section. */
  | "none"
  | "unknown";

export interface DsField {
  linkName: string;
  /** As written: `text`, `picklist`, `upload file`, a currency code such as `USD`; may be empty. */
  type: string;
  displayName?: string;
  dataType: DsDataType;
  mandatory: boolean;
  unique: boolean;
  choices?: string[];
  lookup?: DsLookup;
  formula?: string;
  /** Raw. */
  initialValue?: string;
  description?: DsDescription;
  /** The parts of a composite field, and fields nested in any other field but a grid. */
  subfields?: DsField[];
  /** Only grids have one. */
  subform?: DsSubform;
  layout?: DsFieldLayout;
  flags: Record<string, boolean | string>;
  extra: Record<string, string>;
  range?: DsRange;
}

/** The field takes its values from another form's records. */
export interface DsLookup {
  form: string;
  criteria?: string;
  multi: boolean;
  displayFormat?: string;
  bidirectional?: string;
  sortOrder?: string;
}

export interface DsSubform {
  /** The grid declares its own fields; otherwise it shows the records of `form`. */
  inline: boolean;
  form?: string;
  fields: DsField[];
}

export interface DsDescription {
  type: string;
  message?: string;
}

export interface DsFieldLayout {
  row?: number;
  column?: number;
  width?: string;
}

export interface DsReport {
  linkName: string;
  kind: string;
  isDefault: boolean;
  displayName?: string;
  form?: string;
  criteria?: string;
  columns: DsReportColumn[];
  filters?: string;
  sortBy?: string;
  groupBy?: string;
  customActions: DsCustomAction[];
  /** The members above don't describe the whole report; only `raw` does. */
  lossy: boolean;
  raw: string;
  range?: DsRange;
}

export interface DsReportColumn {
  /** Path of the column's field, such as `Order.Order_Number`. */
  field: string;
  label?: string;
  options?: Record<string, string>;
}

export interface DsCustomAction {
  label: string;
  /** The link name of the action it runs; may be empty. */
  workflow: string;
  condition?: string;
  options?: Record<string, string>;
}

export interface DsPage {
  linkName: string;
  displayName?: string;
  params: DsPageParam[];
  /** The decoded markup; empty for a page without content. */
  zml: string;
  snippets: DsPageSnippet[];
  /** Link names of the reports that the page shows, each once. */
  embeddedReports: string[];
  range?: DsRange;
  script?: string;
}

export interface DsPageParam {
  name: string;
  type?: string;
}

export interface DsPageSnippet {
  id: string;
  kind: "zml" | "html";
  code: string;
}

export interface DsVariable {
  /** Without `thisapp.variables.` */
  name: string;
  valueLiteral: string;
}

export interface DsFunction {
  /** `<namespace>.<name>` or `<name>`. */
  qname: string;
  namespace: string | null;
  name: string;
  returnType: string;
  params: DsFunctionParam[];
  signature: string;
  /** The whole source; its first line is the signature. */
  code: string;
  /** A stub: Creator exports such a function without its real body. */
  opaque: boolean;
  range?: DsRange;
}

export interface DsFunctionParam {
  name: string;
  /** Empty when the parameter has none. */
  type: string;
  /** The parameter is a record of the form that `type` names. */
  isFormType?: boolean;
}

export interface DsFormWorkflow {
  linkName: string;
  displayName?: string;
  type: string;
  form: string;
  recordEvent?: string;
  button?: string;
  events: DsWorkflowEvent[];
  range?: DsRange;
  extra?: Record<string, string>;
}

export interface DsWorkflowEvent {
  /** In lower case, such as `on add` or `on user input`. */
  event: string;
  field?: string;
  actions: DsWorkflowAction[];
}

export type DsInlineTaskKind = "call" | "update" | "sendmail" | "openurl" | "field_rule" | "raw";

/** One task of an `actions` block. */
export interface DsWorkflowAction {
  kind: "script" | DsInlineTaskKind;
  /** What holds the script: `custom deluge script`, `on load` or `on click`. */
  container?: string;
  code: string;
  /** The task as the export writes it. */
  raw: string;
  criteria?: string;
  /**
   * What the task runs under: the event of a schedule or action, or the path of blocks within an
   * approval, blueprint or batch workflow. A form workflow's tasks have the event around them.
   */
  event?: string;
}

export interface DsSchedule {
  linkName: string;
  displayName?: string;
  form?: string;
  criteria?: string;
  start: string;
  end?: string;
  frequency?: string;
  timeZone?: string;
  status: DsStatus;
  actions: DsWorkflowAction[];
  range?: DsRange;
  extra?: Record<string, string>;
}

export type DsStatus = "active" | "inactive";

export interface DsAction {
  linkName: string;
  displayName?: string;
  form: string;
  executionType: string;
  actions: DsWorkflowAction[];
  range?: DsRange;
  extra?: Record<string, string>;
}

/** An approval, a blueprint or a batch workflow. Its stages and transitions live in `raw` only. */
export interface DsGenericWorkflow {
  linkName: string;
  displayName?: string;
  form?: string;
  criteria?: string;
  status?: DsStatus;
  /** The tasks of every `actions` block, at any depth. */
  scripts: DsWorkflowAction[];
  raw: string;
  range?: DsRange;
  type?: string;
}

export interface DsConnection {
  linkName: string;
  displayName?: string;
  connector?: string;
  customConnector?: string;
  permissions: string[];
}

export interface DsConnector {
  linkName: string;
  displayName?: string;
  authType?: string;
  /** Secret values are placeholders. */
  configuration: Record<string, string>;
  /** Keys of `configuration` whose value stands without quotes in the export. */
  bareValues: string[];
}

export interface DsRawSection {
  name: string;
  /** From the header's first character to the closing bracket; secret values are placeholders. */
  text: string;
  range?: DsRange;
}

/** Each has a section that says how forms and reports look there. */
export const DEVICES = ["web", "phone", "tablet"] as const;

export function emptyModel(app?: AppRef): AppModel {
  return {
    formatVersion: 1,
    ...(app && { app }),
    header: { displayName: "" },
    forms: [],
    reports: [],
    pages: [],
    variables: [],
    functions: [],
    workflows: [],
    schedules: [],
    actions: [],
    approvals: [],
    blueprints: [],
    batchWorkflows: [],
    connections: [],
    connectors: [],
    rawSections: [],
    unparsedSections: [],
  };
}
