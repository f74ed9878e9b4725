/*
 * Runs short scripts through the parser and checks two things built on the tree: the type that
 * `Semantics` gives a variable, and the texts that folding finds for an expression. The type cases
 * ask about `x` at the end of the code, with or without a schema. The folding cases take the
 * argument of an `info` and resolve it through the declarations that `Semantics` collected.
 */
import { expect, test } from "vitest";
import type { LintSchema } from "./lint/diagnostic.ts";
import { parseDelugeFull } from "./parse.ts";
import { Semantics, type SemanticsOptions } from "./semantics.ts";
import type { Expression, ForEach, Info } from "./syntax-tree.ts";
import { constantOf, foldAlternatives, type FoldingContext, UNKNOWN } from "./text-folding.ts";
import { walk } from "./tree.ts";
import { processorMs } from "../test-processor-time.ts";

/**
 * Function keys must be in lower case, because the lookup lowers the qualified name first; form
 * and field names are matched as written.
 */
const SCHEMA: LintSchema = {
  forms: {
    Orders: {
      fields: {
        Total: { type: "decimal", dataType: "decimal" },
        Customer: { type: "picklist", dataType: "record_id", lookupForm: "Customers" },
        Tags: { type: "list", dataType: "record_id_list", lookupForm: "Tags", multi: true },
      },
    },
  },
  functions: {
    "orders.find": { qname: "Orders.find", params: [], returnType: "Orders" },
    now: { qname: "now", params: [], returnType: "string" },
  },
};

/** The type of the variable `x` at the end of a script. */
function typeOfX(code: string, options: SemanticsOptions = { schema: SCHEMA }): string {
  // At this offset no branch or loop is still open, so its assignments are uncertain and older
  // ones count too. `x = List(); if(a) { x = Orders[A == 1]; }` meets records, then a list, and
  // ends as unknown.
  const { program } = parseDelugeFull(code);
  return Object.values(new Semantics(program, options).typeAt("x", code.length)).join(" ");
}

test.each([
  ['x = 1 + 2; x += "a";', "number"],
  ['x = 1 + "a";', "string"],
  ["x=1;y=x;x=y;", "number"],
  ["x = Orders[ID > 0];", "records Orders"],
  ["x = Orders[ID > 0].Total;", "number"],
  ["x = Missing[ID > 0];", "unknown"],
  ["for each x in Orders[ID > 0] { }", "records Orders"],
  ["for each t in Orders[ID > 0] { for each x in t.Tags { } }", "number"],
  ["for each index x in l { }", "number"],
  ["x = thisapp.Orders.find();", "records Orders"],
  ["x = thisapp.now();", "string"],
  ["x = zoho.crm.getRecords(1);", "response"],
  ["x = zoho.currenttime.addDay(1);", "date"],
  ["x = zoho.loginuser;", "string"],
  ["x = if(a, null, List());", "list"],
  ["x = a == 1 && b;", "bool"],
  ["x = Orders[A == 1]; if(a) { x = Orders[A == 2]; }", "records Orders"],
  ["x = null; if(a) { x = Orders[A == 1]; }", "records Orders"],
  ["x = List(); if(a) { x = Orders[A == 1]; }", "unknown"],
  ["if(a) { x = Orders[A == 1]; } else { x = Map(); }", "unknown"],
  ["x = 1; if(a) { x = 2; } x = Map();", "map"],
  ["void f(Orders x) { }", "records Orders"],
  ["void f(string x) { }", "string"],
  ["void f(Missing x) { }", "unknown"],
])("%s makes x a %s", (code, type) => {
  expect(typeOfX(code)).toBe(type);
});

test("knows forms by what it is told", () => {
  expect(typeOfX("x = Any[ID > 0];", {})).toBe("records Any");
  // With neither schema nor form list, an undeclared name passes as a form; the assignment to
  // `Any` rules that out.
  expect(typeOfX("Any = {}; x = Any[ID > 0];", {})).toBe("unknown");
  expect(typeOfX("x = Any[ID > 0];", { forms: new Set(["Orders"]) })).toBe("unknown");
  const options = { schema: SCHEMA, boundForm: "Orders", recordParams: { rec: "Orders" } };
  // `input` gets its form from `boundForm` and `rec` from `recordParams`, though the script
  // declares neither.
  expect(typeOfX("x = input.Total;", options)).toBe("number");
  expect(typeOfX("x = rec.Tags;", options)).toBe("list record_id");
});

/** Folds the argument of the script's only `info`. */
function foldInfo<T>(
  code: string,
  fold: (expression: Expression | null, offset: number, context: FoldingContext) => T,
): T | undefined {
  const { program } = parseDelugeFull(code);
  const loops: ForEach[] = [];
  const infos: Info[] = [];
  walk(program, (node) => {
    if (node.type === "ForEach") loops.push(node);
    if (node.type === "Info") infos.push(node);
  });
  // Holds every loop of the script, not just those around the `info`, since a later assignment in
  // a loop can reach an earlier read on the next round.
  const context = { sem: new Semantics(program), loops };
  return infos.map(({ argument, start }) => fold(argument, start, context))[0];
}

// Pins the limits as well as the results: `c`, two copies away from `a`, still folds to "1", but
// `d`, one copy further, gives `UNKNOWN`, as do nine assignments to one name.
test.each([
  ['a = "x"; info "<" + a + ">";', ["<x>"]],
  ['if (c) { a = "x"; } else { a = "y"; } info "/" + a;', ["/x", "/y"]],
  ['void f(string a) { info "/" + a; }', [`/${UNKNOWN}`]],
  ['a = "1"; b = a; c = b; d = c; info c;', ["1"]],
  ['a = "1"; b = a; c = b; d = c; info d;', [UNKNOWN]],
  ['a = "1"; for each r in l { info a; a = "2"; }', ["1", "2"]],
  ['a = "1"; info a; a = "2";', ["1"]],
  ["a = 1; a = 2; a = 3; a = 4; a = 5; a = 6; a = 7; a = 8; a = 9; info a;", [UNKNOWN]],
])("%s can be %j", (code, texts) => {
  expect(foldInfo(code, foldAlternatives)).toEqual(texts);
});

test("a constant has one text, known to its end", () => {
  expect(foldInfo('a = "x"; info a + 1;', constantOf)).toBe("x1");
  // Two assignments are enough for null, even where the second surely overwrites the first.
  expect(foldInfo('a = "x"; a = "y"; info a;', constantOf)).toBeNull();
  expect(foldInfo("info a;", constantOf)).toBeNull();
});

test("doesn't follow equal assignments for ever", () => {
  // Each line reads the `u` of the lines before it. Following every read to all earlier
  // assignments would double the paths with each line, hopeless at 300.
  const chain = `${'u = u + "x";\n'.repeat(300)} info u;`;
  expect(processorMs(() => foldInfo(chain, foldAlternatives))).toBeLessThan(1000);
});
