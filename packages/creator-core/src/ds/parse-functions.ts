/**
 * Reads the Deluge functions of an export. Creator writes them line by line in a fixed frame:
 *
 * - a signature behind four tabs and one blank;
 * - the lines of the body behind seventeen blanks each, blank lines too.
 *
 * So they are cut at lines, never at brackets: a function may hold any brackets in its strings.
 */
import { splitFunctionQname } from "../components/qualified-names.ts";
import type { AppModel, DsFunction, DsFunctionParam } from "../model/app-model.ts";
import type { DsDiagnostic } from "../model/parse-result.ts";
import type { DsRegion } from "./scan.ts";
import { splitTopLevel } from "./values.ts";

export const BODY_INDENT = " ".repeat(17);
export const SIGNATURE_INDENT = "\t\t\t\t ";

const SIGNATURE = /^\t{4} (\S+) (\w+(?:\.\w+)?)\((.*)\)$/;
const LENIENT_SIGNATURE = /^[ \t]*(\S+)[ \t]+(\w+(?:\.\w+)*)[ \t]*\((.*)\)[ \t]*$/;
const REGION_HEADER =
  /^[ \t]*functions[ \t]*\n[ \t]*\{[ \t]*\n[ \t]*Deluge[ \t]*\n[ \t]*\{[ \t]*\n/m;
const CLOSING_LINE = /^[ \t]*\}[ \t]*$/;
const FRAMED_BODY = /^\{[ \t]*\n(?:[^]*\n)?\}[ \t]*$/;
/** The body does nothing but return an empty collection: Creator left out the real one. */
const STUB_BODY =
  /^\{[ \t]*\n\s*return[ \t]+collection[ \t]*\([ \t]*\)[ \t]*;[ \t]*\n\s*\}[ \t]*$/i;

const BUILTIN_PARAM_TYPES: ReadonlySet<string> = new Set([
  "int",
  "bigint",
  "long",
  "string",
  "text",
  "list",
  "map",
  "bool",
  "boolean",
  "date",
  "datetime",
  "time",
  "decimal",
  "float",
  "number",
  "collection",
  "file",
  "key-value",
  "void",
]);

export interface FunctionSplit {
  functions: DsFunction[];
  diagnostics: DsDiagnostic[];
  signatureLines: number;
}

/** Where the text of the functions begins and ends; null when it doesn't stand in Creator's frame. */
export function locateDelugeRegion(text: string): DsRegion | null {
  const header = REGION_HEADER.exec(text);
  if (!header) return null;
  const start = header.index + header[0].length;
  let line = start;
  while (line < text.length) {
    const lineFeed = text.indexOf("\n", line);
    const end = lineFeed < 0 ? text.length : lineFeed;
    if (!text.startsWith(BODY_INDENT, line) && CLOSING_LINE.test(text.slice(line, end))) {
      return [start, line];
    }
    line = end + 1;
  }
  return null;
}

/** A framed signature line: return type, name and the text of the parameters. */
export function isFramedSignature(line: string): boolean {
  return line.startsWith(SIGNATURE_INDENT) && SIGNATURE.test(line);
}

/** A function whose body is still being gathered. */
interface OpenFunction {
  signature: string;
  returnType: string;
  qname: string;
  params: string;
  /** Pieces of the body, each of one or more lines. */
  body: string[];
  startLine: number;
  endLine: number;
}

/** `firstLine` is the line of the export on which the block's text begins. */
export function splitDelugeFunctionsDetailed(blockText: string, firstLine: number): FunctionSplit {
  const functions: DsFunction[] = [];
  const diagnostics: DsDiagnostic[] = [];
  let current: OpenFunction | null = null;
  let signatureLines = 0;
  const textEnd = blockText.trimEnd().length;
  let at = 0;
  let lineNumber = firstLine;

  while (at < textEnd) {
    const run = framedLines(blockText, at, textEnd);
    if (run) {
      if (current) {
        current.body.push(run.text);
        current.endLine = lineNumber + run.lines - 1;
      } else {
        reportOrphans(run.text, lineNumber, diagnostics);
      }
      at = run.end;
      lineNumber += run.lines;
      continue;
    }
    const end = lineEnd(blockText, at);
    const line = blockText.slice(at, end);
    const isBlank = line.trim() === "";
    const framed = SIGNATURE.exec(line);
    const signature = framed ?? (isBlank ? null : LENIENT_SIGNATURE.exec(line));
    if (signature) {
      const [, returnType = "", qname = "", params = ""] = signature;
      if (!framed) {
        diagnostics.push({
          severity: "warning",
          code: "signature_framing",
          message: `Signature of ${qname} is not framed by four tabs and one space`,
          line: lineNumber,
        });
      }
      if (current) functions.push(finishFunction(current, diagnostics));
      signatureLines += 1;
      const text = framed ? line.slice(SIGNATURE_INDENT.length) : line.trim();
      const lines = { startLine: lineNumber, endLine: lineNumber };
      current = { signature: text, returnType, qname, params, body: [], ...lines };
    } else if (current) {
      const problem = isBlank
        ? "blank line without the 17-space body indent"
        : "a body line does not start with 17 spaces";
      diagnostics.push({
        severity: isBlank ? "warning" : "error",
        code: "function_framing",
        message: `Function ${current.qname}: ${problem}`,
        line: lineNumber,
      });
      current.body.push(isBlank ? "" : line.replace(/^ {1,17}/, ""));
      current.endLine = lineNumber;
    } else if (!isBlank) {
      diagnostics.push({
        severity: "error",
        code: "function_framing",
        message: "Unexpected line in the Deluge functions block",
        line: lineNumber,
      });
    }
    at = end + 1;
    lineNumber += 1;
  }
  if (current) functions.push(finishFunction(current, diagnostics));
  return { functions, diagnostics, signatureLines };
}

function lineEnd(text: string, at: number): number {
  const lineFeed = text.indexOf("\n", at);
  return lineFeed < 0 ? text.length : lineFeed;
}

/**
 * The lines from `at` on that carry the body's indent, without it; null when the first has none. They
 * are taken in one piece: an export has hundreds of thousands of them.
 */
function framedLines(
  text: string,
  at: number,
  textEnd: number,
): { text: string; lines: number; end: number } | null {
  let lines = 0;
  let next = at;
  while (next < textEnd && text.startsWith(BODY_INDENT, next)) {
    next = lineEnd(text, next) + 1;
    lines += 1;
  }
  if (lines === 0) return null;
  const framed = text.slice(at + BODY_INDENT.length, next - 1);
  return { text: framed.replaceAll(`\n${BODY_INDENT}`, "\n"), lines, end: next };
}

function reportOrphans(text: string, firstLine: number, diagnostics: DsDiagnostic[]): void {
  for (const [index, line] of text.split("\n").entries()) {
    if (line.trim() === "") continue;
    const message = "Body line before the first function signature";
    const at = firstLine + index;
    diagnostics.push({ severity: "error", code: "function_orphan_body", message, line: at });
  }
}

function finishFunction(open: OpenFunction, diagnostics: DsDiagnostic[]): DsFunction {
  const { signature, returnType, qname, params, startLine, endLine } = open;
  const body = open.body.join("\n");
  if (!FRAMED_BODY.test(body)) {
    const message = `Function ${qname}: body is not framed by "{" … "}" after the 17-space strip`;
    diagnostics.push({ severity: "error", code: "function_framing", message, line: startLine });
  }
  return {
    qname,
    ...splitFunctionQname(qname),
    returnType,
    params: parseParams(params),
    signature,
    code: open.body.length > 0 ? `${signature}\n${body}` : signature,
    opaque: STUB_BODY.test(body),
    range: { startLine, endLine },
  };
}

export function parseParams(text: string): DsFunctionParam[] {
  return splitTopLevel(text).map((part) => {
    const typed = /^(\S+)\s+(\S+)$/.exec(part);
    return typed ? { name: typed[2]!, type: typed[1]! } : { name: part, type: "" };
  });
}

export function isBuiltinParamType(type: string): boolean {
  const word = type.toLowerCase();
  return BUILTIN_PARAM_TYPES.has(word) || word.startsWith("list:") || word.startsWith("map:");
}

/** A parameter whose type is a form of the application is a record of that form. */
export function markFormTypedParams(model: AppModel): void {
  const forms = new Set(model.forms.map((form) => form.linkName.toLowerCase()));
  for (const param of model.functions.flatMap((fn) => fn.params)) {
    if (!isBuiltinParamType(param.type) && forms.has(param.type.toLowerCase())) {
      param.isFormType = true;
    }
  }
}
