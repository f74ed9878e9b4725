/**
 * Writes a whole application model as Creator's `.ds` export. What the writer can't say in Creator's
 * words it takes from the stored text of a report or workflow.
 */
import { SECRET_PLACEHOLDER_RE } from "@torvel/contracts/features/secret-placeholder";
import { lineFeedsOnly } from "../deluge/line-feeds.ts";
import { ACME_SECRETS } from "../demo/sample-secrets.ts";
import { spacesToTabs, withoutBlanksAtEnd } from "../hashes/canonical-code.ts";
import type {
  AppModel,
  DsAction,
  DsConnection,
  DsConnector,
  DsFormWorkflow,
  DsFunction,
  DsGenericWorkflow,
  DsHeader,
  DsRawSection,
  DsSchedule,
  DsVariable,
  DsWorkflowAction,
  DsWorkflowEvent,
} from "../model/app-model.ts";
import { dsQuote } from "./values.ts";
import { emitForm, emitPage, Lines, renderReportBlock, spaces, tabs } from "./write-components.ts";

/**
 * The digit is the number of tabs. Some lines below add a blank after the tabs or put blanks
 * before them; those belong to the layout of their block.
 */
const T2 = tabs(2);
const T3 = tabs(3);
const T4 = tabs(4);
const T5 = tabs(5);

/**
 * The order in these two lists is the order in the output, whatever order the model holds. A
 * section named in neither list is still written, after all of these.
 */
const TAIL_SECTIONS_BEFORE_CONNECTORS = ["share_settings", "customize"];
const TAIL_SECTIONS_AFTER_CONNECTIONS = [
  "web",
  "phone",
  "tablet",
  "contextual_messages",
  "reports configuration",
];

/** Lines that Creator writes around some sections. */
const RAW_SECTION_FRAMING: Readonly<Record<string, { before?: string; after?: string }>> = {
  share_settings: { after: "" },
  customize: { after: "" },
  contextual_messages: { before: "\t" },
};

/** The export of a model; `header` replaces single members of the model's own. */
export function writeDs(model: AppModel, header: Partial<DsHeader> = {}): string {
  const w = new Lines();
  // A member that is present in `header` with the value undefined also replaces the model's own,
  // so `{ author: undefined }` gives an empty author line.
  const head = { ...model.header, ...header };
  w.line("/*");
  w.line(` * Author       : ${head.author ?? ""}`);
  w.line(` * Generated on : ${head.generatedOn ?? ""}`);
  // An empty version falls back to 1.0 as well, hence `||` here, where the two lines above only
  // replace a missing value.
  w.line(` * Version      : ${head.version || "1.0"}`);
  w.line(" */");
  w.line(` application ${dsQuote(head.displayName)}`);
  w.line(" {");
  if (head.dateFormat) w.line(` \tdate format = ${dsQuote(head.dateFormat)}`);
  if (head.timeZone) w.line(` \ttime zone = ${dsQuote(head.timeZone)}`);
  if (head.timeFormat) w.line(` \ttime format = ${dsQuote(head.timeFormat)}`);

  w.line(" \tforms");
  w.line("\t{");
  for (const form of model.forms) emitForm(w, form);
  w.line("\t}");
  w.line("\treports");
  w.line("\t{");
  // Stored text wins over the other members of the report. Whoever changes such a member must also
  // renew or empty `raw`, or the change doesn't reach the export.
  for (const report of model.reports) w.line(report.raw || renderReportBlock(report));
  w.line("\t}");
  w.line("\tpages");
  w.line("\t{");
  for (const page of model.pages) emitPage(w, page);
  w.line("\t}");
  emitVariables(w, model.variables);

  w.line(`${T2} functions`);
  w.line(`${T2} {`);
  w.line(`${T3} Deluge`);
  w.line(`${T3} {`);
  for (const definition of model.functions) emitFunction(w, definition);
  w.line(`${T3} }`);
  w.line(`${T2} }`);

  // Takes the time zone of the merged header, so a replaced one also reaches the schedules that
  // have none of their own.
  emitWorkflows(w, model, head.timeZone);

  // Of several sections with the same name only the last is written, and a name that the model
  // lacks writes nothing.
  const rawSection = (name: string): void => {
    const section = model.rawSections.findLast((candidate) => candidate.name === name);
    if (section) emitRawSection(w, section);
  };
  for (const name of TAIL_SECTIONS_BEFORE_CONNECTORS) rawSection(name);
  emitConnectors(w, model.connectors);
  emitConnections(w, model.connections);
  for (const name of TAIL_SECTIONS_AFTER_CONNECTIONS) rawSection(name);
  // Catches the sections that neither list names, so that they aren't lost. These keep the model's
  // order, and here repeated names are all written.
  const placed = new Set([...TAIL_SECTIONS_BEFORE_CONNECTORS, ...TAIL_SECTIONS_AFTER_CONNECTIONS]);
  for (const section of model.rawSections) {
    if (!placed.has(section.name)) emitRawSection(w, section);
  }
  for (const section of model.unparsedSections) emitRawSection(w, section);
  w.line("}");
  return `${w.toString()}\n`;
}

