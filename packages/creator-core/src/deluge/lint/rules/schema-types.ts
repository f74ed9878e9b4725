/** Rules on what the types of fields allow. */
import type { LintRule } from "../rule-context.ts";

export const SCHEMA_TYPE_RULES: readonly LintRule[] = [];
