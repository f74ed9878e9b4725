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
const STUB_BODY = /^return\s+collection\s*\(\s*\)\s*;$/i;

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

/** A function whose lines are still being gathered. */
interface OpenFunction {
  signature: string;
  returnType: string;
  qname: string;
  params: string;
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
  const lines = blockText.split("\n");
  lines.length = lines.findLastIndex((line) => line.trim() !== "") + 1;

  for (const [index, line] of lines.entries()) {
    const at = firstLine + index;
    if (line.startsWith(BODY_INDENT)) {
      if (current) {
        current.body.push(line.slice(BODY_INDENT.length));
        current.endLine = at;
      } else if (line.trim() !== "") {
        const message = "Body line before the first function signature";
        diagnostics.push({ severity: "error", code: "function_orphan_body", message, line: at });
      }
      continue;
    }
    const isBlank = line.trim() === "";
    const framed = SIGNATURE.exec(line);
    const signature = framed ?? (isBlank ? null : LENIENT_SIGNATURE.exec(line));
    if (signature) {
      const [, returnType = "", qname = "", params = ""] = signature;
      if (!framed) {
        const message = `Signature of ${qname} is not framed by four tabs and one space`;
        diagnostics.push({ severity: "warning", code: "signature_framing", message, line: at });
      }
      if (current) finish(current);
      signatureLines += 1;
      const text = framed ? line.slice(SIGNATURE_INDENT.length) : line.trim();
      current = {
        signature: text,
        returnType,
        qname,
        params,
        body: [],
        startLine: at,
        endLine: at,
      };
    } else if (current) {
      const problem = isBlank
        ? "blank line without the 17-space body indent"
        : "a body line does not start with 17 spaces";
      diagnostics.push({
        severity: isBlank ? "warning" : "error",
        code: "function_framing",
        message: `Function ${current.qname}: ${problem}`,
        line: at,
      });
      current.body.push(isBlank ? "" : line.replace(/^ {1,17}/, ""));
      current.endLine = at;
    } else if (!isBlank) {
      const message = "Unexpected line in the Deluge functions block";
      diagnostics.push({ severity: "error", code: "function_framing", message, line: at });
    }
  }
  if (current) finish(current);
  return { functions, diagnostics, signatureLines };

  function finish(open: OpenFunction): void {
    const { signature, returnType, qname, params, body, startLine, endLine } = open;
    if (body.length < 2 || body[0]?.trimEnd() !== "{" || body.at(-1)?.trimEnd() !== "}") {
      const message = `Function ${qname}: body is not framed by "{" … "}" after the 17-space strip`;
      diagnostics.push({ severity: "error", code: "function_framing", message, line: startLine });
    }
    functions.push({
      qname,
      ...splitFunctionQname(qname),
      returnType,
      params: parseParams(params),
      signature,
      code: [signature, ...body].join("\n"),
      opaque: isStub(body),
      range: { startLine, endLine },
    });
  }
}

/** The body does nothing but return an empty collection: Creator left out the real one. */
function isStub(body: string[]): boolean {
  let statement = "";
  for (const line of body.slice(1, -1)) {
    if (line.trim() === "") continue;
    if (statement !== "") return false;
    statement = line.trim();
  }
  return STUB_BODY.test(statement);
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
