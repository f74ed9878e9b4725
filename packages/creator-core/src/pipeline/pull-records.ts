/** What the job `pullPipeline` is given, and what it answers. Plain records: they cross threads. */
import type { AppRef } from "@torvel/contracts/creator/app-ref";
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import type { VerifySpec } from "@torvel/contracts/features/verify-spec";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { DsFunction } from "../model/app-model.ts";

/** Beside the index: the model of the last export, unless that was too large. */
export const MODEL_JSON = "model.json";

export interface PullPipelineInput {
  /** Pass a path where there is one: a long text would be copied to the worker. */
  source: { text: string } | { dsPath: string };
  app: AppRef;
  workspaceId: string;
  /** Absolute paths. `model.json` is written beside the index. */
  mirrorDir: string;
  indexDbPath: string;
  /** Hash of the export of the last successful sync; null forbids the shortcut for an equal one. */
  prevSha256: string | null;
  /** An export that fails the parser's self-checks ends the run and changes nothing. */
  strict: boolean;
  /** The installation's own key of the index's secret placeholders. */
  placeholderKey: string;
  /** Write the index anew and leave the mirror folder as it is. */
  preserveMirror?: boolean;
  git?: PullHistory;
  verify?: VerifyRequest[];
  keep?: KeptReads;
}

export interface PullHistory {
  /** The workspace's folder. */
  repoDir: string;
  mode: "full" | "ds-import";
  /** Where the export came from; `demo` and `rebuild` change the commit's message. */
  origin?: string;
  /** The mirror may differ from its last commit without this run's doing. */
  stageAll: boolean;
}

export interface VerifyRequest {
  componentId?: string;
  spec: VerifySpec;
  /** The canonical hash that the component's code must have. */
  expectedHash?: string;
}

export interface VerifyResult {
  componentId?: string;
  ref: ComponentRef;
  outcome: "match" | "mismatch" | "missing" | "partial" | "unverifiable";
  detail?: string;
  expectedHash?: string;
  liveHash?: string;
  /** The code is the expected one as Creator prints it. */
  reprinted?: boolean;
}

/** Components read from Creator while the export was on its way: the export may be older than they. */
export interface KeptReads {
  functions: KeptFunction[];
  workflows: KeptScripts[];
  schedules: KeptScripts[];
  pages: KeptPageScript[];
}

export interface KeptFunction {
  /** Without `fn:`. */
  qname: string;
  /** Null when the function was found deleted. */
  latest: DsFunction | null;
  /** Texts seen before the latest; null stands for a function that didn't exist. */
  older: (string | null)[];
}

export interface KeptScripts {
  linkName: string;
  /** The texts of the script actions, in order. */
  latest: string[];
  older: string[][];
}

export interface KeptPageScript {
  linkName: string;
  latest: string;
  older: string[];
}

export interface PullPipelineResult {
  /** The export was the last one: nothing was written. */
  unchanged: boolean;
  dsSha256: string;
  /** UTF-8 length of the export. */
  dsBytes: number;
  generatedOn?: string;
  /** Qualified names. */
  added: string[];
  removed: string[];
  modified: string[];
  /** Within the workspace folder, sorted. */
  changedPaths: string[];
  stats: IndexStats;
  /** Sentences about the application, for the run. */
  facts: string[];
  diagnostics: { errors: number; warnings: number; messages: string[] };
  /** Absent when nothing was written. */
  index?: { incremental: boolean; rowsWritten: number };
  /** One for each request, in order. */
  verification?: VerifyResult[];
}
