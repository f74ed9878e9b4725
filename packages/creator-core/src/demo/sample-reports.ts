/** The reports of the sample application. */
import type { DsReport } from "../model/app-model.ts";
import { menuAction, report, rowFormat } from "./report-writing.ts";

const RECORD_PAYMENT = menuAction("Record Payment in Full", "Record_Payment_in_Full", {
  condition: 'Status != "Paid" && Status != "Void"',
  confirmation: "Record the whole remaining balance of ${Invoice_Number} as paid?",
});

const START_PICKING = menuAction("Start Picking", "Start_Picking", {
  condition: 'Status == "Paid" || Status == "Pending Payment"',
});

const CANCEL_ORDER = menuAction("Cancel Order", "Cancel_Order", {
  condition:
    'Status == "Pending Payment" || Status == "Paid" || Status == "On Hold" || Status == "Picking"',
  confirmation: "Cancel order ${Order_Number}? The customer is told by e-mail.",
});

export const SAMPLE_REPORTS: DsReport[] = [
  report("All_Audit_Entries", "Audit Log", {
    isDefault: true,
    form: "Audit_Log",
    columns: [
      "Logged_At as When",
      "Event_Type",
      "Severity",
      "Entity",
      "Record_ID",
      "Detail",
      "Source",
      "Actor",
    ],
    filters: "Event_Type\nSeverity",
    sortBy: "Logged_At descending",
  }),
  report("All_Customers", "All Customers", {
    isDefault: true,
    form: "Customers",
    columns: [
      "Company_Name as Company",
      "Email",
      "Tier",
      "Status",
      "Lifetime_Value as Lifetime Value",
      "Balance_Due as Balance",
      "Last_Order_Date as Last Order",
      "Account_Manager as Manager",
    ],
    filters: "Tier\nStatus\nCustomer_Type",
    sortBy: "Company_Name ascending",
  }),
  report("All_Inventory", "All Inventory", {
    isDefault: true,
    form: "Inventory",
    columns: [
      "Product",
      "Warehouse",
      "Bin_Location as Bin",
      "On_Hand as On Hand",
      "Reserved",
      "Available",
      "Incoming",
      "Stock_Status as Status",
    ],
    filters: "Warehouse\nStock_Status",
    groupBy: "Warehouse ascending",
  }),
  report("Low_Stock", "Low Stock", {
    form: "Inventory",
    criteria: 'Stock_Status == "Low Stock" || Stock_Status == "Out of Stock"',
    columns: [
      "Product",
      "Warehouse",
      "Available",
      "Incoming",
      "Product.Reorder_Point as Reorder Point",
    ],
    sortBy: "Available ascending",
  }),
  report("All_Invoices", "All Invoices", {
    isDefault: true,
    form: "Invoices",
    columns: [
      "Invoice_Number as Invoice #",
      "Customer",
      "Order.Order_Number as Order #",
      "Invoice_Date as Date",
      "Due_Date as Due",
      "Amount",
      "Balance_Due as Balance",
      "Status",
    ],
    filters: "Status\nCustomer\nDue_Date",
    sortBy: "Invoice_Date descending",
    customActions: [
      RECORD_PAYMENT,
      menuAction("Send Invoice", "Send_Invoice", { condition: 'Status == "Draft"' }),
    ],
  }),
  report("Overdue_Invoices", "Overdue Invoices", {
    form: "Invoices",
    criteria: 'Status == "Overdue"',
    columns: [
      "Invoice_Number as Invoice #",
      "Customer",
      "Due_Date as Due",
      "Balance_Due as Balance",
      "Reminder_Count as Reminders",
      "Last_Reminder_At as Last Reminder",
    ],
    sortBy: "Due_Date ascending",
    customActions: [RECORD_PAYMENT],
    formats: rowFormat(
      "Reminded three times",
      "Reminder_Count >= 3",
      "Reminder_Count",
      "font-weight:bold;color:#b3262e;",
    ),
  }),
  report("All_Order_Items", "All Order Items", {
    isDefault: true,
    form: "Order_Items",
    columns: [
      "Order.Order_Number as Order #",
      "Product",
      "Quantity",
      "Unit_Price as Price",
      "Line_Total as Total",
    ],
  }),
  report("All_Orders", "All Orders", {
    isDefault: true,
    form: "Orders",
    columns: [
      "Order_Number as Order #",
      "Customer",
      "Order_Date as Date",
      "Status",
      "Payment_Method as Payment",
      "Total",
      "Amount_Paid as Paid",
      "Warehouse",
      "Tracking_Number as Tracking #",
    ],
    filters: "Status\nWarehouse\nPayment_Method",
    sortBy: "Order_Date descending",
    customActions: [
      START_PICKING,
      // An order by check is picked once it is paid, so its invoice goes out before the goods.
      menuAction("Create Invoice", "Create_Invoice", {
        condition: 'Payment_Method == "Check" && Status == "Pending Payment"',
      }),
      menuAction("Mark Delivered", "Mark_Delivered", { condition: 'Status == "Shipped"' }),
      menuAction("Release Hold", "Release_Hold", { condition: 'Status == "On Hold"' }),
      CANCEL_ORDER,
    ],
  }),
  report("Orders_Board", "Orders Board", {
    kind: "kanban",
    form: "Orders",
    criteria: 'Status != "Cancelled"',
    columns: ["Order_Number as Order #", "Customer", "Total", "Warehouse"],
    groupBy: "Status ascending",
    customActions: [START_PICKING],
  }),
  report("All_Products", "All Products", {
    isDefault: true,
    form: "Products",
    columns: ["SKU", "Product_Name as Product", "Category", "Unit_Price as Price", "Status"],
    filters: "Category\nStatus",
    sortBy: "SKU ascending",
  }),
  report("All_Purchase_Orders", "All Purchase Orders", {
    isDefault: true,
    form: "Purchase_Orders",
    columns: [
      "PO_Number as PO #",
      "Supplier",
      "Product",
      "Quantity",
      "Total_Cost as Cost",
      "Warehouse",
      "Expected_Date as Expected",
      "Status",
    ],
    filters: "Status\nSupplier",
    sortBy: "Order_Date descending",
    customActions: [
      menuAction("Receive Purchase Order", "Receive_Purchase_Order", {
        condition: 'Status == "Sent" || Status == "Partially Received"',
      }),
    ],
  }),
  report("All_Settings", "All Settings", {
    isDefault: true,
    form: "Settings",
    columns: [
      "Setting_Key as Key",
      "Setting_Value as Value",
      "Value_Type as Type",
      "Category",
      "Purpose as What it does",
    ],
    filters: "Category",
    sortBy: "Setting_Key ascending",
  }),
  report("All_Suppliers", "All Suppliers", {
    isDefault: true,
    form: "Suppliers",
    columns: ["Supplier_Name as Supplier", "Preferred", "Lead_Time_Days as Lead Time"],
  }),
  report("All_Support_Tickets", "All Support Tickets", {
    isDefault: true,
    form: "Support_Tickets",
    columns: [
      "Ticket_Number as Ticket #",
      "Subject",
      "Customer",
      "Category",
      "Priority",
      "Status",
      "Assigned_To as Assigned To",
      "Tags",
    ],
    filters: "Status\nPriority\nTags",
    sortBy: "Added_Time descending",
  }),
];
