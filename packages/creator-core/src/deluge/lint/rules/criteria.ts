/** Rules on fetches: their criteria, sorting and ranges. */
import type { LintRule } from "../rule-context.ts";

export const CRITERIA_RULES: readonly LintRule[] = [];
