/*
 * Runs the script-shape rules over short Deluge scripts in which «…» marks the text that a finding
 * should cover; a script without marks expects no finding. `details` compares the wording of the
 * findings, while `expectFix` compares the script after a fix with the expected text. Most tables
 * hold one script per row, with null where the rule offers no fix.
 */
import { expect, test } from "vitest";
import { expectFindings, expectFix } from "../expect-findings.ts";

/**
 * Cuts the message after its first ": ", so that the tables hold only the detail and not the title
 * of the rule.
 */
function details(ruleId: string, marked: string): string[] {
  return expectFindings(ruleId, marked).map(({ message }) =>
    message.slice(message.indexOf(": ") + 2),
  );
}

test("syntax errors: every certain one, but only the first that is in doubt", () => {
  // The second `x = 5 y;` carries no mark, because one doubtful error has been reported by then.
  // The certain ones after it still count.
  const findings = expectFindings("DLG000", "x = 5 «y»;\nx = 5 y;\nx «=» ;\nf(«,»a);");
  expect(findings.map(({ severity }) => severity)).toEqual(["warning", "error", "error"]);
  expect(findings[0]?.message).toBe(
    "Syntax error: Unexpected 'y' (Torvel is not sure this is invalid; Creator's compiler decides)",
  );
  expect(findings[1]?.message).toBe("Syntax error: Missing value after assignment");
  // Twelve lines are wrong but only ten are marked, which pins the limit on reported errors.
  expect(expectFindings("DLG000", "x «=» ;\n".repeat(10) + "x = ;\n".repeat(2))).toHaveLength(10);
});

test("a bracket or text without its end is certain, whatever else it looks like", () => {
  for (const marked of ["x = f(a\n«y» = 2;", 'x = "a\ny = "b«"»;']) {
    expect(expectFindings("DLG000", marked)[0]?.severity).toBe("error");
  }
});

// The first four scripts have no marks: missing semicolons, curly quotes and a text that runs on
// past its backslash belong to other rules. The last two also hold a fault of their own, `f(,b)`,
// which must survive, once after a curly quote and once before the text that runs on.
test.each([
  "x = 5\ny = 6",
  "x = “Open the orders”; y = ‘it’；",
  "x = F[N == “a b”]; m = {“a”: “b c”};",
  'path = "C:\\";\nname = "x";\nif(a) { b = "y"; }\n',
  "x = “a”; y = f(«,»b);",
  'f(«,»b); path = "C:\\";',
])("syntax errors that another rule explains: %s", (marked) => {
  expectFindings("DLG000", marked);
});

// The last row has no function around the `throw` and gets the same advice as a void function.
test.each([
  ['int F() { «throw» "x"; }', "callers of this `int` function must handle the exception"],
  ['void F() { «throw» "x"; }', "uncaught exceptions fail the run"],
  ["«throw» e;", "uncaught exceptions fail the run"],
])("who must catch: %s", (marked, detail) => {
  expect(details("DLG003", marked)[0]).toContain(detail);
});

// The rows cover both layouts. A brace alone on its line gets the return on a new line above it; a
// brace that shares its line gets the return right before it and moves down. The value follows the
// return type: `0`, `""`, `Map()` or `false`.
test.each([
  [
    "int Orders.count(int a)\n{\n\tif(a > 0)\n\t{\n\t\treturn 1;\n\t}\n«}»",
    "`int Orders.count` — not every branch of the final if returns",
    "int Orders.count(int a)\n{\n\tif(a > 0)\n\t{\n\t\treturn 1;\n\t}\n\treturn 0;\n}",
  ],
  ["string F()\n{\n«}»", "`string F` — the body is empty", 'string F()\n{\n\treturn "";\n}'],
  [
    "map F() { try { return {}; } catch (e) { return {}; } «}»",
    "`map F` — returns inside try/catch are not enough",
    "map F() { try { return {}; } catch (e) { return {}; } return Map();\n}",
  ],
  [
    "bool F() { for each a in b { return true; }; «}»",
    "`bool F` — the function ends with a loop",
    "bool F() { for each a in b { return true; }; return false;\n}",
  ],
])("needs a return: %s", (marked, detail, fixed) => {
  expect(details("DLG004", marked)).toEqual([detail]);
  expectFix("DLG004", marked, fixed);
});

// In order: a `throw` counts as an end, a final `try` may end with a complete `if`, `VOID` is read
// without regard to case, and a body without its closing brace is left alone.
test.each([
  "int F(int a) { if(a > 0) { return 1; } else { throw a; } }",
  "int F(int a) { try { if(a > 0) { return 1; } else { return 2; } } catch (e) { info e; } }",
  "VOID F() { info 1; }",
  "int F() { info 1;",
])("returns enough: %s", (code) => void expectFindings("DLG004", code));

