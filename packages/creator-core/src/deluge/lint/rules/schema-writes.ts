/** Rules on writing records, and on what the application does around a write. */
import type { LintRule } from "../rule-context.ts";

export const SCHEMA_WRITE_RULES: readonly LintRule[] = [];
