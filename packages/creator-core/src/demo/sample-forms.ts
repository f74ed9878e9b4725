/** The forms of the sample application, in the order in which an export lists them. */
import type { DsField, DsForm } from "../model/app-model.ts";
import { dropdown, field, form, section } from "./form-writing.ts";

/**
 * Shared by Inventory, Orders and Purchase_Orders. Scripts match stock by the text of the
 * warehouse, as Purchase_Order_Sent does, so the three forms must offer the same spelling.
 */
const WAREHOUSES = ["Austin DC", "Reno DC", "Columbus DC"];
/**
 * Customers and Invoices offer the same terms, so a customer's terms are also a valid choice on an
 * invoice. Customers default to "Net 30", which has to stay in the list.
 */
const PAYMENT_TERMS = ["Due on Receipt", "Net 15", "Net 30", "Net 60"];
/**
 * An ordinary string in double quotes, not a template: the dollar sign and braces must reach
 * Creator as they are, to be evaluated there when a record is made.
 */
const NOW = "${zoho.currenttime}";
const TODAY = "${zoho.currentdate}";

/** Creator stores an expression as a default without quotes. */
function filledWith(expression: string, def: DsField): DsField {
  // Sets the expression on a copy of the finished field. Passing it as the defaultValue option
  // instead would treat it like the literal defaults in this file, such as "Draft" or "0".
  return { ...def, initialValue: expression };
}

/**
 * Keeps link name, label and height of the notes alike across forms. Customers and Orders ask for
 * the wide one.
 */
function notes(wide = false): DsField {
  return field("textarea", "Notes", "Notes", { height: "100px", wide });
}

/**
 * Entity and Record_ID are plain text and a plain number instead of a lookup, so an entry can
 * speak of a record in whichever form, or of none: the batch workflow in sample-automation.ts logs
 * with 0. The event types are compared and passed as text, as in its call with "Update", so they
 * must keep their spelling.
 */
const AUDIT_LOG = form("Audit_Log", null, "Audit Log Added Successfully", [
  section("Event_Section", "Event"),
  dropdown(
    "Event_Type",
    "Event Type",
    [
      "Create",
      "Update",
      "Status Change",
      "Delete",
      "Integration",
      "Notification",
      "Error",
      "Security",
    ],
    { mandatory: true },
  ),
  field("text", "Entity", "Entity", { maxChars: 80 }),
  field("number", "Record_ID", "Record ID"),
  dropdown("Severity", "Severity", ["Info", "Warning", "Error", "Critical"], {
    defaultValue: "Info",
  }),
  field("textarea", "Detail", "Detail", { height: "100px", wide: true }),
  field("text", "Actor"),
  field("text", "Source"),
  filledWith(NOW, field("datetime", "Logged_At", "Logged At")),
]);

/**
 * The metrics are stored fields, not formulas: scripts such as Customers.Refresh_Metrics write
 * them, and the workflow Customer_On_Load disables four of them in the form so that nobody types
 * over them. Customer_Selected reads the tag "Net Terms" and the status "On Hold" by their text.
 * Orders is the far end of the lookup Customer in the Orders form; each side names the other in
 * otherSide, so renaming one means changing both. Display_Label joins name and type, as in
 * "Example (Retail)".
 */
const CUSTOMERS = form("Customers", "Customers", "Customer Added Successfully", [
  section("Company_Section", "Company"),
  field("text", "Company_Name", "Company Name", { mandatory: true, unique: true, maxChars: 120 }),
  field("name", "Contact", "Primary Contact", { personal: true }),
  field("email", "Email", "Email", {
    mandatory: true,
    unique: true,
    maxChars: 120,
    personal: true,
    tooltip: "Invoices, order updates and the customer portal invitation go to this address.",
  }),
  field("phone", "Phone", "Phone", { personal: true }),
  field("url", "Website"),
  dropdown("Customer_Type", "Customer Type", ["Retail", "Wholesale", "Distributor"], {
    defaultValue: "Retail",
  }),
  field("radio", "Tier", "Tier", {
    choices: ["Standard", "Silver", "Gold", "Platinum"],
    defaultValue: "Standard",
    helpText: "Recalculated monthly from trailing-12-month revenue (Customers.Recalculate_Tiers).",
  }),
  dropdown("Status", "Status", ["Active", "On Hold", "Inactive"], { defaultValue: "Active" }),
  field("checkboxes", "Tags", "Tags", {
    choices: ["VIP", "Tax Exempt", "Net Terms", "Do Not Email"],
  }),
  section("Billing_Section", "Billing & Shipping"),
  field("address", "Billing_Address", "Billing Address", { personal: true }),
  field("address", "Shipping_Address", "Shipping Address", { personal: true }),
  dropdown("Payment_Terms", "Payment Terms", PAYMENT_TERMS, { defaultValue: "Net 30" }),
  field("currency", "Credit_Limit", "Credit Limit"),
  field("text", "Books_Customer_ID", "Zoho Books Customer ID", { private: true }),
  section("Metrics_Section", "Metrics"),
  field("currency", "Lifetime_Value", "Lifetime Value"),
  field("currency", "Balance_Due", "Balance Due"),
  field("number", "Orders_Count", "Orders"),
  field("date", "Last_Order_Date", "Last Order Date"),
  filledWith(TODAY, field("date", "Customer_Since", "Customer Since")),
  field("email", "Account_Manager", "Account Manager"),
  field("image", "Logo"),
  notes(true),
  field("formula", "Display_Label", "Display Label", {
    formula: 'input.Company_Name + " (" + input.Customer_Type + ")"',
    hidden: true,
  }),
  field("multi_lookup", "Orders", "Orders", {
    lookup: { form: "Orders", displayField: 'Order_Number + " - " + Status' },
    otherSide: "Customer",
  }),
]);