/**
 * Each kind of workflow gets its frame even when the model has none of it. A blank line stands
 * between neighbouring frames, but not before the first or after the last.
 */
function emitWorkflows(w: Lines, model: AppModel, timeZone: string | undefined): void {
  const child = (word: string, emitItems: () => void): void => {
    w.line(`${T2}${word}`);
    w.line(`${T2}{`);
    emitItems();
    w.line(`${T2}}`);
  };
  w.line(`${T2}workflow`);
  w.line(`${T2}{`);
  child("form", () => {
    for (const workflow of model.workflows) emitFormWorkflow(w, workflow);
  });
  w.line("");
  child("schedule", () => {
    for (const schedule of model.schedules) emitSchedule(w, schedule, timeZone);
  });
  // The export's word and the kind that the renderer knows differ for batch workflows:
  // `batchworkflow` heads the section, `batch` picks the layout.
  const generic = [
    ["approval", "approval", model.approvals],
    ["blueprint", "blueprint", model.blueprints],
    ["batchworkflow", "batch", model.batchWorkflows],
  ] as const;
  for (const [word, kind, items] of generic) {
    w.line("");
    child(word, () => {
      // As with reports, the block is only rendered from the item's members when there is no
      // stored text.
      for (const item of items) w.line(item.raw || renderGenericWorkflowBlock(kind, item));
    });
  }
  w.line("");
  child("functions", () => {
    for (const action of model.actions) emitAction(w, action);
  });
  w.line("\t}");
}

/**
 * A blank line parts neighbours whose names differ before the first dot: `a.x`, `a.y`, `b.z`, `c`
 * gets one after `a.y` and one after `b.z`. Names without a dot share one group. Nothing is sorted
 * here, so a group whose members are scattered is written in pieces. `valueLiteral` goes out as it
 * is and must already be written as a literal.
 */
export function emitVariables(w: Lines, variables: readonly DsVariable[]): void {
  const groupOf = (name: string): string => (name.includes(".") ? (name.split(".")[0] ?? "") : "");
  w.line("");
  w.line("\tvariables");
  w.line("\t{");
  for (const [index, { name, valueLiteral }] of variables.entries()) {
    const previous = variables[index - 1];
    if (previous && groupOf(previous.name) !== groupOf(name)) w.line("");
    w.line(`${T2}thisapp.variables.${name} = ${valueLiteral};`);
  }
  w.line("\t}");
  w.line("");
}

