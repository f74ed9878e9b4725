/** The example feature "Refund Approval Flow": its components, its plan and its drafts. */
import type { ChangeKind } from "@torvel/contracts/features/change-vocabulary";
import type {
  FeatureComponent,
  FeatureComponentOf,
} from "@torvel/contracts/features/feature-components";
import type {
  Plan,
  PlanFlow,
  PlanStep,
  Requirement,
} from "@torvel/contracts/features/feature-plan";
import type { FieldSpec } from "@torvel/contracts/features/field-spec";
import { fieldDefToSpec } from "../fields/field-definitions.ts";
import type { DsField, DsForm } from "../model/app-model.ts";
import { goldenComponentId, reportComponent } from "./golden-ids.ts";
import {
  ACTIONS,
  FUNCTION_PLAN,
  GOLDEN_SUMMARY,
  type PlannedFunction,
  REQUEST_LIFECYCLE,
  SCHEDULE_NAME,
  WORKFLOWS,
} from "./golden-outline.ts";
import { ACME_GOLDEN } from "./golden-record.ts";
import { SAMPLE_FORMS } from "./sample-forms.ts";

export {
  ACTIONS,
  FUNCTION_PLAN,
  GOLDEN_PROMPT,
  GOLDEN_SUMMARY,
  SCHEDULE_NAME,
  WORKFLOWS,
} from "./golden-outline.ts";

/**
 * Slug and title come from the golden record, so they cannot drift from the data that the drafts
 * and forms are read from.
 */
export const GOLDEN_SLUG = ACME_GOLDEN.slug;
export const GOLDEN_TITLE = ACME_GOLDEN.title;

/** Which function of the feature calls which. */
const CALLS: readonly (readonly [string, readonly string[]])[] = [
  ["Orders.Update_Status", ["Orders.Allowed_Transitions", "Customers.Refresh_Metrics"]],
  ["Refunds.Check_Eligibility", ["Refunds.Refundable_Balance"]],
  ["Refunds.Complete", ["Orders.Update_Status", "Customers.Refresh_Metrics", "Refunds.Notify"]],
  ["Refunds.Process_Payment", ["Refunds.Notify", "Refunds.Complete"]],
  [
    "Refunds.Approve",
    ["Refunds.Is_Approver", "Refunds.Refundable_Balance", "Refunds.Process_Payment"],
  ],
  ["Refunds.Reject", ["Refunds.Is_Approver", "Orders.Update_Status", "Refunds.Notify"]],
  [
    "Refunds.Request",
    [
      "Refunds.Next_Request_Number",
      "Refunds.Check_Eligibility",
      "Refunds.Notify",
      "Orders.Update_Status",
      "Refunds.Approve",
    ],
  ],
  ["Refunds.Send_Approval_Reminders", ["Refunds.Notify"]],
];

/**
 * Only the visible title. The gate's id is built from a separate name, so rewording this leaves
 * the id and its summary key as they are.
 */
export const GOLDEN_GATE_TITLE = "Refund flow tested in Development";

/**
 * The codes in brackets name cases of the testing plan, in the same scheme that the steps and
 * requirements use for their test cases. They are plain text and nothing here checks them against
 * each other.
 */
export const GOLDEN_GATE_TESTS: readonly { id: string; text: string }[] = [
  {
    id: "gate_t1",
    text: "Policy: ineligible orders are blocked with the policy reason, and amounts above the refundable balance are refused (TESTING_PLAN A1–A7).",
  },
  {
    id: "gate_t2",
    text: "A request of $200 or less is approved and refunded at once; the order moves to Partially Refunded, then Refunded (B1–B6).",
  },
  {
    id: "gate_t3",
    text: "A request over $200 waits for an approver; non-approvers are refused; rejecting restores the order status (C1–C7).",
  },
  {
    id: "gate_t4",
    text: "Manual (Net Terms) and failed payouts: Record Manual Refund and Retry Payout work, with one gateway refund per request (D1–D5).",
  },
  {
    id: "gate_t5",
    text: "Lifetime value and tiers exclude refunded revenue; the normal order flow is unchanged (E1–E6).",
  },
];

// The fields.

function afterForm(name: string): DsForm {
  // Looks only in the state after the feature. The state before it comes from SAMPLE_FORMS, and
  // comparing the two shows what the feature changes.
  const found = ACME_GOLDEN.after.forms.find(({ linkName }) => linkName === name);
  // These lookups run while the module loads, so a missing form fails at import and not later in
  // some reader of the plan.
  if (!found) throw new Error(`golden after-state: form ${name} missing`);
  return found;
}

