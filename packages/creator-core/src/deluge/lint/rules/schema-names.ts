/** Rules on the application's own names: forms, fields and functions. */
import type { LintRule } from "../rule-context.ts";

export const SCHEMA_NAME_RULES: readonly LintRule[] = [];