/** Creator frames functions by indents of their own, not by brackets: 4 tabs and a blank, 17 blanks. */
export function emitFunction(w: Lines, definition: Pick<DsFunction, "code">): void {
  // The lines of the body keep their own indent behind the 17 blanks, and empty lines get the
  // blanks too. Cutting exactly 17 characters from a body line therefore gives back its text.
  const [signature = "", ...body] = definition.code.split("\n");
  w.line(`${T4} ${signature}`);
  for (const line of body) w.line(spaces(17) + line);
}

/**
 * Only a missing display name drops the `as` part; an empty one is written as an empty quoted
 * text.
 */
export function itemHeader(linkName: string, displayName: string | undefined): string {
  return `${T3}${linkName}${displayName === undefined ? "" : ` as ${dsQuote(displayName)}`}`;
}

/**
 * The events that name their field in the header. With any other event a field in the model is
 * ignored.
 */
const FIELD_EVENTS: ReadonlySet<string> = new Set([
  "on user input",
  "on update",
  "on add row",
  "on delete row",
  "on change",
]);

/**
 * `on update` with the field `Qty` gives `on update of Qty`; without a field the event stands
 * alone.
 */
export function eventHeader({ event, field }: Pick<DsWorkflowEvent, "event" | "field">): string {
  return field && FIELD_EVENTS.has(event) ? `${event} of ${field}` : event;
}

/**
 * The record event brings two blank lines with it, one right after it and one before the closing
 * bracket. The two blanks after `type =` also belong to the layout; schedules, functions and
 * approvals have them, batch workflows and blueprints have one.
 */
export function emitFormWorkflow(w: Lines, workflow: DsFormWorkflow): void {
  w.line(itemHeader(workflow.linkName, workflow.displayName));
  w.line(`${T3}{`);
  w.line(`${T4}type =  ${workflow.type || "form"}`);
  w.line(`${T4}form = ${workflow.form}`);
  if (workflow.recordEvent) {
    w.line(`${T4}record event = ${workflow.recordEvent}`);
    w.line("");
  }
  if (workflow.button) w.line(`${T4}button = ${workflow.button}`);
  for (const event of workflow.events) {
    w.line(`${T4}${eventHeader(event)}`);
    w.line(`${T4}{`);
    for (const action of event.actions) {
      // The word keeps its trailing blank without criteria; with criteria two blanks come before
      // the round bracket, one from each part.
      w.line(`${T5}actions ${action.criteria ? ` (${action.criteria})` : ""}`);
      w.line(`${T5}{`);
      emitWorkflowAction(w, action, "form");
      w.line(`${T5}}`);
    }
    w.line(`${T4}}`);
  }
  if (workflow.recordEvent) w.line("");
  w.line(`${T3}}`);
}

/**
 * Schedules and functions share this block. It holds all their actions in one `actions` list,
 * where a form workflow opens a list for each action.
 */
function emitOnStart(w: Lines, actions: readonly DsWorkflowAction[], where: ActionPlace): void {
  w.line(`${T4}on start`);
  w.line(`${T4}{`);
  w.line(`${T5}actions `);
  w.line(`${T5}{`);
  for (const action of actions) emitWorkflowAction(w, action, where);
  w.line(`${T5}}`);
  w.line(`${T4}}`);
}

export function emitSchedule(w: Lines, schedule: DsSchedule, appTimeZone?: string): void {
  w.line(itemHeader(schedule.linkName, schedule.displayName));
  w.line(`${T3}{`);
  w.line(`${T4}type =  schedule`);
  if (schedule.form) w.line(`${T4}form = ${formPart(schedule)}`);
  // Only the inactive state is written, one tab deeper than its neighbours; any other status
  // leaves no line.
  if (schedule.status === "inactive") w.line(`${T5}status = inactive`);
  w.line(`${T4}start = ${schedule.start}`);
  if (schedule.end) w.line(`${T4}end   = ${schedule.end}`);
  if (schedule.frequency) w.line(`${T4}frequency = ${schedule.frequency}`);
  // The schedule's own zone comes first, then the application's, then UTC. Empty texts count as
  // missing.
  w.line(`${T4}time zone = ${dsQuote(schedule.timeZone || appTimeZone || "UTC")}`);
  emitOnStart(w, schedule.actions, "schedule");
  w.line(`${T3}}`);
}

