/** The components that the example feature makes or changes, as Creator holds them afterwards. */
import type {
  AppModel,
  DsAction,
  DsField,
  DsForm,
  DsFormWorkflow,
  DsReport,
  DsSchedule,
} from "../model/app-model.ts";
import { formWorkflow, recordAction, schedule, script } from "./automation-writing.ts";
import { dropdown, field, form, placed, section } from "./form-writing.ts";
import { menuAction, report, rowFormat } from "./report-writing.ts";

/**
 * These double quotes keep the dollar sign and braces as literal text. In backticks JavaScript
 * would try to evaluate zoho.currenttime itself.
 */
const NOW = "${zoho.currenttime}";

/**
 * Works on a copy of a field that field() has already built, so the definition passed in stays
 * unchanged. It replaces whatever initial value the field had.
 */
function filledNow(def: DsField): DsField {
  return { ...def, initialValue: NOW };
}

/**
 * The order of the list is the order on the form, and each section opens a new row for the fields
 * after it. The status names here are repeated as plain strings in the report criteria and menu
 * conditions, so a renamed choice must be changed there too. The lookup Order offers only orders
 * whose own Status is Delivered or Partially Refunded, the latter being one of REFUND_STATUSES.
 * Its other side, Refund_Requests, must match the link name of the field that ordersWithRefunds
 * adds.
 */
export const REFUND_REQUESTS: DsForm = form(
  "Refund_Requests",
  "Refund Requests",
  "Refund Request Added Successfully",
  [
    section("Request_Section", "Request"),
    field("text", "Request_Number", "Request Number", { unique: true, maxChars: 20 }),
    field("lookup", "Order", "Order", {
      mandatory: true,
      lookup: {
        form: "Orders",
        displayField: "Order_Number",
        criteria: 'Status == "Delivered" || Status == "Partially Refunded"',
      },
      otherSide: "Refund_Requests",
    }),
    field("lookup", "Customer", "Customer", {
      lookup: { form: "Customers", displayField: "Company_Name" },
    }),
    dropdown(
      "Reason",
      "Reason",
      [
        "Damaged Item",
        "Wrong Item",
        "Not as Described",
        "Arrived Late",
        "No Longer Needed",
        "Other",
      ],
      { mandatory: true },
    ),
    field("textarea", "Details", "Details", { height: "100px", wide: true }),
    field("file", "Evidence"),
    field("currency", "Requested_Amount", "Requested Amount", { mandatory: true }),
    dropdown(
      "Status",
      "Status",
      ["Submitted", "Pending Approval", "Approved", "Rejected", "Refunded", "Failed", "Cancelled"],
      { defaultValue: "Submitted" },
    ),
    field("checkbox", "Requires_Approval", "Requires Approval", { defaultValue: "false" }),
    field("email", "Requested_By", "Requested By", { personal: true }),
    filledNow(field("datetime", "Requested_At", "Requested At")),
    section("Decision_Section", "Decision"),
    field("currency", "Approved_Amount", "Approved Amount", {
      helpText: "Approvers may lower it before they approve.",
    }),
    field("text", "Decided_By", "Decided By"),
    field("datetime", "Decided_At", "Decided At"),
    field("textarea", "Decision_Notes", "Decision Notes", {
      height: "100px",
      wide: true,
      helpText: "The customer reads this when the request is rejected.",
    }),
    field("text", "Payment_Refund_ID", "Payment Refund ID"),
    field("datetime", "Refunded_At", "Refunded At"),
    field("text", "Failure_Reason", "Failure Reason", { maxChars: 300 }),
    field("number", "Reminder_Count", "Reminders Sent", { defaultValue: "0" }),
    field("datetime", "Last_Reminder_At", "Last Reminder At"),
  ],
);

/**
 * These are statuses of an order. A request has its own list in REFUND_REQUESTS, although Refunded
 * occurs in both. ordersWithRefunds appends them in this order, and the documents list them from
 * here as the added choices.
 */
export const REFUND_STATUSES = ["Refund Pending", "Partially Refunded", "Refunded"];

/** Orders with the refund statuses and a section of refund fields at its end. */
export function ordersWithRefunds(orders: DsForm): DsForm {
  // Builds a new form and leaves the one passed in unchanged. The new statuses follow the existing
  // choices, or stand alone when Status has none. placed() runs over the whole list, so that the
  // old fields and the appended section get their layout together. The input must be the form
  // before the feature: applied to its own result, this would append the statuses and the section
  // a second time.
  return {
    ...orders,
    fields: placed([
      ...orders.fields.map((def) =>
        def.linkName === "Status"
          ? { ...def, choices: [...(def.choices ?? []), ...REFUND_STATUSES] }
          : def,
      ),
      section("Refunds_Section", "Refunds"),
      field("currency", "Refunded_Amount", "Refunded Amount", { defaultValue: "0" }),
      field("datetime", "Refunded_Date", "Refunded Date"),
      field("multi_lookup", "Refund_Requests", "Refund Requests", {
        lookup: { form: "Refund_Requests", displayField: 'Request_Number + " - " + Status' },
        otherSide: "Order",
      }),
    ]),
  };
}

