/** Rules on the shape of a script: that it parses, its function and signature, its returns. */
import { replacement } from "../fixes.ts";
import type { LintRule } from "../rule-context.ts";
import { foreign } from "../rule-factories.ts";

const noWhile = foreign(
  "DLG001",
  ["while", "do"],
  "use a bounded `for each` over a list and `break` when done",
);

const noCFor = foreign(
  "DLG002",
  ["c-for", "range-for"],
  "use `for each item in list` or `for each index i in list`",
);

const noSwitch = foreign(
  "DLG025",
  ["switch", "case"],
  "chain `if / else if`, or map keys to values with a Map",
);

const missingSemicolon: LintRule = {
  id: "DLG012",
  run(ctx) {
    for (const { kind, start, end } of ctx.parseErrors) {
      if (kind !== "missing-semicolon") continue;
      const detail = "add ';' at the end of the statement";
      const fix = replacement("Insert ';'", { start: end, end }, ";");
      ctx.report("DLG012", start, end, { detail, fix });
    }
  },
};

export const SCRIPT_SHAPE_RULES: readonly LintRule[] = [
  noWhile,
  noCFor,
  missingSemicolon,
  noSwitch,
];