export function emitAction(w: Lines, action: DsAction): void {
  w.line(itemHeader(action.linkName, action.displayName));
  w.line(`${T3}{`);
  w.line(`${T4}type =  functions`);
  w.line(`${T4}form = ${action.form}`);
  // The tab at the end of the line is part of the layout.
  w.line(`${T4}execution type = ${action.executionType}\t`);
  emitOnStart(w, action.actions, "action");
  w.line(`${T3}}`);
}

/**
 * `Orders` with the criteria `Total > 5` becomes `Orders[Total > 5]`. The callers check first that
 * there is a form, since criteria alone would give only the square brackets.
 */
function formPart({ form, criteria }: { form?: string; criteria?: string }): string {
  return `${form ?? ""}${criteria ? `[${criteria}]` : ""}`;
}

export type GenericWorkflowKind = "approval" | "blueprint" | "batch";

/**
 * The position ties a phase to its script: `scripts[0]` runs under `on execute`, `scripts[2]`
 * under `on failure`. A phase without a script must leave its place empty, or the later scripts
 * move to the wrong phase.
 */
const BATCH_PHASES = ["on execute", "on success", "on failure"] as const;

/** The text of an approval, blueprint or batch workflow; stages and the like are left empty. */
export function renderGenericWorkflowBlock(
  kind: GenericWorkflowKind,
  item: Omit<DsGenericWorkflow, "raw">,
): string {
  const w = new Lines();
  const name = dsQuote(item.displayName || item.linkName);
  if (kind === "batch") {
    // The four blanks come before the three tabs, not after them. The blueprint below mixes its
    // indents in the same way.
    const p = spaces(4) + T3;
    w.line(`${T3}${item.linkName}`);
    w.line(`${T3}{`);
    w.line(`${p}display name = ${name}`);
    w.line(`${p}type = batchworkflow`);
    if (item.form) w.line(`${p}form = ${formPart(item)}`);
    // A batch workflow gets a status line in any case, with `inactive` for a missing one, whereas
    // a blueprint without a status has no such line.
    w.line(`${p}status = ${item.status ?? "inactive"}`);
    for (const [index, phase] of BATCH_PHASES.entries()) {
      const script = item.scripts[index];
      if (!script) continue;
      w.line(`${p}${phase} `);
      w.line(`${p}{`);
      w.line(`${T5}actions `);
      w.line(`${T5}{`);
      emitWorkflowAction(w, script, "batch");
      w.line(`${T5}}`);
      w.line(`${p}}`);
    }
    w.line(`${T3}}`);
  } else if (kind === "blueprint") {
    const [p4, p8] = [spaces(4) + T3, spaces(8) + T3];
    w.line(`${p4}${item.linkName} as ${name}`);
    w.line(`${p4}{`);
    w.line(`${p8}type = Blueprint`);
    if (item.form) w.line(`${p8}form = ${formPart(item)}`);
    if (item.status) w.line(`${p8}status = ${item.status}`);
    for (const word of ["start", "stages", "transitions"]) {
      w.line(p8 + word);
      w.line(`${p8}{`);
      w.line(`${p8}}`);
    }
    w.line(`${p4}}`);
  } else {
    w.line(`${T3}${item.linkName} as ${name}`);
    w.line(`${T3}{`);
    w.line(`${T4}type =  approval`);
    if (item.form) w.line(`${T4}form = ${formPart(item)}`);
    w.line(`${T4}on start`);
    w.line(`${T4}{`);
    w.line(`${T4}}`);
    w.line(`${T3}}`);
  }
  return w.toString();
}

/**
 * The block in which an action stands. It decides nothing but the indents.
 */
export type ActionPlace = "form" | "schedule" | "action" | "batch";

