/*
 * Checks that the demo's fixtures agree with one another and with the code that reads them.
 * Application variants are written out and parsed back, and the half-applied one is compared with
 * the complete one after the recorded pieces are taken out of it. The feature folder, the plan's
 * constants and the function drafts are then cross-checked for ids, counts and quoted code, and
 * the generated menu is held against the sample model. Each test gathers its own data, so none
 * relies on another having run first.
 */
import { checkRecord } from "@torvel/contracts/check-record";
import { featureManifestSchema } from "@torvel/contracts/features/feature-manifest";
import { expect, test } from "vitest";
import { parseDs } from "../ds/parse-document.ts";
import { writeDs } from "../ds/write-document.ts";
import { creatorCanonicalize } from "../hashes/canonical-code.ts";
import type { AppModel } from "../model/app-model.ts";
import { buildGoldenFeature, goldenComponentId } from "./golden-feature.ts";
import {
  GOLDEN_APPROVE_FIRST_DRAFT,
  GOLDEN_APPROVE_REVIEW_EDIT,
  GOLDEN_COMPONENTS,
  GOLDEN_DRAFTS,
  GOLDEN_FLOWS,
  GOLDEN_FUNCTIONS,
  GOLDEN_ORDERS_NEW_FIELDS,
  GOLDEN_REFUND_FIELDS,
  GOLDEN_REQUIREMENTS,
  GOLDEN_STATUS_CHOICES_ADDED,
} from "./golden-plan.ts";
import { buildAcmeOpsVariant, HALF_APPLIED } from "./golden-variants.ts";
import { ACME_GENERATED } from "./sample-builder-ids.ts";
import { ACME_MODEL, buildAcmeOpsModel } from "./sample-application.ts";

/** Lines of an export, which a changed application has not. */
function withoutRanges(model: AppModel): unknown {
  // The replacer drops `range` at every depth. The round trip also loses properties that are
  // undefined, so both sides of a comparison have to pass through here.
  return JSON.parse(
    JSON.stringify(model, (key, value: unknown) => (key === "range" ? undefined : value)),
  );
}

test("every variant of the sample survives its own export", () => {
  for (const variant of ["pristine", "golden-applied", "half-applied"]) {
    const model = buildAcmeOpsVariant(variant);
    // `app` is handed to the parser only when the model has one; otherwise the spread adds no key
    // at all.
    const read = parseDs(writeDs(model), { strict: true, ...(model.app && { app: model.app }) });
    expect(withoutRanges(read.model), variant).toEqual(withoutRanges(model));
  }
  // An unknown variant name falls back to the plain sample instead of throwing.
  expect(buildAcmeOpsVariant("other")).toEqual(buildAcmeOpsModel());
});

test("the half-applied application lacks exactly what its record says", () => {
  const whole = buildAcmeOpsVariant("golden-applied");
  const half = buildAcmeOpsVariant("half-applied");
  expect(whole.schedules.find(({ linkName }) => linkName === "Refund_Approval_Reminders")).toEqual(
    expect.objectContaining({ status: "active" }),
  );
  // A missing report yields an empty text, so the check below fails with a readable message
  // instead of a crash.
  const raw = (model: AppModel) =>
    model.reports.find(({ linkName }) => linkName === "Pending_Refunds")?.raw ?? "";
  // The later `replace` does nothing when its text is absent, so this pins the exact line, four
  // tabs included, before the test relies on it.
  expect(raw(whole)).toContain("\n\t\t\t\tEvidence\n");

  // The expectation starts as a copy, which leaves `whole` as it was built.
  const expected = structuredClone(whole);
  expected.header.generatedOn = ACME_MODEL.header.generatedOn ?? "";
  // Only functions and schedules are removed by name here; the Evidence field needs the separate
  // edits further down.
  for (const { kind, name } of HALF_APPLIED.missing) {
    if (kind === "function") {
      expected.functions = expected.functions.filter(({ qname }) => qname !== name);
    } else if (kind === "schedule") {
      expected.schedules = expected.schedules.filter(({ linkName }) => linkName !== name);
    }
  }
  const form = expected.forms.find(({ linkName }) => linkName === "Refund_Requests");
  if (form) form.fields = form.fields.filter(({ linkName }) => linkName !== "Evidence");
  // Going through all reports makes the comparison fail if Evidence is still a column anywhere in
  // the half-applied model.
  for (const report of expected.reports) {
    report.columns = report.columns.filter(({ field }) => field !== "Evidence");
    // One line break is put back, because the match takes the breaks on both sides and the
    // neighbouring lines would otherwise run together.
    report.raw = report.raw.replace("\n\t\t\t\tEvidence\n", "\n");
  }
  expect(half).toEqual(expected);
});

