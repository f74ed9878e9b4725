/** Runs the lint rules over one script. A pure function: the editor, workers and services share it. */
import { parseDelugeFull, type DelugeParseResult } from "../parse.ts";
import { tokenizeDeluge } from "../tokenizer.ts";
import type { LintDiagnostic, LintOptions, LintSeverity, ScriptKind } from "./diagnostic.ts";
import {
  ALL_RULES,
  CONVENTION_META,
  CONVENTION_RULES,
  metaOf,
  resolveContext,
} from "./registry.ts";
import { type LintRule, RuleContext, type RuleFacts } from "./rule-context.ts";
import { savedCodeSeverity, severityRank } from "./severity.ts";

const DEFAULT_KINDS: readonly ScriptKind[] = [
  "function",
  "workflow",
  "schedule",
  "action",
  "page_script",
  "unknown",
];

/** Rules that read characters and tokens, so that code which doesn't parse can't mislead them. */
const LEXICAL_RULES: ReadonlySet<string> = new Set([
  "DLG000",
  "DLG011",
  "DLG012",
  "DLG016",
  "DLG017",
  "DLG031",
  "DLG043",
  "DLG044",
  "DLG045",
  "DLG060",
  "DLG067",
  "DLG112",
  "DLG127",
]);

const RULES: readonly LintRule[] = [...ALL_RULES, ...CONVENTION_RULES];

/** The findings in the order of the script. Any text gives an answer; a failing rule is left out. */
export function lintDeluge(code: unknown, options: LintOptions = {}): LintDiagnostic[] {
  const text = typeof code === "string" ? code : "";
  const parsed = parseAnything(text);
  const hasFunction = parsed.program.body.some((statement) => statement.type === "FunctionDecl");
  const kind = resolveContext(options, hasFunction);
  const factsOf = ruleFacts(options);
  const ctx = new RuleContext(text, kind, options, parsed, factsOf);
  for (const rule of RULES) {
    if (!(rule.contexts ?? DEFAULT_KINDS).includes(kind)) continue;
    if (rule.needsSchema && !options.schema) continue;
    if (factsOf(rule.id).severity !== "off") runRule(rule, ctx, options);
  }
  return inOrder(withoutEchoes(ctx));
}

/** Code nested too deeply for the stack counts as code that doesn't parse. */
function parseAnything(text: string): DelugeParseResult {
  try {
    return parseDelugeFull(text);
  } catch {
    const tokens = tokenizeDeluge(text);
    const message = "This code is nested too deeply to read.";
    const comments = tokens.filter((token) => token.type === "comment");
    const at = { line: 1, column: 1, start: 0, end: 0 };
    return {
      ...parseDelugeFull(""),
      errors: [{ kind: "syntax", message, ...at, certain: true }],
      tokens,
      comments,
    };
  }
}

function runRule(rule: LintRule, ctx: RuleContext, options: LintOptions): void {
  try {
    rule.run(ctx);
  } catch (error) {
    // A wrong rule must not take the findings of the others with it.
    if (options.throwOnRuleError) throw error;
  }
}

/** What holds for the rules in every run without settings of its own. */
const DRAFT_FACTS = new Map<string, RuleFacts>();
const SAVED_CODE_FACTS = new Map<string, RuleFacts>();

/** Settles title and severity of each rule once. */
function ruleFacts(options: LintOptions): (id: string) => RuleFacts {
  const packs = new Set(options.conventionPacks?.map((key) => key.trim().toLowerCase()));
  const usual = options.saved ? SAVED_CODE_FACTS : DRAFT_FACTS;
  const known = options.rules || packs.size > 0 ? new Map<string, RuleFacts>() : usual;
  return (id) => {
    let facts = known.get(id);
    if (!facts) {
      const meta = metaOf(id);
      const topic = meta?.topic && `topic:${meta.topic}`;
      facts = {
        title: meta?.title ?? id,
        severity: severityOf(id, options, packs),
        knowledgeRef: meta?.kp?.[0] ?? topic,
      };
      known.set(id, facts);
    }
    return facts;
  };
}

function severityOf(
  id: string,
  options: LintOptions,
  packs: ReadonlySet<string>,
): LintSeverity | "off" {
  const override = options.rules?.[id];
  if (override) return override;
  const convention = CONVENTION_META[id];
  if (convention) return packs.has(convention.pack) ? convention.severity : "off";
  const severity = metaOf(id)?.severity ?? "warning";
  return options.saved ? savedCodeSeverity(id, severity) : severity;
}

/** Drops repeated findings, and those that a syntax error on their line may have caused. */
function withoutEchoes(ctx: RuleContext): LintDiagnostic[] {
  const brokenLines = new Set<number>();
  for (const error of ctx.parseErrors) {
    if (error.kind === "syntax" || error.kind === "invalid-char") brokenLines.add(error.line);
  }
  const seen = new Set<string>();
  return ctx.diagnostics.filter(({ ruleId, line, column }) => {
    if (brokenLines.has(line) && !LEXICAL_RULES.has(ruleId)) return false;
    const key = `${ruleId}:${line}:${column}`;
    return !seen.has(key) && seen.add(key);
  });
}

function inOrder(diagnostics: LintDiagnostic[]): LintDiagnostic[] {
  return diagnostics.sort(
    (a, b) =>
      a.line - b.line ||
      a.column - b.column ||
      severityRank(b.severity) - severityRank(a.severity) ||
      (a.ruleId < b.ruleId ? -1 : 1),
  );
}