export function emitWorkflowAction(
  w: Lines,
  action: Pick<DsWorkflowAction, "kind" | "container" | "code">,
  where: ActionPlace,
): void {
  // The code is brought into its canonical layout before the split, so the tests on the first line
  // below see that layout and not the text as it was passed in.
  const [first = "", ...more] = canonicalDeluge(action.code).split("\n");
  // Whatever isn't a script in a container is written as bare lines. The first line sets the
  // indent for all: 5 tabs in a schedule or when it starts with `update `, otherwise 6.
  if (action.kind !== "script" || !action.container) {
    const indent = tabs(where === "schedule" || first.startsWith("update ") ? 5 : 6);
    for (const line of [first, ...more]) w.line(indent + line);
    return;
  }
  const isDelugeScript = action.container === "custom deluge script";
  // A custom deluge script in a form workflow has its container at 6 tabs, its first line at 11
  // and the others at 10 plus their own. Another container there stands at 5 tabs, with its first
  // line at 6 and the others again at 10 plus their own.
  const base = isDelugeScript && (where === "form" || where === "batch") ? 6 : 5;
  w.line(tabs(base) + action.container);
  w.line(`${tabs(base)}(`);
  // The first line loses its own leading tabs because its indent is fixed. The later lines keep
  // theirs behind the ten, so one with a single tab lines up with the first line of a custom
  // deluge script.
  w.line(tabs(isDelugeScript ? 11 : base + 1) + first.replace(/^\t+/, ""));
  for (const line of more) w.line(tabs(10) + line);
  w.line(`${tabs(base)})`);
}

/**
 * Runs the same writer on lines of its own, so the text has the indents that the whole export
 * would give it.
 */
export function renderActionRaw(
  action: Pick<DsWorkflowAction, "kind" | "container" | "code">,
  where: ActionPlace,
): string {
  const w = new Lines();
  emitWorkflowAction(w, action, where);
  return w.toString();
}

/** A workflow's script in the layout in which Creator stores it. */
export function canonicalDeluge(code: string): string {
  // The blank after a lone `try` has to be added after the ends of the lines are trimmed, or the
  // trimming would take it away again. Only a line with nothing but tabs before the word gets it.
  return spacesToTabs(lineFeedsOnly(code))
    .split("\n")
    .map((line) => withoutBlanksAtEnd(line).replace(/^(\t*)try$/, "$1try "))
    .join("\n");
}

export function emitConnectors(w: Lines, connectors: readonly DsConnector[]): void {
  w.line("\tconnectors");
  w.line("\t{");
  for (const connector of connectors) {
    w.line(`${T2}${connector.linkName}`);
    w.line(`${T2}(`);
    w.line(`${T3}displayname = ${dsQuote(connector.displayName || connector.linkName)}`);
    if (connector.authType) w.line(`${T3}auth type = ${dsQuote(connector.authType)}`);
    w.line(`${T3}configurations`);
    w.line(`${T3}(`);
    // The settings keep the order of the configuration object. Placeholders are replaced before
    // quoting, so that the quoting applies to the final value, and keys listed in `bareValues` go
    // out without quotes.
    for (const [key, value] of Object.entries(connector.configuration)) {
      const written = restoreSecrets(value);
      const bare = connector.bareValues.includes(key);
      w.line(`${T4}${key} = ${bare ? written : dsQuote(written)}`);
    }
    w.line(`${T3})`);
    w.line(`${T2})`);
  }
  w.line("\t}");
}