/**
 * The four scripts follow a new request from opening the form to saving it, and all are bound to
 * adding, so editing a request runs none of them. The event "on user input of Order" is split by
 * formWorkflow into the event "on user input" and the field Order. Validation repeats the
 * eligibility check because the amount may have been changed since the order was chosen. A number
 * is drawn only after that check passes and only when none is set, so a refused request uses none
 * up. Routing waits for success because it needs the ID of the saved record.
 */
const WORKFLOWS: DsFormWorkflow[] = [
  formWorkflow(
    "Refund_Request_On_Load",
    {
      displayName: "Refund Request - On Load",
      form: "Refund_Requests",
      recordEvent: "on add",
      event: "on load",
    },
    script(
      "custom deluge script",
      `
input.Requested_At = zoho.currenttime;
input.Requested_By = zoho.loginuserid;
disable Request_Number;
disable Status;
disable Customer;
disable Requires_Approval;
hide Approved_Amount;
hide Decided_By;
hide Decided_At;
hide Decision_Notes;
hide Payment_Refund_ID;
hide Refunded_At;
hide Failure_Reason;
hide Reminder_Count;
hide Last_Reminder_At;
`,
      "form",
    ),
  ),
  formWorkflow(
    "Refund_Order_Selected",
    {
      displayName: "Refund Request - Order Selected",
      form: "Refund_Requests",
      recordEvent: "on add",
      event: "on user input of Order",
    },
    script(
      "custom deluge script",
      `
if(input.Order != null)
{
	order_rec = Orders[ID == input.Order];
	input.Customer = order_rec.Customer;
	input.Requested_Amount = thisapp.Refunds.Refundable_Balance(input.Order,0);
	policy = thisapp.Refunds.Check_Eligibility(input.Order,input.Requested_Amount,0);
	if(policy.get("eligible") != true)
	{
		alert policy.get("reason");
	}
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Validate_Refund_Request",
    {
      displayName: "Validate Refund Request",
      form: "Refund_Requests",
      recordEvent: "on add",
      event: "on validate",
    },
    script(
      "custom deluge script",
      `
policy = thisapp.Refunds.Check_Eligibility(input.Order,input.Requested_Amount,0);
if(policy.get("eligible") != true)
{
	alert policy.get("reason");
	cancel submit;
}
else if(ifnull(input.Request_Number,"") == "")
{
	input.Request_Number = thisapp.Refunds.Next_Request_Number();
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Refund_Request_Created",
    {
      displayName: "Refund Request Created",
      form: "Refund_Requests",
      recordEvent: "on add",
      event: "on success",
    },
    script("custom deluge script", "routed = thisapp.Refunds.Request(input.ID);", "form"),
  ),
];

/**
 * Approve treats an empty or zero Approved_Amount as not entered: with 201 requested and nothing
 * entered it approves 201, with 150 entered it approves 150. Approve and Reject leave the decision
 * to the called function and show the error it returns. Retry and the manual refund ask
 * Is_Approver in the script itself before they call anything. The link names must match those that
 * the menu entries of Pending_Refunds use.
 */
const ACTIONS: DsAction[] = [
  recordAction(
    "Approve_Refund",
    "Approve Refund",
    "Refund_Requests",
    `
amount = ifnull(input.Approved_Amount,0.0);
if(amount == 0)
{
	amount = input.Requested_Amount;
}
result = thisapp.Refunds.Approve(input.ID,amount,"Approved by " + zoho.loginuser);
if(result.get("success") != true)
{
	alert result.get("error");
}
`,
  ),
  recordAction(
    "Reject_Refund",
    "Reject Refund",
    "Refund_Requests",
    `
result = thisapp.Refunds.Reject(input.ID,ifnull(input.Decision_Notes,""));
if(result.get("success") != true)
{
	alert result.get("error");
}
`,
  ),
  recordAction(
    "Retry_Refund_Payout",
    "Retry Payout",
    "Refund_Requests",
    `
if(thisapp.Refunds.Is_Approver())
{
	result = thisapp.Refunds.Process_Payment(input.ID);
	if(result.get("success") != true)
	{
		alert result.get("error");
	}
}
`,
  ),
  recordAction(
    "Record_Manual_Refund",
    "Record Manual Refund",
    "Refund_Requests",
    `
if(thisapp.Refunds.Is_Approver())
{
	reference = ifnull(input.Payment_Refund_ID,"");
	if(reference == "")
	{
		reference = "MANUAL " + zoho.loginuser;
	}
	thisapp.Refunds.Complete(input.ID,reference);
}
`,
  ),
];

/**
 * The start begins with a digit, so schedule() puts it in double quotes as a literal time; a field
 * name would stay bare. Status and time zone come from the defaults in schedule(). The automation
 * table repeats frequency, hour and zone as fixed text, so a change here must be made there as
 * well.
 */
const SCHEDULES: DsSchedule[] = [
  schedule(
    "Refund_Approval_Reminders",
    "Refund Approval Reminders",
    { start: "2026-10-12 10:00:00", frequency: "daily" },
    "thisapp.Refunds.Send_Approval_Reminders();",
  ),
];

/**
 * Shared by Approve and Reject, so that both are offered for the same requests.
 */
const WAITING = 'Status == "Pending Approval" || Status == "Submitted"';

/**
 * The first report holds every request, newest first; the second holds four statuses, oldest
 * first, so the longest wait is on top. Each of those four has a menu action: Submitted and
 * Pending Approval can be approved or rejected, Failed retried, Approved recorded by hand. Field
 * names in the confirmations stand in ordinary quotes, so they reach Creator as placeholders. The
 * format for large amounts starts above 1000, so a request for exactly 1000 isn't marked. The
 * format for long waits covers Pending Approval only, not Submitted.
 */
const REPORTS: DsReport[] = [
  report("All_Refund_Requests", "All Refund Requests", {
    isDefault: true,
    form: "Refund_Requests",
    columns: [
      "Request_Number as Request #",
      "Order.Order_Number as Order #",
      "Customer",
      "Reason",
      "Requested_Amount as Requested",
      "Approved_Amount as Approved",
      "Status",
      "Requested_At as Requested",
      "Decided_By as Decided By",
      "Refunded_At as Refunded",
    ],
    filters: "Status\nReason\nCustomer",
    sortBy: "Requested_At descending",
  }),
  report("Pending_Refunds", "Pending Refunds", {
    form: "Refund_Requests",
    criteria:
      'Status == "Submitted" || Status == "Pending Approval" || Status == "Approved" || Status == "Failed"',
    columns: [
      "Request_Number as Request #",
      "Order.Order_Number as Order #",
      "Customer",
      "Reason",
      "Details",
      "Requested_Amount as Requested",
      "Approved_Amount as Approved",
      "Status",
      {
        field: "Requires_Approval",
        label: "Needs Approval",
        options: { "display as": '{"Manager","Auto"}' },
      },
      "Requested_At as Requested",
      "Reminder_Count as Reminders",
      "Failure_Reason as Failure",
      "Evidence",
    ],
    filters: 'Status\nReason\n"Over $1,000" = (Requested_Amount > 1000)',
    sortBy: "Requested_At ascending",
    customActions: [
      menuAction("Approve Refund", "Approve_Refund", {
        condition: WAITING,
        confirmation:
          "Approve ${Request_Number} and refund ${Requested_Amount} to the customer? To approve a smaller amount, edit Approved Amount first.",
      }),
      menuAction("Reject Refund", "Reject_Refund", {
        condition: WAITING,
        confirmation: "Reject ${Request_Number}? The customer will see the Decision Notes.",
      }),
      menuAction("Retry Payout", "Retry_Refund_Payout", { condition: 'Status == "Failed"' }),
      menuAction("Record Manual Refund", "Record_Manual_Refund", {
        condition: 'Status == "Approved"',
        confirmation:
          "Confirm that ${Approved_Amount} for ${Request_Number} was paid by check or credit note?",
      }),
    ],
    formats: [
      ...rowFormat(
        "Failed",
        'Status == "Failed"',
        "Status",
        "color:#ffffff;background-color:#e84c3d;",
      ),
      ...rowFormat(
        "Over $1,000",
        "Requested_Amount > 1000",
        "Requested_Amount",
        "font-weight:bold;color:#ffffff;background-color:#e84b3d;",
      ),
      ...rowFormat(
        "Waiting over a day",
        'Status == "Pending Approval" && Requested_At < zoho.currenttime.subHour(24)',
        "Requested_At",
        "color:#333;background-color:#f1c40f;",
      ),
    ],
  }),
];

/**
 * Forms are left out because Orders can't be given as a constant: it is derived from the form
 * passed to ordersWithRefunds.
 */
export const REFUND_AUTOMATION: Pick<AppModel, "workflows" | "actions" | "schedules" | "reports"> =
  { workflows: WORKFLOWS, actions: ACTIONS, schedules: SCHEDULES, reports: REPORTS };