// The second and third rows differ in their blanks: where the comment alone separates `a` from
// `Total`, a space must take its place. The last two rows get no fix, since there the comment
// shares the statement's first line, or a text over two lines ends on that line.
test.each([
  [
    "if(a)\n{\n\tx = insert into Orders\n\t[\n\t\t«// new»\n\t\tStatus = a\n\t];\n}",
    "`insert into Orders [ … ]`",
    "if(a)\n{\n\t// new\n\tx = insert into Orders\n\t[\n\t\tStatus = a\n\t];\n}",
  ],
  [
    "update order\n[\n\tStatus = a  «/* b */» Total = c\n];",
    "`update … [ … ]`",
    "/* b */\nupdate order\n[\n\tStatus = a Total = c\n];",
  ],
  [
    "update order\n[\n\tStatus = a«/* b */»Total = c\n];",
    "`update … [ … ]`",
    "/* b */\nupdate order\n[\n\tStatus = a Total = c\n];",
  ],
  ["x = f(a,\n\tb «// c»\n);", "a multi-line call", "// c\nx = f(a,\n\tb\n);"],
  ["x = f(a, «/* b */»\n\tc);", "a multi-line call", null],
  ['x = "a\nb"; y = f(\n«/* b */» c);', "a multi-line call", null],
])("comments that Creator refuses: %s", (marked, what, fixed) => {
  expect(details("DLG005", marked)).toEqual([`comment inside ${what}`]);
  expectFix("DLG005", marked, fixed ?? undefined);
});

test("comments that Creator accepts", () => {
  expectFindings(
    "DLG005",
    "x = f(a /* b */, c); // d\nif(a) // e\n{ y = Orders[A == 1 /* f */]; }",
  );
});

// The second row shows that names are compared without regard to case, and that a differing number
// of parameters is what counts.
test.each([
  ['string F(int a, «string b = "x"») { return b; }', "parameter `b` has a default value"],
  ["void F(int a) { } void «f(int a, int b)» { }", "`f` is declared twice (no overloading)"],
])("fixed parameters: %s", (marked, detail) => expect(details("DLG019", marked)).toEqual([detail]));

// Moved lines take the indent of the first statement, or a tab in an empty body, and a byte order
// mark stays in front. A stray bracket before the signature leaves the finding without a fix.
test.each([
  ["«\n»void F()\n{\n}", "void F()\n{\n}"],
  [
    "«// a\r\n/* b\r\n c */\r\n»void F()\n{\n  x = 1;\n}",
    "void F()\n{\n  // a\n  /* b\n  c */\n  x = 1;\n}",
  ],
  ["«// a\n»int F() { return 1; }", "int F() {\n// a\n return 1; }"],
  ["\uFEFF«// a\n»void F()\n{\n}", "\uFEFFvoid F()\n{\n\t// a\n}"],
  ["«} // a\n»void F()\n{\n}", null],
])("the signature comes first: %s", (marked, fixed) =>
  expectFix("DLG020", marked, fixed ?? undefined),
);

test.each(["\uFEFFvoid F() { }", "  void F() { }", "x = 1;\nvoid F() { }"])(
  "nothing to move: %s",
  (code) => void expectFindings("DLG020", code),
);

// `list:datetime` stays unmarked, because the whole type is compared. The expected fix changes the
// return type only, as each finding has a fix of its own.
test("types of signatures", () => {
  const marked = "«Datetime» F(«datetime» d, list:datetime e) { return d; }";
  expect(details("DLG021", marked)).toEqual([
    "return type `datetime` → `date`",
    "parameter `d` typed `datetime` → `date`",
  ]);
  expectFix("DLG021", marked, "date F(datetime d, list:datetime e) { return d; }");
});

// A bracket that is still open makes the semicolon alone a wrong repair, so only the first row has
// a fix.
test.each([
  ["x = «5»\ny = 6;", "x = 5;\ny = 6;"],
  ["x = f(«a»\ny = 6;", null],
  ["x = {1, f(«a»", null],
])("ends the statement of %s", (marked, fixed) => expectFix("DLG012", marked, fixed ?? undefined));

test("functions stand alone", () => {
  // The function inside the namespace has no mark of its own; the namespace is what gets reported.
  expectFindings("DLG042", "«namespace» X { void f() { } }\nx = «function»(a) { return a; };");
  expectFindings("DLG042", "void f() { «void g(int a)» { } }");
});

// The header may be written in any case. A function on one line is exempt, and without the
// convention pack the rule is silent.
test("house style: a function begins with its update", () => {
  const options = { conventionPacks: ["house-style"] };
  expectFindings("HS002", "void «F(int a)»\n{\n\tinfo a;\n}", options);
  expectFindings("HS002", "void F(int a)\n{\n\t//torvel ai created: today\n\tinfo a;\n}", options);
  expectFindings("HS002", "void F(int a) { info a; }", options);
  expectFindings("HS002", "void F(int a)\n{\n\tinfo a;\n}");
});
