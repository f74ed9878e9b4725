/**
 * Reads the mirror's JSON files: the definitions that they stand for, and which scripts belong to them. The files are the user's to edit, so nothing is taken on trust.
 */
import { checkRecord } from "@torvel/contracts/check-record";
import { mapOf } from "@torvel/contracts/map-of";
import type { ComponentScript } from "@torvel/contracts/mirror/component-detail";
import type {
  DsFormWorkflow,
  DsSchedule,
  DsWorkflowAction,
} from "@torvel/creator-core/model/app-model";
import { lineFeedsOnly } from "@torvel/creator-core/deluge/line-feeds";
import * as v from "valibot";

const text = v.exactOptional(v.string());
const extra = v.exactOptional(mapOf(v.string()));

const actionSchema = v.object({
  kind: v.picklist(["script", "call", "update", "sendmail", "openurl", "field_rule", "raw"]),
  container: text,
  event: text,
  criteria: text,
  /** Of a script: its file, beside this one and nowhere else on the computer. */
  file: v.exactOptional(v.pipe(v.string(), v.regex(/^[^/\\]+$/))),
  /** Of any other task. */
  code: text,
});
type MirrorAction = v.InferOutput<typeof actionSchema>;

const workflowSchema = v.object({
  linkName: v.string(),
  displayName: text,
  type: v.string(),
  form: v.string(),
  recordEvent: text,
  button: text,
  events: v.array(v.object({ event: v.string(), field: text, actions: v.array(actionSchema) })),
  extra,
});

const scheduleSchema = v.object({
  linkName: v.string(),
  displayName: text,
  form: text,
  criteria: text,
  start: v.string(),
  end: text,
  frequency: text,
  timeZone: text,
  status: v.picklist(["active", "inactive"]),
  actions: v.array(actionSchema),
  extra,
});

/** Null when the text is no workflow. `scripts` holds its scripts in their order over all events. */
export function workflowFromMirrorJson(
  json: string,
  scripts: readonly string[],
): DsFormWorkflow | null {
  const workflow = read(workflowSchema, json);
  if (!workflow) return null;
  const toAction = actionFrom(scripts);
  const events = workflow.events.map((event) => ({
    ...event,
    actions: event.actions.map(toAction),
  }));
  return { ...workflow, events };
}

/** Null when the text is no schedule. */
export function scheduleFromMirrorJson(
  json: string,
  scripts: readonly string[],
): DsSchedule | null {
  const schedule = read(scheduleSchema, json);
  return schedule && { ...schedule, actions: schedule.actions.map(actionFrom(scripts)) };
}

/** Gives each script action the next of the texts. */
function actionFrom(scripts: readonly string[]): (action: MirrorAction) => DsWorkflowAction {
  let next = 0;
  return ({ file, code = "", ...action }) => {
    const text = isScript({ ...action, file })
      ? scriptCode(scripts[next++] ?? "")
      : lineFeedsOnly(code);
    return { ...action, code: text, raw: text };
  };
}

/** The script actions of a workflow or schedule in Creator's order; null when the text is neither. */
export function scriptPlaces(
  json: string,
  /** Within the workspace folder, as the paths of the answer. */
  jsonPath: string,
): Omit<ComponentScript, "code">[] | null {
  const schedule = read(scheduleSchema, json);
  const events: v.InferOutput<typeof workflowSchema>["events"] | undefined = schedule
    ? [{ event: "on start", actions: schedule.actions }]
    : read(workflowSchema, json)?.events;
  if (!events) return null;
  const folder = jsonPath.slice(0, jsonPath.lastIndexOf("/") + 1);
  return events
    .flatMap(({ actions, ...group }) =>
      actions.filter(isScript).map((action) => ({ group, action })),
    )
    .map(({ group, action }, index) => ({
      index,
      ...group,
      ...(action.event !== undefined && { event: action.event }),
      ...(action.criteria !== undefined && { criteria: action.criteria }),
      path: `${folder}${action.file}`,
    }));
}

export function workflowScriptFiles(json: string, jsonPath: string): string[] {
  return (scriptPlaces(json, jsonPath) ?? []).map(({ path }) => path);
}

function isScript({ kind, file }: Pick<MirrorAction, "kind"> & { file?: string | undefined }) {
  return kind === "script" && file !== undefined;
}

const applicationSchema = v.object({
  variables: v.array(v.object({ name: v.string(), valueLiteral: v.string() })),
});

/** A variable as the application's own file has it. */
export function variableText(json: string, name: string): string | null {
  const variable = read(applicationSchema, json)?.variables.find((each) => each.name === name);
  return variable ? JSON.stringify(variable, null, 2) : null;
}

export function scriptCode(text: string): string {
  return lineFeedsOnly(text).replace(/\n+$/, "");
}

function read<S extends v.GenericSchema>(schema: S, json: string): v.InferOutput<S> | null {
  try {
    const checked = checkRecord(schema, JSON.parse(json));
    return checked.ok ? checked.value : null;
  } catch {
    return null;
  }
}
