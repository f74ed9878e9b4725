import { expect, test } from "vitest";
import { expectFindings, expectFix } from "../expect-findings.ts";

const REFUSED = /Creator refuses it at save/;
const NULL_LATER = /it saves and returns null/;

test.each([
  ['m = Map(); if(m.«containsKey("a")») { }', 'm = Map(); if(m.containKey("a")) { }', REFUSED],
  [
    "r = invokeurl [ url: u ]; r.«containskey(k)»;",
    "r = invokeurl [ url: u ]; r.containKey(k);",
    NULL_LATER,
  ],
])("containsKey: %s", (marked, fixed, detail) => {
  expectFix("DLG054", marked, fixed);
  expect(expectFindings("DLG054", marked)[0]?.message).toMatch(detail);
});

test("a Collection has containsKey", () => {
  expectFindings(
    "DLG054",
    "a = Collection(); b = a; c = b; c.containsKey(k); d = c; d.«containsKey(k)»;",
  );
  expectFindings(
    "DLG054",
    "void f(collection p) { p.containsKey(k); thisapp.Util.containsKey(k); }",
  );
});

test.each([
  ["name_param.«toLowerCas()»", REFUSED, "toLowerCase"],
  ['name_param.trim().«trimmed("x")»', REFUSED, null],
  ['{"a"}.«joined()»', REFUSED, null],
  ['m.get("k").«fooBar()»', NULL_LATER, null],
  ['m.get("k").toMap().«sizes()»', NULL_LATER, "size"],
  ["(1 + 2).«toStrin()»", REFUSED, "toString"],
])("unknown methods: %s", (expression, detail, spelling) => {
  const marked = `void f(string name_param)\n{\n\tm = Map();\n\tx = ${expression};\n}`;
  const [finding] = expectFindings("DLG055", marked);
  expect(finding?.message).toMatch(detail);
  expect(finding?.fix?.edits[0]?.text ?? null).toBe(spelling);
  if (spelling) expect(finding?.message).toMatch(`did you mean \`${spelling}\`?`);
});

test("methods that nobody can judge, or that have a rule of their own", () => {
  const code = `rec = Orders[ID == 5]; c = Collection();
input.Name.foo(); rec.Name.foo(); rec.foo(); zoho.crm.foo(); Orders[ID == x].foo(); nowhere.foo();
thisapp.Util.foo(); input.Status:ui.foo("x"); rec.Name.split(","); x = "a".split(","); c.notContains(x);`;
  expectFindings("DLG055", code);
});

test.each([
  ["randomnumber(0, «items.size() - 1»)", "randomnumber(0, items.size())"],
  ["RandomNumber(0, «(n - 1.0)»)", "RandomNumber(0, n)"],
])("random numbers: %s", (marked, fixed) => {
  expectFix("DLG061", `x = ${marked};`, `x = ${fixed};`);
});

test("random numbers up to a bound that is meant", () => {
  expectFindings(
    "DLG061",
    "x = randomnumber(1, n - 2) + randomnumber(n - 1, n) + randomnumber(n - 1);",
  );
});

test.each([
  "x = t.toDateTime(«\"yyyy-MM-dd'T'HH:mm:ss'Z'\"»);",
  'p = "HH:mm" + "\'Z\'"; x = toTime(t, «p»);',
  "for each p in patterns { x = t.toDate(p); y = thisapp.Dates.toDate(\"'Z'\"); }",
])("quoted time zones: %s", (marked) => void expectFindings("DLG063", marked));

test("numbers that may have decimals", () => {
  const marked = `a = amount_text.«toNumber()» + «toNumber(price_text)» + "12.7".«toNumber()»;
b = "12".toNumber() + order_id.toNumber() + rec.ID.toNumber() + x.length().toNumber() + toNumber(a, b);`;
  expectFindings("DLG064", marked);
});

test.each([
  ['x = «m.get("k").isBlank()»;', 'x = ifnull(m.get("k"), "").isBlank();'],
  ['if(«m.get("k").isBlank()») { }', 'if(ifnull(m.get("k"), "").isBlank()) { }'],
  [
    'v = m.getJSON("k"); x = «(v).isBlank()»;',
    'v = m.getJSON("k"); x = (ifnull(v, "")).isBlank();',
  ],
])("isBlank on null: %s", (marked, fixed) => expectFix("DLG065", marked, fixed));

test.each([
  'if(m.get("k") != null && m.get("k").isBlank()) { }',
  'if(m.containKey("k")) { if(m.get("k").isBlank()) { } }',
  'v = m.get("k"); if(v == null) { return; } x = v.isBlank();',
  'v = m.get("k"); x = if(isNull(v),true,v.isBlank());',
  'if(m.get("k") != null) { v = m.get("k"); x = v.isBlank(); }',
  'if(isEmpty(m.get("k")) || m.get("k").isBlank()) { }',
  'v = m.get("k"); v = "a"; x = v.isBlank() && name.isBlank();',
])("isBlank on a value that is there: %s", (code) => void expectFindings("DLG065", code));

test("a long value isn't repeated", () => {
  const marked = 'x = «answer.get("a_rather_long_key_of_a_response").isBlank()»;';
  expect(expectFindings("DLG065", marked)[0]?.message).toMatch(
    /a missing key makes the value null/,
  );
});
