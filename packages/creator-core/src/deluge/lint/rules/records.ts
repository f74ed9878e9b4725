/** Rules on records and loops over them. */
import type { LintRule } from "../rule-context.ts";

export const RECORD_RULES: readonly LintRule[] = [];
