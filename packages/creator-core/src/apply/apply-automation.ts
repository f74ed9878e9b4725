/** Form workflows, schedules, report actions, approvals, blueprints and batch workflows. */
import type {
  FeatureComponent,
  FeatureComponentOf,
} from "@torvel/contracts/features/feature-components";
import { ACME_GOLDEN } from "../demo/golden-record.ts";
import { dsQuote } from "../ds/values.ts";
import {
  type ActionPlace,
  canonicalDeluge,
  renderActionRaw,
  renderGenericWorkflowBlock,
} from "../ds/write-document.ts";
import { builderName } from "../fields/field-definitions.ts";
import { sameTokens } from "../hashes/canonical-code.ts";
import type {
  AppModel,
  DsAction,
  DsFormWorkflow,
  DsGenericWorkflow,
  DsReport,
  DsSchedule,
  DsStatus,
  DsWorkflowAction,
  DsWorkflowEvent,
} from "../model/app-model.ts";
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

/**
 * Applies a form workflow to the model by name. Deleting and the refusals for enable and disable
 * come first, so neither needs a script draft. Every other action builds the whole definition and
 * leaves it to upsert whether that creates, changes or merely confirms.
 */
export function applyWorkflow(
  context: ApplyContext,
  component: FeatureComponentOf<"workflow">,
): ApplyResult {
  const { model, action, overlay } = context;
  const { name, form, recordEvent } = component;
  if (action === "delete") return remove(context, model.workflows, name, `workflow ${name}`);
  if (action === "enable" || action === "disable") {
    return refused(
      context,
      `Form workflows have no enabled flag in the export; toggle ${name} in the builder`,
    );
  }
  // No draft is no refusal: a new workflow then gets an empty action list, and a golden one keeps
  // the script it has.
  const script = scriptDraft(context, component);
  const { event, field } = splitEvent(component.event, component.field);
  // The name alone isn't enough for the example's definition to take over: form, event and field
  // must agree too, and the record event if the component gives one. Only the candidate's first
  // event is compared.
  const golden = overlay
    ? ACME_GOLDEN.after.workflows.find((candidate) => {
        const [first] = candidate.events;
        return (
          candidate.linkName === name &&
          candidate.form === form &&
          first?.event === event &&
          (first.field ?? "") === (field ?? "") &&
          (!recordEvent || recordEvent === candidate.recordEvent)
        );
      })
    : undefined;
  let workflow: DsFormWorkflow;
  if (golden) {
    workflow = structuredClone(golden);
    // The draft belongs to the first event; further events of the golden workflow stay as they
    // are.
    const [first, ...others] = workflow.events;
    if (first) workflow.events = [withScript(first, script, "form"), ...others];
  } else {
    const container = event === "on click" ? "on click" : "custom deluge script";
    workflow = {
      linkName: name,
      displayName: component.displayName ?? builderName(name),
      type: "form",
      form,
      ...(recordEvent && { recordEvent }),
      events: [{ event, ...(field && { field }), actions: scripts(container, script, "form") }],
    };
  }
  // The field was split from its event above and is joined again here, which gives for instance
  // "on add › on user input of Weight".
  const when = `${recordEvent ? `${recordEvent} › ` : ""}${event}${field ? ` of ${field}` : ""}`;
  return applied(
    context,
    upsert(model.workflows, workflow, `workflow ${name} on ${form} (${when})`),
  );
}

/** "on user input of Status" names its field in the event. */
function splitEvent(
  text: string,
  field: string | undefined,
): Pick<DsWorkflowEvent, "event" | "field"> {
  const event = text.trim();
  // Without a match the empty array leaves both names undefined. "on user input of Weight" gives
  // "on user input" and "Weight".
  const [, words, named] =
    /^(on user input|on update|on add row|on delete row) of (.+)$/.exec(event) ?? [];
  // A field named in the event wins over the separate one. Events with other words before " of "
  // stay whole.
  if (words && named) return { event: words, field: named.trim() };
  return { event, ...(field && { field }) };
}

/**
 * Applies a schedule by name. Enabling and disabling need an existing entry and change only its
 * status; create and modify build the definition anew and pass it to upsert.
 */
