/** A worker thread: runs one job of the table for each request and posts what becomes of it. */
import { parentPort } from "node:worker_threads";
import type { JobDone, JobProgress, JobRequest } from "@torvel/contracts/job-messages";
import { JOB_HANDLERS, type JobHandler } from "@torvel/creator-core/jobs/job-table";

/**
 * Widened to plain string keys so that a lookup by a requested name is typed as possibly undefined
 * and has to be checked.
 */
const handlers: Record<string, JobHandler | undefined> = JOB_HANDLERS;

function post(message: JobProgress | JobDone): void {
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a thread, not a window
  parentPort?.postMessage(message);
}

async function answer({ id, job, input }: JobRequest): Promise<void> {
  try {
    // The own-property test keeps inherited names such as `toString` from passing as jobs.
    const handler = Object.hasOwn(handlers, job) ? handlers[job] : undefined;
    if (!handler) throw new Error(`Unknown job ${job}`);
    const result = await handler(input, {
      progress: (fraction, label) => post({ id, type: "progress", fraction, label }),
    });
    // Posting stays inside the try, so a result that can't be cloned for the other thread is
    // answered as a failure.
    post({ id, type: "done", ok: true, result });
  } catch (error) {
    post({ id, type: "done", ok: false, error: errorOf(error) });
  }
}

function errorOf(error: unknown): { message: string; code: string } {
  // `Object` turns null and undefined into an empty object, which can be destructured. A thrown
  // "boom" has no `message`, so it yields "boom" with code "internal".
  const { message, code } = Object(error) as { message?: unknown; code?: unknown };
  return {
    message: typeof message === "string" ? message : String(error),
    code: typeof code === "string" ? code : "internal",
  };
}

// Requests aren't queued: another may start while one awaits, and `id` tells their messages apart.
parentPort?.on("message", (request: JobRequest) => void answer(request));
