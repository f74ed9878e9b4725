/*
 * Drives the linter from source text to sorted findings, mostly through `idsOf`, which keeps the
 * rule ids alone. Short scripts pin down exact results, while the run over damaged catalogue
 * examples checks only that no rule throws and that fix offsets stay inside the text. The last
 * test ties the catalogue to the rules, linting the examples against the shared application
 * wherever a row needs a schema.
 */
import { expect, test } from "vitest";
import { LINT_CATALOG } from "./catalog.ts";
import type { LintOptions } from "./diagnostic.ts";
import { lintDeluge } from "./engine.ts";
import { EXAMPLE_SCHEMA } from "./example-application.ts";
import { ALL_RULES } from "./registry.ts";
import { suggest } from "./suggest.ts";

function idsOf(code: string, options: LintOptions = {}): string[] {
  // The engine swallows a rule's error by default, which would hide it here; the caller's options
  // come last and can undo this.
  return lintDeluge(code, { throwOnRuleError: true, ...options }).map(({ ruleId }) => ruleId);
}

test("gives a finding its place, message, fix and knowledge", () => {
  expect(lintDeluge('x = 1;\r\ny = a.split(",");')).toEqual([
    {
      ruleId: "DLG006",
      severity: "error",
      message: "No .split(): use toList(separator): `text.toList(separator)` splits text",
      line: 2,
      column: 7,
      endLine: 2,
      endColumn: 17,
      fix: { title: "Rename to `toList`", edits: [{ start: 14, end: 19, text: "toList" }] },
      knowledgeRef: "KP-ST-01",
    },
  ]);
});

test("settles which rules run", () => {
  const code = "while (a) { }\nx = b.split(1)";
  expect(idsOf(code)).toEqual(["DLG001", "DLG006", "DLG012"]);
  expect(idsOf(code, { rules: { DLG001: "off" } })).toEqual(["DLG006", "DLG012"]);
  expect(idsOf(code, { context: "page_snippet" })).toEqual([]);
  expect(lintDeluge(code, { rules: { DLG006: "info" } })[1]?.severity).toBe("info");
});

test("keeps quiet about what a syntax error may have caused", () => {
  const findings = lintDeluge("x = b.split(1) y;\nz = b.split(2)\n");
  expect(findings.map(({ ruleId, line }) => `${ruleId} ${line}`)).toEqual([
    "DLG000 1",
    "DLG006 2",
    "DLG012 2",
  ]);
});

test("answers for any input", () => {
  expect(lintDeluge(undefined)).toEqual([]);
  expect(() => lintDeluge(`x = ${"(".repeat(20_000)}1`)).not.toThrow();
  expect(() => lintDeluge(`x = ${"1 + ".repeat(20_000)}1;`)).not.toThrow();
});

test("no rule fails on damaged code", () => {
  let seed = 11;
  const random = (below: number): number => {
    // The product stays below 2^53, so the remainder is exact and each run draws the same numbers,
    // the first being 11 * 48271 = 530981.
    seed = (seed * 48271) % 0x7fffffff;
    return seed % below;
  };
  // Splitting uses up the spaces, so one is added back; the empty piece turns a change into a
  // plain deletion of up to five characters.
  const pieces = `( ) [ ] { } ; , " = : ? ! \\ “ /* // if in`.split(" ").concat("\n", " ", "");
  for (let round = 0; round < 300; round++) {
    const examples = [1, 2, 3].map(() => LINT_CATALOG[random(LINT_CATALOG.length)]?.bad);
    let text = examples.join("\n");
    for (let change = 0; change < 3; change++) {
      const at = random(text.length);
      text = text.slice(0, at) + pieces[random(pieces.length)] + text.slice(at + random(6));
    }
    for (const { fix } of lintDeluge(text, DAMAGED_OPTIONS)) {
      for (const { start, end } of fix?.edits ?? []) {
        expect(0 <= start && start <= end && end <= text.length, text).toBe(true);
      }
    }
  }
});

const DAMAGED_OPTIONS: LintOptions = {
  throwOnRuleError: true,
  schema: EXAMPLE_SCHEMA,
  boundForm: "Orders",
  pageVariables: { rows: "COLLECTION" },
  environmentsEnabled: true,
  conventionPacks: ["house-style"],
};

test("suggests the nearest name", () => {
  // `Total` and `Tote` are both one edit away from `Totl`, so this also settles a tie.
  expect(suggest("Totl", ["Title", "Total", "Tote"])).toBe("Total");
  expect(suggest("status", ["State", "Status_field", "Stats"])).toBe("Status_field");
  expect(suggest("Customer", ["Cost", "Customer_Address"])).toBeNull();
});

test("rows are unique, in order, and each rule's examples behave", () => {
  const ids = LINT_CATALOG.map((row) => row.id);
  expect(ids).toEqual([...new Set(ids)].sort());
  expect(new Set(LINT_CATALOG.map((row) => row.slug)).size).toBe(ids.length);
  const ruleIds = new Set(ALL_RULES.map((rule) => rule.id));
  for (const row of LINT_CATALOG.filter(({ id }) => ruleIds.has(id))) {
    expect(row.description && row.detection, `${row.id} is documented`).not.toBe("");
    const schema = row.needsSchema ? EXAMPLE_SCHEMA : null;
    const options = { schema, ...EXAMPLE_OPTIONS[row.id] };
    expect(idsOf(row.bad, options), `${row.id} finds its bad example`).toContain(row.id);
    // Stricter than the check of the bad example, which may set off other rules too: here a
    // finding of any rule fails the row.
    expect(idsOf(row.good, options), `${row.id} has a good example`).toEqual([]);
  }
});

/** The options that the examples of some rules need. */
const EXAMPLE_OPTIONS: Readonly<Record<string, LintOptions>> = {
  DLG041: { environmentsEnabled: true },
  DLG043: { context: "page_script" },
  DLG044: { context: "page_snippet" },
  DLG045: { context: "page_snippet" },
  DLG046: { context: "page_script" },
  DLG047: { context: "page_script", pageVariables: { rows: "COLLECTION" } },
  DLG106: { liveFunctions: { "orders.close": { params: [{ type: "int", name: "order_id" }] } } },
};
