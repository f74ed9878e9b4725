/*
 * Runs components of each kind through applyFeatureComponent on a sample application and checks
 * the resulting model, the message and whether it counts as applied. Several tests also write the
 * model as an export and parse it again in strict mode, so that a change missing from the stored
 * text shows up. The components, drafts and models are shared by all tests, which works only
 * because applying returns a new model and leaves the given one alone.
 */
import type { FeatureComponent } from "@torvel/contracts/features/feature-components";
import { expect, test } from "vitest";
import { buildAcmeOpsModel } from "../demo/sample-application.ts";
import { parseDs } from "../ds/parse-document.ts";
import { writeDs } from "../ds/write-document.ts";
import type { AppModel } from "../model/app-model.ts";
import { applyFeatureComponent, type ApplyOptions } from "./apply-component.ts";

/**
 * Built once for the whole file, so a test that changed it would disturb the later ones.
 */
const SAMPLE = buildAcmeOpsModel();
/** The same components under another name: no example feature comes into play. */
const APP: AppModel = { ...SAMPLE, app: { dc: "us", owner: "somebody", app: "shop" } };

/**
 * The change is the component's own; tests that delete, enable or disable pass an action in the
 * options, which takes precedence.
 */
const base = { id: "c_1", dependsOn: [], change: "create" as const };
const number = { linkName: "Weight", displayName: "Weight", type: "number" } as const;
const marks = { mandatory: false, unique: false };

/**
 * Checked with satisfies rather than annotated, so the exact keys stay known and MESSAGES can be
 * typed from them. Some values are awkward on purpose of a test below: the workflow's event
 * contains its field, the action lists one report in the wrong letter case and one that doesn't
 * exist, and the filter value holds quotes and a backslash.
 */
const COMPONENTS = {
  function: { ...base, kind: "function", qname: "Orders.Count", file: "functions-new/x.deluge" },
  form: {
    ...base,
    kind: "form",
    form: {
      linkName: "Parcels",
      displayName: "Parcels",
      stateless: false,
      fields: [{ ...number, ...marks }],
    },
  },
  field: { ...base, kind: "field", form: "Orders", field: { ...number, ...marks } },
  workflow: {
    ...base,
    kind: "workflow",
    name: "Order_Weighed",
    form: "Orders",
    recordEvent: "on add",
    event: "on user input of Weight",
    createDisabled: false,
  },
  schedule: {
    ...base,
    kind: "schedule",
    name: "Weekly",
    start: "2026-10-12 10:00:00",
    createDisabled: true,
  },
  action: {
    ...base,
    kind: "action",
    name: "Weigh",
    form: "Orders",
    reports: ["all_orders", "Missing"],
    executionType: "for each record",
  },
  report: {
    ...base,
    kind: "report",
    name: "Heavy_Orders",
    form: "Orders",
    reportType: "list",
    columns: ['Customer.Company_Name as "Customer"', "Total"],
    filter: { field: "Notes", operator: "contains", value: 'a "b" \\ c' },
    sort: [{ field: "Total", direction: "desc" }],
  },
  page: { ...base, kind: "page", name: "Home", params: [] },
  approval: { ...base, kind: "approval", name: "Big_Orders", form: "Orders", spec: "" },
  gate: { id: "c_g", kind: "gate", title: "Tested", dependsOn: [], tests: [], unlocks: [] },
} satisfies Record<string, FeatureComponent>;

/**
 * Keyed by path. The function's draft ends in blank lines that its message doesn't count, hence "4
 * lines". The approval has no entry because it takes no script.
 */
const DRAFTS = {
  "functions-new/x.deluge": "int Orders.Count()\n{\n    return Orders[ID != 0].count();\n}\n\n",
  "workflows/Order_Weighed.deluge": "info input.Weight;\n",
  "workflows/Weekly.deluge": "info 1;",
  "workflows/Weigh.deluge": "if(true)\n{\n\tinfo 1;\n}",
  "pages/Home.snippet.html": "<b>Tom & 'Jerry'</b>",
};

/**
 * Model comes last and defaults to APP, so a follow-up step must pass the model of the step before
 * it.
 */
function apply(component: FeatureComponent, options?: ApplyOptions, model = APP) {
  return applyFeatureComponent(model, component, DRAFTS, options);
}

/**
 * For each kind the messages of four steps in order: create, create again, delete, delete again.
 * The type demands an entry for every component but the gate, which is always refused and has its
 * place among the refusals.
 */
