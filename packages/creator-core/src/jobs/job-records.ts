/** Inputs and results of the jobs by name, for handlers and callers alike. */
import type { AppRef } from "@torvel/contracts/creator/app-ref";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { GrepHit } from "@torvel/contracts/mirror/search-results";
import type { LintDiagnostic, LintSchema, ScriptKind } from "../deluge/lint/diagnostic.ts";
import type { CodeQuery } from "../index/code-search.ts";
import type { AppModel } from "../model/app-model.ts";
import type { DsParseResult } from "../model/parse-result.ts";
import type { PullPipelineInput, PullPipelineResult } from "../pipeline/pull-records.ts";
import type { SecretFinding } from "../secrets/scan-secrets.ts";

export interface JobRecords {
  pullPipeline: { input: PullPipelineInput; result: PullPipelineResult };
  parseDs: { input: { text: string; app?: AppRef; strict?: boolean }; result: DsParseResult };
  renderMirror: { input: RenderMirrorInput; result: Record<string, string> };
  buildIndex: { input: BuildIndexInput; result: IndexStats };
  lintBatch: { input: LintBatchInput; result: { qname: string; diagnostics: LintDiagnostic[] }[] };
  scanSecrets: {
    input: { units: { qname: string; code: string }[] };
    result: { qname: string; findings: SecretFinding[] }[];
  };
  searchCode: { input: { indexDbPath: string; query: CodeQuery }; result: GrepHit[] };
  hashBatch: {
    input: { units: { key: string; code: string }[] };
    /** Canonical hashes by key. */
    result: Record<string, string>;
  };
}

export interface RenderMirrorInput {
  /** May hold some of the application's components only. */
  model: AppModel;
  /** With it, components that the index knows keep the names of their files. */
  indexDbPath?: string;
}

export interface BuildIndexInput {
  indexDbPath: string;
  workspaceId: string;
  /** The components to index; the others may be missing. */
  model: AppModel;
  /** Qualified names. */
  changed: string[] | "all";
  placeholderKey: string;
  git?: {
    repoDir: string;
    /** Files that the caller wrote, within the workspace folder. */
    paths: string[];
    message: string;
  };
}

export interface LintBatchInput {
  units: { qname: string; code: string; context: ScriptKind }[];
  schema?: LintSchema;
}
