/** Rules on calls that Deluge knows under another name, or not at all. */
import type { LintRule } from "../rule-context.ts";
import { methodRule } from "../rule-factories.ts";
import { DATE_FIXES, MISSING_DATE_METHODS } from "../word-sets.ts";

const noSplit = methodRule(
  "DLG006",
  { split: "toList" },
  () => "`text.toList(separator)` splits text",
);

const noSuchDateMethod = methodRule(
  "DLG008",
  Object.fromEntries([...MISSING_DATE_METHODS].map((name) => [name, null])),
  (written) => `\`${written}()\` does not exist in Deluge`,
);

const dateSpelling = methodRule(
  "DLG015",
  DATE_FIXES,
  (written, spelling) => `\`${written}\` → \`${spelling}\``,
);

export const CALL_RULES: readonly LintRule[] = [noSplit, noSuchDateMethod, dateSpelling];
