/** Rules on credentials in code. */
import type { LintRule } from "../rule-context.ts";

export const SECURITY_RULES: readonly LintRule[] = [];
