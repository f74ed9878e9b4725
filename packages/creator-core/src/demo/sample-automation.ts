/** Workflows, schedules, report actions and processes of the sample application. */
import { renderGenericWorkflowBlock, type GenericWorkflowKind } from "../ds/write-document.ts";
import type {
  DsAction,
  DsFormWorkflow,
  DsGenericWorkflow,
  DsSchedule,
} from "../model/app-model.ts";
import { formWorkflow, recordAction, schedule, script } from "./automation-writing.ts";

/**
 * Scripts and criteria name forms, fields and choices as plain text, so a rename in
 * sample-forms.ts has to be repeated here. Find_Order hangs on the button "track", which the
 * Order_Tracking form declares. A new order passes Validate_Order first, which can cancel the
 * submit for lack of credit and otherwise fills in a missing number; Order_Created runs after the
 * record is stored, captures a card payment and sets "Paid" only if that worked.
 * Tracking_Number_Added acts only on orders in "Picking", and consumes the stock before it sets
 * "Shipped".
 */
export const SAMPLE_WORKFLOWS: DsFormWorkflow[] = [
  formWorkflow(
    "Customer_On_Load",
    {
      displayName: "Customer - On Load",
      form: "Customers",
      recordEvent: "on add or edit",
      event: "on load",
    },
    script(
      "custom deluge script",
      `
disable Lifetime_Value;
disable Balance_Due;
disable Orders_Count;
disable Last_Order_Date;
`,
      "form",
    ),
  ),
  formWorkflow(
    "Invoice_Sent",
    {
      displayName: "Invoice Sent",
      form: "Invoices",
      recordEvent: "on edit",
      event: "on update of Status",
      criteria: 'Status == "Sent"',
    },
    script("custom deluge script", "thisapp.Integrations.Push_Invoice_To_Books(input.ID);", "form"),
  ),
  formWorkflow(
    "Find_Order",
    {
      displayName: "Order Tracking - Find My Order",
      form: "Order_Tracking",
      button: "track",
      event: "on click",
    },
    script(
      "on click",
      `
// Number and e-mail address must belong together, so nobody can look up somebody else's order.
order_rec = Orders[Order_Number == input.Order_Number && Customer.Email == input.Email];
if(order_rec.count() == 0)
{
	input.Answer="We found no order with this number and address.";
}
else
{
	input.Answer="Your order is " + order_rec.Status + ". " + ifnull(order_rec.Tracking_Number,"");
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Order_Item_Saved",
    {
      displayName: "Order Item Saved",
      form: "Order_Items",
      recordEvent: "on add or edit",
      event: "on success",
    },
    script("custom deluge script", "thisapp.Orders.Recalculate_Total(input.Order);", "form"),
  ),
  formWorkflow(
    "Customer_Selected",
    {
      displayName: "Order - Customer Selected",
      form: "Orders",
      recordEvent: "on add or edit",
      event: "on user input of Customer",
    },
    script(
      "custom deluge script",
      `
if(input.Customer != null)
{
	cust = Customers[ID == input.Customer];
	if(cust.Tags.contains("Net Terms"))
	{
		input.Payment_Method="Net Terms";
	}
	if(cust.Status == "On Hold")
	{
		alert cust.Company_Name + " is on hold. Finance decides about new orders.";
	}
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Order_Created",
    {
      displayName: "Order Created",
      form: "Orders",
      recordEvent: "on add",
      event: "on success",
    },
    script(
      "custom deluge script",
      `
if(input.Payment_Method == "Card")
{
	captured = thisapp.Orders.Capture_Payment(input.ID);
	if(captured)
	{
		thisapp.Orders.Update_Status(input.ID,"Paid","Card payment captured");
	}
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Tracking_Number_Added",
    {
      displayName: "Tracking Number Added",
      form: "Orders",
      recordEvent: "on edit",
      event: "on update of Tracking_Number",
      criteria: 'Status == "Picking"',
    },
    script(
      "custom deluge script",
      `
thisapp.Inventory.Consume(input.ID);
thisapp.Orders.Update_Status(input.ID,"Shipped","Tracking number " + input.Tracking_Number);
`,
      "form",
    ),
  ),
  formWorkflow(
    "Validate_Order",
    {
      displayName: "Validate Order",
      form: "Orders",
      recordEvent: "on add",
      event: "on validate",
    },
    script(
      "custom deluge script",
      `
if(input.Payment_Method == "Net Terms")
{
	credit = thisapp.Customers.Check_Credit(input.Customer,ifnull(input.Total,0.0));
	if(credit.get("approved") != true)
	{
		alert credit.get("reason");
		cancel submit;
	}
}
if(ifnull(input.Order_Number,"") == "")
{
	input.Order_Number=thisapp.Orders.Next_Order_Number();
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Purchase_Order_Sent",
    {
      displayName: "Purchase Order Sent",
      form: "Purchase_Orders",
      recordEvent: "on edit",
      event: "on update of Status",
      criteria: 'Status == "Sent"',
    },
    script(
      "custom deluge script",
      `
stock = Inventory[Product == input.Product && Warehouse == input.Warehouse];
if(stock.count() > 0)
{
	stock.Incoming=ifnull(stock.Incoming,0) + input.Quantity;
}
`,
      "form",
    ),
  ),
  formWorkflow(
    "Ticket_Created",
    {
      displayName: "Ticket Created",
      form: "Support_Tickets",
      recordEvent: "on add",
      event: "on success",
    },
    script(
      "custom deluge script",
      `
if(input.Priority == "Urgent" || input.Tags.contains("Refund Request"))
{
	thisapp.Integrations.Post_Slack("#support","New ticket " + input.Ticket_Number + ": " + input.Subject);
}
`,
      "form",
    ),
  ),
];

/**
 * Sorted by link name. Most entries run by the clock: their start is a time, and their script
 * calls one function without a record. Purchase_Order_Due is of the other sort: its start is the
 * field Expected_Date of a form, so it runs for a record, may read input, and its criteria leave
 * out purchase orders that are not "Sent". Among the daily ones the hours set an order:
 * Mark_Overdue is called at 01:00, eight hours before Send_Reminders at 09:00. Reorder_Stock is
 * present but inactive.
 */
export const SAMPLE_SCHEDULES: DsSchedule[] = [
  schedule(
    "Confirm_Deliveries",
    "Confirm Deliveries",
    { start: "2026-01-05 06:00:00", frequency: "daily" },
    "thisapp.Orders.Confirm_Deliveries();",
  ),
  schedule(
    "Daily_Sales_Summary",
    "Daily Sales Summary",
    { start: "2026-01-05 07:30:00", frequency: "daily" },
    "thisapp.Reports.Daily_Sales_Summary();",
  ),
  schedule(
    "Invoice_Reminders",
    "Invoice Reminders",
    { start: "2026-01-05 09:00:00", frequency: "daily" },
    "thisapp.Invoices.Send_Reminders();",
  ),
  schedule(
    "Monthly_Customer_Tiers",
    "Monthly Customer Tiers",
    { start: "2026-02-01 02:00:00", frequency: "monthly" },
    "thisapp.Customers.Recalculate_Tiers();",
  ),
  schedule(
    "Nightly_Overdue_Invoices",
    "Nightly Overdue Invoices",
    { start: "2026-01-05 01:00:00", frequency: "daily" },
    "thisapp.Invoices.Mark_Overdue();",
  ),
  schedule(
    "Purchase_Order_Due",
    "Purchase Order Due",
    { form: "Purchase_Orders", criteria: 'Status == "Sent"', start: "Expected_Date" },
    'thisapp.Integrations.Post_Slack("#warehouse",input.PO_Number + " is due today in " + input.Warehouse);',
  ),
  schedule(
    "Reorder_Stock",
    "Reorder Stock",
    { start: "2026-01-05 05:00:00", frequency: "weekly", status: "inactive" },
    "thisapp.Purchasing.Create_Reorders();",
  ),
  schedule(
    "Ticket_Escalation",
    "Ticket Escalation",
    { start: "2026-01-05 08:00:00", frequency: "daily" },
    "thisapp.Support.Escalate_Waiting_Tickets();",
  ),
];

/**
 * Sorted by link name. Each action belongs to one form and works on the record it is run for, as
 * input. The scripts rely on what the functions return: Create_From_Order gives 0 when it made no
 * invoice, and Start_Picking gives an empty text when nothing stands in the way, otherwise the
 * text to show. Record_Payment_in_Full pays what is left: with an Amount of 120 and an Amount_Paid
 * of 50 it passes 70, and an empty amount counts as 0. Cancel_Order falls back to the user's name
 * when no reason was entered.
 */
export const SAMPLE_ACTIONS: DsAction[] = [
  recordAction(
    "Cancel_Order",
    "Cancel Order",
    "Orders",
    'thisapp.Orders.Cancel_Order(input.ID,ifnull(input.Cancel_Reason,"Cancelled by " + zoho.loginuser));',
  ),
  recordAction(
    "Create_Invoice",
    "Create Invoice",
    "Orders",
    `
invoice_id = thisapp.Invoices.Create_From_Order(input.ID);
if(invoice_id == 0)
{
	alert "No invoice could be made for order " + input.Order_Number + ".";
}
`,
  ),
  recordAction(
    "Mark_Delivered",
    "Mark Delivered",
    "Orders",
    'thisapp.Orders.Update_Status(input.ID,"Delivered","Confirmed by " + zoho.loginuser);',
  ),
  recordAction(
    "Receive_Purchase_Order",
    "Receive Purchase Order",
    "Purchase_Orders",
    "thisapp.Purchasing.Receive_Order(input.ID);",
  ),
  recordAction(
    "Record_Payment_in_Full",
    "Record Payment in Full",
    "Invoices",
    `
remaining = ifnull(input.Amount,0.0) - ifnull(input.Amount_Paid,0.0);
thisapp.Invoices.Apply_Payment(input.ID,remaining,"Manual");
`,
  ),
  recordAction("Release_Hold", "Release Hold", "Orders", "thisapp.Orders.Release_Hold(input.ID);"),
  recordAction(
    "Send_Invoice",
    "Send Invoice",
    "Invoices",
    "thisapp.Invoices.Send_Invoice(input.ID);",
  ),
  recordAction(
    "Start_Picking",
    "Start Picking",
    "Orders",
    `
problem = thisapp.Orders.Start_Picking(input.ID);
if(problem != "")
{
	alert problem;
}
`,
  ),
];

/**
 * Completes a process whose raw text is rendered from the very fields it carries, so the two can't
 * disagree. The kind goes into that text only and is not kept as a field of the result; which kind
 * an item is follows from the list it stands in, so the kind passed must fit the list.
 */
function process(
  kind: GenericWorkflowKind,
  item: Omit<DsGenericWorkflow, "raw" | "scripts"> & Partial<DsGenericWorkflow>,
): DsGenericWorkflow {
  // The empty list comes first, so scripts given by the item replace it. Approvals and blueprints
  // here give none.
  const complete = { scripts: [], ...item };
  // Rendered from the completed item, with scripts filled in, and set last, so it also replaces a
  // raw text that the item brought along.
  return { ...complete, raw: renderGenericWorkflowBlock(kind, complete) };
}

/**
 * The limit is exclusive and applies to the formula field Total_Cost, quantity times unit cost:
 * 100 units at 50 make 5000 and need no approval, 101 units make 5050 and do.
 */
export const SAMPLE_APPROVALS: DsGenericWorkflow[] = [
  process("approval", {
    linkName: "Purchase_Order_Approval",
    displayName: "Purchase Order Approval",
    form: "Purchase_Orders",
    criteria: "Total_Cost > 5000",
  }),
];

/**
 * Has no criteria, so no ticket is singled out by a condition, and no scripts, so the rendered
 * block is made from an empty list.
 */
export const SAMPLE_BLUEPRINTS: DsGenericWorkflow[] = [
  process("blueprint", {
    linkName: "Ticket_Handling",
    displayName: "Ticket Handling",
    form: "Support_Tickets",
    status: "active",
  }),
];

/**
 * The criteria keep inactive customers out. The first script works on one customer, through
 * input.ID; the other two write log entries about the run as a whole and pass 0 where a record's
 * id would stand. All three have the same title and the same holder "batch", so only their
 * position and their code tell them apart: keep the order when adding or changing one.
 */
export const SAMPLE_BATCH_WORKFLOWS: DsGenericWorkflow[] = [
  process("batch", {
    linkName: "Refresh_Customer_Metrics",
    displayName: "Refresh Customer Metrics",
    form: "Customers",
    criteria: 'Status != "Inactive"',
    status: "active",
    scripts: [
      script("custom deluge script", "thisapp.Customers.Refresh_Metrics(input.ID);", "batch"),
      script(
        "custom deluge script",
        'thisapp.Audit.Log("Update","Customers",0,"Customer metrics refreshed");',
        "batch",
      ),
      script(
        "custom deluge script",
        'thisapp.Audit.Log_Error("Refresh_Customer_Metrics","Customers",0,"The batch stopped early");',
        "batch",
      ),
    ],
  }),
];