const REFUND_FORM = afterForm("Refund_Requests");
/**
 * A missing Orders form gives an empty list here, but the lookup of STATUS_BEFORE then throws, so
 * the comparison below never runs against nothing.
 */
const ORDERS_BEFORE = SAMPLE_FORMS.find(({ linkName }) => linkName === "Orders")?.fields ?? [];
const ORDERS_AFTER = afterForm("Orders").fields;

/**
 * Unlike a bare find, this returns a field or throws, so callers can read its properties without a
 * check.
 */
function fieldNamed(fields: readonly DsField[], name: string): DsField {
  const found = fields.find(({ linkName }) => linkName === name);
  if (!found) throw new Error(`golden after-state: field ${name} missing`);
  return found;
}

/**
 * Kept as the raw field definition: orderFields copies its choices and flags into `previous`,
 * which records what the change replaces.
 */
const STATUS_BEFORE = fieldNamed(ORDERS_BEFORE, "Status");

/**
 * Every field of the form, in the order of the golden record.
 */
export const GOLDEN_REFUND_FIELDS: readonly FieldSpec[] = REFUND_FORM.fields.map(fieldDefToSpec);

/**
 * The complete field as it stands afterwards, old choices included, and not just the difference.
 */
export const GOLDEN_ORDERS_STATUS: FieldSpec = fieldDefToSpec(fieldNamed(ORDERS_AFTER, "Status"));

/**
 * Choices that the field has afterwards but did not have before, in their later order. With A and
 * B before and A, C, B, D after, the result is C, D. If the old field had no choices at all, every
 * choice counts as added.
 */
export const GOLDEN_STATUS_CHOICES_ADDED: readonly string[] = (
  GOLDEN_ORDERS_STATUS.choices ?? []
).filter((choice) => !STATUS_BEFORE.choices?.includes(choice));

/**
 * Fields are compared by link name only. A field that exists in both states is left out even if
 * its definition changed, which is why Status has a component of its own in orderFields.
 */
export const GOLDEN_ORDERS_NEW_FIELDS: readonly FieldSpec[] = ORDERS_AFTER.filter(
  ({ linkName }) => !ORDERS_BEFORE.some((before) => before.linkName === linkName),
).map(fieldDefToSpec);

// The drafts.

export interface GoldenFunction extends PlannedFunction {
  /**
   * Path within the feature's folder. It is the key in the golden record's files and again the key
   * in GOLDEN_DRAFTS, and the function's component carries it too.
   */
  file: string;
  /**
   * Text without trailing white space; GOLDEN_DRAFTS puts a single line break back.
   */
  code: string;
}

/**
 * Keeps the order of FUNCTION_PLAN, callees before callers, and the components take that order
 * over from here.
 */
export const GOLDEN_FUNCTIONS: readonly GoldenFunction[] = FUNCTION_PLAN.map((planned) => {
  // `Refunds.Approve` is read from `functions-new/Refunds.Approve.deluge`, while
  // `Orders.Update_Status` is read from `functions-edit/Orders.Update_Status.deluge`. Any kind of
  // change other than "create" counts as an edit.
  const folder = planned.change === "create" ? "functions-new" : "functions-edit";
  const file = `${folder}/${planned.qname}.deluge`;
  const code = ACME_GOLDEN.files[file]?.trimEnd();
  // Reached for a missing file and also for one that holds only white space, because the trimmed
  // text is then empty.
  if (!code) throw new Error(`golden feature: ${file} is missing from the generated data`);
  return { ...planned, file, code };
});

/**
 * Scripts are keyed by bare name in the golden record, not by path as the functions are. As with
 * functions, a blank script counts as missing.
 */
function scriptOf(name: string): string {
  const code = ACME_GOLDEN.scripts[name]?.trimEnd();
  if (!code) throw new Error(`golden feature: script for ${name} missing`);
  return code;
}

/** Draft texts by path in the feature's folder, each with one line break at its end. */
export const GOLDEN_DRAFTS: Readonly<Record<string, string>> = Object.fromEntries([
  ...GOLDEN_FUNCTIONS.map(({ file, code }) => [file, `${code}\n`]),
  ...[...WORKFLOWS.map(({ name }) => name), ...ACTIONS.map(({ name }) => name), SCHEDULE_NAME].map(
    (name) => [scriptFile(name), `${scriptOf(name)}\n`],
  ),
]);

