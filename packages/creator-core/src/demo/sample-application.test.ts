/*
 * Pins down what the rest of the demo relies on in the sample application: it survives a write and
 * a strict read unchanged, is recognised by its reference or its name, keeps its functions in
 * canonical layout, and holds the calls and lines that the scripted conversations speak of. The
 * tests read the shared ACME_MODEL; the one that changes something takes a copy from
 * buildAcmeOpsModel. When the file loads, scripts() pairs code with its holder and CALLS keeps the
 * calls found in it, which callersOf then searches. So a renamed function, a new call or a
 * reworded line in the sample can fail a test here.
 */
import { expect, test } from "vitest";
import { extractRefs } from "../deluge/references.ts";
import { parseDs, parseDsWithSecrets } from "../ds/parse-document.ts";
import { writeDs } from "../ds/write-document.ts";
import { creatorCanonicalize } from "../hashes/canonical-code.ts";
import { ACME_MODEL, buildAcmeOpsModel, isAcme, isAcmeOpsApp } from "./sample-application.ts";
import { ACME_SECRETS } from "./sample-secrets.ts";

test("the sample survives its own export, and the export holds its made-up credentials", () => {
  const text = writeDs(ACME_MODEL);
  const { result, secrets } = parseDsWithSecrets(text, { strict: true });
  expect(result.model).toEqual(ACME_MODEL);
  // Writing the model that was read must give the same text, character for character, so the two
  // directions can't drift apart unnoticed.
  expect(writeDs(result.model)).toBe(text);
  // Diagnostics of severity "info" are let through; one of another severity fails, and the
  // comparison with an empty list prints it.
  expect(result.diagnostics.filter(({ severity }) => severity !== "info")).toEqual([]);
  // As maps, the two sides compare without regard to order. A placeholder found twice would count
  // once, with its last value.
  expect(new Map(secrets.map(({ placeholder, value }) => [placeholder, value]))).toEqual(
    new Map(ACME_SECRETS),
  );
});

test("copies are independent", () => {
  const copy = buildAcmeOpsModel();
  copy.forms.pop();
  copy.header.displayName = "Changed";
  // The reference is spelled out instead of imported, so a change of dc, owner or app in the
  // sample's identity shows up here.
  expect(buildAcmeOpsModel()).toEqual({
    ...ACME_MODEL,
    app: { dc: "demo", owner: "acme", app: "ops-suite" },
  });
});

test("the sample is known by its reference, and without one by its name", () => {
  const { header } = ACME_MODEL;
  // Differs from the sample's own reference in dc alone: "us" instead of "demo". isAcme accepts
  // that, while isAcmeOpsApp wants the demo's own application.
  const elsewhere = { dc: "us", owner: "acme", app: "ops-suite" } as const;
  expect(isAcme({ header, app: elsewhere })).toBe(true);
  expect(isAcmeOpsApp(elsewhere)).toBe(false);
  expect(isAcme({ header })).toBe(true);
  // A reference to another application outweighs the header, which still carries the sample's
  // name.
  expect(isAcme({ header, app: { ...elsewhere, app: "other" } })).toBe(false);
});

test("functions stand in the layout in which Creator stores them", () => {
  for (const { code } of ACME_MODEL.functions) expect(creatorCanonicalize(code)).toBe(code);
});

/** Every script of the application, by who holds it. */
function scripts(): [string, string][] {
  // Each holder gives one pair, with its pieces of code joined by line breaks. Schedules share the
  // prefix "action:" with report actions. Approvals and blueprints are not read, since the sample
  // gives them no scripts.
  const { functions, workflows, schedules, actions, batchWorkflows, pages } = ACME_MODEL;
  return [
    ...functions.map(({ qname, code }): [string, string] => [`fn:${qname}`, code]),
    ...workflows.map((workflow): [string, string] => [
      `wf:${workflow.linkName}`,
      workflow.events.flatMap((event) => event.actions.map(({ code }) => code)).join("\n"),
    ]),
    ...[...schedules, ...actions].map(({ linkName, actions: tasks }): [string, string] => [
      `action:${linkName}`,
      tasks.map(({ code }) => code).join("\n"),
    ]),
    ...batchWorkflows.map(({ linkName, scripts: tasks }): [string, string] => [
      `batch:${linkName}`,
      tasks.map(({ code }) => code).join("\n"),
    ]),
    ...pages.map(({ linkName, snippets }): [string, string] => [
      `page:${linkName}`,
      snippets.map(({ code }) => code).join("\n"),
    ]),
  ];
}

