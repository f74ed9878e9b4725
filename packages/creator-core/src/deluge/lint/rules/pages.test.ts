/*
 * Runs rules DLG043 to DLG047 over short scripts and snippets. The marks « and » enclose the span
 * a finding must cover, and a text without marks expects none. Some tests go on to check the
 * returned messages or the rewritten code.
 */
import { expect, test } from "vitest";
import type { LintOptions } from "../diagnostic.ts";
import { expectFindings, expectFix } from "../expect-findings.ts";

const SCRIPT: LintOptions = { context: "page_script" };
const SNIPPET: LintOptions = { context: "page_snippet" };

test.each([
  'a = 1;\n\t«<div class="x"><b>a</b>»\n«<input name="y">»',
  "x = y «<%= z %>»\n«</div>»",
  'if(a <b)\n{\n\tx = "<div>";\n\tif(a < 5 || a <= b) { info a; }\n}',
])("markup in a page script: %s", (marked) => void expectFindings("DLG043", marked, SCRIPT));

test.each([
  ["<% info x; «// note» %>", "<% info x; /* note */ %>"],
  ["<%\nx = 1; // fine\n«// a */ b»%>", "<%\nx = 1; // fine\n/* a * / b */%>"],
])("comments up to the end of a block: %s", (marked, fixed) =>
  expectFix("DLG044", marked, fixed, SNIPPET),
);

// Neither the string nor the block comment may end the block at its inner `%>`; the `//` after it
// is page text, and the one in `<%= … %>` is skipped as output.
test("comments that end before their block", () => {
  expectFindings("DLG044", '<% x = "%> // "; /* %> // */ %> // text <%= a // b %>', SNIPPET);
});

test.each([
  "<%{%><% x = 1; %><%}%>",
  "<b>a</b><%{ x = 1; }%>",
  "<%= x %>",
  "<%= a %>«<% x = 1; %>»<% y = 2; %>",
  '<%{%>«<% x = "%>"; /* %> */ %>»',
  "<% x = 1;",
])("snippets without a wrapper: %s", (marked) => void expectFindings("DLG045", marked, SNIPPET));

// Reading `input.Total` is fine, and in `rec.input` the name is a property, not the page's
// `input`.
test("page parameters are read only", () => {
  const marked = "«input.Total» = 5; «input.Total» += 1; total = input.Total; rec.input = 1;";
  expect(expectFindings("DLG046", marked, SCRIPT)[0]?.message).toMatch(
    /: `input.Total` is read-only; copy it into a local variable$/,
  );
});

// Once `rows = List()` has run, `rows` is a local.
test("page variables of type COLLECTION", () => {
  const options = { ...SCRIPT, pageVariables: { rows: "Collection", total: "INT" } };
  const marked = "rows.«add(x)»; input.rows.«remove(x)»; rows.put(k, v); total.add(1); k.keys();";
  const findings = expectFindings("DLG047", marked, options);
  expect(findings[1]?.message).toMatch(/: `input.rows` is a COLLECTION page variable; /);
  expectFindings("DLG047", "rows = List(); rows.add(x);", options);
  expectFindings("DLG047", "rows.add(x);", SCRIPT);
});
