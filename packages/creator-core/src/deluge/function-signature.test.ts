/*
 * Runs a table of texts through the signature finder and compares the reported line alone.
 */
import { expect, test } from "vitest";
import { functionSignatureOf } from "./function-signature.ts";

test("a signature is found below comments, but not below a statement", () => {
  const cases: [string, number | null][] = [
    ["\ufeff// one\r\n// two\r\n\r\nvoid Orders.Close(int id)\r\n{", 4],
    ["/* a\n b */\nvoid A()", 3],
    ["/* a\n b */ void A()", 2],
    ["/* a */\nvoid A()", 2],
    ["info 1;\nvoid A()", null],
    ["/* never closed\nvoid A()", null],
    ["", null],
  ];
  // A null result gives undefined here, which `toBe` would not accept for the table's null.
  for (const [code, line] of cases) expect(functionSignatureOf(code)?.line ?? null).toBe(line);
});
