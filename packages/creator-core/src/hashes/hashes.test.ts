/*
 * Pins down the digests and the ways of comparing code that are built on them. The digests are
 * held against the platform's own, and the canonical hash against a digest of its tokens written
 * out by hand. The other tests feed in pairs that differ in blanks, comments or letter case, and
 * fix which differences count for which comparison.
 */
import { expect, test } from "vitest";
import {
  canonicalHash,
  canonicalTokens,
  creatorCanonicalize,
  sameTokens,
  savedSourceHash,
} from "./canonical-code.ts";
import { sha1Hex, sha256Hex } from "./digests.ts";

async function platformDigest(algorithm: string, text: string): Promise<string> {
  const digest = await crypto.subtle.digest(algorithm, new TextEncoder().encode(text));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

test("digests agree with the platform's, at each length around a block's end", async () => {
  // Each "é" is one character but two bytes, so a digest that took the text's length for its byte
  // count would fail here.
  const texts = Array.from(
    { length: 130 },
    (_, length) => "é".repeat(length % 3) + "a".repeat(length),
  );
  // The lone surrogate has no UTF-8 form; TextEncoder writes U+FFFD for it on both sides. The long
  // text runs through 1562 whole blocks and leaves 32 bytes.
  for (const text of [...texts, "😀 \ud800 \r\n", "x".repeat(100_000)]) {
    expect(sha1Hex(text)).toBe(await platformDigest("SHA-1", text));
    expect(sha256Hex(text)).toBe(await platformDigest("SHA-256", text));
  }
});

test("writes each token with its length", () => {
  expect(canonicalHash('Info "a";')).toBe(sha1Hex('4:info3:"a"1:;'));
  // Lengths count UTF-16 units: the emoji is two, and its quotes make four.
  expect(canonicalHash('x="😀"')).toBe(sha1Hex('1:x1:=4:"😀"'));
  expect(canonicalHash(undefined)).toBe(sha1Hex(""));
});

test.each([
  ["IF (x == 1) { return; }", "if(x==1)\r\n{\n\treturn;\n}", true],
  ["x = Zoho.loginuser;", "x = zoho.loginuser;", true],
  ["x = zoho.currentDate;", "x = zoho.currentdate;", false],
  ["x = 1", "x = 1;", false],
  ["/* a \n   b */ // c \u00a0", "\ufeff/* a\nb */ // c", true],
  ["// a", "// b", false],
])("%j is the same code as %j: %s", (a, b, same) => {
  expect(canonicalHash(a) === canonicalHash(b)).toBe(same);
});

test("a saved source ignores line ends and blanks at the end of lines only", () => {
  const hash = savedSourceHash("a\n\n\tb");
  // A lone carriage return ends a line too, so this reads as "a", an empty line and a tab with
  // "b". The tab stays, as blanks at a line's start count.
  expect(savedSourceHash("\ufeffa \u00a0\r\n \r\tb\u00a0\n")).toBe(hash);
  expect(savedSourceHash("a\n\n  b")).not.toBe(hash);
  expect(savedSourceHash("  ")).toBe(sha256Hex(""));
});

test("light comparison ignores comments and keeps case", () => {
  expect(sameTokens("if(a) /* x */ b", "if (a) // y\n b")).toBe(true);
  expect(sameTokens("if(a)", "If(a)")).toBe(false);
  expect(sameTokens('x = "a  b"', 'x = "a b"')).toBe(false);
});

test("stores code in Creator's layout", () => {
  const typed = `void f(int a, int b)  
{
      x = list(1, 2);  // a, b

    if (x == "a, b")
    {
        for each r in rows
    }
    try
    {
    } catch(e)
    url: "x"
    headers:  m
    /* kept

    a, b */
    insert into Orders
    [
        Name = "x, 
 y, z"
    ]
    input.Status = "Done";
}`;
  // Four leading blanks become one tab, and the two left over stay. Blank lines go, except within
  // a comment, and text in quotes keeps its blanks and line breaks.
  expect(creatorCanonicalize(typed).split("\n")).toEqual([
    "void f(int a, int b)",
    "{",
    "\t  x = list(1,2);  // a, b",
    '\tif(x == "a, b")',
    "\t{",
    "\t\tfor each  r in rows",
    "\t}",
    "\ttry ",
    "\t{",
    "\t} catch (e)",
    '\turl :"x"',
    "\theaders:m",
    "\t/* kept",
    "",
    "\ta, b */",
    "\tinsert into Orders",
    "\t[",
    '\t\tName="x, ',
    ' y, z"',
    "\t]",
    '\tinput.Status="Done";',
    "}",
  ]);
});

test("canonical tokens keep everything but white space", () => {
  expect(canonicalTokens("List:STRING a = {'1-Jan'};")).toEqual([
    "List",
    ":",
    "string",
    "a",
    "=",
    "{",
    "'1-Jan'",
    "}",
    ";",
  ]);
});
