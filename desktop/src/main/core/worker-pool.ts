import type { JobName } from "@torvel/contracts/job-messages";

export interface JobOptions {
  signal?: AbortSignal;
  onProgress?: (fraction: number | null, label: string) => void;
  /** Buffers to move to the worker instead of copying them. */
  transfer?: ArrayBuffer[];
}

export interface WorkerPool {
  /** Fails with an error that carries a `code`: `cancelled`, `worker_crashed` or the job's own. */
  run<T = unknown>(job: JobName, input: unknown, options?: JobOptions): Promise<T>;
  close(): Promise<void>;
}