/**
 * Holds the stock of a product in one warehouse; scripts find the record by both fields together,
 * so both are mandatory. Available is worked out, never entered: 40 on hand with 15 reserved gives
 * 25, and it falls below zero if more is reserved than is there. The three quantities start at 0
 * so that this sum has numbers to work with from the first save. Incoming stands apart from
 * Available and is raised when a purchase order is sent.
 */
const INVENTORY = form("Inventory", "Inventory", "Inventory Record Added Successfully", [
  section("Stock_Section", "Stock"),
  field("lookup", "Product", "Product", {
    mandatory: true,
    lookup: { form: "Products", displayField: 'SKU + " - " + Product_Name' },
    otherSide: "Inventory_Records",
  }),
  dropdown("Warehouse", "Warehouse", WAREHOUSES, { mandatory: true }),
  field("text", "Bin_Location", "Bin Location", { maxChars: 20 }),
  field("number", "On_Hand", "On Hand", { defaultValue: "0" }),
  field("number", "Reserved", "Reserved", {
    defaultValue: "0",
    helpText: "Units held for open orders. Maintained by Inventory.Reserve / Release.",
  }),
  field("formula", "Available", "Available", { formula: "input.On_Hand - input.Reserved" }),
  field("number", "Incoming", "Incoming", { defaultValue: "0" }),
  dropdown(
    "Stock_Status",
    "Stock Status",
    ["In Stock", "Low Stock", "Out of Stock", "Discontinued"],
    { defaultValue: "In Stock" },
  ),
  field("datetime", "Last_Counted", "Last Counted"),
  field("datetime", "Last_Movement", "Last Movement"),
  notes(),
]);

/**
 * An invoice needs a customer but not an order. The link to Order is two-sided, with Invoices on
 * the order as its other end, while the one to Customer has no field on the far side. Balance_Due
 * follows from the amounts: 200 less 50 paid gives 150. Amount has no default, unlike Amount_Paid,
 * which is why the action Record_Payment_in_Full guards against an empty value. Setting the status
 * to "Sent" on an edit starts the workflow Invoice_Sent.
 */
const INVOICES = form("Invoices", "Invoices", "Invoice Added Successfully", [
  section("Invoice_Section", "Invoice"),
  field("text", "Invoice_Number", "Invoice Number", {
    mandatory: true,
    unique: true,
    maxChars: 20,
  }),
  field("lookup", "Customer", "Customer", {
    mandatory: true,
    lookup: { form: "Customers", displayField: "Company_Name" },
  }),
  field("lookup", "Order", "Order", {
    lookup: { form: "Orders", displayField: "Order_Number" },
    otherSide: "Invoices",
  }),
  filledWith(TODAY, field("date", "Invoice_Date", "Invoice Date")),
  field("date", "Due_Date", "Due Date"),
  dropdown("Payment_Terms", "Payment Terms", PAYMENT_TERMS),
  dropdown("Status", "Status", ["Draft", "Sent", "Partially Paid", "Paid", "Overdue", "Void"], {
    defaultValue: "Draft",
  }),
  section("Amounts_Section", "Amounts"),
  field("currency", "Amount"),
  field("currency", "Amount_Paid", "Amount Paid", { defaultValue: "0" }),
  field("formula", "Balance_Due", "Balance Due", { formula: "input.Amount - input.Amount_Paid" }),
  field("datetime", "Sent_Date", "Sent Date"),
  field("datetime", "Paid_Date", "Paid Date"),
  field("number", "Reminder_Count", "Reminders Sent", { defaultValue: "0" }),
  field("datetime", "Last_Reminder_At", "Last Reminder At"),
  field("text", "Books_Invoice_ID", "Zoho Books Invoice ID"),
  field("file", "PDF", "Invoice PDF"),
  notes(),
  field("text", "Void_Reason", "Void Reason"),
]);

