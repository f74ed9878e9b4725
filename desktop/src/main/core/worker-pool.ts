/**
 * Runs heavy jobs on worker threads, so that the event loop stays free. A thread runs one job at a
 * time and starts with the first job that needs it.
 */
import { availableParallelism } from "node:os";
import { Worker } from "node:worker_threads";
import type { JobDone, JobName, JobProgress, JobRequest } from "@torvel/contracts/job-messages";
import { codedError } from "@torvel/creator-core/jobs/coded-error";
import { messageOf } from "./error-shape.ts";
import { createInlineWorkerPool, type JobHandler } from "./inline-worker-pool.ts";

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

export interface WorkerPoolOptions {
  /** Without the worker script, jobs run in this thread. */
  workerPath?: string | null;
  inline?: boolean;
  size?: number;
  resourceLimits?: { maxOldGenerationSizeMb?: number };
  /** Extra jobs of the inline pool. */
  handlers?: Record<string, JobHandler>;
}

interface Waiting {
  resolve(worker: Worker): void;
  reject(error: Error): void;
}

const closed = () => codedError("Worker pool closed", "cancelled");
const cancelled = () => codedError("cancelled", "cancelled");

export function createWorkerPool({
  workerPath = null,
  inline = false,
  size = Math.max(1, Math.min(2, availableParallelism() - 1)),
  resourceLimits = { maxOldGenerationSizeMb: 2048 },
  handlers = {},
}: WorkerPoolOptions = {}): WorkerPool {
  if (inline || workerPath === null) return createInlineWorkerPool(handlers);
  const script = workerPath;

  const live = new Set<Worker>();
  const idle: Worker[] = [];
  const waiting: Waiting[] = [];
  /** What to do with the job of a busy worker when the worker dies. */
  const crashByWorker = new Map<Worker, (reason: string) => void>();
  let isClosed = false;
  let jobs = 0;

  function startWorker(): Worker {
    const worker = new Worker(script, { resourceLimits });
    live.add(worker);
    const onDeath = (reason: string) => {
      forget(worker);
      crashByWorker.get(worker)?.(reason);
      refill();
    };
    worker.on("error", (error) => onDeath(messageOf(error)));
    worker.on("exit", (code) => onDeath(`exit code ${code}`));
    return worker;
  }

  function forget(worker: Worker): void {
    live.delete(worker);
    const position = idle.indexOf(worker);
    if (position >= 0) idle.splice(position, 1);
  }

  function refill(): void {
    if (isClosed) return;
    while (waiting.length > 0 && live.size < size) waiting.shift()?.resolve(startWorker());
  }

  function acquire(): Worker | Promise<Worker> {
    if (isClosed) throw closed();
    const worker = idle.pop();
    if (worker) return worker;
    if (live.size < size) return startWorker();
    return new Promise((resolve, reject) => waiting.push({ resolve, reject }));
  }

  function release(worker: Worker): void {
    if (isClosed || !live.has(worker)) return;
    const next = waiting.shift();
    if (next) next.resolve(worker);
    else idle.push(worker);
  }

  return {
    async run<T>(job: JobName, input: unknown, options: JobOptions = {}): Promise<T> {
      const { signal, onProgress, transfer } = options;
      if (signal?.aborted) throw cancelled();
      const worker = await acquire();
      const id = ++jobs;

      return new Promise<T>((resolve, reject) => {
        const settle = () => {
          crashByWorker.delete(worker);
          worker.off("message", onMessage);
          worker.off("messageerror", onUnreadable);
          signal?.removeEventListener("abort", onAbort);
        };
        const fail = (error: Error) => {
          settle();
          release(worker);
          reject(error);
        };
        /** The thread can't be told to stop its job, so it goes too. */
        const abandon = (error: unknown) => {
          settle();
          forget(worker);
          // Whoever hears of the end may go on where the job worked: by then it must be over.
          void worker.terminate().finally(() => {
            reject(error);
            refill();
          });
        };
        const onAbort = () => abandon(cancelled());
        const onUnreadable = (error: Error) => fail(codedError(error.message, "internal"));
        const onMessage = (message: JobProgress | JobDone) => {
          if (message.id !== id) return;
          if (message.type === "progress") {
            try {
              onProgress?.(message.fraction ?? null, message.label ?? "");
            } catch (error) {
              // The caller's own failure; out here it would end the application.
              abandon(error);
            }
          } else if (message.ok) {
            settle();
            release(worker);
            resolve(message.result as T);
          } else {
            const { message: text, code } = message.error;
            fail(codedError(text || "job failed", code || "internal"));
          }
        };

        crashByWorker.set(worker, (reason) => {
          settle();
          reject(codedError(`Worker crashed: ${reason}`, "worker_crashed"));
        });
        worker.on("message", onMessage);
        worker.on("messageerror", onUnreadable);
        signal?.addEventListener("abort", onAbort, { once: true });
        if (signal?.aborted) {
          onAbort();
          return;
        }
        try {
          worker.postMessage({ id, job, input } satisfies JobRequest, transfer);
        } catch (error) {
          fail(codedError(messageOf(error), "invalid_params"));
        }
      });
    },

    async close() {
      isClosed = true;
      for (const { reject } of waiting.splice(0)) reject(closed());
      await Promise.all([...live].map((worker) => worker.terminate()));
    },
  };
}
