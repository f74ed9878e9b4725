/** What the example feature is about, in the words and tables that its plan and documents share. */
import type { ChangeKind } from "@torvel/contracts/features/change-vocabulary";

/**
 * The $200 limit is plain text here. It is written out again in GOLDEN_SUMMARY, in two gate tests
 * and in requirement R3, so a different limit has to be changed in each of them.
 */
export const GOLDEN_PROMPT =
  "Add a refund approval flow: customers request refunds on delivered orders, managers approve over $200, approved refunds update the order and notify the customer";

/**
 * Becomes the summary of GOLDEN_PLAN. A request of exactly $200 counts as small, in line with the
 * diagram's "up to the threshold" and with the purpose of `Refunds.Request`.
 */
export const GOLDEN_SUMMARY =
  "Customers request refunds on delivered orders through a new Refund Requests form. Requests up to $200 are approved and paid out automatically; larger ones wait for a manager, and every approved refund updates the order, the customer metrics and the customer by email.";

/** The states of a refund request, as a Mermaid diagram. */
export const REQUEST_LIFECYCLE = `stateDiagram-v2
    [*] --> Submitted
    Submitted --> Rejected: policy
    Submitted --> Pending_Approval: over the threshold
    Submitted --> Approved: up to the threshold
    Pending_Approval --> Approved: Approve Refund
    Pending_Approval --> Rejected: Reject Refund
    Approved --> Refunded: paid out
    Approved --> Failed: gateway error
    Failed --> Refunded: Retry Payout
    Failed --> Failed: fails again`;

/**
 * One row of the function plan. GOLDEN_FUNCTIONS later adds the file path and the code to it.
 */
export interface PlannedFunction {
  /**
   * Namespace and function, joined by a dot. The draft's file name and the component id are both
   * derived from it, so renaming a function also moves its draft and changes the key of its
   * summary.
   */
  qname: string;
  /**
   * Selects the folder of the draft and the plan step that lists the function.
   */
  change: ChangeKind;
  /**
   * Shown as the notes of the function's component.
   */
  purpose: string;
}

/** In the order in which they are pushed: edits first, then callees before their callers. */
export const FUNCTION_PLAN: readonly PlannedFunction[] = [
  {
    qname: "Orders.Allowed_Transitions",
    change: "modify",
    purpose:
      "Adds the refund lifecycle: Delivered → Refund Pending → Partially Refunded / Refunded (or back to Delivered on rejection).",
  },
  {
    qname: "Customers.Refresh_Metrics",
    change: "modify",
    purpose:
      "Lifetime value net of Orders.Refunded_Amount; refund statuses still count as billed orders.",
  },
  {
    qname: "Customers.Recalculate_Tiers",
    change: "modify",
    purpose:
      "Tier revenue net of refunds; refund statuses no longer drop orders out of the 12-month window.",
  },
  {
    qname: "Orders.Update_Status",
    change: "modify",
    purpose:
      "Stamps Refunded_Date, keeps the original Delivered_Date, no status email when leaving Refund Pending. Signature unchanged.",
  },
  {
    qname: "Refunds.Next_Request_Number",
    change: "create",
    purpose: "RR-000001 numbering from the refunds.next_number setting.",
  },
  {
    qname: "Refunds.Refundable_Balance",
    change: "create",
    purpose: "Paid − refunded − amounts claimed by other open requests.",
  },
  {
    qname: "Refunds.Check_Eligibility",
    change: "create",
    purpose: "Policy check → {eligible, reason, max_amount}; shared by the form and the server.",
  },
  {
    qname: "Refunds.Is_Approver",
    change: "create",
    purpose: "Administrator / Ops Manager profiles plus refunds.approvers.",
  },
  {
    qname: "Refunds.Notify",
    change: "create",
    purpose: "Every refund email (templates) and approver alert (Slack + email) in one place.",
  },
  {
    qname: "Refunds.Complete",
    change: "create",
    purpose: "Marks Refunded, adds to Orders.Refunded_Amount, moves the order, notifies.",
  },
  {
    qname: "Refunds.Process_Payment",
    change: "create",
    purpose:
      "Gateway refund via Integrations.Payments_Api_Request (idempotency key = request number) or the manual path.",
  },
  {
    qname: "Refunds.Approve",
    change: "create",
    purpose: "Approver + amount checks, then Process_Payment.",
  },
  {
    qname: "Refunds.Reject",
    change: "create",
    purpose: "Rejects with a note and restores the order status.",
  },
  {
    qname: "Refunds.Request",
    change: "create",
    purpose: "On-create routing: auto-reject, auto-approve (≤ threshold) or Pending Approval.",
  },
  {
    qname: "Refunds.Send_Approval_Reminders",
    change: "create",
    purpose: "Daily reminder sweep for requests waiting longer than 24 hours.",
  },
];

/**
 * What workflows and report actions have in common. The name is also the key of the script's text,
 * the stem of its file name and the source of its component id.
 */
interface PlannedScript {
  name: string;
  /**
   * Qualified names from FUNCTION_PLAN. Each one becomes a dependency of the script's component
   * and a "triggers" edge in the plan's flows, so the list has to follow what the script calls.
   */
  calls: readonly string[];
}

/**
 * A script that a form event starts; the event text is copied to the component unchanged.
 */
interface PlannedWorkflow extends PlannedScript {
  event: string;
  /**
   * Set only where the event belongs to a single field, as with Order below; otherwise the
   * component has no such key.
   */
  field?: string;
}

/**
 * An empty list of calls is allowed: the on-load script then depends on the form alone and adds no
 * edge to the flows.
 */
export const WORKFLOWS: readonly PlannedWorkflow[] = [
  { name: "Refund_Request_On_Load", event: "on load", calls: [] },
  {
    name: "Refund_Order_Selected",
    event: "on user input",
    field: "Order",
    calls: ["Refunds.Refundable_Balance", "Refunds.Check_Eligibility"],
  },
  {
    name: "Validate_Refund_Request",
    event: "on validate",
    calls: ["Refunds.Check_Eligibility", "Refunds.Next_Request_Number"],
  },
  { name: "Refund_Request_Created", event: "on success", calls: ["Refunds.Request"] },
];

/**
 * Each entry becomes a custom action on the Pending_Refunds report. The six calls listed here give
 * six edges in the flows.
 */
export const ACTIONS: readonly PlannedScript[] = [
  { name: "Approve_Refund", calls: ["Refunds.Approve"] },
  { name: "Reject_Refund", calls: ["Refunds.Reject"] },
  { name: "Retry_Refund_Payout", calls: ["Refunds.Is_Approver", "Refunds.Process_Payment"] },
  { name: "Record_Manual_Refund", calls: ["Refunds.Is_Approver", "Refunds.Complete"] },
];

/**
 * Has to match the schedule's link name and its script's key in the golden record. Step S6 and the
 * rollout text spell the name out by hand.
 */
export const SCHEDULE_NAME = "Refund_Approval_Reminders";