const MESSAGES: Record<Exclude<keyof typeof COMPONENTS, "gate">, string[]> = {
  function: [
    "Created function Orders.Count (4 lines)",
    "Function Orders.Count already up to date",
    "Deleted function Orders.Count",
    "Function Orders.Count already absent",
  ],
  form: [
    "Created form Parcels with 1 field",
    "Form Parcels already up to date",
    "Deleted form Parcels",
    "Form Parcels already absent",
  ],
  field: [
    "Added field Weight (number) to Orders",
    "Field Orders.Weight already up to date",
    "Deleted field Orders.Weight",
    "Field Orders.Weight already absent",
  ],
  workflow: [
    "Created workflow Order_Weighed on Orders (on add › on user input of Weight)",
    "workflow Order_Weighed on Orders (on add › on user input of Weight) already up to date",
    "Deleted workflow Order_Weighed",
    "Workflow Order_Weighed already absent",
  ],
  schedule: [
    "Created schedule Weekly (disabled)",
    "schedule Weekly already up to date (disabled)",
    "Deleted schedule Weekly",
    "Schedule Weekly already absent",
  ],
  action: [
    "Created action Weigh on Orders",
    "action Weigh on Orders already up to date",
    "Deleted action Weigh",
    "Action Weigh already absent",
  ],
  report: [
    "Created report Heavy_Orders (list on Orders)",
    "report Heavy_Orders (list on Orders) already up to date",
    "Deleted report Heavy_Orders",
    "Report Heavy_Orders already absent",
  ],
  page: [
    "Created page Home",
    "page Home already up to date",
    "Deleted page Home",
    "Page Home already absent",
  ],
  approval: [
    "Created approval Big_Orders",
    "approval Big_Orders already exists (configured in the builder)",
    "Deleted approval Big_Orders",
    "approval Big_Orders already absent",
  ],
};

// Each kind starts afresh from APP and then chains its four steps, each on the model that the last
// one returned.
test("each kind is created, created again, deleted and deleted again; exports show it", () => {
  // Compared with APP after the loop, to show that none of the steps wrote into the model it was
  // given.
  const before = structuredClone(APP);
  for (const [kind, messages] of Object.entries(MESSAGES)) {
    // Object.entries widens the keys to plain strings, so the cast restores them.
    const component = COMPONENTS[kind as keyof typeof MESSAGES];
    const created = apply(component);
    // Strict parsing of the written export proves that the new component is in the text and in a
    // form the parser accepts.
    const read = parseDs(writeDs(created.model), { strict: true }).model;
    // Functions, forms and fields have no name at the top of the component, so theirs are listed
    // here; the others use their own.
    expect(JSON.stringify(read), kind).toContain(
      { function: "Orders.Count", form: "Parcels", field: "Weight" }[kind] ??
        ("name" in component ? component.name : ""),
    );
    // The empty options are there only to reach the model parameter.
    const again = apply(component, {}, created.model);
    expect(again.model, kind).toEqual(created.model);
    const deleted = apply(component, { action: "delete" }, again.model);
    const absent = apply(component, { action: "delete" }, deleted.model);
    expect([created, again, deleted, absent].map(({ message }) => message)).toEqual(messages);
    // Finding nothing to do, whether up to date or already absent, still counts as applied.
    expect([created, again, deleted, absent].every((result) => result.applied)).toBe(true);
  }
  expect(APP).toEqual(before);
});

test("refusals leave the model as it was and say why", () => {
  // The two Orders.Other cases differ in their file: the first has no draft at all, while the
  // second finds the draft of Orders.Count and fails on its signature. The Parcels case shows that
  // a missing form is refused even when the field is to be deleted.
  const cases: [FeatureComponent, ApplyOptions, string][] = [
    [COMPONENTS.function, { action: "enable" }, "Functions cannot be enabled"],
    [
      { ...COMPONENTS.function, qname: "Orders.Other", file: "functions-new/y.deluge" },
      {},
      "No draft for Orders.Other (expected functions-new/y.deluge)",
    ],
    [
      { ...COMPONENTS.function, qname: "Orders.Other" },
      {},
      "The signature names Orders.Count but the component is Orders.Other",
    ],
    [
      { ...COMPONENTS.field, form: "Parcels" },
      { action: "delete" },
      "Form Parcels does not exist yet; create it before Parcels.Weight",
    ],
    [COMPONENTS.schedule, { action: "enable" }, "Schedule Weekly does not exist yet"],
    [
      COMPONENTS.workflow,
      { action: "disable" },
      "Form workflows have no enabled flag in the export; toggle Order_Weighed in the builder",
    ],
    [COMPONENTS.gate, {}, "Tested: a gate is a human test checkpoint; nothing changes in Creator"],
  ];
  for (const [component, options, message] of cases) {
    // Compares the whole result, so an altered model fails as surely as a wrong message.
    expect(apply(component, options)).toEqual({ model: APP, applied: false, message });
  }
});

