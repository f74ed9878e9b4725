/*
 * Runs short Deluge scripts through the lint rules on field and value types, with the example
 * schema as the application. The marks « and » enclose the code that a finding has to cover, and a
 * script without them must give no finding for the rule. Four tables cover the rules in turn:
 * findings with a fix, findings without one, scripts that stay quiet, and the wording of messages.
 * Many quiet scripts are near misses of reported ones, so the tables together show where a rule's
 * limit lies.
 */
import { expect, test } from "vitest";
import type { LintOptions } from "../diagnostic.ts";
import { EXAMPLE_SCHEMA } from "../example-application.ts";
import { expectFindings, expectFix } from "../expect-findings.ts";

const APP: LintOptions = { schema: EXAMPLE_SCHEMA };

// The third column is the whole script after the fix, without marks. The row with `a &&` in front
// covers a null test that is itself the end of a longer chain.
test.each([
  ["DLG107", "r = Orders[«Products contains p + 1»];", "r = Orders[Products.contains(p + 1)];"],
  [
    "DLG107",
    "r = Orders[ID > 0 && «p in Products»];",
    "r = Orders[ID > 0 && Products.contains(p)];",
  ],
  [
    "DLG108",
    'd = today(); if(a && d != null && «d != ""») { }',
    "d = today(); if(a && d != null) { }",
  ],
  ["DLG109", "items = List(); n = items.«count()»;", "items = List(); n = items.size();"],
  ["DLG109", "n = Orders[ID > 0].«size()»;", "n = Orders[ID > 0].count();"],
  ["DLG111", "m = Map(); info «m . name»;", 'm = Map(); info m.get("name");'],
  ["DLG128", "r = Orders[«null == Notes»];", "r = Orders[Notes.isEmpty()];"],
  ["DLG129", "r = Orders[«Notes != null»];", 'r = Orders[Notes != ""];'],
])("%s mends %s", (ruleId, marked, fixed) => expectFix(ruleId, marked, fixed, APP));

// A row may mark several places, and each finding must come without a fix. Negated operators, a
// comment inside the comparison and a map entry that is written to are all cases where the rewrite
// is held back.
test.each([
  ["DLG107", "r = Orders[«Products not contains p» || «p not in Products»];"],
  ["DLG107", "r = Orders[«Products /* which */ contains p»];"],
  // Without a test for null beside it, the comparison is the only test for a date.
  ["DLG108", 'r = Orders[Total > 0 && «Due_Date != ""»] + Orders[«Added_Time == ""»];'],
  ["DLG108", 'd = today(); if(«d != ""» && y > 0) { }'],
  ["DLG111", "m = Map(); «m.name» = 1; «m.rows».first = 2;"],
])("%s offers no fix for %s", (ruleId, marked) => {
  for (const finding of expectFindings(ruleId, marked, APP))
    expect(finding).not.toHaveProperty("fix");
});

// `void` drops the returned findings, as the check itself happens inside `expectFindings`. An
// all-digit text compared with `Customer` may be a record ID and stays quiet, unlike `"Acme"` in
// the next table.
test.each([
  ["DLG107", "Products = 5; r = Orders[Products contains p]; s = Orders[Products in {1,2}];"],
  ["DLG108", 'r = Orders[Notes == "" && Due_Date == null]; if(name != "") { }'],
  ["DLG109", "n = input.size() + Orders[ID == 5].Items.size() + Orders[ID > 0].count();"],
  ["DLG111", 'm = Map(); m.put("a", 1); rec = Orders[ID == 5]; info rec.Total;'],
  ["DLG116", 'rec = Orders[ID == 5]; a = rec.Customer.contains(name) || rec.Customer == "";'],
  ["DLG116", 'r = Orders[Customer == "4512000000123004" || Customer.Name == "Acme"];'],
  ["DLG124", 'r = Customers[Email == x || Email.isEmpty() || Name like "a%"];'],
  ["DLG125", "r = Orders[ID > 0] sort by Due_Date desc;"],
  ["DLG126", "rec = Orders[ID == 5]; for each p in rec.Products { info p.ID + p.toString(); }"],
  ["DLG128", 'r = Orders[Notes == null || Notes == ""]; s = Orders[Customer == null];'],
  ["DLG129", "r = Orders[Notes != null && !Notes.isEmpty()]; s = Orders[Total != null];"],
])("%s keeps quiet: %s", (ruleId, code) => void expectFindings(ruleId, code, APP));

// A string must equal the explanation in full; a pattern needs to match only part of it.
test.each([
  [
    "DLG116",
    'rec = Orders[ID == 5]; if(«rec.Customer.contains("abc")») { }',
    "`Customer` is a lookup (a record ID); compare IDs or traverse to a text field (`Customer.<Field>`)",
  ],
  ["DLG116", "r = Orders[«Customer.toLowerCase()» == x];", /^`Customer` is a lookup/],
  ["DLG116", 'r = Orders[«Customer == "Acme"»];', "`Customer` holds a record ID, not display text"],
  [
    "DLG124",
    'r = Customers[«Email like "a%"»];',
    "Customers.Email is encrypted: only ==, != and isEmpty()",
  ],
  ["DLG124", 'r = Customers[«Email.contains("x")»];', /^Customers.Email is encrypted/],
  ["DLG125", "r = Orders[ID > 0] sort by «Added_Location»;", "Added_Location can't be sorted"],
  ["DLG125", "r = Orders[ID > 0] sort by «Address»;", "Orders.Address (address) can't be sorted"],
  [
    "DLG126",
    "rec = Orders[ID == 5]; for each p in «rec.Products» { if(a) { info p.Name; } }",
    "Orders.Products is a list of record IDs; iterate `Products[ID in rec.Products]` to read fields",
  ],
])("%s explains %s", (ruleId, marked, detail) => {
  const [finding] = expectFindings(ruleId, marked, APP);
  // Cuts off everything up to and including the first colon and space, so the table holds only the
  // explanation itself.
  const text = finding?.message.slice(finding.message.indexOf(": ") + 2);
  expect(text).toEqual(typeof detail === "string" ? detail : expect.stringMatching(detail));
});
