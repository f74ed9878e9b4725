/*
 * Pins down what the feature schemas accept, which defaults they fill in and where they report a
 * problem. Most cases start from one of the small valid records below, change a single thing and
 * run it through checkRecord, which yields either the completed value or a list of problems with
 * dotted paths. The last tests cover display ids and the pattern for secret placeholders.
 */
import { describe, expect, test } from "vitest";
import type * as v from "valibot";
import { checkRecord } from "../check-record.ts";
import { featureComponentSchema } from "./feature-components.ts";
import { featureDisplayId, featureDisplayIdSchema } from "./feature-display-id.ts";
import { featureManifestSchema } from "./feature-manifest.ts";
import { fieldSpecSchema } from "./field-spec.ts";
import { SECRET_PLACEHOLDER_RE } from "./secret-placeholder.ts";
import { verifySpecSchema } from "./verify-spec.ts";
import { workflowConditionSpecSchema } from "./workflow-condition.ts";

/**
 * The least that a manifest needs; an empty owner is accepted. Cases spread their own fields over
 * it, so it has to stay valid by itself, or every path test would report further problems.
 */
const manifest = {
  schemaVersion: 1,
  id: "f1",
  number: 6,
  slug: "refunds",
  title: "Refunds",
  app: { dc: "demo", owner: "", app: "orders" },
  createdAt: "2026-10-09T14:05:12Z",
  updatedAt: "2026-10-09T14:05:12Z",
};
/**
 * Has no `kind`: each case adds one, together with the fields that this kind requires.
 */
const component = { id: "c1", change: "modify" };
const report = { ...component, kind: "report", name: "All", form: "Order" };

/** The paths of a record's problems; empty when it fits. */
function problemPaths(schema: v.GenericSchema, value: unknown): string[] {
  const checked = checkRecord(schema, value);
  return checked.ok ? [] : checked.problems.map((problem) => problem.path);
}

test("a manifest with what it must have gets the rest", () => {
  // The unknown `color` is no problem, but it is missing from the expected value: keys that the
  // schema doesn't know are dropped.
  expect(checkRecord(featureManifestSchema, { ...manifest, color: "red" })).toEqual({
    ok: true,
    value: {
      ...manifest,
      kind: "feature",
      summary: "",
      status: "draft",
      pushPolicy: "ask",
      components: [],
      references: [],
      quickLinks: [],
      todos: [],
      provenance: { source: "manual" },
    },
  });
});

describe("a problem is named where it lies:", () => {
  // Each row holds the expected path and the fields that replace those of the valid manifest.
  // Numbers in a path are positions in a list, so `components.0.file` is the file of the first
  // component.
  test.each<[string, object]>([
    ["schemaVersion", { schemaVersion: "1" }],
    ["number", { number: 2.5 }],
    ["summary", { summary: null }],
    ["displayId", { displayId: "06" }],
    ["app.dc", { app: { ...manifest.app, dc: "DEMO" } }],
    ["components.0.file", { components: [{ ...component, kind: "function", qname: "a" }] }],
    ["components.0.kind", { components: [{ ...component, kind: "connection" }] }],
    ["components.0.title", { components: [{ id: "g", kind: "gate", title: "" }] }],
    ["components.0.filter.clauses", { components: [{ ...report, filter: { clauses: [] } }] }],
    [
      "components.0.filter.operator",
      { components: [{ ...report, filter: { field: "a", value: "" } }] },
    ],
    [
      "components.0.layoutOps.0.from",
      {
        components: [
          { ...component, kind: "page", name: "p", layoutOps: [{ op: "moveRow", from: 0, to: 1 }] },
        ],
      },
    ],
    [
      "components.0.verify.qname",
      {
        components: [
          {
            id: "m",
            kind: "manual",
            title: "t",
            instructions: "",
            verify: { method: "function_hash" },
          },
        ],
      },
    ],
    ["todos.0.status", { todos: [{ id: "t", content: "", status: "in-progress" }] }],
    ["plan.flows.0.from", { plan: { flows: [{ from: "", to: "b", kind: "calls" }] } }],
  ])("%s", (path, fields) => {
    // The whole list is compared: one mistake must give exactly one problem, with no others in its
    // wake.
    expect(problemPaths(featureManifestSchema, { ...manifest, ...fields })).toEqual([path]);
  });
});

function read(value: object) {
  const checked = checkRecord(featureComponentSchema, value);
  // Throws the problems themselves, so that a record that unexpectedly doesn't fit shows why.
  if (!checked.ok) throw new Error(JSON.stringify(checked.problems));
  return checked.value;
}

