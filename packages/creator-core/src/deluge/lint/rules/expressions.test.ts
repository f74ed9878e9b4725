/*
 * Runs the operator rules one at a time over one-line scripts, with « and » around each span that
 * must be reported. The tables cover four things: the script a fix produces, findings without
 * regard to a fix, the wording of messages, and parentheses that may or may not go. A null in a
 * table of fixes means that the finding is expected but no fix may be offered, usually because the
 * rewritten text would mean something else in its place.
 */
import { expect, test } from "vitest";
import { expectFindings, expectFix } from "../expect-findings.ts";

test.each([
  ["DLG016", "x = a > b «?» 1 : 2;", "x = if(a > b, 1, 2);"],
  ["DLG016", "x = a «?» b;", null],
  ["DLG016", "x = a «?» F[b == 1] sort by c : d;", null],
  ["DLG016", "x = a «?» b : c ? d : e;", null],
  ["DLG017", "«count++»;", "count += 1;"],
  ["DLG017", "«--row.Left»;", "row.Left -= 1;"],
  ["DLG017", "x = «count++»;", null],
  ["DLG057", 'x = «!y == "a"»;', 'x = y != "a";'],
  ["DLG057", 'if(«!(y != "a")» && b) { }', 'if(y == "a" && b) { }'],
  ["DLG057", "x = «!(a /* first */ == b)»;", null],
  ["DLG057", 'x = "t" + «!(a == b)»;', null],
  ["DLG057", "x = c == «!(a == b)»;", null],
  ["DLG057", "x = «!(a && b)»;", null],
  ["DLG057", "x = Orders[«!(A == b)»];", null],
  ["DLG066", "if(a «=» b) { }", "if(a == b) { }"],
  ["DLG067", "x = «'hello'»;", 'x = "hello";'],
  ["DLG067", `x = «'say "hi"'»;`, null],
])("%s mends %s", (ruleId, marked, fixed) => expectFix(ruleId, marked, fixed ?? undefined));

// For DLG069 a variable counts as text only if one assignment made it so: a second assignment, or
// one that comes after the comparison, silences the rule.
test.each([
  ["DLG057", "x = !a; y = !(a); z = !list.contains(b); w = !(a is null);"],
  ["DLG059", 'x = "t" + «(a == b)» + «((c in d))»; y = "t" + a == b; z = "t" + (a + b);'],
  ["DLG066", 'x = Orders[S = "a"]; if(a == b) { } y = if(a «=» b, 1, 2);'],
  ["DLG067", "x = '01-Jan-2024'; y = '2024-01-01T10:00:00Z';"],
  ["DLG068", "«input» = 5; for each «void» in items { } Input = 5; input.x = 5;"],
  ["DLG069", 'x = "5"; if(«x == 5») { } if(«-1 == (x)» || x == "5") { }'],
  ["DLG069", 'x = "5"; if(a) { x = 5; } if(x == 5) { }'],
  ["DLG069", "if(x == 5) { } x = toText(5);"],
])("%s in %s", (ruleId, marked) => void expectFindings(ruleId, marked));

// The patterns are matched against the part that follows "whole condition: ", so they pin the
// advice chosen for each operator.
test.each([
  ['!y == "a"', /^`!` covers .* not just `y`; write `!=` or a named boolean$/],
  ['!(y == "a")', /^Zoho saves `!\(x == y\)` as `!x == y`.*; write `!=` or/],
  ["!(y in z)", /write `!list\.contains\(x\)` or/],
  ["!(y > z)", /write the opposite comparison or/],
  ["!(y || z)", /whole && \/ \|\| group/],
])("explains %s", (code, detail) => {
  const [finding] = expectFindings("DLG057", `x = «${code}»;`);
  expect(finding?.message.split("whole condition: ")[1]).toMatch(detail);
});

test("a long comparison shows its operator alone", () => {
  const [finding] = expectFindings(
    "DLG057",
    `x = «!(order.Customer_Name == "${"a".repeat(30)}")»;`,
  );
  expect(finding?.fix?.title).toBe("Rewrite as `… != …`");
});

// Some removals must leave a space behind, or `return(total)` would become one word and `a-(-b)`
// would turn into a decrement.
test.each([
  ["x = «(a + b)»;", "x = a + b;"],
  ["x = a * «((b + c))»;", "x = a * (b + c);"],
  ["x = a && «(b || c)»;", "x = a && b || c;"],
  ["return«(total)»;", "return total;"],
  ["return«((total))»;", "return total;"],
  ["x = a-«(-b)»;", "x = a- -b;"],
  ["x = !«(a)»;", "x = !a;"],
  ["x = «(a == b)» && c;", "x = a == b && c;"],
  ["x = «(a + b)» is null;", "x = a + b is null;"],
  ["x = «(Orders[A == 1] sort by B)»;", "x = Orders[A == 1] sort by B;"],
])("parentheses that change nothing: %s", (marked, fixed) => expectFix("DLG058", marked, fixed));

// Without its parentheses each of these would group differently, or a sort or range would run on
// into what follows.
test.each([
  "(a + b) * c",
  "(a && b) || c",
  "a - (b - c)",
  "!(x == y)",
  "(a || b) is null",
  "(!a) is null",
  "(!a) == b",
  "(a + b).round(2)",
  "f((Orders[A == 1] sort by B), c)",
  "(Orders[A == 1] range from 1 to 5) + a",
  "Orders[A == 1] range from (a ? 1 : 2) to 5",
])("parentheses that matter: %s", (code) => void expectFindings("DLG058", `x = ${code};`));

// With a closing parenthesis missing, there is no pair that could be removed.
test("an unclosed parenthesis is left alone", () => {
  expectFindings("DLG058", "x = (a + f(b);");
  expectFindings("DLG058", "x = ((a);");
});
