/** Jobs in the calling thread: for runs without a worker script, and for tests. */
import { codedError } from "@torvel/creator-core/jobs/coded-error";
import type { JobHandler } from "@torvel/creator-core/jobs/job-table";
import type { WorkerPool } from "./worker-pool.ts";

export type { JobHandler };

export function createInlineWorkerPool(extraHandlers: Record<string, JobHandler> = {}): WorkerPool {
  return {
    async run<T>(job: string, input: unknown, options: Parameters<WorkerPool["run"]>[2] = {}) {
      if (options.signal?.aborted) throw codedError("cancelled", "cancelled");
      // Imported on first use: the jobs are the heaviest code there is.
      const { JOB_HANDLERS } = await import("@torvel/creator-core/jobs/job-table");
      const handlers: Record<string, JobHandler> = { ...JOB_HANDLERS, ...extraHandlers };
      const handler = Object.hasOwn(handlers, job) ? handlers[job] : undefined;
      if (!handler) throw codedError(`Unknown job ${job}`, "invalid_params");
      return (await handler(input, { progress: options.onProgress ?? (() => {}) })) as T;
    },
    close: () => Promise.resolve(),
  };
}
