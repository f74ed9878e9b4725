/**
 * Every component of an application as readable files. The same model always gives the same bytes,
 * so that a difference between two pulls is a difference of the application.
 */
import { SYSTEM_FIELDS } from "../components/qualified-names.ts";
import { lineFeedsOnly } from "../deluge/line-feeds.ts";
import { zmlWithSnippetMarkers } from "../ds/parse-pages.ts";
import { readRawSection } from "../ds/items.ts";
import { setEntry } from "../ds/records.ts";
import { normKey } from "../ds/values.ts";
import {
  type AppModel,
  DEVICES,
  type DsAction,
  type DsButton,
  type DsField,
  type DsForm,
  type DsFormWorkflow,
  type DsGenericWorkflow,
  type DsPage,
  type DsReport,
  type DsSchedule,
  type DsWorkflowAction,
} from "../model/app-model.ts";
import { itemsToTree, textToLines, textToTreeOrLines } from "./item-trees.ts";
import { collectLayouts, type Layouts } from "./layouts.ts";
import { buildPlan, type KnownFiles, planMirror, type ScriptedFiles } from "./plan.ts";
import { permissionFiles } from "./profiles.ts";

/** Texts by path within the mirror folder. */
export type MirrorFiles = Record<string, string>;

/** With `known`, the model may be a part of the application. */
export function renderMirrorFiles(model: AppModel, known?: KnownFiles): MirrorFiles {
  // A plan without `known` is asked for afresh, since the kept one is compared only by counts and
  // by first and last names, and a rename in the middle of a list would go unnoticed. The new plan
  // is also kept for the model, so a later `componentForPath` on the same object answers for these
  // very files. From here on, lists of the plan and of the model are paired by index.
  const plan = known ? buildPlan(model, known) : planMirror(model, true);
  const layouts = collectLayouts(model);
  const files: MirrorFiles = {};
  // `JSON.stringify` leaves out members that are undefined. The functions below that build records
  // rely on this: what a component lacks they simply pass on as undefined, and no line appears for
  // it.
  const json = (path: string, value: unknown) => {
    files[path] = `${JSON.stringify(value, null, 2)}\n`;
  };
  // Paths and codes are paired by position, so the actions must come in the order in which the
  // plan saw them, and the filter must skip the same kinds. A workflow with script, script,
  // `sendmail`, script has three paths, and the last path gets the code of the fourth action.
  const scripts = (paths: readonly string[], actions: readonly DsWorkflowAction[]) => {
    const codes = actions.filter(({ kind }) => kind === "script").map(({ code }) => code);
    for (const [i, path] of paths.entries()) files[path] = asTextFile(codes[i]!);
  };

  json("app.json", appFile(model));
  for (const [i, { code }] of model.functions.entries()) {
    files[plan.functions[i]!] = asTextFile(code);
  }
  for (const [i, form] of model.forms.entries()) {
    // The maps of layouts have keys in lower case. A form without a layout gives undefined, and
    // its file then has no `layouts`.
    const looks = layouts.forms.get(form.linkName.toLowerCase());
    json(`${plan.formDirs[i]}/form.json`, formFile(form, looks));
  }
  for (const [i, report] of model.reports.entries()) {
    const looks = layouts.reports.get(report.linkName.toLowerCase());
    json(plan.reports[i]!, reportFile(report, looks));
  }
  for (const [i, workflow] of model.workflows.entries()) {
    const planned = plan.workflows[i]!;
    json(planned.json, workflowFile(workflow, planned));
    // Flattens the events in the same order as the planner does; another order would put code
    // under the name of the wrong event.
    scripts(
      planned.scripts,
      workflow.events.flatMap(({ actions }) => actions),
    );
  }
  for (const [i, schedule] of model.schedules.entries()) {
    const planned = plan.schedules[i]!;
    json(planned.json, scheduleFile(schedule, planned));
    scripts(planned.scripts, schedule.actions);
  }
  for (const [i, action] of model.actions.entries()) {
    const planned = plan.actions[i]!;
    json(planned.json, actionFile(action, planned, model.reports));
    scripts(planned.scripts, action.actions);
  }
  for (const kind of ["approvals", "blueprints", "batchWorkflows"] as const) {
    for (const [i, process] of model[kind].entries()) {
      const planned = plan[kind][i]!;
      json(planned.json, processFile(process, planned));
      scripts(planned.scripts, process.scripts);
    }
  }
  for (const [i, page] of model.pages.entries()) {
    const { dir, snippets, script } = plan.pages[i]!;
    // Names relative to the page's folder: with `pages/Home` as `dir`,
    // `pages/Home/snippets/s.1.deluge` becomes `snippets/s.1.deluge`.
    const names = snippets.map((path) => path.slice(dir.length + 1));
    json(`${dir}/page.json`, pageFile(page, names));
    files[`${dir}/page.zml`] = asTextFile(zmlWithSnippetMarkers(page.zml));
    // The plan has a script path exactly when the page has a script, even an empty one, so the
    // fallback only satisfies the type.
    if (script !== undefined) files[script] = asTextFile(page.script ?? "");
    for (const [j, { code }] of page.snippets.entries()) files[snippets[j]!] = asTextFile(code);
  }
  for (const device of DEVICES) {
    const tree = layouts.navigation[device];
    // An empty tree still counts as true, so a device whose section held only known layouts keeps
    // its navigation file.
    if (tree) json(`navigation/${device}.json`, tree);
  }
  for (const [path, value] of permissionFiles(model)) json(path, value);
  return files;
}

