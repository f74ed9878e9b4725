/*
 * Checks how forms, their fields and the types of formulas come out of a whole parse: the tests
 * hand application text to parseDs and look only at the forms of its model. formsOf wraps form
 * text in the application and forms blocks, and fieldOf puts a lone field into a form on top of
 * that. The first test covers a form's own settings and buttons, the second what settings mean for
 * different field types, the third the types inferred for formulas.
 */
import { expect, test } from "vitest";
import type { DsField, DsForm } from "../model/app-model.ts";
import { parseDs } from "./parse-document.ts";

function formsOf(forms: string): DsForm[] {
  return parseDs(`application "A"\n{\nforms\n{\n${forms}\n}\n}`).model.forms;
}

/** The one field of a form. */
function fieldOf(field: string): DsField | undefined {
  return formsOf(`form F\n{\n${field}\n}`)[0]?.fields[0];
}

test("a form holds its settings, fields and buttons", () => {
  const [form] = formsOf(`form Orders
{
	displayname = "All \\"orders\\""
	success message = "Saved"
	store data in zc = False
	hidden
	unique must have Email
	(
		a
	)
	must have unique Email
	(
		type = email
	)
	actions
	{
		submit
		(
			type = submit
			displayname = "Save"
		)
	}
}`);
  // A header with "unique" before "must have" is not read as a field, so its group lands in extra,
  // brackets included, under a lowercase key.
  expect(form).toMatchObject({
    linkName: "Orders",
    displayName: 'All "orders"',
    successMessage: "Saved",
    stateless: true,
    fields: [{ linkName: "Email", type: "email", mandatory: true, unique: true }],
    actions: { onAdd: [{ name: "submit", type: "submit", displayName: "Save" }], onEdit: [] },
    extra: { hidden: "true", "unique must have email": "(\na\n)" },
    range: { startLine: 5, endLine: 27 },
  });
  // A stored model keeps its members in this order.
  expect(Object.keys(form ?? {}).join(" ")).toBe(
    "linkName displayName successMessage stateless fields actions range extra",
  );
});

test("a field's type decides what its settings mean", () => {
  const cases: Record<string, [settings: string, expected: Partial<DsField>]> = {
    lookup: [
      'type = list\nvalues  = Customers[Kind == "a.ID"].ID\nsortorder = ascending',
      {
        dataType: "record_id_list",
        lookup: {
          form: "Customers",
          criteria: 'Kind == "a.ID"',
          multi: true,
          sortOrder: "ascending",
        },
        extra: {},
      },
    ],
    "lookup by another field": [
      "type = picklist\nvalues = Customers.Email",
      { dataType: "record_id", extra: { values: "Customers.Email" } },
    ],
    "no lookup": [
      "type = picklist\nvalues = Customers.ID + 1\nsortorder = x",
      { dataType: "string", extra: { values: "Customers.ID + 1", sortorder: "x" } },
    ],
    "choices under value": [
      'type = picklist\nvalue = {"a","b,c"}',
      { choices: ["a", "b,c"], dataType: "string" },
    ],
    "grid of another form": [
      "type = grid\nvalues  = Lines.ID",
      { dataType: "rows", subform: { inline: false, form: "Lines", fields: [] } },
    ],
    "composite without parts": ["type = name", { dataType: "map", subfields: [] }],
    currency: ["type = USD", { dataType: "decimal" }],
    "no currency": ["type = usd", { dataType: "unknown" }],
    "odd type": ["type = constructor", { dataType: "unknown" }],
    layout: [
      "row = 2x column = y width = large",
      { layout: { row: 2, column: 0, width: "large" } },
    ],
    flags: [
      "enable  linkname\nprivate = TRUE\nvisibility = soon",
      { flags: { "enable linkname": true, private: true, visibility: "soon" } },
    ],
    "help text and toolbar": [
      'description\n[\ntype = tooltip\nmessage = "Hi"\n]\ntoolbar = enable\n[\na\nb\n]',
      {
        description: { type: "tooltip", message: "Hi" },
        extra: { toolbar: "enable", "toolbar items": "a b" },
      },
    ],
  };
  // The title is passed as the message of expect, so a failure names its case.
  for (const [title, [settings, expected]] of Object.entries(cases)) {
    expect(fieldOf(`Field\n(\n${settings}\n)`), title).toMatchObject(expected);
  }
  const grid = fieldOf("Lines\n(\ntype = grid\nQty\n(\ntype = number\n)\n)");
  expect(grid?.subform).toMatchObject({ inline: true, fields: [{ linkName: "Qty" }] });
  // The nested Qty belongs to subform alone. This needs its own check, because toMatchObject
  // accepts members that the expected object doesn't name.
  expect(grid).not.toHaveProperty("subfields");
});

test("a formula's type follows from what it refers to", () => {
  const formulas: Record<string, string> = {
    "Qty * Price": "decimal",
    "Qty + input.Qty": "bigint",
    "Qty / Qty": "decimal",
    "qty.toString()": "string",
    Customer: "record_id",
    "Customer.Name": "map",
    "Customer.Name.first_name": "string",
    "Customer.Born": "date",
    "Customer.Missing": "unknown",
    "zoho.currenttime": "datetime",
    Later: "bigint",
    "round(Qty)": "bigint",
    'if(Qty > 1,"a","b")': "string",
  };
  // The formulas become the fields F0, F1 and so on in key order, so a result can be matched to
  // its formula by index.
  const fields = Object.keys(formulas).map(
    (formula, index) => `F${index}\n(\ntype = formula\nvalue =  ${formula}\n)`,
  );
  // Later, Qty and the form Customers stand after the formulas that use them, and the lookup
  // spells "customers" in lowercase, so neither order nor letter case may matter.
  const [orders] = formsOf(`form Orders
{
${fields.join("\n")}
Later ( type = formula
value = Qty )
Qty ( type = number )
Price ( type = decimal )
Customer ( type = picklist
values = customers.ID )
}
form Customers
{
Name ( type = name )
Born ( type = date )
}`);
  // Leaves out Later, Qty, Price and Customer, which follow the formula fields.
  const types = orders?.fields.slice(0, fields.length).map((field) => field.dataType);
  expect(Object.keys(formulas).map((formula, index) => [formula, types?.[index]])).toEqual(
    Object.entries(formulas),
  );
});