/**
 * Used both for the keys of GOLDEN_DRAFTS and for the components' `scriptFile`, so a component
 * always points at an existing draft. Actions and the schedule share this folder with the
 * workflows. It has to stay a function declaration: GOLDEN_DRAFTS calls it above this line while
 * the module loads.
 */
function scriptFile(name: string): string {
  return `workflows/${name}.deluge`;
}

/**
 * Has to match the code of `Refunds.Approve` character for character, indentation included,
 * because firstDraft searches for it as plain text. The null test comes before the comparisons, so
 * they see only real amounts.
 */
const CAP_BLOCK = `    max_amount = thisapp.Refunds.Refundable_Balance(refund_rec.Order, refund_request_id);
    if (approved_amount == null || approved_amount <= 0 || approved_amount > max_amount)
    {
        result.put("error", "The approved amount must be between $0.01 and " + thisapp.Format_Currency(max_amount) + ".");
        return result;
    }`;

/**
 * Refuses null, zero and negative amounts but sets no upper bound. With a balance of $150, an
 * approved amount of $200 passes here and is refused by CAP_BLOCK.
 */
const FIRST_CAP_BLOCK = `    if (approved_amount == null || approved_amount <= 0)
    {
        result.put("error", "Enter an approved amount greater than zero.");
        return result;
    }`;

/** `Refunds.Approve` before the review, which asks for an upper limit. */
export const GOLDEN_APPROVE_FIRST_DRAFT: string = firstDraft();

/**
 * Works backwards from the finished function: it cuts out the block with the upper limit and puts
 * the weaker one in its place. The rest of the two versions is therefore identical, and
 * GOLDEN_APPROVE_REVIEW_EDIT turns one into the other.
 */
function firstDraft(): string {
  const approve = GOLDEN_FUNCTIONS.find(({ qname }) => qname === "Refunds.Approve");
  const pieces = approve?.code.split(CAP_BLOCK) ?? [];
  // Two pieces mean that the block occurs exactly once. No match gives one piece, two matches give
  // three, and a missing function gives none. Without this check, a changed block would leave the
  // first draft equal to the finished code.
  if (pieces.length !== 2) {
    throw new Error(
      "golden Refunds.Approve: the refundable-balance block changed; update GOLDEN_APPROVE_FIRST_DRAFT",
    );
  }
  return pieces.join(FIRST_CAP_BLOCK);
}

/** What the review makes of the first draft. */
export const GOLDEN_APPROVE_REVIEW_EDIT = { oldText: FIRST_CAP_BLOCK, newText: CAP_BLOCK } as const;

// The components.

const FORM_ID = goldenComponentId("form", "Refund_Requests");
/**
 * Needed under one name in several places: the schedule carries it, the gate unlocks it, and steps
 * S4 and S6 as well as requirement R8 list it.
 */
const SCHEDULE_ID = goldenComponentId("schedule", SCHEDULE_NAME);
/**
 * Takes a single parameter, so it can be handed straight to `map`; the index that `map` also
 * passes is ignored.
 */
const functionId = (qname: string): string => goldenComponentId("function", qname);