/** Line feeds only, and one at the end. */
export function asTextFile(text: string): string {
  const lines = lineFeedsOnly(text);
  return lines.endsWith("\n") ? lines : `${lines}\n`;
}

/** They have files of their own. */
const SHOWN_ELSEWHERE: ReadonlySet<string> = new Set(["share_settings", ...DEVICES]);

/**
 * Members are named one by one here and in the other record functions. A member added to the model
 * stays out of the files until it is listed, and the order of the lists is the order in the file.
 */
function appFile(model: AppModel) {
  const { displayName, author, version, dateFormat, timeZone, timeFormat, extra } = model.header;
  const sections: Record<string, unknown> = {};
  for (const { name, text } of model.rawSections) {
    // Sections shown elsewhere are skipped by their exact name. The others land in `app.json`, as
    // a tree or else as lines.
    if (!SHOWN_ELSEWHERE.has(name)) setEntry(sections, name, textToTreeOrLines(text));
  }
  return {
    displayName,
    author,
    version,
    settings: { dateFormat, timeZone, timeFormat },
    extra: extra && Object.keys(extra).length > 0 ? extra : undefined,
    variables: model.variables.map(({ name, valueLiteral }) => ({ name, valueLiteral })),
    connections: model.connections.map((connection) => ({
      linkName: connection.linkName,
      displayName: connection.displayName,
      connector: connection.connector,
      customConnector: connection.customConnector,
      permissions: connection.permissions,
    })),
    connectors: model.connectors.map((connector) => ({
      linkName: connector.linkName,
      displayName: connector.displayName,
      authType: connector.authType,
      configuration: connector.configuration,
      bareValues: connector.bareValues.length > 0 ? connector.bareValues : undefined,
    })),
    sections,
    unparsedSections: model.unparsedSections.map(({ name, text }) => ({
      name,
      text: textToLines(text),
    })),
  };
}

/**
 * `stateless` appears only when it is true, since false turns into undefined and drops out.
 */
function formFile(form: DsForm, layouts: Layouts | undefined) {
  return {
    linkName: form.linkName,
    displayName: form.displayName,
    successMessage: form.successMessage,
    stateless: form.stateless || undefined,
    fields: form.fields.map(fieldRecord),
    systemFields: SYSTEM_FIELDS,
    actions: { onAdd: form.actions.onAdd.map(button), onEdit: form.actions.onEdit.map(button) },
    extra: form.extra,
    layouts,
  };
}

function button({ name, type, displayName }: DsButton) {
  return { name, type, displayName };
}

/**
 * Calls itself for the parts of a field and for the fields of a subform, so nesting of any depth
 * comes out in the same shape. An absent lookup, description, subform or layout stays undefined
 * instead of becoming an empty object.
 */
function fieldRecord(field: DsField): unknown {
  const { lookup, description, subform, layout } = field;
  return {
    linkName: field.linkName,
    type: field.type,
    displayName: field.displayName,
    dataType: field.dataType,
    mandatory: field.mandatory,
    unique: field.unique,
    choices: field.choices,
    lookup: lookup && {
      form: lookup.form,
      criteria: lookup.criteria,
      displayFormat: lookup.displayFormat,
      bidirectional: lookup.bidirectional,
      sortOrder: lookup.sortOrder,
      multi: lookup.multi,
    },
    formula: field.formula,
    initialValue: field.initialValue,
    description: description && { type: description.type, message: description.message },
    subfields: field.subfields?.map(fieldRecord),
    subform: subform && {
      inline: subform.inline,
      form: subform.form,
      fields: subform.fields.map(fieldRecord),
    },
    layout: layout && { row: layout.row, column: layout.column, width: layout.width },
    flags: field.flags,
    extra: field.extra,
  };
}

/**
 * Filters, sorting and grouping are split into arrays of lines, so that a change in one line of
 * the text changes one line of the file.
 */
function reportFile(report: DsReport, layouts: Layouts | undefined) {
  return {
    linkName: report.linkName,
    kind: report.kind,
    isDefault: report.isDefault,
    displayName: report.displayName,
    form: report.form,
    criteria: report.criteria,
    lossy: report.lossy || undefined,
    columns: report.columns.map(({ field, label, options }) => ({ field, label, options })),
    filters: report.filters?.split("\n"),
    sortBy: report.sortBy?.split("\n"),
    groupBy: report.groupBy?.split("\n"),
    customActions: report.customActions.map(({ label, workflow, condition, options }) => ({
      label,
      workflow,
      condition,
      options,
    })),
    other: otherReportItems(report.raw),
    layouts,
  };
}

