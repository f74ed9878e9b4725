/** A small application for tests and for the catalogue's examples. */
import type { LintSchema } from "./diagnostic.ts";

/**
 * The catalogue's examples are linted against these names and types, so a change here can make a
 * bad example lose its finding or a good one gain one. Function keys are in lower case, as lookups
 * expect, while `qname` and the workflow calls keep the written case. Neighbouring entries differ
 * on purpose-relevant points: `Status` and `Priority` are both mandatory, but only `Priority` has
 * a default; `Customer` holds one record and `Products` several. Names listed under `legacy` also
 * stand among the forms and functions, so they resolve like the others. `Orders` has a success
 * workflow but no validating one.
 */
export const EXAMPLE_SCHEMA: LintSchema = {
  forms: {
    Orders: {
      fields: {
        Order_No: { type: "autonumber", dataType: "string" },
        Customer: {
          type: "picklist",
          dataType: "record_id",
          lookupForm: "Customers",
          mandatory: true,
        },
        Products: {
          type: "list",
          dataType: "record_id_list",
          lookupForm: "Products",
          multi: true,
        },
        Status: {
          type: "picklist",
          dataType: "string",
          mandatory: true,
          choices: ["Open", "Closed"],
        },
        Priority: { type: "picklist", dataType: "string", mandatory: true, hasDefault: true },
        Total: { type: "USD", dataType: "decimal" },
        Due_Date: { type: "date", dataType: "date" },
        Remind_At: { type: "datetime", dataType: "datetime" },
        Notes: { type: "textarea", dataType: "string" },
        Hint: { type: "plaintext", dataType: "string" },
        Address: { type: "address", dataType: "map" },
        Items: { type: "grid", dataType: "list", subform: true },
      },
    },
    Customers: {
      fields: {
        Name: { type: "text", dataType: "string" },
        Email: { type: "email", dataType: "string", encrypted: true },
      },
    },
    Products: { fields: { Name: { type: "text", dataType: "string" } } },
    Old_Orders: { fields: {} },
  },
  functions: {
    "orders.close": {
      qname: "Orders.Close",
      returnType: "void",
      params: [
        { type: "int", name: "order_id" },
        { type: "string", name: "reason" },
      ],
    },
    "orders.total": {
      qname: "Orders.Total",
      returnType: "decimal",
      params: [{ type: "int", name: "order_id" }],
    },
    "orders.after_insert": {
      qname: "Orders.After_Insert",
      returnType: "void",
      params: [{ type: "int", name: "order_id" }],
    },
    "old.sync": { qname: "Old.Sync", returnType: "void", params: [] },
  },
  formWorkflows: { Orders: { onSuccess: true, calls: ["Orders.After_Insert"] } },
  dateTriggers: [{ form: "Orders", field: "Remind_At", functions: ["Orders.Remind"] }],
  legacy: { functions: ["Old.Sync"], forms: ["Old_Orders"] },
};