/** One plain sentence for each component, by its id. */
const SUMMARIES: Readonly<Record<string, string>> = {
  c_form_refund_requests: "A form where customers ask for a refund and follow its status.",
  c_field_orders_status: "Orders get three statuses that show where a refund stands.",
  c_field_orders_refunds_section: "Groups the refund fields at the end of an order.",
  c_field_orders_refunded_amount: "Adds up what was paid back on an order.",
  c_field_orders_refunded_date: "Keeps the day on which an order was fully refunded.",
  c_field_orders_refund_requests: "Lists an order’s refund requests on the order itself.",
  c_fn_orders_allowed_transitions: "Lets delivered orders move into and out of a refund.",
  c_fn_customers_refresh_metrics: "Takes refunds off a customer’s lifetime value.",
  c_fn_customers_recalculate_tiers: "Takes refunds off the revenue that decides a customer’s tier.",
  c_fn_orders_update_status: "Records when an order is refunded and avoids double emails.",
  c_fn_refunds_next_request_number: "Gives each refund request its own number.",
  c_fn_refunds_refundable_balance: "Works out how much of an order can still be refunded.",
  c_fn_refunds_check_eligibility: "Decides whether an order may be refunded, and says why not.",
  c_fn_refunds_is_approver: "Tells who may decide about refunds.",
  c_fn_refunds_notify: "Sends every email and alert about a refund.",
  c_fn_refunds_complete: "Closes a paid refund and brings order and customer up to date.",
  c_fn_refunds_process_payment: "Pays a refund back to the card, never twice.",
  c_fn_refunds_approve: "Approves a refund within the amount that is left.",
  c_fn_refunds_reject: "Rejects a refund and puts the order back as it was.",
  c_fn_refunds_request: "Decides for each new request whether a manager has to look at it.",
  c_fn_refunds_send_approval_reminders: "Reminds approvers of requests that have waited a day.",
  c_workflow_refund_request_on_load: "Prepares the form and hides what only approvers fill in.",
  c_workflow_refund_order_selected: "Fills in customer and amount once an order is chosen.",
  c_workflow_validate_refund_request: "Stops requests that the refund policy doesn’t allow.",
  c_workflow_refund_request_created: "Sends a new request on its way.",
  c_action_approve_refund: "A menu entry with which approvers approve a request.",
  c_action_reject_refund: "A menu entry with which approvers reject a request.",
  c_action_retry_refund_payout: "A menu entry that tries a failed payout again.",
  c_action_record_manual_refund: "A menu entry for refunds that Finance paid by hand.",
  c_schedule_refund_approval_reminders: "Runs the reminders every morning at ten.",
  c_report_all_refund_requests: "Shows every refund request.",
  c_report_pending_refunds: "Shows approvers what waits for them, oldest first.",
  c_gate_refund_flow_tested: "You test the flow in Development before reminders go out.",
};

/**
 * The root of the dependency graph. It depends on nothing, and the functions, workflows, actions
 * and reports all name it as a dependency.
 */
function refundForm(): FeatureComponentOf<"form"> {
  return {
    id: FORM_ID,
    kind: "form",
    change: "create",
    title: "New form Refund_Requests",
    notes:
      "Order lookup filtered to Delivered / Partially Refunded orders, bidirectional so Orders gets a Refund_Requests related list.",
    dependsOn: [],
    form: {
      linkName: "Refund_Requests",
      displayName: REFUND_FORM.displayName ?? "Refund Requests",
      stateless: false,
      fields: [...GOLDEN_REFUND_FIELDS],
    },
  };
}

/**
 * Returns the changed Status field first and the new fields after it. Only Status carries
 * `previous`, since a created field has no earlier state to show.
 */
function orderFields(): FeatureComponentOf<"field">[] {
  return [
    {
      id: goldenComponentId("field", "Status", "Orders"),
      kind: "field",
      change: "modify",
      title: `Orders.Status + ${GOLDEN_STATUS_CHOICES_ADDED.join(", ")}`,
      dependsOn: [],
      form: "Orders",
      field: GOLDEN_ORDERS_STATUS,
      previous: {
        choices: STATUS_BEFORE.choices ?? [],
        mandatory: STATUS_BEFORE.mandatory,
        unique: STATUS_BEFORE.unique,
      },
    },
    ...GOLDEN_ORDERS_NEW_FIELDS.map((field): FeatureComponentOf<"field"> => ({
      id: goldenComponentId("field", field.linkName, "Orders"),
      kind: "field",
      change: "create",
      title: `Orders.${field.linkName}`,
      ...(field.lookup && {
        notes:
          "Related list created by the bidirectional Refund_Requests.Order lookup; verify only if it already appeared.",
      }),
      dependsOn: field.lookup ? [FORM_ID] : [],
      form: "Orders",
      field,
    })),
  ];
}

/**
 * Every function depends on the whole schema, that is the form and all Orders fields. Calls
 * between functions are not recorded as dependencies: their order in the list and the edges from
 * CALLS express them. All components share the one `schema` array, so changing it through one of
 * them would change it for all.
 */
function functions(schema: string[]): FeatureComponentOf<"function">[] {
  return GOLDEN_FUNCTIONS.map(({ qname, change, file, purpose }) => ({
    id: functionId(qname),
    kind: "function",
    change,
    title: qname,
    notes: purpose,
    dependsOn: schema,
    qname,
    file,
  }));
}

