/*
 * Runs matchAnchors over small made-up lines, whose # and @ marks are first spelled out as full
 * placeholders, and compares both the map and the list of unmatched ones.
 */
import { expect, test } from "vitest";
import { matchAnchors } from "./placeholder-anchors.ts";

/** Writes `#1` for the first placeholder of the file, `@1` for this installation's. */
const code = (text: string) =>
  text.replace(
    /([#@])(\d)/g,
    (_match, side: string, digit: string) =>
      `TORVEL_SECRET_${(side === "#" ? "a" : "b").repeat(7)}${digit}`,
  );

test.each([
  ["the same line", ["key = #1;"], "x;\n\tkey = @5;\nkey = @5;", { "#1": "@5" }],
  ["two in one line", ["f(#1, #2);"], "f(@3, @4);", { "#1": "@3", "#2": "@4" }],
  ["two lines here that differ", ["key = #1;"], "key = @5;\nkey = @6;", {}],
  ["two lines there that differ", ["key = #1;", "key = #2;"], "key = @5;", {}],
  ["lines that disagree", ["a = #1;", "b = #1;"], "a = @5;\nb = @6;", {}],
  ["lines that agree", ["a = #1;", "b = #1;"], "a = @5;\nb = @5;", { "#1": "@5" }],
  ["a component that isn't here", ["a = #1;"], null, {}],
])("%s", (_title, lines, live, expected: Record<string, string>) => {
  const { map, unmatched } = matchAnchors([{ qname: "fn:f", lines: lines.map(code) }], () =>
    live === null ? null : code(live),
  );
  expect(Object.fromEntries(map)).toEqual(
    Object.fromEntries(Object.entries(expected).map((pair) => pair.map(code))),
  );
  // Unmatched ones are worked out, not listed: the # marks of the lines, once each in order of
  // appearance, less those expected in the map.
  const all = new Set(lines.flatMap((line) => line.match(/#\d/g) ?? []));
  expect(unmatched).toEqual([...all].filter((name) => !(name in expected)).map(code));
});
