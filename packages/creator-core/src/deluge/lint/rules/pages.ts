/** Rules on page scripts and HTML snippets. */
import type { LintRule } from "../rule-context.ts";

export const PAGE_RULES: readonly LintRule[] = [];
