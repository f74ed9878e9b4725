/** Rules on text: characters, escapes and regular expressions. */
import type { LintRule } from "../rule-context.ts";

export const TEXT_RULES: readonly LintRule[] = [];
