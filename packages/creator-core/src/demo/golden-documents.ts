/** The example feature's documents. What they tell of components is taken from the components. */
import { Lines, renderReportBlock } from "../ds/write-components.ts";
import { dsQuote } from "../ds/values.ts";
import { emitAction, emitFormWorkflow, emitSchedule } from "../ds/write-document.ts";
import { fieldDefToSpec } from "../fields/field-definitions.ts";
import { fieldTypeLabel } from "../fields/field-types.ts";
import type {
  DsAction,
  DsField,
  DsForm,
  DsFormWorkflow,
  DsReport,
  DsSchedule,
} from "../model/app-model.ts";
import { REFUND_STATUSES } from "./golden-after.ts";
import {
  FUNCTION_PLAN,
  GOLDEN_PROMPT,
  GOLDEN_SUMMARY,
  REQUEST_LIFECYCLE,
} from "./golden-outline.ts";
import { SAMPLE_FORMS } from "./sample-forms.ts";

/**
 * The state after the feature, not a list of differences. The forms should include the changed
 * Orders, since what is new on it is found by comparing it with the sample application.
 */
interface Components {
  forms: DsForm[];
  workflows: DsFormWorkflow[];
  actions: DsAction[];
  schedules: DsSchedule[];
  reports: DsReport[];
}

/**
 * Keys are paths relative to the feature's folder, and the guide links to the form changes by the
 * same path, so a renamed key needs a changed link. The testing plan is the one document that
 * takes nothing from the components.
 */
export function goldenDocuments(after: Components): Record<string, string> {
  return {
    "TORVEL.md": overview(after),
    "IMPLEMENTATION.md": implementationGuide(after),
    "TESTING_PLAN.md": TESTING_PLAN,
    "forms/FORM-CHANGES.md": formChanges(after),
  };
}

/**
 * Builds a Markdown table in which the separator row is derived from the header, so the two have
 * the same number of columns. Nothing checks the rows: each must have as many cells as the header,
 * and no cell may contain a line break. Without rows, the header and separator remain.
 */
function table(header: string[], rows: string[][]): string {
  // A pipe inside a cell would start a new column. Conditions with || pass through here, so each
  // of their pipes gets a backslash in front.
  const line = (cells: string[]): string =>
    `| ${cells.map((cell) => cell.replaceAll("|", "\\|")).join(" | ")} |`;
  return [line(header), line(header.map(() => "---")), ...rows.map(line)].join("\n");
}

/**
 * An empty language gives a plain block. The text must not have a line of three backticks, which
 * would close the block early.
 */
function fenced(language: string, text: string): string {
  return `\`\`\`${language}\n${text}\n\`\`\``;
}

function bullets(items: readonly string[]): string {
  return items.map((item) => `- ${item}`).join("\n");
}

/**
 * Keeps the order of FUNCTION_PLAN, one name to a line. The deploy steps speak of four edited and
 * eleven new functions in fixed text, so those counts must be adjusted by hand when the plan
 * changes.
 */
function functionsChangedBy(change: "create" | "modify"): string {
  const changed = FUNCTION_PLAN.filter((planned) => planned.change === change);
  return fenced("", changed.map(({ qname }) => qname).join("\n"));
}

/**
 * One row of a field table. The field is in its state after the feature; change is printed as it
 * stands.
 */
interface FieldChange {
  form: string;
  change: string;
  field: DsField;
  /**
   * For an added field these are its properties, for a modified one only what was added to it.
   */
  details: string;
}

