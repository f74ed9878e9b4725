import { expect, test } from "vitest";
import { isClosedString, stringLiteralValue } from "./literals.ts";

test.each([
  [String.raw`"a\"b\tc"`, 'a"b\tc', true],
  [String.raw`"a\\nb\u0041"`, String.raw`a\\nb\u0041`, true],
  [String.raw`"open \" end`, 'open " end', false],
  [String.raw`"\"`, "\\", false],
  [String.raw`"\\"`, String.raw`\\`, true],
  ['""', "", true],
  ['"', "", false],
])("reads %s", (raw, value, closed) => {
  expect(stringLiteralValue(raw)).toBe(value);
  expect(isClosedString(raw)).toBe(closed);
});