/**
 * Falls back to the link name both when the item is absent and when it has no display name. It
 * doesn't throw, because a missing label does less harm than a missing script.
 */
function displayNameOf(items: readonly { linkName: string; displayName?: string }[], name: string) {
  return items.find(({ linkName }) => linkName === name)?.displayName ?? name;
}

/**
 * Each workflow depends on the form and on the functions its script calls. Refund_Request_Created,
 * for instance, gets `c_form_refund_requests` and `c_fn_refunds_request`. All of them react to
 * adding a record, and they are not created disabled, unlike the schedule.
 */
function workflows(): FeatureComponentOf<"workflow">[] {
  return WORKFLOWS.map(({ name, event, field, calls }) => ({
    id: goldenComponentId("workflow", name),
    kind: "workflow",
    change: "create",
    dependsOn: [FORM_ID, ...calls.map(functionId)],
    name,
    displayName: displayNameOf(ACME_GOLDEN.after.workflows, name),
    form: "Refund_Requests",
    recordEvent: "on add",
    event,
    ...(field && { field }),
    scriptFile: scriptFile(name),
    createDisabled: false,
  }));
}

/**
 * An action names the report it appears on but doesn't list it as a dependency. The report depends
 * on the actions instead, and a dependency in both directions would form a cycle.
 */
function reportActions(): FeatureComponentOf<"action">[] {
  return ACTIONS.map(({ name, calls }) => ({
    id: goldenComponentId("action", name),
    kind: "action",
    change: "create",
    dependsOn: [FORM_ID, ...calls.map(functionId)],
    name,
    displayName: displayNameOf(ACME_GOLDEN.after.actions, name),
    form: "Refund_Requests",
    reports: ["Pending_Refunds"],
    executionType: "for each record",
    scriptFile: scriptFile(name),
  }));
}

/**
 * Created disabled, so no reminder goes out until the gate, which lists this id under `unlocks`,
 * has been passed.
 */
function reminderSchedule(): FeatureComponentOf<"schedule"> {
  // A schedule missing from the golden record is tolerated: each value below has its own fallback.
  // Its script is still required, because GOLDEN_DRAFTS throws without it.
  const after = ACME_GOLDEN.after.schedules.find(({ linkName }) => linkName === SCHEDULE_NAME);
  return {
    id: SCHEDULE_ID,
    kind: "schedule",
    change: "create",
    notes: "Created disabled; the gate enables it once the flow has been tested.",
    dependsOn: [functionId("Refunds.Send_Approval_Reminders")],
    name: SCHEDULE_NAME,
    displayName: after?.displayName ?? SCHEDULE_NAME,
    start: after?.start.replace(/^"|"$/g, "") ?? "2026-10-12 10:00:00",
    frequency: after?.frequency ?? "daily",
    timeZone: after?.timeZone ?? "America/Chicago",
    scriptFile: scriptFile(SCHEDULE_NAME),
    createDisabled: true,
  };
}

/**
 * Takes the action ids as a parameter because only the approver queue shows the actions. The
 * default report depends on the form alone, the queue on the form and then on every action.
 */
function reports(actions: string[]): FeatureComponentOf<"report">[] {
  return [
    reportComponent(
      "All_Refund_Requests",
      "Default report of the form (Creator creates it with the form; set the columns). Filters: Status, Reason, Customer. Sort: Requested_At descending.",
      [],
    ),
    reportComponent(
      "Pending_Refunds",
      [
        "The approver queue. Criteria: Status is Submitted, Pending Approval, Approved or Failed. Sort: Requested_At ascending (oldest first).",
        "Custom actions in the record menu: Approve Refund and Reject Refund (Pending Approval / Submitted, with confirmations), Retry Payout (Failed), Record Manual Refund (Approved).",
        "Conditional formatting: Failed in red, requests over $1,000 bold, Pending Approval older than 24 hours in amber.",
      ].join("\n"),
      actions,
    ),
  ];
}

/**
 * Puts the parts together in build order: each component stands after everything it depends on.
 * Keep that when adding one, since the steps read their ids from this list in the same order.
 */