/** The new form's fields, and what changes on Orders. */
function fieldChanges({ forms }: Components): FieldChange[] {
  // The state before the feature. If the sample had no Orders form, the empty list would make
  // every field on Orders count as added.
  const orders = SAMPLE_FORMS.find(({ linkName }) => linkName === "Orders")?.fields ?? [];
  // Returning a list for each field lets an unchanged one vanish as an empty list, while the
  // others give one row each, in form order.
  return forms.flatMap((form) =>
    form.fields.flatMap((field) => {
      // Any form other than Orders counts as new as a whole. On Orders, a field is new when the
      // sample has none with the same link name, so a renamed field would appear as an added one.
      // Sections are fields too and get rows of their own.
      const isNew =
        form.linkName !== "Orders" || !orders.some(({ linkName }) => linkName === field.linkName);
      if (isNew) return [{ form: form.linkName, change: "add", field, details: details(field) }];
      // Status is the one existing field reported as modified, and by name, not by comparison. If
      // ordersWithRefunds comes to change another existing field, this needs a case for it, or the
      // documents won't mention the change.
      if (field.linkName !== "Status") return [];
      // Reads the same list that ordersWithRefunds appends, which gives "add choices Refund
      // Pending, Partially Refunded, Refunded".
      const added = `add choices ${REFUND_STATUSES.join(", ")}`;
      return [{ form: form.linkName, change: "modify", field, details: added }];
    }),
  );
}

function details(field: DsField): string {
  // Each entry is either a phrase or something falsy that is dropped below. A lookup to Orders
  // with a criteria gives "lookup of Orders; only where" and then the criteria. Quotes are
  // stripped from initial values, so a quoted Submitted reads as "initially Submitted". The length
  // limit is told for text fields only, because dropdown() sets one on its fields too, where it
  // would only be noise.
  const facts = [
    field.choices?.join(", "),
    field.lookup && `lookup of ${field.lookup.form}`,
    field.lookup?.criteria && `only where ${field.lookup.criteria}`,
    field.initialValue && `initially ${field.initialValue.replaceAll('"', "")}`,
    field.extra["maxchar"] &&
      field.type === "text" &&
      `at most ${field.extra["maxchar"]} characters`,
  ];
  // The help text or tooltip comes last. Filtering before joining keeps absent facts, and an empty
  // list of choices, from leaving stray semicolons.
  return [...facts, field.description?.message].filter(Boolean).join("; ");
}

/**
 * False gives an empty cell, so only the mandatory and unique fields are marked.
 */
const yes = (value: boolean): string => (value ? "yes" : "");

function fieldTable(changes: FieldChange[]): string {
  // The cells must stay in the order of the headings, seven of each. The type label is made from a
  // field's spec, so the definition is converted back first. The details are renamed to text
  // because details is also a function in this module.
  return table(
    ["Form", "Field (link name)", "Change", "Type", "Details", "Mandatory", "Unique"],
    changes.map(({ form, change, field, details: text }) => [
      form,
      field.linkName,
      change,
      fieldTypeLabel(fieldDefToSpec(field)),
      text,
      yes(field.mandatory),
      yes(field.unique),
    ]),
  );
}

function automationTable({ workflows, actions, schedules, reports }: Components): string {
  // Conditions belong to the menu entries of the reports, not to the actions themselves, so the
  // entries of all reports are gathered to look them up.
  const menu = reports.flatMap(({ customActions }) => customActions);
  return table(
    ["Link name", "Category", "Form", "Trigger", "Condition", "Action", "Initial status"],
    [
      ...workflows.map(({ linkName, form, recordEvent, events }) => {
        // formWorkflow makes exactly one event for each workflow. Further events of a workflow
        // built otherwise wouldn't be shown.
        const [event] = events;
        const of = event?.field ? ` of ${event.field}` : "";
        // For Refund_Order_Selected this gives "on add, on user input of Order". Without a record
        // event the text would begin with the comma.
        const trigger = `${recordEvent ?? ""}, ${event?.event ?? ""}${of}`;
        // The condition is left blank because none of the refund workflows sets a criteria. One
        // that did would have to be read from the event's actions, where formWorkflow puts it.
        return [linkName, "Workflow", form, trigger, "", "script", "enabled"];
      }),
      ...actions.map(({ linkName, form }) => {
        // The first menu entry that runs this action supplies the condition. An action that is in
        // no menu gets an empty cell.
        const condition = menu.find(({ workflow }) => workflow === linkName)?.condition ?? "";
        // Fixed text: the menu actions are on this one report. Putting an action on another
        // report, or renaming this one, calls for a change here.
        const trigger = "record menu of Pending_Refunds";
        return [linkName, "Report action", form, trigger, condition, "script", "enabled"];
      }),
      ...schedules.map(({ linkName }) => [
        linkName,
        "Schedule",
        "",
        "daily 10:00 America/Chicago",
        "",
        "script",
        "disabled until the gate is passed",
      ]),
    ],
  );
}