test("the feature folder passes the manifest's validation and names only what exists", () => {
  const { manifest, files } = buildGoldenFeature({ number: 12, status: "partial" });
  // Equality with the input shows that validation neither drops nor rewrites a value.
  expect(checkRecord(featureManifestSchema, manifest)).toEqual({ ok: true, value: manifest });
  expect(manifest).toMatchObject({ displayId: "012", plan: { approvedAt: manifest.createdAt } });
  // Four documents and the 24 drafts counted below make 28, so no draft shares a path with a
  // document.
  expect(Object.keys(files)).toHaveLength(28);
  // Each text must end in a visible character and a single line break. This also catches a
  // document that `buildGoldenFeature` filled in as an empty string.
  for (const text of Object.values(files)) expect(text).toMatch(/\S\n$/);

  // A set merges repeated ids, so a duplicate would lower the count.
  const ids = new Set(GOLDEN_COMPONENTS.map(({ id }) => id));
  expect(ids.size).toBe(33);
  const named = [
    ...GOLDEN_COMPONENTS.flatMap(({ dependsOn }) => dependsOn),
    ...GOLDEN_REQUIREMENTS.flatMap(({ componentIds }) => componentIds),
    ...HALF_APPLIED.missing.map(({ componentId }) => componentId),
  ];
  // Comparing the leftovers with an empty list makes a failure print the unknown ids.
  expect(named.filter((id) => !ids.has(id))).toEqual([]);
  const plan = files["TESTING_PLAN.md"] ?? "";
  for (const { testCaseIds } of GOLDEN_REQUIREMENTS) {
    // The bars around the id demand a whole table cell, so an id can't pass merely as the
    // beginning of a longer one.
    for (const id of testCaseIds) expect(plan).toContain(`| ${id} |`);
  }
  expect(GOLDEN_FLOWS).toHaveLength(42);
  expect(Object.keys(GOLDEN_DRAFTS)).toHaveLength(24);
  expect(GOLDEN_REFUND_FIELDS).toHaveLength(22);
  expect(GOLDEN_STATUS_CHOICES_ADDED).toEqual(["Refund Pending", "Partially Refunded", "Refunded"]);
  expect(GOLDEN_ORDERS_NEW_FIELDS.map(({ linkName }) => linkName)).toEqual([
    "Refunds_Section",
    "Refunded_Amount",
    "Refunded_Date",
    "Refund_Requests",
  ]);
  // The parent goes between kind and name, all in lower case.
  expect(goldenComponentId("field", "Status", "Orders")).toBe("c_field_orders_status");
});

test("the review's edit turns the first draft of Refunds.Approve into the stored one", () => {
  const { oldText, newText } = GOLDEN_APPROVE_REVIEW_EDIT;
  const approve = GOLDEN_FUNCTIONS.find(({ qname }) => qname === "Refunds.Approve")?.code;
  // Two parts mean that the old text occurs exactly once, so `replace` can't hit the wrong place.
  expect(GOLDEN_APPROVE_FIRST_DRAFT.split(oldText)).toHaveLength(2);
  // A function as replacement keeps any `$` in the new text literal; a plain string would have
  // such patterns expanded.
  expect(GOLDEN_APPROVE_FIRST_DRAFT.replace(oldText, () => newText)).toBe(approve);
});

test("the lines that the demo's conversations cite are in the drafts and in what Creator saves", () => {
  // Each entry holds a function name, the form of its code to search, and the fragments expected
  // there.
  const cited: [string, "draft" | "live", string[]][] = [
    ["Refunds.Process_Payment", "draft", ['if (!response.get("success"))']],
    ["Refunds.Process_Payment", "live", ["idempotency_key", "Failure_Reason"]],
    ["Refunds.Request", "draft", ['if (refund_rec.Status != "Submitted")']],
    ["Refunds.Request", "live", ['Status != "Submitted"', "refunds.approval_threshold"]],
    ["Refunds.Next_Request_Number", "draft", ["Set_Setting"]],
    ["Refunds.Check_Eligibility", "live", ["refunds.window_days"]],
    ["Refunds.Refundable_Balance", "live", ["Refunded_Amount"]],
    ["Refunds.Approve", "draft", ["approved_amount > max_amount"]],
    ["Refunds.Approve", "live", ["approved_amount > max_amount", "thisapp.Refunds.Is_Approver()"]],
    ["Refunds.Reject", "live", ["Decision_Notes"]],
    ["Refunds.Complete", "live", ["Refunded_Amount"]],
    ["Refunds.Notify", "live", ['Render_Template("templates.refund_"', "needs_approval"]],
    ["Orders.Update_Status", "live", ["Refunded_Date"]],
    ["Customers.Refresh_Metrics", "live", ["refunded_value"]],
  ];
  for (const [name, source, texts] of cited) {
    const draft = GOLDEN_FUNCTIONS.find(({ qname }) => qname === name)?.code ?? "";
    // "live" runs the draft through the canonicalizer, so a fragment cited from it must survive
    // that rewriting.
    const code = source === "live" ? creatorCanonicalize(draft) : draft;
    // Searching line by line requires each fragment to lie within a single line.
    for (const text of texts)
      expect(code.split("\n")).toContainEqual(expect.stringContaining(text));
  }
});

test("the builder's menu and orders name every form and nothing else", () => {
  const { menu, formCreationOrder, namespaceCreationOrder, ids } = ACME_GENERATED.meta;
  const items = [
    ...menu.spaces.flatMap(({ sections }) => sections.flatMap((section) => section.items)),
    ...menu.unused,
  ].map(([kind, linkName]) => `${kind} ${linkName}`);
  const components = [
    ...ACME_MODEL.forms.map(({ linkName }) => `form ${linkName}`),
    ...ACME_MODEL.reports.map(({ linkName }) => `report ${linkName}`),
    ...ACME_MODEL.pages.map(({ linkName }) => `page ${linkName}`),
  ];
  // Both lists are sorted because the menu's order is free, but duplicates stay, so an item placed
  // twice fails.
  expect(items.toSorted()).toEqual(components.toSorted());
  expect(formCreationOrder.toSorted()).toEqual(Object.keys(ids.forms).toSorted());
  // Functions without a namespace contribute nothing, and the set keeps one entry for each
  // namespace that has several functions.
  expect(namespaceCreationOrder.toSorted()).toEqual(
    [...new Set(ACME_MODEL.functions.flatMap(({ namespace }) => namespace ?? []))].toSorted(),
  );
});