/**
 * The lines of an order are records of their own, joined to it by the lookup Order. That lookup is
 * mandatory, and the workflow Order_Item_Saved depends on it: after each save it passes
 * input.Order on to have the total recalculated. Only active products can be picked. Line_Total
 * uses the price on the line, not the product's, so 3 pieces at 12.50 make 37.50 whatever the
 * product's own Unit_Price says.
 */
const ORDER_ITEMS = form("Order_Items", "Order Items", "Item Added Successfully", [
  section("Item_Section", "Item"),
  field("lookup", "Order", "Order", {
    mandatory: true,
    lookup: { form: "Orders", displayField: "Order_Number" },
    otherSide: "Items",
  }),
  field("lookup", "Product", "Product", {
    mandatory: true,
    lookup: {
      form: "Products",
      displayField: 'SKU + " - " + Product_Name',
      criteria: 'Status == "Active"',
    },
  }),
  field("number", "Quantity", "Quantity", { mandatory: true, defaultValue: "1" }),
  field("currency", "Unit_Price", "Unit Price"),
  field("formula", "Line_Total", "Line Total", { formula: "input.Quantity * input.Unit_Price" }),
]);

/** Looks an order up for a visitor and stores nothing. */
const ORDER_TRACKING: DsForm = {
  ...form("Order_Tracking", "Order Tracking", "Here is your order", [
    field("text", "Order_Number", "Order Number", { mandatory: true, maxChars: 20 }),
    field("email", "Email", "Email", { mandatory: true, maxChars: 120 }),
    field("textarea", "Answer", "Where it is", { height: "100px", wide: true }),
  ]),
  stateless: true,
  actions: {
    onAdd: [{ name: "track", type: "submit", displayName: "Find my order" }],
    onEdit: [],
  },
};

/**
 * Order_Number is not mandatory because the workflow Validate_Order fills it in when it is empty.
 * The statuses are a contract with the scripts, which set "Paid", "Shipped" and "Delivered" and
 * test for "Picking" as text. Items and Invoices are the far ends of lookups in Order_Items and
 * Invoices, and name the field Order there. The link name matters outside this file too:
 * golden-record.ts picks this form by "Orders" to extend it with refunds, and would find nothing
 * under another name.
 */
const ORDERS = form("Orders", "Orders", "Order Added Successfully", [
  section("Order_Section", "Order"),
  field("text", "Order_Number", "Order Number", { unique: true, maxChars: 20 }),
  field("lookup", "Customer", "Customer", {
    mandatory: true,
    lookup: {
      form: "Customers",
      displayField: "Company_Name",
      criteria: 'Status != "Inactive"',
    },
    otherSide: "Orders",
  }),
  filledWith(TODAY, field("date", "Order_Date", "Order Date", { mandatory: true })),
  dropdown(
    "Status",
    "Status",
    ["Pending Payment", "Paid", "Picking", "Shipped", "Delivered", "On Hold", "Cancelled"],
    { mandatory: true, defaultValue: "Pending Payment" },
  ),
  field("radio", "Payment_Method", "Payment Method", {
    mandatory: true,
    choices: ["Card", "Check", "Net Terms"],
    defaultValue: "Card",
    helpText: "Card payments are captured through the payment gateway when the order is placed.",
  }),
  dropdown("Sales_Channel", "Sales Channel", ["Web", "Phone", "Email", "Portal"], {
    defaultValue: "Web",
  }),
  section("Items_Section", "Items & Amounts"),
  field("multi_lookup", "Items", "Items", {
    lookup: { form: "Order_Items", displayField: 'Product + " × " + Quantity' },
    otherSide: "Order",
  }),
  field("currency", "Subtotal", "Subtotal", { defaultValue: "0" }),
  field("currency", "Shipping_Fee", "Shipping Fee", { defaultValue: "0" }),
  field("currency", "Total", "Total", { defaultValue: "0" }),
  field("currency", "Amount_Paid", "Amount Paid", { defaultValue: "0" }),
  field("text", "Payment_Reference", "Payment Reference", {
    maxChars: 60,
    helpText: "The gateway's id of the authorisation, later of the captured payment.",
  }),
  section("Delivery_Section", "Delivery"),
  dropdown("Warehouse", "Warehouse", WAREHOUSES, { defaultValue: "Austin DC" }),
  field("address", "Ship_To", "Ship To", { personal: true }),
  dropdown("Carrier", "Carrier", ["Ground", "Express", "Freight"]),
  field("text", "Tracking_Number", "Tracking Number", { maxChars: 40 }),
  field("datetime", "Shipped_Date", "Shipped Date"),
  field("datetime", "Delivered_Date", "Delivered Date"),
  section("Follow_Up_Section", "Follow-up"),
  field("multi_lookup", "Invoices", "Invoices", {
    lookup: { form: "Invoices", displayField: 'Invoice_Number + " - " + Status' },
    otherSide: "Order",
  }),
  field("text", "Cancel_Reason", "Cancel Reason", { maxChars: 200 }),
  notes(true),
]);