function overview(after: Components): string {
  // Asks for nothing but a link name, so reports, schedules and the joined list of workflows and
  // actions can all be passed.
  const linkNames = (items: readonly { linkName: string }[]): string =>
    bullets(items.map(({ linkName }) => linkName));
  // Lists and tables are computed, but the deploy order, dependencies and notes are prose that
  // must be kept in step by hand. Headings without content, such as Pages and Blueprints, stay in
  // place although the feature has nothing for them. The prompt is quoted by a single mark at its
  // start, so a blank line within it would end the quote.
  return `# Feature: Refund Approval Flow

## Summary

> ${GOLDEN_PROMPT}

${GOLDEN_SUMMARY}

## Functions List

### New Functions

${functionsChangedBy("create")}

### Edited Functions

${functionsChangedBy("modify")}

## Forms

- Refund_Requests (new)
- Orders (new fields and statuses)

## Reports

${linkNames(after.reports)}

## Pages

## Workflows

${linkNames([...after.workflows, ...after.actions])}

## Schedules

${linkNames(after.schedules)}

## Approvals

## Blueprints

## Batches

## Field Changes

${fieldTable(fieldChanges(after))}

## Automation Details

${automationTable(after)}

## Deploy Order

1. Form Refund_Requests, then the Orders fields and statuses.
2. The four edited functions, Orders.Update_Status last.
3. The eleven new functions, callees first.
4. The settings, then workflows and report actions.
5. The reports, then the schedule (disabled).
6. The test gate; passing it enables the schedule.

## Dependencies

- Existing functions: Orders.Days_Since_Delivery, Helper.Get_Setting, Helper.Get_Setting_Int, Helper.Set_Setting, Helper.Pad_Number, Helper.Round_Money, Format_Currency, Notifications.Render_Template, Notifications.Send_Customer_Email, Integrations.Payments_Api_Request, Integrations.Post_Slack, Audit.Log, Audit.Log_Error
- Connections: payments_gateway (refund payouts), slack_ops (approver alerts)

## Notes

- Payouts are real money. Test with the gateway in sandbox mode.
- Orders paid by Check or Net Terms are refunded by Finance and recorded with Record Manual Refund.
`;
}

/**
 * Built once while the module loads, since it depends on no component. The defaults in brackets,
 * 30 days, 200 and 24 hours, repeat values from SETTINGS_SEED and have to be changed together with
 * them.
 */
const POLICY = table(
  ["Rule", "Where", "Setting (default)"],
  [
    [
      "Only Delivered or Partially Refunded orders; one open request per order",
      "`Refunds.Check_Eligibility`",
      "",
    ],
    ["Within N days of delivery", "`Refunds.Check_Eligibility`", "`refunds.window_days` (30)"],
    [
      "Amount above 0 and at most the refundable balance: paid, less refunded, less other open requests",
      "`Refunds.Refundable_Balance`",
      "",
    ],
    [
      "Manager approval above a threshold",
      "`Refunds.Request`",
      "`refunds.approval_threshold` (200)",
    ],
    [
      "Who may approve, reject, retry and record manual refunds",
      "`Refunds.Is_Approver`",
      "Administrator and Ops Manager profiles, plus `refunds.approvers`",
    ],
    [
      "Reminders about waiting requests",
      "`Refunds.Send_Approval_Reminders`",
      "`refunds.reminder_after_hours` (24)",
    ],
  ],
);

/**
 * Must stand above SETTINGS_SEED, which calls it while the module loads; unlike a function
 * declaration, a constant can't be used before its line has run.
 */
const paragraph = (text: string): string => `<p>${text}</p>`;

/**
 * One list feeds both the settings table of the guide and the seed function, so the two can't
 * drift apart. Values are strings even where the type is Number, and the type appears only in the
 * table. The names between percent signs are placeholders and go into the seed as they are. The
 * guide says that only the four templates must exist, the other settings being read with defaults.
 */
