/*
 * Runs the worker pool against a small script written to a temporary folder, where the job's name
 * decides how the worker behaves. Most pools here have a single worker, so a second job has to
 * queue and each thread id shows whether the worker was kept or replaced. The last test takes the
 * real worker script and then the pool that runs jobs in its own thread.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { JobName } from "@torvel/contracts/job-messages";
import { afterAll, afterEach, expect, test } from "vitest";
import { createWorkerPool, type WorkerPool } from "./worker-pool.ts";

// A worker whose job is its name: it echoes, reports, waits, dies or fails.
const folder = mkdtempSync(join(tmpdir(), "torvel-pool-"));
const workerPath = join(folder, "worker.mjs");
writeFileSync(
  workerPath,
  `import { parentPort, threadId } from "node:worker_threads";
  parentPort.on("message", ({ id, job, input }) => {
    const done = (rest) => parentPort.postMessage({ id, type: "done", ...rest });
    if (job === "progress") parentPort.postMessage({ id, type: "progress" });
    if (job === "die") process.exit(7);
    if (job === "die later") setTimeout(() => process.exit(7), 20);
    if (job === "fail") done({ ok: false, error: { message: "no export", code: "parse_failed" } });
    else if (job !== "hang") done({ ok: true, result: { threadId, input } });
  });`,
);
afterAll(() => rmSync(folder, { recursive: true }));

let pool: WorkerPool;
afterEach(() => pool.close());

/**
 * The cast lets tests send names that are not real jobs.
 */
const run = (job: string, input?: unknown, options?: Parameters<WorkerPool["run"]>[2]) =>
  pool.run<{ threadId: number; input: unknown }>(job as JobName, input, options);

test("one worker serves the queue, and a dead one is replaced", async () => {
  pool = createWorkerPool({ workerPath, size: 1 });
  const [first, second] = await Promise.all([run("echo", 1), run("echo", 2)]);
  expect(second).toEqual({ threadId: first.threadId, input: 2 });

  const crash = run("die");
  // Queued while the only worker is busy dying, so it can be answered only by a replacement.
  const after = run("echo");
  await expect(crash).rejects.toMatchObject({
    message: "Worker crashed: exit code 7",
    code: "worker_crashed",
  });
  expect((await after).threadId).not.toBe(first.threadId);

  // This job is answered first and its worker exits 20 ms later, so the pool has to notice the
  // death of a worker whose job is over.
  const last = await run("die later");
  await expect.poll(async () => (await run("echo")).threadId).not.toBe(last.threadId);
});

test("failures of the caller and of the job leave the pool working", async () => {
  pool = createWorkerPool({ workerPath, size: 1 });
  // A function can't be cloned for another thread, so posting the message throws. The worker never
  // saw the job and is kept.
  await expect(run("echo", () => {})).rejects.toMatchObject({ code: "invalid_params" });
  await expect(run("fail")).rejects.toMatchObject({ message: "no export", code: "parse_failed" });
  const onProgress = () => {
    throw new Error("callback");
  };
  // A throwing callback fails its own job and costs the worker, as that may still be at work.
  await expect(run("progress", null, { onProgress })).rejects.toThrow("callback");

  const heard: unknown[] = [];
  await run("progress", null, { onProgress: (...progress) => heard.push(progress) });
  // The script sends neither fraction nor label, so the pool fills in null and "".
  expect(heard).toEqual([[null, ""]]);
});

test("a signal cancels the running job and the waiting one", async () => {
  pool = createWorkerPool({ workerPath, size: 1 });
  const running = new AbortController();
  const hanging = run("hang", null, { signal: running.signal });
  // This job has no abort listener yet. It fails once it is given a worker and finds the signal
  // aborted; that worker is ended too, and the next job gets another.
  const waiting = run("echo", null, { signal: running.signal });
  const next = run("echo", 3);
  setTimeout(() => running.abort(), 50);
  await expect(hanging).rejects.toMatchObject({ code: "cancelled" });
  await expect(waiting).rejects.toMatchObject({ code: "cancelled" });
  expect((await next).input).toBe(3);
});

test("closing ends running and waiting jobs", async () => {
  pool = createWorkerPool({ workerPath, size: 1 });
  const hanging = run("hang");
  const waiting = run("echo");
  // Collected before the pool closes, so that both rejections already have a handler.
  const ends = Promise.allSettled([hanging, waiting]);
  // Gives the first job time to reach its worker, so that it ends as a crash and not as a waiting
  // job.
  await sleep(20);
  await pool.close();
  expect(await ends).toMatchObject([
    { reason: { code: "worker_crashed" } },
    { reason: { message: "Worker pool closed", code: "cancelled" } },
  ]);
  await expect(run("echo")).rejects.toThrow("Worker pool closed");
});

test("the real worker script answers, and the pool without one runs jobs here", async () => {
  pool = createWorkerPool({ workerPath: join(import.meta.dirname, "../worker/worker.ts") });
  await expect(run("nothing")).rejects.toMatchObject({
    message: "Unknown job nothing",
    code: "internal",
  });
  const cutExport = {
    source: { text: "cut" },
    strict: true,
    placeholderKey: "",
    indexDbPath: join(folder, "index.sqlite"),
    mirrorDir: folder,
  };
  const pull = run("pullPipeline", cutExport);
  await expect(pull).rejects.toMatchObject({ code: "parse_failed" });
  // Closed by hand, because the variable is about to hold another pool and afterEach closes only
  // that one.
  await pool.close();

  pool = createWorkerPool({ handlers: { double: (input) => Number(input) * 2 } });
  expect(await run("double", 4)).toBe(8);
  // Every plain object inherits a "constructor", so a careless lookup among the handlers would
  // find one.
  await expect(run("constructor")).rejects.toMatchObject({ code: "invalid_params" });
});
