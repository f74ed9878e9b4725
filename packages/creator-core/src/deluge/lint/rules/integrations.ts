/** Rules on what leaves the application: logs, mails and web requests. */
import type { LintRule } from "../rule-context.ts";

export const INTEGRATION_RULES: readonly LintRule[] = [];