const SETTINGS_SEED: readonly (readonly [key: string, value: string, type: string])[] = [
  ["refunds.approval_threshold", "200", "Number"],
  ["refunds.window_days", "30", "Number"],
  ["refunds.approvers", "ops.manager@example.com,finance@example.com", "List"],
  ["refunds.reminder_after_hours", "24", "Number"],
  ["refunds.slack_channel", "#refunds", "String"],
  ["refunds.next_number", "1", "Number"],
  [
    "templates.refund_submitted",
    paragraph(
      "We received your refund request %request_number% for order %order_number% over %amount%.",
    ),
    "Template",
  ],
  [
    "templates.refund_approved",
    paragraph(
      "Your refund request %request_number% for order %order_number% is approved. You receive %amount% by check or credit note.",
    ),
    "Template",
  ],
  [
    "templates.refund_rejected",
    paragraph("We can't refund order %order_number% (request %request_number%): %notes%"),
    "Template",
  ],
  [
    "templates.refund_refunded",
    paragraph(
      "We refunded %amount% for order %order_number% (request %request_number%). It reaches your card within a few days.",
    ),
    "Template",
  ],
];

/**
 * Writes one Set_Setting call for each setting, in list order. The value goes through dsQuote
 * because it is free text, while the key is put between quotes as it is and so must not contain a
 * quote itself.
 */
const SEED_FUNCTION = [
  "void Test.Seed_Refund_Settings()",
  "{",
  ...SETTINGS_SEED.map(
    ([key, value]) => `    thisapp.Helper.Set_Setting("${key}", ${dsQuote(value)});`,
  ),
  "}",
].join("\n");

/**
 * The arrows line up by spaces alone, including those at the start of the continued lines, so the
 * text must not be reindented, and the guide prints it in a plain block to keep them. The status
 * names are typed out here and don't follow a change to REFUND_STATUSES.
 */
const ORDER_LIFECYCLE = `Delivered ──> Refund Pending ──> Refunded            (everything paid is refunded)
                  │   ▲     └──> Partially Refunded  (a part of it)
                  │   └──────────────┘ another request
                  └──> Delivered                     (rejected)`;

/**
 * Mixes fixed prose with parts computed from the components, FUNCTION_PLAN and SETTINGS_SEED. It
 * takes no forms, because the data model section only refers to the document of form changes and
 * to its sections §1 and §2.
 */
function implementationGuide({ workflows, actions, schedules, reports }: Components): string {
  // Each call starts with a fresh Lines, which the callback fills, so no section carries over text
  // from the one before.
  const exported = (section: string, emit: (w: Lines) => void): string => {
    const w = new Lines();
    emit(w);
    // Gives a pair such as BEGIN GENERATED ds:actions and END GENERATED ds:actions. They are
    // written as HTML comments outside the code block, so they mark the section in the source but
    // don't show in rendered Markdown.
    const [begin, end] = ["BEGIN", "END"].map((edge) => `<!-- ${edge} GENERATED ds:${section} -->`);
    return `${begin ?? ""}\n${fenced("ds", w.toString())}\n${end ?? ""}`;
  };
  // Functions are numbered from 1 in the order of FUNCTION_PLAN, and the deployment section tells
  // the reader to create the new ones in that order, so the plan's order carries meaning. A report
  // is printed from its raw text when it has one and rendered from its parts when that is empty.
  // Counts in the prose, such as the four templates and the three new statuses, are fixed and
  // don't follow the lists.
  return `# Feature: Refund Approval Flow — Implementation Guide

## 1. Overview

> ${GOLDEN_PROMPT}

Today a refund is a support ticket that somebody tags “Refund Request”, a payment that Finance sends back by hand in the gateway, and an order that still says Delivered. Nobody sees what was refunded, lifetime value counts money that went back, and two people can refund the same order.

With this feature the customer's request is a record. Small ones are paid out at once, larger ones wait for a manager, and order, customer and audit log follow by themselves.

## 2. Policy and lifecycle

${POLICY}

The request:

${fenced("mermaid", REQUEST_LIFECYCLE)}

The order:

${fenced("", ORDER_LIFECYCLE)}

## 3. Data model

See [forms/FORM-CHANGES.md](forms/FORM-CHANGES.md): the new form in §1, the changes to Orders in §2.

## 4. Functions

${table(
  ["#", "Function", "Kind", "Purpose"],
  FUNCTION_PLAN.map(({ qname, change, purpose }, index) => [
    String(index + 1),
    `\`${qname}\``,
    change === "create" ? "new" : "edit",
    purpose,
  ]),
)}

