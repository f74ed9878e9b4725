/** What the main process and its worker threads say to each other. */

export type JobName =
  | "pullPipeline"
  | "parseDs"
  | "renderMirror"
  | "buildIndex"
  | "lintBatch"
  | "scanSecrets"
  | "searchCode"
  | "hashBatch"
  | "bundleExport"
  | "githubSync";

export interface JobRequest {
  id: number;
  job: string;
  input: unknown;
}

export interface JobProgress {
  id: number;
  type: "progress";
  /** 0 to 1, or null while unknown. */
  fraction: number | null;
  label: string;
}

export type JobDone =
  | { id: number; type: "done"; ok: true; result: unknown }
  | { id: number; type: "done"; ok: false; error: { message: string; code: string } };
