/*
 * Checks the rules that compare names in a script with the application's schema: variables hidden
 * by fields, unknown fields and forms, function calls, and results that are unused or don't exist.
 * The marks « and » enclose the span a finding must cover, and a script without them expects none.
 * Most tests pass `APP`; a few add live signatures or leave the schema out to show when a rule has
 * to stay quiet.
 */
import { expect, test } from "vitest";
import type { LintOptions } from "../diagnostic.ts";
import { EXAMPLE_SCHEMA } from "../example-application.ts";
import { expectFindings, expectFix } from "../expect-findings.ts";

const APP: LintOptions = { schema: EXAMPLE_SCHEMA };

/**
 * Uses `APP` unless told otherwise, and drops the message up to its first `: ` so that only the
 * rule's own detail is compared.
 */
function details(ruleId: string, marked: string, options: LintOptions = APP): string[] {
  return expectFindings(ruleId, marked, options).map(({ message }) =>
    message.slice(message.indexOf(": ") + 2),
  );
}

// Inside `Orders[…]` the name `Status` means the field on both sides of `==`, so the fix renames
// the variable wherever it is used. Parameters get the suffix `_param`, other variables `_value`.
// In the last case `Total` within `Customers[…]` isn't marked, but it is the same loop variable
// and has to be renamed with the rest.
test.each([
  [
    'Status = "Open"; recs = Orders[Status == «Status»]; info Status;',
    'Status_value = "Open"; recs = Orders[Status == Status_value]; info Status_value;',
  ],
  [
    "void f(string Status)\n{\n\trecs = Orders[Status == «Status»];\n}",
    "void f(string Status_param)\n{\n\trecs = Orders[Status == Status_param];\n}",
  ],
  [
    // Only the variable gets the new name: no field, method or record's value.
    'Notes = "a"; r = Orders[Notes.contains(Notes) && Notes == «Notes»] sort by Notes; r.Notes = Notes; insert into Orders [ Notes = Notes ]',
    'Notes_value = "a"; r = Orders[Notes.contains(Notes_value) && Notes == Notes_value] sort by Notes; r.Notes = Notes_value; insert into Orders [ Notes = Notes_value ]',
  ],
  [
    "for each Total in {1,2} { r = Orders[ID > 0 && Total > «Total»]; c = Customers[Name == Total]; }",
    "for each Total_value in {1,2} { r = Orders[ID > 0 && Total > Total_value]; c = Customers[Name == Total_value]; }",
  ],
])("a variable hidden by a field: %s", (marked, fixed) => expectFix("DLG101", marked, fixed, APP));

// `Status_value` is already in use, so renaming `Status` to it would merge two variables; the
// finding stands without a fix.
test("hidden variables without a fix, and names that aren't hidden", () => {
  const [taken] = expectFindings(
    "DLG101",
    'Status = "Open"; Status_value = 1; recs = Orders[Status == «Status»];',
    APP,
  );
  expect(taken?.message).toMatch(
    /: inside Orders\[…\] `Status` is the FIELD Orders.Status, not your variable$/,
  );
  expect(taken).not.toHaveProperty("fix");
  // `Customer` comes from the options, not from an assignment in the script, so there is no
  // declaration to rename.
  const options = { ...APP, recordVariables: { Customer: "Customers" } };
  const marked = "recs = Orders[Customer == «Customer»];";
  expect(expectFindings("DLG101", marked, options)[0]).not.toHaveProperty("fix");
  // `Status` is assigned only after the query, so no variable is hidden yet at that point.
  expectFindings("DLG101", "recs = Orders[Status == Status]; Status = 1;", APP);
  expectFindings("DLG101", "Total = 1; recs = Customers[Name == Total];", APP);
});

// Fields are checked through lookups too: `rec.Customer` leads to Customers, where `Emial` is
// compared. A suggestion appears only for a near match, so `Amount` gets none. In `Totl.x` the
// first part is the one judged.
test.each([
  [
    "rec = Orders[ID == 5]; info rec.«Totl»;",
    "`Totl` is not a field of Orders — did you mean `Total`?",
  ],
  [
    "rec = Orders[ID == 5]; info rec.Customer.«Emial»;",
    "`Emial` is not a field of Customers — did you mean `Email`?",
  ],
  ['r = Orders[«Stauts» == "Open"];', "`Stauts` is not a field of Orders — did you mean `Status`?"],
  ["r = Orders[ID > 0] sort by «Amount»;", "`Amount` is not a field of Orders"],
  [
    "insert into Orders [ «Totl» = 5 Address.line1 = a ]",
    "`Totl` is not a field of Orders — did you mean `Total`?",
  ],
  [
    "update Orders[ID == 5] [ «Totl».x = 5 ];",
    "`Totl` is not a field of Orders — did you mean `Total`?",
  ],
])("unknown fields: %s", (marked, detail) => expect(details("DLG102", marked)).toEqual([detail]));