${bullets([
  "No credentials in code: payouts go through `Integrations.Payments_Api_Request` and the connection `payments_gateway`.",
  "Every payout sends the request number as its idempotency key, so a retry can never refund twice.",
  "Every call passes its full list of arguments; `exclude_request_id` is 0 when nothing is excluded.",
  "No parameter is named like a field used in a criteria: inside a criteria Deluge would read the field.",
  "Every function with a result ends with a return. Failures come back as `{success: false, error}`, not as exceptions.",
  "Criteria lists hold at most six values, so the seven billed order statuses live in the variable `billed_statuses`.",
  "`Refunds.Notify` sends every refund email, so `Orders.Update_Status` stays silent when an order enters or leaves Refund Pending.",
  "Every change of state writes `Audit.Log`; gateway and configuration errors write `Audit.Log_Error`.",
])}

## 5. Settings seed

Settings are read with their defaults, so the flow works before they are seeded. Only the four templates must exist.

${table(
  ["Key", "Value", "Type"],
  SETTINGS_SEED.map(([key, value, type]) => [`\`${key}\``, `\`${value}\``, type]),
)}

Run this function once from the builder, then delete it:

${fenced("deluge", SEED_FUNCTION)}

## 6. Workflows, report actions, schedule and reports

${exported("workflows", (w) => {
  for (const workflow of workflows) emitFormWorkflow(w, workflow);
})}

${exported("actions", (w) => {
  for (const action of actions) emitAction(w, action);
})}

${exported("schedule", (w) => {
  for (const schedule of schedules) emitSchedule(w, schedule);
})}

${exported("reports", (w) => {
  for (const report of reports) w.line(report.raw || renderReportBlock(report));
})}

## 7. Permissions and navigation

${table(
  ["Profile", "Refund_Requests", "Reports"],
  [
    ["Administrator", "everything", "everything"],
    [
      "Ops Manager",
      "Viewall, Modifyall, Export, Tab",
      "Pending_Refunds View and Edit; All_Refund_Requests View",
    ],
    [
      "Support Agent",
      "Create, Viewall, Tab; Payment_Refund_ID and Failure_Reason hidden",
      "All_Refund_Requests View",
    ],
    [
      "Customer (portal)",
      "Create, Tab; Requires_Approval, Decided_By, Payment_Refund_ID, Failure_Reason, Reminder_Count and Last_Reminder_At hidden",
      "All_Refund_Requests View on own records",
    ],
  ],
)}

The menu section Finance gains Pending Refunds, All Refund Requests and the Refund Requests form. The Orders Board gains a column for each of the three new statuses.

## 8. Deployment order and rollback

1. Forms: Refund_Requests first, because its lookup creates Orders.Refund_Requests; then the Orders fields and statuses.
2. The four edited functions, Orders.Update_Status last: it calls the edited Customers.Refresh_Metrics.
3. The eleven new functions in the order of the table.
4. The settings seed.
5. Workflows, report actions, reports, then the schedule.
6. Permissions and menu.
7. Pull again and verify. Code is compared by its tokens, because Creator lays it out anew when it saves.

To roll back, disable Refund_Request_Created and the schedule first, then push the previous versions of the four edited functions from the mirror's history. Keep the form and its data.

## 9. Risks, edge cases, out of scope

