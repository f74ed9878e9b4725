/**
 * The catalogue of lint rules: what each rule is called and what it teaches.
 * The rows live in `catalog.json`, in ascending order of their ids.
 */
import rows from "./catalog.json" with { type: "json" };
import type { LintSeverity } from "./diagnostic.ts";

export interface LintCatalogRow {
  id: string;
  /** The rule's short name, unique too. */
  slug: string;
  /** Opens every message of the rule. */
  title: string;
  severity: LintSeverity;
  category: string;
  description: string;
  /** Code that the rule reports, and the same code put right. */
  bad: string;
  good: string;
  confidence: "verified" | "observed";
  unverified: boolean;
  /** How the rule finds the problem. */
  detection: string;
  needsSchema: boolean;
  source: readonly string[];
  /** Topic and rules of the knowledge pack that explain more. */
  topic: string;
  kp: readonly string[];
  docs: readonly string[];
  /** What the quick fix does. */
  autofix?: string;
}

export const LINT_CATALOG = rows as readonly LintCatalogRow[];
