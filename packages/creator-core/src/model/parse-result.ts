/** What travels with a parsed export: findings, figures, and what it says about its application. */
import type { AppModel } from "./app-model.ts";

export interface DsParseResult {
  model: AppModel;
  diagnostics: DsDiagnostic[];
  stats: DsParseStats;
  parserVersion: string;
  /** Of the export exactly as received, in lowercase hexadecimal digits. */
  sha256: string;
  identity: DsIdentity;
}

export interface DsParseStats {
  /** UTF-8 length of the export as received. */
  bytes: number;
  lines: number;
  forms: number;
  /** Fields of all forms, without those nested in other fields. */
  fields: number;
  reports: number;
  pages: number;
  functions: number;
  workflows: number;
  schedules: number;
  actions: number;
  approvals: number;
  blueprints: number;
  batchWorkflows: number;
  durationMs: number;
}

export interface DsIdentity {
  displayName: string;
  /** Null when the export doesn't state it. */
  linkName: string | null;
  suggestedLinkName: string;
  suggestedOwner: string | null;
  environment: string | null;
  generatedOn: string | null;
  /** Every line of the export's opening comment. */
  headerFields: Record<string, string>;
}

/**
 * An error means that the model may not match the export; a warning marks text that was read with a
 * fallback or kept as it is; an info tells of a secret taken out or a section kept as text.
 */
export type DsSeverity = "error" | "warning" | "info";

export type DsDiagnosticCode =
  | "no_application"
  | "unknown_item"
  | "unparsed_section"
  | "secret_stripped"
  | "function_orphan_body"
  | "signature_framing"
  | "function_framing"
  | "unterminated"
  | "bracket_mismatch"
  | "function_count"
  | "deluge_region"
  | "function_count_global"
  | "functions_roundtrip"
  | "functions_missing"
  | "form_count"
  | "report_count"
  | "page_count"
  | "duplicate_name"
  | "page_content";

export interface DsDiagnostic {
  severity: DsSeverity;
  code: DsDiagnosticCode;
  message: string;
  /** Counted from 1; absent for a finding about the whole export. */
  line?: number;
}

/**
 * A credential that was taken out of the export. It goes to the secrets vault and nowhere else:
 * never into the model, a diagnostic or a log.
 */
export interface DsStrippedSecret {
  placeholder: string;
  kind: string;
  /** The setting it stood in, such as `connectors › Mailer › api key`. */
  where: string;
  line: number;
  value: string;
}

/** A strict parse found errors: the model may not match the export, so there is none. */
export class DsParseError extends Error {
  readonly diagnostics: DsDiagnostic[];

  constructor(diagnostics: DsDiagnostic[]) {
    const errors = diagnostics.filter((found) => found.severity === "error");
    const count = errors.length === 1 ? "1 error" : `${errors.length} errors`;
    super(`DS self-check failed (${count}): ${errors[0]?.message ?? ""}`);
    this.name = "DsParseError";
    this.diagnostics = diagnostics;
  }
}
