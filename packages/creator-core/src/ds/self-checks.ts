/**
 * Compares a parsed model with the text it came from, by other means than the parsers': counting
 * lines that look like headers, writing the functions again, looking for what never closes. An error
 * here keeps a model that may have lost something from replacing the mirror.
 */
import type { AppModel, DsFunction } from "../model/app-model.ts";
import type { DsDiagnostic, DsDiagnosticCode, DsSeverity } from "../model/parse-result.ts";
import { BODY_INDENT, isFramedSignature, SIGNATURE_INDENT } from "./parse-functions.ts";

export interface SelfCheckInput {
  text: string;
  model: AppModel;
  diagnostics: DsDiagnostic[];
  /** Lines of brackets without a partner, ascending. */
  mismatchLines: number[];
  /** Lines where a string or block comment opens that never ends. */
  unterminatedLines: number[];
  deluge: {
    /** The block stood in Creator's frame; otherwise its brackets were paired like any others. */
    located: boolean;
    /** The text of the last block read, null when the export has none. */
    blockText: string | null;
    signatureLines: number;
  };
  /** The whole text of each of these sections that was read. */
  sections: { name: CountedSection; text: string }[];
}

export type CountedSection = "forms" | "reports" | "pages";

/** A header on a line of its own, and the brace that the next line with text begins. */
const BLOCK_HEADERS: Readonly<Record<CountedSection, RegExp>> = {
  forms: /^[ \t]*form[ \t]+\w+[ \t]*\n(?:[ \t]*\n)*[ \t]*\{[ \t]*$/gm,
  reports:
    /^[ \t]*(?:default[ \t]+)?[A-Za-z_][\w-]*[ \t]+\w+[ \t]*\n(?:[ \t]*\n)*[ \t]*\{[ \t]*$/gm,
  pages: /^[ \t]*page[ \t]+\w+.*\n(?:[ \t]*\n)*[ \t]*\{[ \t]*$/gm,
};

const COUNT_CODES = { forms: "form_count", reports: "report_count", pages: "page_count" } as const;

export function runSelfChecks(input: SelfCheckInput): void {
  const { text, model, diagnostics, deluge, mismatchLines, unterminatedLines } = input;
  const report = (
    severity: DsSeverity,
    code: DsDiagnosticCode,
    message: string,
    line?: number,
  ): void => {
    diagnostics.push({ severity, code, message, ...(line !== undefined && { line }) });
  };

  if (unterminatedLines.length > 0) {
    const message = `${unterminatedLines.length} unterminated string or block comment(s)`;
    report("error", "unterminated", message, unterminatedLines[0]);
  }
  if (mismatchLines.length > 0) {
    const message = `${mismatchLines.length} unmatched bracket(s)`;
    report("warning", "bracket_mismatch", message, mismatchLines[0]);
  }
  checkFunctions(text, model.functions, deluge, report);

  for (const { name, text: section } of input.sections) {
    const headers = section.match(BLOCK_HEADERS[name])?.length ?? 0;
    const parsed = model[name].length;
    if (headers === parsed) continue;
    const kind = name.slice(0, -1);
    report("error", COUNT_CODES[name], `${name}: ${headers} ${kind} headers but ${parsed} parsed`);
  }
  for (const [kind, name] of repeatedNames(model)) {
    report("warning", "duplicate_name", `Duplicate ${kind} name: ${name}`);
  }
  for (const page of model.pages) {
    if (page.zml === "" || /^\s*<zml[\s>]/.test(page.zml)) continue;
    const message = `Page ${page.linkName}: Content does not decode to <zml>`;
    report("warning", "page_content", message);
  }
}

function checkFunctions(
  text: string,
  functions: DsFunction[],
  { located, blockText, signatureLines }: SelfCheckInput["deluge"],
  report: (severity: DsSeverity, code: DsDiagnosticCode, message: string) => void,
): void {
  const inText = countFramedSignatures(text);
  if (blockText === null) {
    if (inText === 0) return;
    const message =
      "Function signature lines exist but no `functions { Deluge { … } }` block was parsed";
    report("error", "functions_missing", message);
    return;
  }
  if (signatureLines !== functions.length) {
    const message = `Found ${signatureLines} signature lines but split ${functions.length} functions`;
    report("error", "function_count", message);
  }
  if (!located) {
    const message = "Deluge block was not located line-wise; scanned with brackets instead";
    report("warning", "deluge_region", message);
  }
  if (inText !== signatureLines) {
    const message = `${inText} signature-like lines in the file vs ${signatureLines} in the Deluge block`;
    report("warning", "function_count_global", message);
  }
  if (!roundTripsFunctions(blockText, functions)) {
    const message = "Re-rendering the parsed functions does not reproduce the Deluge block";
    report("error", "functions_roundtrip", message);
  }
}

function countFramedSignatures(text: string): number {
  let count = 0;
  let start = text.startsWith(SIGNATURE_INDENT) ? 0 : nextFramedLine(text, 0);
  while (start >= 0) {
    const end = text.indexOf("\n", start);
    if (isFramedSignature(text.slice(start, end < 0 ? text.length : end))) count += 1;
    start = nextFramedLine(text, start);
  }
  return count;
}

function nextFramedLine(text: string, from: number): number {
  const lineFeed = text.indexOf(`\n${SIGNATURE_INDENT}`, from);
  return lineFeed < 0 ? -1 : lineFeed + 1;
}

/** Whether the functions, written again, give the block's text but for white space at line ends. */
export function roundTripsFunctions(blockText: string, functions: readonly DsFunction[]): boolean {
  // Nearly every export is the same to the letter, and then no line needs a look of its own.
  let end = 0;
  const isExact = functions.every(({ code }) => {
    const written = `\n${SIGNATURE_INDENT}${code.replaceAll("\n", `\n${BODY_INDENT}`)}`;
    const start = end;
    end += written.length;
    return blockText.startsWith(written, start);
  });
  if (isExact && blockText.slice(end).trim() === "") return true;

  const trimmedLines = (text: string) =>
    text
      .trim()
      .split("\n")
      .map((line) => line.trim());
  const expected = trimmedLines(blockText);
  const actual = trimmedLines(functions.map(({ code }) => code).join("\n"));
  return (
    actual.length === expected.length && actual.every((line, index) => line === expected[index])
  );
}

/** Names that occur again within their kind, as written where they are met again. */
function* repeatedNames(model: AppModel): Generator<[kind: string, name: string]> {
  const lower = (name: string) => name.toLowerCase();
  const exact = (name: string) => name;
  const kinds: [string, string[], (name: string) => string][] = [
    ["function", model.functions.map((fn) => fn.qname), lower],
    ["form", model.forms.map((form) => form.linkName), lower],
    ["report", model.reports.map((report) => report.linkName), lower],
    ["page", model.pages.map((page) => page.linkName), lower],
    ["workflow", model.workflows.map((workflow) => workflow.linkName), exact],
    ["schedule", model.schedules.map((schedule) => schedule.linkName), exact],
    ["action", model.actions.map((action) => action.linkName), exact],
  ];
  for (const [kind, names, keyOf] of kinds) {
    const seen = new Set<string>();
    for (const name of names) {
      if (seen.has(keyOf(name))) yield [kind, name];
      seen.add(keyOf(name));
    }
  }
}
