/*
 * Runs the rules on records, loops and context-bound statements over short scripts. The marks «
 * and » enclose the span a finding must cover, and a script without them expects none. Message
 * texts are compared through `details`, while pictograph fixes are compared as whole rewritten
 * scripts.
 */
import { expect, test } from "vitest";
import type { LintOptions } from "../diagnostic.ts";
import { expectFindings, expectFix } from "../expect-findings.ts";

/**
 * Cuts the message after its first `: `, so the tests compare only the detail that the rule wrote.
 */
function details(ruleId: string, marked: string, options?: LintOptions): string[] {
  return expectFindings(ruleId, marked, options).map(({ message }) =>
    message.slice(message.indexOf(": ") + 2),
  );
}

// The last three cases stay quiet: `all` was fetched before the loop, an index loop doesn't count
// as iterating records, and `{1,2}` is a list rather than records.
test.each([
  'for each o in Orders[Status == "Open"] { «for each c in Customers[ID == o.Customer]» { info c; } }',
  "recs = Orders[ID > 0]; for each o in recs { if(a) { «for each c in Customers[ID > 0] sort by Name» { } } }",
  "all = Customers[ID > 0]; for each o in Orders[ID > 0] { for each c in all { info c; } }",
  "for each o in Orders[ID > 0] { for each index i in Customers[ID > 0] { info i; } }",
  "for each n in {1,2} { for each c in Customers[ID == n] { info c; } }",
])("nested fetches: %s", (marked) => void expectFindings("DLG013", marked));

test("system fields can't be written", () => {
  expect(details("DLG030", "rec.«Added_Time» = zoho.currenttime; rec.Added_User = u;")).toEqual([
    "`Added_Time` is set by Creator; add your own field",
  ]);
  const marked = "x = insert into Orders [ «ID» = 5 Added_User = u ]; update rec [ «ID» = 6 ];";
  expect(details("DLG030", marked)).toEqual(Array(2).fill("`ID` is set by Creator"));
});

// `r = 5` between the fetches changes nothing, and `Products` goes unreported because the rule
// stops at a variable's first change of form.
test("a variable keeps to one form", () => {
  const marked = "r = Orders[ID == a]; r = 5; «r» = Customers[ID == b]; r = Products[ID == c];";
  expect(details("DLG049", marked)).toEqual([
    "`r` held Orders records and now Customers; use a distinct name per form",
  ]);
  expectFindings("DLG049", "r = Orders[ID == a]; r = Orders[ID == b]; s = Customers[ID == b];");
});

// No context is passed for the first script, yet its messages name custom functions. In a workflow
// the rule doesn't run.
test("commands to the browser need an open form", () => {
  const marked = 'void f()\n{\n\t«alert» "Saved";\n\tinput.Status«:ui.add("x")»;\n\thide Name;\n}';
  expect(details("DLG032", marked.replace("hide", "«hide»"))).toEqual([
    "`alert` only works in form events, not in custom functions",
    "`:ui.add` only works in form events, not in custom functions",
    "`hide` only works in form events, not in custom functions",
  ]);
  const cancel = details("DLG032", "«cancel submit»;", { context: "schedule" });
  expect(cancel[0]).toMatch(/not in schedules$/);
  expectFindings("DLG032", "cancel submit;", { context: "workflow" });
});

// A lone `;` still counts as empty, while a handler without its closing brace is left alone.
test.each([
  "try { a = 1; } «catch (e) { }»",
  "try { a = 1; } «catch (catch_error) { ; }»",
  "try { a = 1; } catch (e) { info e; }",
  "try { a = 1; } catch (e) { ",
])("empty catch: %s", (marked) => void expectFindings("DLG039", marked));

// The turtle has no tag of its own and becomes `*`; its variation selector U+FE0F goes with it.
test.each([
  ['info «"🚀 sync started"»;', 'info "[START] sync started";'],
  ['alert "a" + if(ok,«"🐢\u{FE0F} slow"»,"");', 'alert "a" + if(ok,"* slow","");'],
])("pictographs: %s", (marked, fixed) => expectFix("DLG040", marked, fixed));

// Rewriting the key would make `get` look up another entry, so the finding comes without a fix.
// Strings that aren't printed, and comments, are passed over.
test("leaves a key with a pictograph alone, and symbols that the log shows", () => {
  expect(expectFindings("DLG040", 'info counts.get(«"🔴"»); // 🚀')[0]).not.toHaveProperty("fix");
  expectFindings("DLG040", 'info "✅ done"; x = "🚀";');
});

// The call in the fourth case is what the loop iterates, so it runs once.
test.each([
  "for each o in list { resp = «invokeurl» [ url: u ]; }",
  'for each o in list { if(a) { x = «zoho.crm.getRecordById»("Deals",o); y = «getUrl»(u); } }',
  "for each o in list { t = zoho.currentdatetime.addDay(1); e = zoho.encryption.urlEncode(o); }",
  'for each o in zoho.crm.getRecords("Deals") { info o; }',
  "resp = invokeurl [ url: u ];",
])("calls outside in loops: %s", (marked) => void expectFindings("DLG037", marked));
