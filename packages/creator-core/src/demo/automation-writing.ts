/** Short notation for the automation of the sample application and of its example feature. */
import { renderActionRaw, type ActionPlace } from "../ds/write-document.ts";
import type { DsAction, DsFormWorkflow, DsSchedule, DsWorkflowAction } from "../model/app-model.ts";

/** A script as a developer writes it: the blank lines around it don't count. */
export function script(
  container: "custom deluge script" | "on load" | "on click",
  code: string,
  where: ActionPlace,
): DsWorkflowAction {
  const action = { kind: "script", container, code: code.trim() } as const;
  return { ...action, raw: renderActionRaw(action, where) };
}

export interface WorkflowNotes {
  form: string;
  displayName: string;
  recordEvent?: string;
  button?: string;
  /** Such as "on success" or "on user input of Order". */
  event: string;
  criteria?: string;
}

export function formWorkflow(
  linkName: string,
  notes: WorkflowNotes,
  ...actions: DsWorkflowAction[]
): DsFormWorkflow {
  const [event = "", field] = notes.event.split(" of ");
  return {
    linkName,
    displayName: notes.displayName,
    type: "form",
    form: notes.form,
    ...(notes.recordEvent && { recordEvent: notes.recordEvent }),
    ...(notes.button && { button: notes.button }),
    events: [
      {
        event,
        ...(field && { field }),
        actions: actions.map((action) => ({
          ...action,
          ...(notes.criteria && { criteria: notes.criteria }),
        })),
      },
    ],
  };
}

/** `start` is a date and time, or the date field whose day starts the schedule. */
export function schedule(
  linkName: string,
  displayName: string,
  times: Pick<DsSchedule, "start"> & Partial<DsSchedule>,
  code: string,
): DsSchedule {
  return {
    linkName,
    displayName,
    status: "active",
    timeZone: "America/Chicago",
    ...times,
    start: /^\d/.test(times.start) ? `"${times.start}"` : times.start,
    actions: [script("on load", code, "schedule")],
  };
}

/** What a report's custom action runs for each chosen record. */
export function recordAction(
  linkName: string,
  displayName: string,
  form: string,
  code: string,
): DsAction {
  return {
    linkName,
    displayName,
    form,
    executionType: "for each record",
    actions: [script("on click", code, "action")],
  };
}