export function applySchedule(
  context: ApplyContext,
  component: FeatureComponentOf<"schedule">,
): ApplyResult {
  const { model, action, overlay } = context;
  const { name, form, criteria, frequency } = component;
  if (action === "delete") return remove(context, model.schedules, name, `schedule ${name}`);
  const existing = findByName(model.schedules, name);
  if (action === "enable" || action === "disable") {
    if (!existing) return refused(context, `Schedule ${name} does not exist yet`);
    const status = statusAfter(action);
    if (existing.status === status) {
      return applied(context, `Schedule ${name} already ${action}d`);
    }
    existing.status = status;
    delete existing.range;
    return applied(context, `${ENABLED[action]} schedule ${name}`);
  }

  const fresh: DsStatus = component.createDisabled ? "inactive" : "active";
  // A modification keeps the status in force, so a schedule that was switched off stays off even
  // when createDisabled is false. createDisabled counts for a creation, or when there is no
  // schedule to modify yet.
  const status = action === "modify" && existing ? existing.status : fresh;
  const script = scriptDraft(context, component);
  const golden = overlay
    ? ACME_GOLDEN.after.schedules.find(
        (candidate) => candidate.linkName === name && scheduleAgrees(candidate, component),
      )
    : undefined;
  // The status stands after the spread so that it replaces the golden one's.
  const schedule: DsSchedule = golden
    ? { ...withScript(structuredClone(golden), script, "schedule"), status }
    : {
        linkName: name,
        displayName: component.displayName ?? builderName(name),
        ...(form && { form }),
        ...(criteria && { criteria }),
        start: quoteStart(component.start),
        ...(frequency && { frequency }),
        timeZone: component.timeZone ?? model.header.timeZone ?? "UTC",
        status,
        actions: scripts("on load", script, "schedule"),
      };
  // Added after upsert's words, so it also follows "already up to date".
  const disabled = status === "inactive" ? " (disabled)" : "";
  return applied(context, `${upsert(model.schedules, schedule, `schedule ${name}`)}${disabled}`);
}

const ENABLED = { enable: "Enabled", disable: "Disabled" } as const;

function statusAfter(action: "enable" | "disable"): DsStatus {
  return action === "enable" ? "active" : "inactive";
}

/** A date stands in quotes, the name of a date field doesn't. */
function quoteStart(start: string): string {
  // Only the beginning is tested: 2026-10-12 10:00:00 gets quotes, Due_Date doesn't. A start that
  // already has its quotes fails the pattern and isn't quoted twice.
  return /^\d{4}-\d{2}-\d{2}/.test(start) ? `"${start}"` : start;
}

/**
 * Tells whether the example's schedule means the same as the component. An absent setting equals
 * an empty one, and a time zone counts only if the component names one. Display name, status and
 * script aren't compared.
 */
function scheduleAgrees(golden: DsSchedule, component: FeatureComponentOf<"schedule">): boolean {
  // The model keeps dates in quotes while a component may give them bare, so both sides lose them
  // first.
  const bare = (start: string): string => start.replace(/^"|"$/g, "");
  return (
    (golden.form ?? "") === (component.form ?? "") &&
    (golden.criteria ?? "") === (component.criteria ?? "") &&
    bare(golden.start) === bare(component.start) &&
    (golden.frequency ?? "") === (component.frequency ?? "") &&
    (!component.timeZone || component.timeZone === golden.timeZone)
  );
}

/**
 * Applies a report action in two steps: the definition goes into the model's actions, then an
 * entry for it into each listed report. Enabling and disabling are refused.
 */
export function applyReportAction(
  context: ApplyContext,
  component: FeatureComponentOf<"action">,
): ApplyResult {
  const { model, action, overlay } = context;
  const { name, form, executionType } = component;
  if (action === "delete") return remove(context, model.actions, name, `action ${name}`);
  if (action === "enable" || action === "disable") {
    return refused(context, `Report actions cannot be ${action}d`);
  }
  const script = scriptDraft(context, component);
  const golden = overlay
    ? ACME_GOLDEN.after.actions.find(
        (candidate) =>
          candidate.linkName === name &&
          candidate.form === form &&
          candidate.executionType === executionType,
      )
    : undefined;
  const definition: DsAction = golden
    ? withScript(structuredClone(golden), script, "action")
    : {
        linkName: name,
        displayName: component.displayName ?? builderName(name),
        form,
        executionType,
        actions: scripts("on click", script, "action"),
      };
  const message = upsert(model.actions, definition, `action ${name} on ${form}`);
  // Taken from the finished definition, so with a golden one its display name wins over the
  // component's.
  const label = definition.displayName ?? builderName(name);
  for (const reportName of component.reports) {
    const report = findByName(model.reports, reportName);
    // A listed report that the model lacks is skipped, and the action still counts as applied.
    if (report) addCustomAction(report, name, label);
  }
  return applied(context, message);
}

/** Puts the action into the report's record menu, in its members and in its stored text. */
function addCustomAction(report: DsReport, action: string, label: string): void {
  // Leaving before either change keeps members and text in step when the action is applied again.
  if (report.customActions.some(({ workflow }) => workflow === action)) return;
  const option = "show action in edit record menu";
  report.customActions.push({ label, workflow: action, options: { [option]: "true" } });
  const entry = [
    `\t\t\t\t${dsQuote(label)}`,
    "\t\t\t\t(",
    `\t  \t\t\tworkflow = ${action}`,
    `\t\t\t\t${option} = true`,
    "\t\t\t\t)",
  ];
  const lines = report.raw.split("\n");
  // Whole lines are compared, tabs included, so the clause is found only at exactly this
  // indentation.
  const clause = lines.indexOf("\t\t\tcustom actions");
  const end = lines.indexOf("\t\t\t)", clause);
  // Both must be found. With clause at -1 the search for the end starts at the top and may hit the
  // bracket of some other clause.
  if (clause >= 0 && end >= 0) {
    // Inserting at the closing bracket makes the new entry the clause's last.
    lines.splice(end, 0, ...entry);
  } else {
    const formats = lines.indexOf("\t\t\tconditional formatting");
    // The new clause goes ahead of the conditional formatting or, without one, ahead of the last
    // line: in a text of 10 lines at index 9, so the closing line stays last.
    const place = formats < 0 ? lines.length - 1 : formats;
    lines.splice(place, 0, "\t\t\tcustom actions", "\t\t\t(", ...entry, "\t\t\t)");
  }
  report.raw = lines.join("\n");
  delete report.range;
}