function components(): FeatureComponent[] {
  const idsOf = (list: readonly FeatureComponent[]): string[] => list.map(({ id }) => id);
  // These groups are built before the list because their ids are needed as dependencies: the
  // fields' for the functions, the actions' for the queue, and all but the fields' for the gate.
  const fields = orderFields();
  const scripts = workflows();
  const actions = reportActions();
  const queue = reports(idsOf(actions));
  // Waits for the workflows, actions and reports; functions and fields are covered through those.
  // The schedule is not among its dependencies, because the gate unlocks it and does not wait for
  // it.
  const gate: FeatureComponentOf<"gate"> = {
    id: goldenComponentId("gate", "refund_flow_tested"),
    kind: "gate",
    title: GOLDEN_GATE_TITLE,
    dependsOn: idsOf([...scripts, ...actions, ...queue]),
    tests: [...GOLDEN_GATE_TESTS],
    unlocks: [SCHEDULE_ID],
  };
  // The schedule stands before the gate because it is created first, though disabled, and only
  // enabled afterwards.
  const all: FeatureComponent[] = [
    refundForm(),
    ...fields,
    ...functions([FORM_ID, ...idsOf(fields)]),
    ...scripts,
    ...actions,
    reminderSchedule(),
    ...queue,
    gate,
  ];
  // Adds the summary to a copy of each component. A component with a new or renamed id therefore
  // needs an entry in SUMMARIES, or loading the module fails here. The check works in one
  // direction: an entry that no component uses goes unnoticed.
  return all.map((component) => {
    const summary = SUMMARIES[component.id];
    if (!summary) throw new Error(`golden feature: ${component.id} has no summary`);
    return { ...component, summary };
  });
}

/** 32 components and the gate, in the order in which they are made. */
export const GOLDEN_COMPONENTS: readonly FeatureComponent[] = components();

// The plan.

function idsWhere(test: (component: FeatureComponent) => boolean): string[] {
  // Filtering keeps the build order, so ids come out as GOLDEN_COMPONENTS has them, whatever the
  // test.
  return GOLDEN_COMPONENTS.filter(test).map(({ id }) => id);
}

/**
 * The order of the arguments has no effect on the result: asking for "field" and "form" would
 * still list the form first.
 */
function idsOfKinds(...kinds: FeatureComponent["kind"][]): string[] {
  return idsWhere(({ kind }) => kinds.includes(kind));
}

/**
 * The kind is tested first because not every component has a `change`; the gate is built without
 * one. "modify" gives the four edited functions and "create" the eleven new ones.
 */
function functionsChangedBy(change: ChangeKind): string[] {
  return idsWhere((component) => component.kind === "function" && component.change === change);
}

/**
 * Steps pick their components by kind or change, so a new component of a known kind joins its step
 * by itself. Counts in the texts, such as "Eleven new functions", are typed by hand and have to be
 * updated along with it. The schedule appears twice on purpose: S4 creates it and S6 enables it.
 */
export const GOLDEN_STEPS: readonly PlanStep[] = [
  {
    id: "S1",
    title: "Schema",
    detail: "Refund_Requests form, then the Orders status choices and refund fields.",
    componentIds: idsOfKinds("form", "field"),
    testCases: ["A1", "A3"],
  },
  {
    id: "S2",
    title: "Edited functions",
    detail:
      "Transitions first, then metrics, then Update_Status: all signatures unchanged, so no caller ripple.",
    componentIds: functionsChangedBy("modify"),
    testCases: ["E3", "E4", "E5"],
  },
  {
    id: "S3",
    title: "Refunds namespace",
    detail: "Eleven new functions, callees first (Creator compiles every thisapp.* call on save).",
    componentIds: functionsChangedBy("create"),
    testCases: ["A6", "A7", "B1", "C4"],
  },
  {
    id: "S4",
    title: "Automation",
    detail:
      "Four Refund_Requests workflows, four report actions, and the reminder schedule (created disabled).",
    componentIds: idsOfKinds("workflow", "action", "schedule"),
    testCases: ["A2", "C3", "D2", "D4"],
  },
  {
    id: "S5",
    title: "Reports",
    detail: "All_Refund_Requests and the Pending_Refunds approver queue.",
    componentIds: idsOfKinds("report"),
    testCases: ["C1"],
  },
  {
    id: "S6",
    title: "Test, then enable reminders",
    detail:
      "Run TESTING_PLAN.md phases A–E in Development; passing the gate enables Refund_Approval_Reminders.",
    componentIds: [...idsOfKinds("gate"), SCHEDULE_ID],
    testCases: ["C7"],
  },
];

/**
 * Shortens the lists below: "Approve" becomes `Refunds.Approve` and then `c_fn_refunds_approve`.
 */
