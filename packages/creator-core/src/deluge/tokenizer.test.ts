/*
 * Pins how script text is cut into tokens, how context decides the class of a word, and how a scan
 * carries its state to the next line. Two helpers flatten tokens into strings, so that a table row
 * holds a whole expectation, and `LineIndex` gives the positions to compare with.
 */
import { expect, test } from "vitest";
import { LineIndex } from "./line-index.ts";
import { isSignificant, scanDelugeToken, tokenizeDeluge } from "./tokenizer.ts";

/** The significant tokens as `type text`; comments and white space as their type alone. */
function shapes(text: string): string {
  return tokenizeDeluge(text)
    .filter((token) => token.type !== "whitespace")
    .map((token) => `${token.type}:${token.value}`)
    .join(" ");
}

test.each([
  ["1.2.3", "number:1.2 punctuation:. number:3"],
  [".5.3", "number:.5.3"],
  ["x.5", "identifier:x punctuation:. number:5"],
  ["1e5 5.", "number:1 identifier:e5 number:5 punctuation:."],
  ["/*/ x", "comment:/*/ x"],
  ["/**/x // y\r\nz", "comment:/**/ identifier:x comment:// y newline:\r\n identifier:z"],
  ['"a\\"', 'string:"a\\"'],
  ["'1-Jan' 'abc\n", "date:'1-Jan' invalid:' identifier:abc newline:\n"],
  ["a!=-b<>$", "identifier:a operator:!= operator:- identifier:b operator:< operator:> operator:$"],
  ["😀é\u00a0\u200b;", "invalid:😀 invalid:é punctuation:;"],
])("cuts %j", (text, expected) => {
  expect(shapes(text)).toBe(expected);
});

/** Marks the words of a script that aren't identifiers: k keyword, b builtin, t type. */
function marked(text: string): string {
  return tokenizeDeluge(text)
    .map(({ type, value }) =>
      type === "keyword" || type === "builtin" || type === "type" ? `${type[0]}·${value}` : value,
    )
    .join("");
}

// The same word changes class with its place: `info` is a builtin before a value, but a plain name
// when assigned or followed by a dot.
test.each([
  "b·zoho.b·adminuserid + b·input.Name + x.if",
  "b·info x; info = 1; info.y = 1;",
  "k·for k·each k·index i k·in rows",
  "in = 1; x = delete; k·Delete y; update = 2;",
  "F[a > 1] k·sort k·by Added_Time k·desc k·range k·from 1 k·to 10; sendmail_to: to: x",
  "t·string name; string(x); t·void f(list:t·string a)",
  "k·insert k·into F; insert(x); k·not k·in y; not(x)",
  "k·cancel k·submit; submit = 1; k·alert x; alert.y = 1",
  "r k·range /* c */ k·from 1; to = 2",
])("classifies %s", (expected) => {
  // Taking the marks out of a row gives its input, so each row is both script and expectation.
  expect(marked(expected.replaceAll(/[kbt]·/g, ""))).toBe(expected);
});

test("gives tokens after strings and comments their line and column", () => {
  const text = 'x = "a\r\nb\rc\n" + /* d\n */ y;\rz';
  const lines = new LineIndex(text);
  for (const token of tokenizeDeluge(text)) {
    expect({ line: token.line, column: token.column }).toEqual(lines.position(token.start));
  }
  expect(lines.position(text.indexOf("y"))).toEqual({ line: 5, column: 5 });
  expect(lines.lineCount).toBe(6);
  expect(text.slice(lines.lineStart(1), lines.lineEnd(1))).toBe('x = "a');
  expect(lines.lineEnd(99)).toBe(text.length);
});

test("covers any text without a gap and knows its positions", () => {
  const pieces = [
    '"',
    "'",
    "/*",
    "*/",
    "//",
    "\\",
    "\r",
    "\n",
    "a",
    ".5",
    " ",
    "{",
    "==",
    "\ud83d",
  ];
  // A fixed seed gives the same 300 texts on each run, so a failure can be repeated.
  let seed = 7;
  for (let round = 0; round < 300; round++) {
    let text = "";
    for (let i = 0; i < 30; i++) {
      seed = (seed * 48271) % 0x7fffffff;
      text += pieces[seed % pieces.length];
    }
    const tokens = tokenizeDeluge(text);
    expect(tokens.map((token) => token.value).join("")).toBe(text);
    // The last token's line is right only if the breaks before it were all counted.
    const last = tokens.findLast(isSignificant);
    if (last) expect(new LineIndex(text).lineOf(last.start)).toBe(last.line);
  }
});

test("scans line by line for a highlighter", () => {
  const line = 'x = "abc';
  const opened = scanDelugeToken(line, 4);
  expect(opened).toMatchObject({ type: "string", end: 8, mode: "string", unterminated: true });
  expect(scanDelugeToken('def" + 1', 0, opened.mode)).toMatchObject({ end: 4, mode: "code" });
  // The limit of 8 falls between `*` and `/`, so the comment is still open there.
  expect(scanDelugeToken("a /* b */", 2, "code", 8).mode).toBe("blockComment");
});
