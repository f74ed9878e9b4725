import { expect, test } from "vitest";
import { splitCodeRuns } from "./code-runs.ts";
import { highlightCode, tokenizeForPreview } from "./highlight.ts";

test("names of code are found in prose", () => {
  const marked = (text: string) =>
    splitCodeRuns(text)
      .map((run) => (run.code ? `[${run.text}]` : run.text))
      .join("");
  const cases: [text: string, marked: string][] = [
    [
      "Use zoho.crm.getRecords, not MAX_ROWS (DLG025).",
      "Use [zoho.crm.getRecords], not [MAX_ROWS] ([DLG025]).",
    ],
    ["Ends with a.b. Then order_Id", "Ends with [a.b]. Then [order_Id]"],
    ['Say "hello there" to order_id', 'Say ["hello there"] to order_id'],
    [`"${"x".repeat(81)}"`, `"${"x".repeat(81)}"`],
    ["", ""],
  ];
  for (const [text, expected] of cases) expect(marked(text)).toBe(expected);
});

test("a piece of code is cut into tokens without losing a character", () => {
  const tokens = (text: string) => tokenizeForPreview(text).map(({ type, value }) => [value, type]);
  expect(tokens("12abc")).toEqual([
    ["1", "invalid"],
    ["2", "invalid"],
    ["abc", "identifier"],
  ]);
  expect(tokens("1.5")).toEqual([["1.5", "number"]]);
  expect(tokens("a /* b").at(-1)).toEqual(["/* b", "comment"]);
  expect(tokens('"open\nreturn')).toEqual([
    ['"open', "string"],
    ["\n", "whitespace"],
    ["return", "keyword"],
  ]);
  const odd = "x+=1 && 'a\\'b' 😀\r\n\u2028#";
  expect(
    tokenizeForPreview(odd)
      .map(({ value }) => value)
      .join(""),
  ).toBe(odd);
});

test("names are coloured by what stands beside them", () => {
  const cases: [code: string, name: string, cls: string][] = [
    ["insert into Orders", "Orders", "form"],
    ["Orders[ID == 1]", "Orders", "form"],
    ["orders[0]", "orders", "identifier"],
    ["x.myMethod(", "myMethod", "call"],
    ["x.toUpperCase(", "toUpperCase", "builtin"],
    ["fn /* note */ (", "fn", "identifier"],
    ["return true", "true", "number"],
  ];
  for (const [code, name, cls] of cases) {
    expect(highlightCode(code).find(({ text }) => text === name)?.cls, code).toBe(cls);
  }
});