test("what a component leaves out stays out, unless it has a default", () => {
  const changedField = read({
    ...component,
    kind: "field",
    form: "Order",
    field: { linkName: "Total", displayName: "Total", type: "currency" },
    previous: { displayName: "Sum" },
  });
  // The full field specification gets its default, while `previous` holds just what was given. A
  // default there would look like an earlier value that nobody recorded.
  expect(changedField).toHaveProperty("field.mandatory", false);
  expect(changedField).toHaveProperty("previous", { displayName: "Sum" });
  // A null filter is kept and differs from an absent one, which the next line shows staying
  // absent.
  expect(read({ ...report, filter: null })).toMatchObject({ filter: null, reportType: "list" });
  expect(read(report)).not.toHaveProperty("filter");
  const schedule = { ...component, kind: "schedule", name: "s", start: "" };
  expect(read(schedule)).toHaveProperty("createDisabled", true);
  // A gate changes nothing in the application, so its schema has no `change` and the given one is
  // dropped.
  expect(read({ id: "g", kind: "gate", title: "Try it", change: "create" })).not.toHaveProperty(
    "change",
  );
});

const field = { linkName: "a", displayName: " ", type: "text" };
// The last entry of a row lists the paths of the expected problems; an empty list means that the
// value fits. Zero marks a boundary: it is refused for `maxChars` but allowed for `decimalPlaces`.
test.each<[string, v.GenericSchema, unknown, string[]]>([
  ["choices on any type", fieldSpecSchema, { ...field, choices: ["x"] }, []],
  ["a text for a flag", fieldSpecSchema, { ...field, mandatory: "true" }, ["mandatory"]],
  ["no characters at all", fieldSpecSchema, { ...field, maxChars: 0 }, ["maxChars"]],
  ["no decimals", fieldSpecSchema, { ...field, decimalPlaces: 0 }, []],
  ["another case", fieldSpecSchema, { ...field, type: "Text" }, ["type"]],
  ["a lookup of nothing", fieldSpecSchema, { ...field, lookup: {} }, ["lookup.form"]],
  [
    "a report of which nothing is said",
    verifySpecSchema,
    { method: "report_props", name: "r" },
    ["unchecked"],
  ],
  ["an unknown method", verifySpecSchema, { method: "looks_good" }, ["method"]],
  ["an empty value", workflowConditionSpecSchema, { field: "a", operator: "==", value: "" }, []],
  ["an empty text", workflowConditionSpecSchema, { text: "" }, ["text"]],
  ["half a comparison", workflowConditionSpecSchema, { field: "a", value: "" }, ["operator"]],
])("%s", (_title, schema, value, paths) => {
  expect(problemPaths(schema, value)).toEqual(paths);
});

test("a condition in both forms is read as a comparison", () => {
  const comparison = { field: "a", operator: "==", value: "1" };
  // The comparison wins and `text` is dropped from the value, so a reader never has to choose
  // between the two.
  expect(checkRecord(workflowConditionSpecSchema, { text: "a == 1", ...comparison })).toEqual({
    ok: true,
    value: comparison,
  });
});

test("display ids", () => {
  const fits = (text: string) => problemPaths(featureDisplayIdSchema, text).length === 0;
  // All five must fit: the letter may have either case, and a review may follow with or without
  // it.
  expect(["006", "006c", "012A", "006-review-01", "006C-review-12"].filter(fits)).toHaveLength(5);
  // Too few or too many digits, two letters, a capital in the review's word, a single-digit review
  // number and a trailing line break are each refused.
  expect(["06", "0006", "006ab", "006-Review-01", "006-review-1", "006\n"].filter(fits)).toEqual(
    [],
  );
  // Numbers are padded to three digits and never cut, so 1234 keeps its four. A `displayId` of the
  // manifest takes precedence over the number.
  expect(featureDisplayId({ number: 6 })).toBe("006");
  expect(featureDisplayId({ number: 1234 })).toBe("1234");
  expect(featureDisplayId({ number: 6, displayId: "006C" })).toBe("006C");
});

test("a placeholder ends after eight digits, in lower case", () => {
  // The first has a ninth character, `4`, which must stay outside the match; the second differs by
  // its capitals and must not match at all.
  const text = "TORVEL_SECRET_0a1b2c3d4 TORVEL_SECRET_0A1B2C3D";
  expect(text.match(SECRET_PLACEHOLDER_RE)).toEqual(["TORVEL_SECRET_0a1b2c3d"]);
});