${bullets([
  "A gateway timeout can mark a request Failed although the money moved. Retry Payout is safe and settles it.",
  "Orders paid by Check or Net Terms stay Approved until Finance records the manual refund.",
  "Creator has no transactions: a run that stops halfway leaves a request Submitted or Approved.",
  "Out of scope: returning goods to stock, refunds in other currencies, and credit notes in Zoho Books.",
])}
`;
}

function formChanges(after: Components): string {
  // Computed once for all forms, then filtered for each of the two sections.
  const changes = fieldChanges(after);
  // Takes a form's link name. A form without changes would give a table with only its header, and
  // a further new form would need a section of its own below to appear at all.
  const of = (form: string): string => fieldTable(changes.filter((change) => change.form === form));
  // The guide refers to these two sections by number, so their order is fixed.
  // Orders.Refund_Requests also gets a row in the second table, since ordersWithRefunds adds it to
  // the form.
  return `# Form changes

## §1 New form Refund_Requests (“Refund Requests”)

${of("Refund_Requests")}

The lookup Order is bidirectional. Creator adds Orders.Refund_Requests, its other side, by itself.

## §2 Orders

${of("Orders")}
`;
}

/**
 * The amounts and times are chosen around the default settings and must move with them: 31 days is
 * just past the window of 30, 200 is still approved automatically while 201 waits, and 25 hours is
 * past the reminder limit of 24. Some cases build on earlier ones, so the order counts: B4 and B5
 * need the refund of B1, D4 needs the failure of D3, and E1 needs B5. The tables are written by
 * hand and don't pass through table(), so a pipe in a cell would need its own backslash.
 */
const TESTING_PLAN = `# Testing plan: Refund Approval Flow

Run it in Development with the payment gateway in sandbox mode. Use an order that was paid by card and delivered today.

## A. Policy

| Id | Do | Expect |
| --- | --- | --- |
| A1 | Open the form and choose an order | Only Delivered and Partially Refunded orders are offered |
| A2 | Choose an order | Customer and the refundable amount are filled in |
| A3 | Submit without a reason | The form asks for it |
| A4 | Choose an order delivered 31 days ago | An alert names the refund window, and the submit is stopped |
| A5 | Submit a second request while the first is open | The first request's number is named as the reason |
| A6 | Ask for more than was paid | The amount is refused with the largest possible one |
| A7 | Ask for 0 or less | The amount is refused |

## B. Up to the threshold

| Id | Do | Expect |
| --- | --- | --- |
| B1 | Request $50 of a $240 order | Status Refunded within seconds |
| B2 | Look the payment up in the gateway | One refund of $50 |
| B3 | Request exactly $200 | Approved automatically |
| B4 | Open the order after B1 | Partially Refunded, Refunded Amount $50 |
| B5 | Refund the rest | The order is Refunded and has its Refunded Date |
| B6 | Read the customer's mailbox | One email for each event, none twice |

## C. Above the threshold

| Id | Do | Expect |
| --- | --- | --- |
| C1 | Request $201 | Pending Approval, shown in Pending Refunds |
| C2 | Look at Slack and the approvers' mail | One alert each |
| C3 | Run Approve Refund as a support agent | Refused: only approvers decide |
| C4 | Approve $700 when $240 is left | Refused with “The approved amount must be between $0.01 and $240.00.” |
| C5 | Reject with a note | The order is Delivered again, and the customer reads the note |
| C6 | Let a request wait for 25 hours and run Refunds.Send_Approval_Reminders | One reminder; a second run sends none |
| C7 | Pass the gate | Refund_Approval_Reminders is enabled |

## D. Payouts by hand and failed payouts

| Id | Do | Expect |
| --- | --- | --- |
| D1 | Request a refund on a Net Terms order | It stays Approved, and nothing reaches the gateway |
| D2 | Run Record Manual Refund | Refunded with its reference |
| D3 | Switch the sandbox to errors and request $50 | Failed, with the gateway's error |
| D4 | Switch it back and run Retry Payout | Refunded |
| D5 | Count the refunds of D4 in the gateway | Exactly one |

## E. Metrics and the normal order flow

| Id | Do | Expect |
| --- | --- | --- |
| E1 | Open the customer after B5 | Lifetime value without the refunded money |
| E2 | Reject a request | Lifetime value as before |
| E3 | Run Customers.Recalculate_Tiers | Tiers by revenue net of refunds |
| E4 | Take a new order to Delivered | Every status email arrives as before |
| E5 | Reject a request on an order delivered a week ago | Its delivery date stays |
| E6 | Cancel an unpaid order | Works as before |
`;