/**
 * The status "Active" is what the lookup in Order_Items filters by, so a discontinued product
 * can't be chosen for a new line but stays on older ones. Inventory_Records is the far end of
 * Product in the Inventory form, and lists the stock by place, as in "Austin DC: 40". Supplier is
 * one-sided: the supplier has no list of its products.
 */
const PRODUCTS = form("Products", "Products", "Product Added Successfully", [
  section("Product_Section", "Product"),
  field("text", "SKU", "SKU", { mandatory: true, unique: true, maxChars: 30 }),
  field("text", "Product_Name", "Product Name", { mandatory: true, maxChars: 150 }),
  dropdown("Category", "Category", ["Tableware", "Lighting", "Textiles", "Furniture", "Outdoor"]),
  dropdown("Status", "Status", ["Active", "Discontinued"], { defaultValue: "Active" }),
  field("rich_text", "Description", "Description", { wide: true }),
  field("image", "Picture"),
  section("Pricing_Section", "Pricing & Supply"),
  field("currency", "Unit_Price", "Unit Price", { mandatory: true }),
  field("currency", "Unit_Cost", "Unit Cost", { private: true }),
  field("percent", "Tax_Rate", "Tax Rate"),
  field("lookup", "Supplier", "Supplier", {
    lookup: { form: "Suppliers", displayField: "Supplier_Name" },
  }),
  field("number", "Reorder_Point", "Reorder Point", { defaultValue: "10" }),
  field("number", "Reorder_Quantity", "Reorder Quantity", { defaultValue: "50" }),
  field("multi_lookup", "Inventory_Records", "Inventory Records", {
    lookup: { form: "Inventory", displayField: 'Warehouse + ": " + On_Hand' },
    otherSide: "Product",
  }),
]);

/**
 * Orders a single product for a single warehouse, which lets Purchase_Order_Sent find the one
 * stock record whose Incoming it raises by Quantity. Other automation hangs on these fields as
 * well: Total_Cost decides about the approval, and Expected_Date together with the status "Sent"
 * starts the schedule Purchase_Order_Due. Unlike in Order_Items, the lookup of the product has no
 * criteria, so discontinued products can be bought too.
 */
const PURCHASE_ORDERS = form(
  "Purchase_Orders",
  "Purchase Orders",
  "Purchase Order Added Successfully",
  [
    section("Purchase_Section", "Purchase"),
    field("text", "PO_Number", "PO Number", { unique: true, maxChars: 20 }),
    field("lookup", "Supplier", "Supplier", {
      mandatory: true,
      lookup: { form: "Suppliers", displayField: "Supplier_Name" },
    }),
    field("lookup", "Product", "Product", {
      mandatory: true,
      lookup: { form: "Products", displayField: 'SKU + " - " + Product_Name' },
    }),
    dropdown("Warehouse", "Warehouse", WAREHOUSES, { mandatory: true }),
    dropdown("Status", "Status", ["Draft", "Sent", "Partially Received", "Received", "Cancelled"], {
      defaultValue: "Draft",
    }),
    filledWith(TODAY, field("date", "Order_Date", "Order Date")),
    field("date", "Expected_Date", "Expected Date"),
    section("Quantities_Section", "Quantities"),
    field("number", "Quantity", "Quantity", { mandatory: true }),
    field("number", "Received_Quantity", "Received", { defaultValue: "0" }),
    field("currency", "Unit_Cost", "Unit Cost"),
    field("formula", "Total_Cost", "Total Cost", { formula: "input.Quantity * input.Unit_Cost" }),
    field("datetime", "Received_At", "Received At"),
    notes(),
  ],
);

/**
 * One record per setting, with the key unique so that a lookup by key has one answer. The value is
 * text whatever its type; Value_Type only records what that text stands for, so a script that
 * wants a number has to convert it.
 */