const refundFunctions = (...names: string[]): string[] =>
  names.map((name) => functionId(`Refunds.${name}`));

/**
 * Unlike the steps, the requirements name their components one by one. The ids are computed from
 * the names and not looked up, so a name has to match its component exactly; a misspelt one would
 * give an id that belongs to nothing. A component may serve several requirements, as
 * `Refunds.Notify` does for R6 and R7.
 */
export const GOLDEN_REQUIREMENTS: readonly Requirement[] = [
  {
    id: "R1",
    text: "Customers request a refund on a delivered order through a form, within the refund window, and can attach evidence. The server checks the policy again.",
    componentIds: [
      FORM_ID,
      ...refundFunctions("Check_Eligibility", "Request"),
      goldenComponentId("workflow", "Validate_Refund_Request"),
    ],
    testCaseIds: ["A1", "A2", "A3", "A4"],
  },
  {
    id: "R2",
    text: "No refund exceeds what is left of the order’s payment, whoever approves it.",
    componentIds: refundFunctions("Refundable_Balance", "Approve"),
    testCaseIds: ["A6", "A7", "C4"],
  },
  {
    id: "R3",
    text: "Requests at or under the threshold setting (default $200) are approved and paid out automatically, and no retry pays twice.",
    componentIds: refundFunctions("Request", "Process_Payment"),
    testCaseIds: ["B1", "B2", "B3"],
  },
  {
    id: "R4",
    text: "Above the threshold an approver decides from the Pending Refunds queue; a rejection’s note reaches the customer.",
    componentIds: [
      ...refundFunctions("Is_Approver", "Approve", "Reject"),
      goldenComponentId("action", "Approve_Refund"),
      goldenComponentId("action", "Reject_Refund"),
      goldenComponentId("report", "Pending_Refunds"),
    ],
    testCaseIds: ["C1", "C2", "C3", "C5"],
  },
  {
    id: "R5",
    text: "Orders show what was refunded and when, and lifetime value excludes refunds.",
    componentIds: [
      goldenComponentId("field", "Refunded_Amount", "Orders"),
      goldenComponentId("field", "Refunded_Date", "Orders"),
      functionId("Orders.Update_Status"),
      functionId("Customers.Refresh_Metrics"),
      ...refundFunctions("Complete"),
    ],
    testCaseIds: ["B4", "B5", "E1", "E2"],
  },
  {
    id: "R6",
    text: "The customer gets one email for each event, from templates that the team can edit.",
    componentIds: refundFunctions("Notify"),
    testCaseIds: ["B6", "C5"],
  },
  {
    id: "R7",
    text: "Approvers are alerted in Slack and by email when a request needs them.",
    componentIds: refundFunctions("Notify"),
    testCaseIds: ["C2"],
  },
  {
    id: "R8",
    text: "Approvers are reminded daily of requests that have waited longer than 24 hours.",
    componentIds: [...refundFunctions("Send_Approval_Reminders"), SCHEDULE_ID],
    testCaseIds: ["C6", "C7"],
  },
  {
    id: "R9",
    text: "A failed payout keeps the gateway’s error and can be retried; approvers record payouts made by hand.",
    componentIds: [
      ...refundFunctions("Process_Payment", "Complete"),
      goldenComponentId("action", "Retry_Refund_Payout"),
      goldenComponentId("action", "Record_Manual_Refund"),
    ],
    testCaseIds: ["D1", "D2", "D3", "D4", "D5"],
  },
];

/**
 * Builds the edges of the flow graph. Nodes are named by a prefix and a name, such as
 * `fn:Refunds.Approve` or `wf:Refund_Request_Created`, and not by component id, so the graph can
 * also hold functions that the feature merely uses.
 */
