/**
 * All lint rules. To add one:
 *
 * 1. Write it in the file of its subject under `rules/`, as a `LintRule`, and add it to the list that
 *    the file exports. This file stays as it is: it joins the lists, and takes the house rules
 *    (those of `CONVENTION_META`) out of them.
 * 2. Fill its row in `catalog.json`. A test lints both examples of every rule that exists:
 *    `bad` must trip the rule, `good` must not.
 * 3. Test it beside its file: `expectFindings("DLG006", "x = «a.split(\",\")»;")` from
 *    `expect-findings.ts` marks where the finding must lie.
 */
import { LINT_CATALOG, type LintCatalogRow } from "./catalog.ts";
import type { LintOptions, LintSeverity, ScriptKind } from "./diagnostic.ts";
import type { LintRule } from "./rule-context.ts";
import { CALL_RULES } from "./rules/calls.ts";
import { CRITERIA_RULES } from "./rules/criteria.ts";
import { EXPRESSION_RULES } from "./rules/expressions.ts";
import { INTEGRATION_RULES } from "./rules/integrations.ts";
import { METHOD_RULES } from "./rules/methods.ts";
import { PAGE_RULES } from "./rules/pages.ts";
import { RECORD_RULES } from "./rules/records.ts";
import { SCHEMA_NAME_RULES } from "./rules/schema-names.ts";
import { SCHEMA_TYPE_RULES } from "./rules/schema-types.ts";
import { SCHEMA_WRITE_RULES } from "./rules/schema-writes.ts";
import { SCRIPT_SHAPE_RULES } from "./rules/script-shape.ts";
import { SECURITY_RULES } from "./rules/security.ts";
import { TEXT_RULES } from "./rules/text.ts";
import { calibratedSeverity } from "./severity.ts";

export interface RuleMeta {
  id: string;
  title: string;
  severity: LintSeverity;
  /** Where the knowledge pack explains the rule; the house rules have no place there. */
  kp?: readonly string[];
  topic?: string;
}

export interface ConventionMeta extends RuleMeta {
  pack: string;
  description: string;
}

/** House rules, which run only for projects that follow their pack. */
export const CONVENTION_META: Readonly<Record<string, ConventionMeta>> = {
  HS001: {
    id: "HS001",
    pack: "house-style",
    title: "Criteria variables end with _param / _input / _value / _filter / _search",
    severity: "warning",
    description:
      "A variable with such an ending can't share its name with a field, so Creator can't read it as the field inside Form[…].",
  },
  HS002: {
    id: "HS002",
    pack: "house-style",
    title: "First line of the body is a `// Torvel AI Updated: <time>` header",
    severity: "info",
    description: "The first line inside a function says when it was last updated.",
  },
};

/** Rules outside the catalogue, which is also what the knowledge pack teaches. */
export const INTERNAL_RULE_META: Readonly<Record<string, RuleMeta & { description: string }>> = {
  DLG127: {
    id: "DLG127",
    title: "Secret placeholder would reach Creator unrehydrated",
    severity: "error",
    description:
      "A TORVEL_SECRET_ placeholder in code bound for Creator must be turned back into the secret of this component, or Creator would store the placeholder instead.",
  },
};

const RULES: readonly LintRule[] = [
  ...SCRIPT_SHAPE_RULES,
  ...CALL_RULES,
  ...TEXT_RULES,
  ...METHOD_RULES,
  ...EXPRESSION_RULES,
  ...CRITERIA_RULES,
  ...RECORD_RULES,
  ...INTEGRATION_RULES,
  ...PAGE_RULES,
  ...SCHEMA_NAME_RULES,
  ...SCHEMA_TYPE_RULES,
  ...SCHEMA_WRITE_RULES,
  ...SECURITY_RULES,
];

export const ALL_RULES = RULES.filter((rule) => !(rule.id in CONVENTION_META));

export const CONVENTION_RULES = RULES.filter((rule) => rule.id in CONVENTION_META);

const META_BY_ID: ReadonlyMap<string, RuleMeta> = new Map(
  [
    ...Object.values(CONVENTION_META),
    ...Object.values(INTERNAL_RULE_META),
    ...LINT_CATALOG.map(catalogMeta),
  ].map((meta) => [meta.id, meta]),
);

/** A rule's title, severity and knowledge; null for an unknown id. */
export function metaOf(id: string): RuleMeta | null {
  return META_BY_ID.get(id) ?? null;
}

function catalogMeta({ id, title, severity, kp, topic }: LintCatalogRow): RuleMeta {
  return { id, title, severity: calibratedSeverity(id, severity), kp, topic };
}

/** The kind of a script whose caller may not have named it. */
export function resolveContext(options: LintOptions, hasFunction: boolean): ScriptKind {
  return options.context ?? (hasFunction ? "function" : "unknown");
}