test("a value with quotes stays inside its criteria", () => {
  const { model } = apply(COMPONENTS.report);
  // The filter value is a "b" \ c. In the criteria each inner quote and the backslash gain one
  // backslash; the doubled ones here belong to the JavaScript literal.
  const criteria = 'Notes.contains("a \\"b\\" \\\\ c")';
  const read = parseDs(writeDs(model), { strict: true }).model;
  // A new report is appended, so it is the last one. The export puts the criteria in parentheses
  // and spells desc as "descending".
  expect(read.reports.at(-1)).toMatchObject({
    criteria: `(${criteria})`,
    columns: [{ field: "Customer.Company_Name", label: "Customer" }, { field: "Total" }],
    sortBy: "Total descending",
  });
});

test("a report action enters the reports that exist, once, also in their stored text", () => {
  const once = apply(COMPONENTS.action).model;
  // Applied a second time to its own result, which must not add a second entry.
  const { model } = apply(COMPONENTS.action, {}, once);
  // Reading the export back tests the report's stored text and not just its members.
  const read = parseDs(writeDs(model), { strict: true }).model;
  // The component asks for all_orders, so finding the entry in All_Orders shows that letter case
  // doesn't matter. Its other report, Missing, is passed over.
  const entries = read.reports
    .find(({ linkName }) => linkName === "All_Orders")
    ?.customActions.filter(({ workflow }) => workflow === "Weigh");
  expect(entries).toEqual([
    { label: "Weigh", workflow: "Weigh", options: { "show action in edit record menu": "true" } },
  ]);
});

test("new forms stand in Creator's order, in the export and in its layouts", () => {
  const { model } = apply(COMPONENTS.form);
  const names = model.forms.map(({ linkName }) => linkName);
  // Directly ahead of Products, not at the end as an appended form would be.
  expect(names.indexOf("Parcels")).toBe(names.indexOf("Products") - 1);
  const layout = (device: string) => model.rawSections.find(({ name }) => name === device)?.text;
  // The new form's entry with the start of the next one, so that the match also proves its place.
  // The devices differ only in label placement: left on the web, auto on the phone.
  const entry = (placement: string) =>
    `\t\t\tform Parcels\n\t\t\t{\n\t\t\t\tlabel placement = ${placement}\n\t\t\t}\n\t\t\tform Products\n`;
  expect(layout("web")).toContain(entry("left"));
  expect(layout("phone")).toContain(entry("auto"));
  // Deleting must take the entry out of every layout and restore each text exactly.
  const deleted = apply(COMPONENTS.form, { action: "delete" }, model).model;
  expect(deleted.rawSections.map(({ text }) => text)).toEqual(
    APP.rawSections.map(({ text }) => text),
  );
});

test("a changed report's columns reach its quick views", () => {
  // Labels in single quotes, one with double quotes inside. Both must come out in double quotes,
  // the inner ones escaped.
  const columns = ["Customer.Company_Name as 'Customer'", `Total as 'The "net" total'`];
  const component = { ...COMPONENTS.report, name: "All_Invoices", form: "Invoices", columns };
  // Leaves out filter and sort, so that the modification gives columns only.
  const { filter: _, sort: __, ...columnsOnly } = component;
  const { model } = apply({ ...columnsOnly, change: "modify" });
  const web = model.rawSections.find(({ name }) => name === "web")?.text ?? "";
  // [^] matches line breaks too, and the lazy repeats stop at the first fields clause after the
  // report's name and at its first closing bracket.
  const fields = /report All_Invoices\n[^]*?fields\n\s*\(\n([^]*?)\n\s*\)/.exec(web)?.[1];
  expect(fields?.split("\n").map((line) => line.trim())).toEqual([
    'Customer.Company_Name as "Customer"',
    String.raw`Total as "The \"net\" total"`,
  ]);
  const report = model.reports.find(({ linkName }) => linkName === "All_Invoices");
  // The component mentions no custom actions, so these two can only be the ones the report had
  // before.
  expect(report?.customActions).toHaveLength(2);
});

test("only the sample application takes over the example feature's definitions", () => {
  // Frequency is set because the example's schedule is taken over only if form, criteria, start
  // and frequency all agree. The display name isn't compared, so it can tell the two sources
  // apart.
  const component: FeatureComponent = {
    ...COMPONENTS.schedule,
    name: "Refund_Approval_Reminders",
    frequency: "daily",
  };
  // The schedule just created stands last, so its display name shows which definition was used.
  const nameIn = (model: AppModel, options?: ApplyOptions) =>
    apply({ ...component, displayName: "Mine" }, options, model).model.schedules.at(-1)
      ?.displayName;
  expect(nameIn(SAMPLE)).toBe("Refund Approval Reminders");
  // Even in the sample application the option switches the takeover off; in APP the different
  // owner and name do so without it.
  expect(nameIn(SAMPLE, { goldenOverlay: false })).toBe("Mine");
  expect(nameIn(APP)).toBe("Mine");
});