function flows(): PlanFlow[] {
  const fn = (qname: string): string => `fn:${qname}`;
  // The parameters read like a sentence: from, kind, to. Without a label the key is left out
  // altogether and not set to undefined.
  const flow = (from: string, kind: PlanFlow["kind"], to: string, label?: string): PlanFlow => ({
    from,
    to,
    kind,
    ...(label && { label }),
  });
  // Edges for scripts come from WORKFLOWS and ACTIONS, and those between the feature's own
  // functions from CALLS. The remaining edges, for data access and for calls to functions outside
  // the plan, are listed by hand. That makes 5 + 6 + 1 + 20 + 10 = 42 edges.
  return [
    ...WORKFLOWS.flatMap(({ name, calls }) =>
      calls.map((callee) => flow(`wf:${name}`, "triggers", fn(callee))),
    ),
    ...ACTIONS.flatMap(({ name, calls }) =>
      calls.map((callee) => flow(`action:${name}`, "triggers", fn(callee))),
    ),
    flow(`sched:${SCHEDULE_NAME}`, "triggers", fn("Refunds.Send_Approval_Reminders"), "daily"),
    ...CALLS.flatMap(([caller, callees]) =>
      callees.map((callee) => flow(fn(caller), "calls", fn(callee))),
    ),
    flow(fn("Refunds.Refundable_Balance"), "reads", "form:Refund_Requests"),
    flow(fn("Refunds.Send_Approval_Reminders"), "reads", "form:Refund_Requests"),
    flow(fn("Orders.Update_Status"), "writes", "field:Orders.Refunded_Date"),
    flow(fn("Refunds.Complete"), "writes", "field:Orders.Refunded_Amount"),
    flow(fn("Customers.Refresh_Metrics"), "reads", "field:Orders.Refunded_Amount"),
    flow(fn("Customers.Recalculate_Tiers"), "reads", "field:Orders.Refunded_Amount"),
    flow(
      fn("Refunds.Process_Payment"),
      "calls",
      fn("Integrations.Payments_Api_Request"),
      "gateway",
    ),
    flow(fn("Refunds.Notify"), "calls", fn("Notifications.Send_Customer_Email")),
    flow(fn("Refunds.Notify"), "calls", fn("Integrations.Post_Slack")),
    flow(fn("Orders.Update_Status"), "calls", fn("Notifications.Order_Status_Changed")),
  ];
}

/**
 * Computed once at load, after the lists it reads have been set.
 */
export const GOLDEN_FLOWS: readonly PlanFlow[] = flows();

/**
 * Markdown text. The lifecycle diagram is inserted as it stands between the Mermaid fences, so it
 * must keep its line breaks and must not contain a fence itself.
 */
export const GOLDEN_APPROACH = `Build on what Dure Voz already has instead of a parallel path:

- **One road for statuses.** Status changes go through \`Orders.Update_Status\` and \`Orders.Allowed_Transitions\`, so audit, notifications and metrics stay in one place and Delivered stops being terminal.
- **One gateway.** Payouts reuse \`Integrations.Payments_Api_Request\` with the request number as idempotency key and keep away from \`Integrations.Legacy_Payment_Alert\`.
- **One policy.** It lives in \`Refunds.Check_Eligibility\`, called by the form and again on the server, because the form can be bypassed through the API.
- **Configuration is data.** Limits, approvers and templates are settings rows read with \`Helper.Get_Setting*\`.

\`\`\`mermaid
${REQUEST_LIFECYCLE}
\`\`\``;

/**
 * Fixed prose: the number of callers is not computed from CALLS, which lists only calls within the
 * feature.
 */
export const GOLDEN_RISKS: readonly string[] = [
  "Payouts are real money: test with the gateway in sandbox mode; the idempotency key (request number) prevents double refunds on retry.",
  "Orders paid by Check or Net Terms cannot be refunded through the gateway; they stay Approved until finance records a manual refund.",
  "Orders.Update_Status has 8 callers; its signature stays the same and the refund branches are additive.",
];

/**
 * Follows the same order as the gate: tests first, then the schedule.
 */
export const GOLDEN_ROLLOUT =
  "Ship to Development, run the gate tests, then enable Refund_Approval_Reminders. Show the form to Ops Manager users for a week before adding it to the customer portal.";

/**
 * The finished plan, already approved and without open questions. The lists are spread into new
 * arrays, so adding to or removing from the plan's lists leaves the exported constants alone. The
 * copies are shallow, though: the entries themselves are shared with those constants.
 */
export const GOLDEN_PLAN: Readonly<Plan> = {
  status: "approved",
  summary: GOLDEN_SUMMARY,
  requirements: [...GOLDEN_REQUIREMENTS],
  approach: GOLDEN_APPROACH,
  steps: [...GOLDEN_STEPS],
  risks: [...GOLDEN_RISKS],
  openQuestions: [],
  rollout: GOLDEN_ROLLOUT,
  flows: [...GOLDEN_FLOWS],
};
