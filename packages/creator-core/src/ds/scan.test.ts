/*
 * Checks how scanDs pairs brackets, how it skips strings, comments and given regions, and which
 * offsets it reports as mismatched or unterminated.
 */
import { expect, test } from "vitest";
import { scanDs } from "./scan.ts";

/** The pairs of brackets as offsets, and the offsets of those without a partner. */
function brackets(text: string): { pairs: number[][]; alone: number[] } {
  const { opens, closes, mismatches } = scanDs(text);
  const pairs = opens.map((open, index) => [open, closes[index] ?? -1]);
  return { pairs: pairs.filter(([, close]) => close !== -1), alone: mismatches };
}

// A closer looks past at most four openers: with four stray parentheses the braces still pair,
// with five every bracket stands alone.
test("a group pairs around a few stray brackets", () => {
  const cases: Record<string, [pairs: number[][], alone: number[]]> = {
    "{(}": [[[0, 2]], [1]],
    "(])": [[[0, 2]], [1]],
    "{((((}": [[[0, 5]], [1, 2, 3, 4]],
    "{(((((}": [[], [0, 1, 2, 3, 4, 5, 6]],
    '{"}"}': [[[0, 4]], []],
    "{/*/}*/}": [[[0, 7]], []],
    "{//}\n}": [[[0, 5]], []],
    '{/*"*/}': [[[0, 6]], []],
  };
  for (const [text, [pairs, alone]] of Object.entries(cases)) {
    expect(brackets(text), text).toEqual({ pairs, alone });
  }
});

test("a string or comment that never ends takes the rest", () => {
  expect(scanDs(String.raw`"a\\" (`).unterminated).toEqual([]);
  for (const text of [String.raw`("a\"(`, "(/* ("]) {
    expect(scanDs(text), text).toMatchObject({ unterminated: [1], mismatches: [0] });
  }
});

// The region from 2 up to 6 hides two closers and a quote that would otherwise open a string, so
// scanning resumes at offset 6.
test("a skipped region holds any brackets", () => {
  expect(scanDs('{ }}" {', [[2, 6]]).mismatches).toEqual([0, 6]);
  expect(scanDs('{ }}" }', [[2, 6]]).closes).toEqual([6]);
});