type GenericKind = "approval" | "blueprint" | "batch";

/**
 * What sets the three kinds apart. New blueprints and batch workflows start inactive, while an
 * approval gets no status at all. The list is the model's own array, so a push into it changes the
 * model.
 */
const GENERIC: Record<
  GenericKind,
  { noun: string; type: string; status?: DsStatus; list: (model: AppModel) => DsGenericWorkflow[] }
> = {
  approval: { noun: "approval", type: "approval", list: ({ approvals }) => approvals },
  blueprint: {
    noun: "blueprint",
    type: "Blueprint",
    status: "inactive",
    list: ({ blueprints }) => blueprints,
  },
  batch: {
    noun: "batch workflow",
    type: "batchworkflow",
    status: "inactive",
    list: ({ batchWorkflows }) => batchWorkflows,
  },
};

/**
 * Has no global flag, so test keeps no position between calls and replace touches the first
 * setting only.
 */
const STATUS_SETTING = /status = (?:active|inactive)/;

/**
 * Applies the kinds that are set up in the builder: it can add an empty entry, delete one or
 * switch its status, but takes no script draft and never rewrites the rest of an existing entry.
 */
export function applyGeneric(
  context: ApplyContext,
  component: FeatureComponentOf<GenericKind>,
): ApplyResult {
  const { action } = context;
  const { kind, name, form } = component;
  const { noun, type, status, list } = GENERIC[kind];
  const items = list(context.model);
  const what = `${noun} ${name}`;
  // The text is passed twice so that the message for an absent entry keeps its small letter, as in
  // "approval Big_Orders already absent".
  if (action === "delete") return remove(context, items, name, what, what);
  const existing = findByName(items, name);
  if (action === "enable" || action === "disable") {
    if (!existing) return refused(context, `${what} does not exist yet`);
    // Set before the text, since both branches below read the new status.
    existing.status = statusAfter(action);
    // Where the text has a status, just those words change and the rest survives. Otherwise the
    // block is rendered anew from the members.
    existing.raw = STATUS_SETTING.test(existing.raw)
      ? existing.raw.replace(STATUS_SETTING, `status = ${existing.status}`)
      : renderGenericWorkflowBlock(kind, existing);
    delete existing.range;
    return applied(context, `${ENABLED[action]} ${what}`);
  }
  // Create and modify both end here for an existing entry: it counts as applied, with nothing
  // changed.
  if (existing) return applied(context, `${what} already exists (configured in the builder)`);
  const item = {
    linkName: name,
    displayName: builderName(name),
    ...(form && { form }),
    ...(status && { status }),
    scripts: [],
    type,
  };
  items.push({ ...item, raw: renderGenericWorkflowBlock(kind, item) });
  return applied(context, `Created ${what}`);
}

/**
 * Looks up the draft by the component's script file, the usual path under workflows, its id and
 * its name, handed over in that order. Undefined means there is none, which callers accept.
 */
function scriptDraft(
  { drafts }: ApplyContext,
  component: Pick<FeatureComponent, "id"> & { name: string; scriptFile?: string | undefined },
): string | undefined {
  const { scriptFile, id, name } = component;
  return findDraft(drafts, scriptFile, `workflows/${name}.deluge`, id, name);
}

function scriptAction(container: string, script: string, where: ActionPlace): DsWorkflowAction {
  // The text is rendered from the action with its canonical code, so code and raw agree.
  const action = { kind: "script", container, code: canonicalDeluge(script) } as const;
  return { ...action, raw: renderActionRaw(action, where) };
}

function scripts(
  container: string,
  script: string | undefined,
  where: ActionPlace,
): DsWorkflowAction[] {
  // An empty script counts as none, so it yields no action rather than an empty one.
  return script ? [scriptAction(container, script, where)] : [];
}

/** Replaces the first script unless the draft says the same in another layout. */
function withScript<T extends { actions: DsWorkflowAction[] }>(
  holder: T,
  script: string | undefined,
  where: ActionPlace,
): T {
  const [first, ...others] = holder.actions;
  // Equal tokens keep the holder itself and with it the stored layout. A holder without actions
  // also comes back as it is.
  if (!script || !first || sameTokens(first.code, script)) return holder;
  // The new script stays in the container of the one it replaces, and the later actions follow
  // unchanged.
  const container = first.container ?? "custom deluge script";
  return { ...holder, actions: [scriptAction(container, script, where), ...others] };
}
