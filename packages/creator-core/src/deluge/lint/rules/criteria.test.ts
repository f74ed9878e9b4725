/*
 * Runs the fetch rules one at a time over short Deluge scripts and checks where they report and
 * what their fixes write. The marks « and » enclose each span that must be reported, so a script
 * without them must yield nothing. `expectFindings` compares the spans and returns the findings
 * for a closer look at their messages, while `expectFix` compares the script as it stands after
 * the fix, with undefined where no fix is expected.
 */
import { expect, test } from "vitest";
import { expectFindings, expectFix } from "../expect-findings.ts";

// Most rows set a reported form beside near misses. For DLG038, `ID != 0` is reported when it
// loads records, but not under `.count()`, in a delete or with a range; for DLG051, seven elements
// are too many and six are fine.
test.each([
  ["DLG009", 'x = Orders[A == c && (S == "a" || S == "b" «||» S == "c")];'],
  ["DLG009", 'x = Orders[S in {"a", "b"} && A == c]; if(a && b || c) { }'],
  ["DLG009", "x = Orders[A == Rates[B == 1 || C == 2].Rate && D == 3];"],
  ["DLG023", 'x = Orders[S in {"a", «null»}]; if(s in {"a", null}) { }'],
  ["DLG029", '«update Orders[S == "a"]» [ S = "b" ]'],
  ["DLG029", 'update Orders[ID == x] [ S = "b" ] update Orders[S == "a" && (ID = x)] [ S = "b" ]'],
  ["DLG038", "for each r in «Orders[ID != 0] sort by N» { } x = «Orders[ID > 0]»;"],
  ["DLG038", "x = Orders[ID != null].count() + Orders[ID != 0].N; delete from Orders[ID != 0];"],
  ["DLG038", "x = Orders[ID != 0] range from 1 to 9; y = Orders[ID > 1]; z = Orders[ID != x];"],
  ["DLG051", "x = Orders[N in «{1, 2, 3, 4, 5, 6, 7}» && M not in {1, 2, 3, 4, 5, 6}];"],
  ["DLG051", "if(n in {1, 2, 3, 4, 5, 6, 7}) { }"],
  ["DLG052", "if(a && b «||» c) { }"],
  ["DLG052", "x = !(a && (b «||» !(c || d && e)));"],
  ["DLG052", "x = f(a «||» b && c) && (d && Orders[A == 1 && B == 2 || C == 3].count() > 0);"],
  ["DLG052", "x = a && b; y = a || b || c; z = a && (b || c == d) == e;"],
  ["DLG113", "if(x == «123456789012345») { } y = «123456789012345»; if(x > 123456789012345) { }"],
  ["DLG113", "x = Orders[ID in {«123456789012345», 12345678901234} && N > «123456789012345»];"],
  ["DLG113", "insert into Orders [ N = «123456789012345» M = 1234567890123.45 ]"],
  ["DLG113", "void Orders.test_ids() { x = 123456789012345; }"],
  ["DLG113", "void Orders.latest_ids() { x = «123456789012345»; }"],
])("%s in %s", (ruleId, marked) => void expectFindings(ruleId, marked));

test.each([
  ['Orders[S == "a"].«sort(Day, false)»', 'Orders[S == "a"] sort by Day desc'],
  ["Orders[A == 1]\n\t.«sort(Day, TRUE)»", "Orders[A == 1] sort by Day"],
  // In each of these, what follows would become part of the sorting.
  ["Orders[A == 1].«sort(Day)».get(0)", null],
  ["{Orders[A == 1].«sort(Day)», b}", null],
  ["Orders[A == 1].«sort(Day)» + b", null],
  ["(Orders[A == 1]).«sort(Day)»", null],
  ["Orders[A == 1].«sort(Day, upwards)»", null],
  ['Orders[A == 1].«sort("Day")»', null],
  ["thisapp.Orders.sort(Day) + names.sort(true)", null],
])("sorts inside the fetch: %s", (marked, fixed) => {
  expectFix("DLG010", `x = ${marked};`, fixed === null ? undefined : `x = ${fixed};`);
});

// `x` counts as records because a fetch was assigned to it; `z` is a plain list, so its `sort`
// passes.
test("knows variables that hold records", () => {
  expectFindings("DLG010", "x = Orders[A == 1]; y = x.«sort(Day)»; z = {1, 2}; z.sort();");
});

// Unlike a sort, a range may be followed by a comma, which is why the second row still has a fix.
test.each([
  ['Orders[S == "a"].«limit(10)»', 'Orders[S == "a"] range from 1 to 10'],
  ["f(Orders[A == 1].«maxRecords(n)», 1)", "f(Orders[A == 1] range from 1 to n, 1)"],
  ["Orders[A == 1].«limit(10)».count()", null],
  ["Orders[A == 1].«maxRecords(5, 10)»", null],
  ["recs.«limit(5)»", null],
])("limits by a range: %s", (marked, fixed) => {
  expectFix("DLG018", `x = ${marked};`, fixed === null ? undefined : `x = ${fixed};`);
});

const PAGED = "x = Orders[A == 1] range from";

// The detail shows which explanation was chosen: "page 0" when a page stops short of the next
// start, "each page" when it reaches it.
test.each([
  ["«page * size» to (page + 1) * size - 1", "page * size + 1 to (page + 1) * size", /^page 0/],
  ["«page * size» to (size + page * size)", null, /^page 0/],
  ["«page * size» to page * size + size", "page * size + 1 to page * size + size", /^each page/],
  ["«(page - 1) * size» to page * size", "(page - 1) * size + 1 to page * size", /^each page/],
  ["«page * size» to last_param", null, /^page 0/],
])("pages that overlap: %s", (marked, fixed, detail) => {
  const code = `${PAGED} ${marked};`;
  expectFix("DLG062", code, fixed === null ? undefined : `${PAGED} ${fixed};`);
  const [finding] = expectFindings("DLG062", code);
  expect(finding?.message.split("by one record: ")[1]).toMatch(detail);
});

// These pass for different reasons: no product at all, a start moved by one, and a product that is
// only an argument of a call.
test.each(["0 to 49", "page * size + 1 to (page + 1) * size", "start(page * size) to last"])(
  "pages that don't overlap: %s",
  (range) => void expectFindings("DLG062", `${PAGED} ${range};`),
);

// `customer` is declared and lacks the ending, `customer_param` has it, and `D` is not declared,
// so it may be a field. Without the convention pack the same script is silent.
test("house style: variables in criteria have their own endings", () => {
  const marked =
    "void f(int customer, int customer_param) { x = Orders[C == «customer» || C == customer_param || C == D]; }";
  expectFindings("HS001", marked, { conventionPacks: ["house-style"] });
  expectFindings("HS001", marked.replaceAll(/[«»]/g, ""));
});
