/** Rules on operators: what Deluge lacks, and what Creator reads otherwise than it looks. */
import type { LintRule } from "../rule-context.ts";

export const EXPRESSION_RULES: readonly LintRule[] = [];