const SETTINGS = form("Settings", "Settings", "Setting Added Successfully", [
  section("Setting_Section", "Setting"),
  field("text", "Setting_Key", "Key", { mandatory: true, unique: true, maxChars: 80 }),
  field("textarea", "Setting_Value", "Value", { height: "100px", wide: true }),
  dropdown("Value_Type", "Value Type", ["String", "Number", "Boolean", "List", "Template"], {
    defaultValue: "String",
  }),
  dropdown(
    "Category",
    "Category",
    ["General", "Orders", "Invoices", "Customers", "Support", "Templates", "Integrations"],
    { defaultValue: "General" },
  ),
  field("text", "Purpose", "What it does", { maxChars: 200 }),
]);

/** A subform whose rows belong to the supplier alone. */
const SUPPLIER_CONTACTS: DsField = {
  ...field("subform", "Contacts"),
  subform: {
    inline: true,
    fields: [
      field("text", "Person"),
      field("email", "Mail", "E-mail"),
      field("dropdown", "Handles", "Handles", { choices: ["Orders", "Invoices", "Returns"] }),
    ],
  },
};

/**
 * Defaults are given as text even for a checkbox or a number: "false" and "14". The name is
 * unique, and it is what Products and Purchase_Orders display in their lookups. The contacts are a
 * finished field built above; constants are evaluated in order, so that one has to stay in front
 * of this form.
 */
const SUPPLIERS = form("Suppliers", "Suppliers", "Supplier Added Successfully", [
  section("Supplier_Section", "Supplier"),
  field("text", "Supplier_Name", "Supplier Name", { mandatory: true, unique: true, maxChars: 120 }),
  field("checkbox", "Preferred", "Preferred", { defaultValue: "false" }),
  field("number", "Lead_Time_Days", "Lead Time (days)", { defaultValue: "14" }),
  field("time", "Orders_Until", "Orders Until"),
  SUPPLIER_CONTACTS,
  notes(),
]);

/**
 * The number is assigned by Creator, so the workflow Ticket_Created reads it on success, once the
 * record exists, to put it in its message. That message goes out for the priority "Urgent" or the
 * tag "Refund Request", both matched by their text. A ticket must have a customer, while its order
 * may stay empty. The blueprint Ticket_Handling works on this form too.
 */
const SUPPORT_TICKETS = form("Support_Tickets", "Support Tickets", "Ticket Added Successfully", [
  section("Ticket_Section", "Ticket"),
  field("auto_number", "Ticket_Number", "Ticket Number"),
  field("lookup", "Customer", "Customer", {
    mandatory: true,
    lookup: { form: "Customers", displayField: "Company_Name" },
  }),
  field("lookup", "Order", "Order", { lookup: { form: "Orders", displayField: "Order_Number" } }),
  field("text", "Subject", "Subject", { mandatory: true, maxChars: 150 }),
  field("textarea", "Description", "Description", { height: "100px", wide: true }),
  dropdown("Category", "Category", ["Delivery", "Damaged Item", "Billing", "Product", "Other"]),
  dropdown("Priority", "Priority", ["Low", "Normal", "High", "Urgent"], { defaultValue: "Normal" }),
  dropdown("Status", "Status", ["Open", "Waiting on Customer", "Resolved", "Closed"], {
    defaultValue: "Open",
  }),
  field("checkboxes", "Tags", "Tags", {
    choices: ["Refund Request", "Escalated", "Feedback"],
    helpText: "Tag refund tickets “Refund Request” so that Finance finds them.",
  }),
  field("file", "Attachment"),
  section("Handling_Section", "Handling"),
  field("users", "Assigned_To", "Assigned To"),
  field("datetime", "First_Response_At", "First Response At"),
  field("datetime", "Resolved_At", "Resolved At"),
  field("textarea", "Resolution", "Resolution", { height: "100px", wide: true }),
]);

/**
 * Sorted by link name, with the underscore before letters, which puts Order_Items and
 * Order_Tracking in front of Orders. The builder ids are numbered along this order, so a form
 * inserted in the middle moves the ids behind it. A form that is defined above but left out here
 * is not part of the application.
 */
export const SAMPLE_FORMS: DsForm[] = [
  AUDIT_LOG,
  CUSTOMERS,
  INVENTORY,
  INVOICES,
  ORDER_ITEMS,
  ORDER_TRACKING,
  ORDERS,
  PRODUCTS,
  PURCHASE_ORDERS,
  SETTINGS,
  SUPPLIERS,
  SUPPORT_TICKETS,
];
