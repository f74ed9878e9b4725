/** Rules on built-in methods: which exist, and which surprise. */
import type { LintRule } from "../rule-context.ts";

export const METHOD_RULES: readonly LintRule[] = [];
