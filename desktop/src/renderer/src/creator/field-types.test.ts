import { expect, test } from "vitest";
import { fieldTypeDisplayLabel } from "./field-types.ts";

test("field types read as in Creator's builder", () => {
  const cases = {
    USD: "Currency (USD)",
    usd: "Usd",
    MULTI_LOOKUP: "Lookup (multi)",
    "decision-box_two": "Decision Box Two",
    datetime: "Date-Time",
    constructor: "Constructor",
  };
  for (const [type, label] of Object.entries(cases)) {
    expect(fieldTypeDisplayLabel({ type })).toBe(label);
  }
  expect(fieldTypeDisplayLabel({ type: "picklist", lookup: { multi: true } })).toBe(
    "Lookup (multi)",
  );
});
