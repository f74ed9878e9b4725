import { expect, test } from "vitest";
import {
  compactInner,
  countLines,
  decodeEscapes,
  dedentFollowing,
  parseList,
  put,
  splitTopLevel,
  unquote,
  utf8Length,
} from "./values.ts";

test("only a whole string is unquoted", () => {
  const cases: Record<string, string> = {
    ' "a \\"b\\"" ': 'a "b"',
    '"a" + "b"': '"a" + "b"',
    '"a\\"': '"a\\"',
    '"': '"',
    " a ": "a",
  };
  for (const [written, value] of Object.entries(cases)) expect(unquote(written)).toBe(value);
});

test("escapes that Creator doesn't know stay", () => {
  expect(decodeEscapes(String.raw`\u00e9\/\n\\n\u12\q` + "\\")).toBe(
    "é/\n\\n" + String.raw`\u12\q` + "\\",
  );
});

test("lists split at their own commas", () => {
  expect(splitTopLevel('"a,b",c(d,e), f')).toEqual(['"a,b"', "c(d,e)", "f"]);
  expect(splitTopLevel("a,")).toEqual(["a", ""]);
  expect(splitTopLevel(" ")).toEqual([]);
  expect(parseList('{ "a" , b }')).toEqual(["a", "b"]);
  expect(parseList("{ }")).toEqual([]);
});

test("texts lose the indent of the place where they stood", () => {
  expect(compactInner("\n\t a \n\n\tb\n\n")).toBe("a\n\nb");
  expect(dedentFollowing("a\n\t  b\n\t\tc\nd", "\t  ")).toBe("a\nb\n\tc\nd");
});

test("lengths count as files do", () => {
  for (const text of ["", "aé€😀", "\ud83d", "\ud83d\ud83d\ude00"]) {
    expect(utf8Length(text)).toBe(new TextEncoder().encode(text).length);
  }
  expect(["", "a", "a\n", "a\nb"].map(countLines)).toEqual([0, 1, 1, 2]);
});

test("a repeated key of a tree holds all values", () => {
  const tree = {};
  for (const value of ["1", "2", "3"]) put(tree, "constructor", value);
  put(tree, "__proto__", "4");
  expect(Object.entries(tree)).toEqual([
    ["constructor", ["1", "2", "3"]],
    ["__proto__", "4"],
  ]);
});
