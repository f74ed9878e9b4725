/** A pull of an application from Creator, as it goes and as it ended. */
import type { ComponentKind, ComponentRef } from "../creator/component-ref.ts";

export type SyncPhase =
  | "queued"
  | "checking-session"
  | "downloading"
  | "parsing"
  | "writing-mirror"
  | "indexing"
  | "committing"
  | "done"
  | "failed"
  | "cancelled";

export interface SyncRun {
  /** `sync_` and 12 hexadecimal digits. */
  id: string;
  workspaceId: string;
  mode: "full" | "ds-import" | "targeted";
  phase: SyncPhase;
  progress: SyncProgress;
  startedAt: string;
  endedAt?: string;
  /** Short findings shown while the run goes on. */
  facts: string[];
  /** Of a run that ended in `done`. */
  result?: SyncResult;
  /** Of a run that failed or was cancelled. */
  error?: { code: string; message: string };
}

export interface SyncProgress {
  /** 0 to 1, or null while unknown. */
  fraction: number | null;
  label: string;
  /** Bytes, during a download. */
  done?: number;
  total?: number;
}

export interface SyncResult {
  unchanged: boolean;
  /** Qualified names. */
  added: string[];
  removed: string[];
  modified: string[];
  /** Size of the export; 0 for a targeted run. */
  dsBytes: number;
  gitCommit?: string;
  driftedFeatureIds: string[];
  counts: { added: number; removed: number; modified: number };
}

/** How Creator's lists differ from the mirror, without an export. */
export interface QuickCheckResult {
  workspaceId: string;
  checkedAt: string;
  ms: number;
  added: ListedComponent[];
  removed: ListedComponent[];
  /** Functions whose number of parameters differs: the mirror's, then Creator's. */
  signatureChanged: { ref: ComponentRef; from: number; to: number }[];
  /** Kinds whose list in Creator was missing or not to be trusted. */
  unchecked: ComponentKind[];
}

export interface ListedComponent {
  kind: ComponentKind;
  name: string;
}
