/** Reads an export from its bytes to its model; one that fails the parser's own checks is refused. */
import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { codedError } from "../jobs/coded-error.ts";
import type { CoreDeps } from "../jobs/core-deps.ts";
import type { DsDiagnostic, DsParseResult } from "../model/parse-result.ts";
import type { PullPipelineInput, PullPipelineResult } from "./pull-records.ts";

const MAX_MESSAGES = 5;
const MAX_MESSAGE_LENGTH = 200;

export interface ExportBytes {
  dsSha256: string;
  dsBytes: number;
  /** The export that was pulled last needs no decoding. */
  readText(): string;
}

export function readExport({ source }: PullPipelineInput): ExportBytes {
  const raw = "text" in source ? Buffer.from(source.text) : readFileSync(source.dsPath);
  const hasMark = raw[0] === 0xef && raw[1] === 0xbb && raw[2] === 0xbf;
  const bytes = hasMark ? raw.subarray(3) : raw;
  return {
    dsSha256: hash("sha256", bytes),
    dsBytes: bytes.length,
    readText: () => bytes.toString("utf8"),
  };
}

export function parseExport(
  { readText, dsSha256 }: Pick<ExportBytes, "readText" | "dsSha256">,
  { app, strict }: PullPipelineInput,
  deps: CoreDeps,
): DsParseResult {
  let parsed: DsParseResult;
  try {
    parsed = deps.parseDs(readText(), { app, strict, sha256: dsSha256 });
  } catch (error) {
    const { code, diagnostics } = error as { code?: unknown; diagnostics?: DsDiagnostic[] };
    if (code === "parser_unavailable") throw error;
    if (Array.isArray(diagnostics)) throw selfCheckError(diagnostics);
    const message = "The export could not be parsed; the mirror was not changed";
    throw codedError(message, "parse_failed");
  }
  if (strict && parsed.diagnostics.some(({ severity }) => severity === "error")) {
    throw selfCheckError(parsed.diagnostics);
  }
  return parsed;
}

function selfCheckError(diagnostics: readonly DsDiagnostic[]): Error {
  const errors = diagnostics.filter(({ severity }) => severity === "error").length;
  const checks = errors === 1 ? "1 parser self-check" : `${errors || "some"} parser self-checks`;
  const message = `The export failed ${checks}; the mirror was not changed`;
  return codedError(message, "parse_failed");
}

export function summarizeDiagnostics(
  found: readonly DsDiagnostic[],
): PullPipelineResult["diagnostics"] {
  const count = (severity: DsDiagnostic["severity"]) =>
    found.filter((diagnostic) => diagnostic.severity === severity).length;
  const messages = found
    .filter(({ severity }) => severity !== "info")
    .map(({ code, line, message }) => {
      const place = line === undefined ? "" : ` (line ${line})`;
      return `${code}${place}: ${message}`;
    });
  return {
    errors: count("error"),
    warnings: count("warning"),
    messages: firstMessages(messages),
  };
}

/** The first of many messages, none too long. */
export function firstMessages(messages: readonly string[]): string[] {
  return messages.slice(0, MAX_MESSAGES).map((message) => message.slice(0, MAX_MESSAGE_LENGTH));
}