/** What the members of a report's file don't say already. */
function otherReportItems(raw: string) {
  // Reads the report's raw text again to find items that the members above don't cover. Text that
  // can't be read as a section leaves `other` out.
  const section = readRawSection(raw);
  const items = section?.items.filter(({ header, body }) => {
    const key = normKey(header);
    if (key.startsWith("show all rows from")) return false;
    // The two kinds of item are judged apart: one without a body is dropped only if it sets the
    // display name, one with a body only if its header is among the four listed. An item without a
    // body that is called `filters` is therefore kept.
    if (!body) return !/^displayname\s*=/.test(key);
    return !["filters", "sort by", "group by", "custom actions"].includes(key);
  });
  return section && items && items.length > 0 ? itemsToTree(section.source, items) : undefined;
}

function workflowFile(workflow: DsFormWorkflow, { scripts }: ScriptedFiles) {
  // One iterator serves all events, because the plan holds the workflow's script paths in a single
  // list. If the first event has two scripts and the second has one, the second goes on with the
  // third path; an iterator for each event would start again at the first.
  const next = scripts[Symbol.iterator]();
  return {
    linkName: workflow.linkName,
    displayName: workflow.displayName,
    type: workflow.type,
    form: workflow.form,
    recordEvent: workflow.recordEvent,
    button: workflow.button,
    events: workflow.events.map(({ event, field, actions }) => ({
      event,
      field,
      actions: actionRecords(actions, next),
    })),
    extra: workflow.extra,
  };
}

function scheduleFile(schedule: DsSchedule, { scripts }: ScriptedFiles) {
  return {
    linkName: schedule.linkName,
    displayName: schedule.displayName,
    form: schedule.form,
    criteria: schedule.criteria,
    start: schedule.start,
    end: schedule.end,
    frequency: schedule.frequency,
    timeZone: schedule.timeZone,
    status: schedule.status,
    actions: actionRecords(schedule.actions, scripts[Symbol.iterator]()),
    extra: schedule.extra,
  };
}

function actionFile(action: DsAction, { scripts }: ScriptedFiles, reports: readonly DsReport[]) {
  // The model notes this link on the report's side, so it is turned round here, by exact
  // comparison of link names. A report counts once however many of its buttons call the action;
  // the set below also merges reports that share a link name.
  const usedByReports = reports
    .filter(({ customActions }) =>
      customActions.some(({ workflow }) => workflow === action.linkName),
    )
    .map(({ linkName }) => linkName);
  return {
    linkName: action.linkName,
    displayName: action.displayName,
    form: action.form,
    executionType: action.executionType,
    actions: actionRecords(action.actions, scripts[Symbol.iterator]()),
    usedByReports: [...new Set(usedByReports)],
    extra: action.extra,
  };
}

/**
 * The definition keeps the raw text beside the members picked out of it. Text that gives no tree
 * is stored as lines, as `broken` becomes `["broken"]`.
 */
function processFile(process: DsGenericWorkflow, { scripts }: ScriptedFiles) {
  return {
    linkName: process.linkName,
    displayName: process.displayName,
    type: process.type,
    form: process.form,
    criteria: process.criteria,
    status: process.status,
    scripts: actionRecords(process.scripts, scripts[Symbol.iterator]()),
    definition: textToTreeOrLines(process.raw),
  };
}

/** Scripts name their file; all else stays inline. */
function actionRecords(actions: readonly DsWorkflowAction[], files: Iterator<string>) {
  return actions.map(({ kind, container, event, criteria, code }) => {
    if (kind !== "script") return { kind, event, criteria, code };
    // Takes exactly one path for each script. The iterator must hold as many paths as there are
    // scripts left: once it runs out, `value` is undefined and the next line throws.
    const path: string = files.next().value;
    // The bare file name is enough, since the JSON file and its scripts are built from one stem
    // and lie in the same folder.
    return { kind, container, event, criteria, file: path.slice(path.lastIndexOf("/") + 1) };
  });
}

/**
 * `snippetFiles` must follow the order of the page's snippets, as each entry is found by its
 * index.
 */
function pageFile(page: DsPage, snippetFiles: readonly string[]) {
  return {
    linkName: page.linkName,
    displayName: page.displayName,
    params: page.params.map(({ name, type }) => ({ name, type })),
    zml: "page.zml",
    script: page.script === undefined ? undefined : "script.deluge",
    snippets: page.snippets.map(({ id, kind }, i) => ({ id, kind, file: snippetFiles[i] })),
    embeddedReports: page.embeddedReports,
  };
}
