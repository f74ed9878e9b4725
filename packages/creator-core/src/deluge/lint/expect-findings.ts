/** For tests of lint rules. */
import { expect } from "vitest";
import { LineIndex } from "../line-index.ts";
import { parseDelugeFull } from "../parse.ts";
import { delugeOfSnippet } from "../snippet-blocks.ts";
import type { LintDiagnostic, LintFix, LintOptions } from "./diagnostic.ts";
import { lintDeluge } from "./engine.ts";

/**
 * Lints a script in which « and » mark every place where the rule must report something,
 * and returns those findings. Each fix must leave code that parses as well as before.
 */
export function expectFindings(
  ruleId: string,
  marked: string,
  options: LintOptions = {},
): LintDiagnostic[] {
  const code = marked.replaceAll(/[«»]/g, "");
  const findings = lintDeluge(code, { throwOnRuleError: true, ...options }).filter(
    (diagnostic) => diagnostic.ruleId === ruleId,
  );
  expect(withMarks(code, findings)).toBe(marked);
  const errors = countErrors(code);
  for (const { fix } of findings) {
    if (fix) expect(countErrors(applyFix(code, fix))).toBeLessThanOrEqual(errors);
  }
  return findings;
}

/** Lints a marked script and compares it with its first finding's fix applied. */
export function expectFix(
  ruleId: string,
  marked: string,
  fixed: string | undefined,
  options: LintOptions = {},
): void {
  const fix = expectFindings(ruleId, marked, options)[0]?.fix;
  expect(fix && applyFix(marked.replaceAll(/[«»]/g, ""), fix)).toBe(fixed);
}

export function applyFix(code: string, fix: LintFix): string {
  let text = code;
  for (const edit of fix.edits.toSorted((a, b) => b.start - a.start)) {
    text = text.slice(0, edit.start) + edit.text + text.slice(edit.end);
  }
  return text;
}

function countErrors(code: string): number {
  return parseDelugeFull(delugeOfSnippet(code)).errors.length;
}

function withMarks(code: string, findings: readonly LintDiagnostic[]): string {
  const lines = new LineIndex(code);
  const marks = findings.flatMap((finding) => [
    { at: lines.lineStart(finding.line) + finding.column - 1, mark: "«" },
    { at: lines.lineStart(finding.endLine) + finding.endColumn - 1, mark: "»" },
  ]);
  let text = code;
  // From the end, so that earlier offsets hold; where two marks meet, the closing one comes first.
  for (const { at, mark } of marks.sort((a, b) => b.at - a.at || (a.mark < b.mark ? -1 : 1))) {
    text = text.slice(0, at) + mark + text.slice(at);
  }
  return text;
}