export function emitConnections(w: Lines, connections: readonly DsConnection[]): void {
  w.line("\tconnections");
  w.line("\t{");
  for (const connection of connections) {
    w.line(`${T2}${connection.linkName}`);
    w.line(`${T2}(`);
    w.line(`${T3}displayname = ${dsQuote(connection.displayName || connection.linkName)}`);
    // A custom connector takes precedence when both are set; with neither, the line is left out.
    if (connection.customConnector) {
      w.line(`${T3}custom connector = ${connection.customConnector}`);
    } else if (connection.connector) {
      w.line(`${T3}connector = ${connection.connector}`);
    }
    // `map` also hands `dsQuote` the index, so a second parameter added to that function would
    // receive it here. Without permissions the line ends in `{}`.
    w.line(`${T3}permissions = {${connection.permissions.map(dsQuote).join(",")}}`);
    w.line(`${T2})`);
  }
  w.line("\t}");
}

/**
 * Only the first line of the text gets a tab here; the others must bring their indents along. The
 * framing is compared with undefined because an empty text is a valid value: it stands for a blank
 * line.
 */
export function emitRawSection(w: Lines, section: Pick<DsRawSection, "name" | "text">): void {
  const framing = RAW_SECTION_FRAMING[section.name];
  if (framing?.before !== undefined) w.line(framing.before);
  w.line(`\t${restoreSecrets(section.text)}`);
  if (framing?.after !== undefined) w.line(framing.after);
}

/**
 * Puts the sample application's made-up credentials where a real export has real ones. Every other
 * placeholder stays: the writer knows no secret of anybody.
 */
export function restoreSecrets(text: string): string {
  // A function as the replacement keeps a `$` in a credential literal; in a replacement string it
  // could be read as a pattern.
  return text.replace(SECRET_PLACEHOLDER_RE, (found) => ACME_SECRETS.get(found) ?? found);
}

/** Java's hash of a text. */
export function javaHash(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index += 1) {
    // `Math.imul` and `| 0` keep the sum in signed 32 bits, as Java's int wraps. Plain
    // multiplication would lose low bits on long texts. `ab` gives 97 * 31 + 98 = 3105, the empty
    // text 0.
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  }
  return hash;
}

/** The order in which a hash map of Creator's server returns its keys. */
export function javaHashMapOrder(keys: readonly string[]): string[] {
  let size = 16;
  // The table doubles once it is more than three quarters full: 12 keys fit into 16 buckets, 13
  // need 32 and 25 need 64.
  while (keys.length > size * 0.75) size *= 2;
  const buckets: string[][] = Array.from({ length: size }, () => []);
  for (const key of keys) {
    const hash = javaHash(key);
    // The mask picks a bucket only because the size is a power of two. With 16 buckets `a` (97)
    // and `q` (113) both fall into bucket 1 and `b` (98) into 2, so `b`, `a`, `q` comes out as
    // `a`, `q`, `b`. Keys in one bucket keep the order in which they were given.
    buckets[(hash ^ (hash >>> 16)) & (size - 1)]?.push(key);
  }
  return buckets.flat();
}

/** A copy of the record with its keys in the order of Creator's answers. */
export function hashOrdered<T>(record: Readonly<Record<string, T>>): Record<string, T> {
  // Relies on objects keeping text keys in the order of insertion. Keys that look like array
  // indexes are the exception: JavaScript lists them first, in ascending order.
  return Object.fromEntries(
    javaHashMapOrder(Object.keys(record)).map((key) => [key, record[key] as T]),
  );
}

/** How Creator orders functions: an underscore comes after the letters. */
export function cmpUpper(a: string, b: string): -1 | 0 | 1 {
  // The underscore (95) lies between the capitals (65 to 90) and the small letters (97 to 122), so
  // the choice of case decides its place. Here `AB` comes before `A_B`; in `cmpLower` it is the
  // other way round. Names that differ only in case count as equal.
  return compareUnits(a.toUpperCase(), b.toUpperCase());
}

/** How Creator orders forms: an underscore comes before the letters. */
export function cmpLower(a: string, b: string): -1 | 0 | 1 {
  return compareUnits(a.toLowerCase(), b.toLowerCase());
}

/**
 * Compares code units, not by the rules of a language; `localeCompare` could put the underscore
 * elsewhere.
 */
function compareUnits(a: string, b: string): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