// System fields such as `Added_Time` pass, as do members of `other` and `row`, whose form the
// script doesn't reveal.
test("fields that exist, or that nobody can judge", () => {
  const code = `rec = Orders[ID == 5 && Added_Time > today()];
info rec.Total.round(2) + rec.Products.Whatever + rec.Modified_User + other.Thing;
rows = Orders[Customer == row.Customer];`;
  expectFindings("DLG102", code, { ...APP, context: "workflow" });
});

// Brackets after a variable, `input` or a task's value are an index, not a query, so those names
// aren't looked up as forms. `list_of_things` passes although its assignment comes later.
test("unknown forms", () => {
  const marked = `r = «Ordrs»[ID == 5]; insert into «Ordrs» [ Total = 5 ]
a = list_of_things[1]; list_of_things = {1}; b = input[1]; c = invokeurl [ url: x[1] ];`;
  expect(details("DLG103", marked)).toEqual(
    Array(2).fill("`Ordrs` is not a form in this app — did you mean `Orders`?"),
  );
});

test("arguments, live signatures and missing functions", () => {
  const call = "«thisapp.Orders.Close(5)»;";
  expect(details("DLG104", call)).toEqual([
    "`Orders.Close` takes 2 arguments (int order_id, string reason), 1 passed",
  ]);
  // Live signatures are keyed in lower case. This one has a single parameter, whereas the schema's
  // has two.
  const live = {
    ...APP,
    liveFunctions: { "orders.close": { params: [{ type: "int", name: "id" }] } },
  };
  // One argument fits the live signature, so DLG104 stays quiet and DLG106 takes over the same
  // call.
  expectFindings("DLG104", "thisapp.Orders.Close(5);", live);
  expect(details("DLG106", call, live)).toEqual([
    "`Orders.Close` changed from 1 to 2 parameters in this feature; update this call and ship the callee first",
  ]);
  // With two arguments the call already matches the new signature.
  expectFindings("DLG106", 'thisapp.Orders.Close(5,"Paid");', live);

  // `thisapp.permissions` is built in and must not be taken for a missing function.
  const missing = 'x = «thisapp.Orders.Closee»(5); thisapp.permissions.isUserInRole("x");';
  expect(details("DLG105", missing)).toEqual([
    "`Orders.Closee` does not exist in this app or the feature — did you mean `Orders.Close`?",
  ]);
  // With no functions in the schema nothing can be called missing, so the rule is silent.
  const bare = { schema: { ...EXAMPLE_SCHEMA, functions: {} } };
  expectFindings("DLG105", "thisapp.Orders.Closee(5);", bare);
});

// Methods that act on their list, such as `list.add(x)`, and void functions such as `Orders.Close`
// may stand alone as statements.
test("results thrown away, and results that don't exist", () => {
  const marked = `«thisapp.Orders.Total(5)»; thisapp.Orders.Close(5,"x"); «name.Trim()»; «ifnull(a, b)»;
list.add(x); zoho.currenttime.addDay(1); x = name.trim();`;
  const findings = expectFindings("DLG114", marked, APP);
  // An ignored result of an app function is only `info`; a discarded `Trim` or `ifnull` is a
  // warning.
  expect(findings.map(({ severity }) => severity)).toEqual(["info", "warning", "warning"]);
  expect(findings[1]?.message).toMatch(/: `trim\(\)` only computes a value; /);
  // Without a schema it isn't known whether `Orders.Total` returns anything.
  expectFindings("DLG114", "thisapp.Orders.Total(5);");

  // Parentheses around a statement don't turn it into a use of the result, so only the assignment
  // and the `info` are marked.
  const used = `x = «thisapp.Orders.Close(5,"a")»; info «thisapp.Orders.Close(5,"a")»;
thisapp.Orders.Close(5,"a"); (thisapp.Orders.Close(5,"a")); y = thisapp.Orders.Total(5);`;
  expect(details("DLG115", used)[0]).toBe(
    "`Orders.Close` returns nothing (void); call it as a statement",
  );
});