/**
 * Worked out once at load. The order is that of scripts(): functions, workflows, schedules,
 * actions, batch workflows, pages.
 */
const CALLS = scripts().map(([holder, code]) => ({
  holder,
  targets: extractRefs(code).calls.map(({ target }) => target),
}));

/**
 * Names each holder once however often it calls the function, in the order of CALLS. A function
 * that calls itself counts as its own caller.
 */
function callersOf(qname: string): string[] {
  return CALLS.flatMap(({ holder, targets }) => (targets.includes(qname) ? [holder] : []));
}

test("the call relations that the demo's conversations tell hold", () => {
  const uncalled = ACME_MODEL.functions.filter(({ qname }) => callersOf(qname).length === 0);
  // The list is complete, so it fails both when a function loses its last caller and when one
  // listed here gains its first.
  expect(uncalled.map(({ qname }) => qname).toSorted()).toEqual([
    "Audit.Recent_For_Record",
    "Customers.Open_Orders",
    "Helper.Legacy_Percent",
    "Integrations.Fetch_Exchange_Rate",
    "Inventory.Adjust",
    "Orders.Days_Since_Delivery",
    "Orders.Promised_Ship_Date",
    "Test.Range_Check",
    "Test.Scratch",
    "Test.Smoke_Notifications",
    "Test.Smoke_Orders",
    "Text_Regex_Extract",
  ]);
  // Keeps the part before the colon, so "wf:Order_Created" becomes "wf". The two workflows are
  // Order_Created and Tracking_Number_Added, and the action is Mark_Delivered.
  const kinds = callersOf("Orders.Update_Status").map((holder) => holder.split(":")[0]);
  expect(kinds).toEqual(["fn", "fn", "fn", "fn", "fn", "wf", "wf", "action"]);
  expect(callersOf("Invoices.Apply_Payment")).toEqual(["action:Record_Payment_in_Full"]);
  expect(callersOf("Inventory.Stock_For_Warehouse")).toEqual(["fn:Reports.Dashboard_Kpis"]);
});

test("the lines that the demo's conversations cite are there", () => {
  const cited: Record<string, string[]> = {
    "Customers.Refresh_Metrics": ["cust.Balance_Due="],
    "Integrations.Fetch_Exchange_Rate": [
      "\t// @torvel-fixture: compile-error 2 Missing return statement: Provide 'decimal' expression to return",
      "return 1.0;",
      'info "FX lookup failed for " + currency_code + ": " + e;',
    ],
    "Integrations.Legacy_Payment_Alert": ["stripe_key = "],
    "Integrations.Payments_Api_Request": ["Idempotency-Key"],
    "Inventory.Stock_For_Warehouse": [
      "int Inventory.Stock_For_Warehouse(string Warehouse)",
      "\t// Units on hand in one warehouse (Ops_Dashboard tiles).",
      "Inventory[Warehouse == Warehouse",
    ],
    "Inventory.Valuation": ["Warehouse == warehouse_name"],
    "Invoices.Apply_Payment": [
      "if(invoice.count() == 0 || payment_amount == null",
      "Payment received for void invoice",
      "new_paid = thisapp.Helper.Round_Money",
      "order_rec.Amount_Paid=new_paid",
    ],
    "Invoices.Create_From_Order": ["existing = Invoices[Order == order_id"],
    "Invoices.Void_Invoice": ["if(ifnull(invoice.Amount_Paid,0) > 0)"],
    "Orders.Allowed_Transitions": ["Delivered and Cancelled are terminal"],
    "Orders.Cancel_Order": ["Refund it manually"],
    "Reports.Dashboard_Kpis": [
      "thisapp.Inventory.Stock_For_Warehouse(warehouse_name)",
      "units_by_warehouse",
    ],
  };
  for (const [qname, texts] of Object.entries(cited)) {
    // The code is split before the search, so a cited text must lie within one line. A name that
    // no function has leaves this undefined, which fails the expectation below instead of skipping
    // it.
    const lines = ACME_MODEL.functions.find((found) => found.qname === qname)?.code.split("\n");
    // A part of a line is enough, and neither order nor number of matches counts. toContainEqual
    // is needed because toContain would compare the matcher object itself with the lines.
    for (const text of texts) expect(lines).toContainEqual(expect.stringContaining(text));
  }
});

test("a damaged export of the sample is refused, never half read", () => {
  const text = writeDs(ACME_MODEL);
  // Half the text must raise an error that mentions the self-check; a model with only the first
  // forms in it would fail this test.
  expect(() => parseDs(text.slice(0, text.length / 2), { strict: true })).toThrow(/self-check/);
});
