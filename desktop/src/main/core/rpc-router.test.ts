/*
 * Runs calls through real routers with small handlers, and looks at the envelopes, the log lines
 * and the performance log. Most tests use dispatch, which answers failures as data, and some use
 * call, which throws them. The log lines and the performance log are shared by the tests, so both
 * are emptied after each one. The last test goes through a fixture file and a whole service
 * context.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { createLogger } from "./logger.ts";
import { enablePerf, perfSnapshot } from "./performance-log.ts";
import { loadRpcFixtures } from "./rpc-fixtures.ts";
import { createRpcRouter } from "./rpc-router.ts";
import { createTestContext } from "./test-context.ts";
import { TorvelError } from "./torvel-error.ts";

const lines: string[] = [];
const log = createLogger("rpc", "info", (line) => lines.push(line));

afterEach(() => {
  lines.length = 0;
  // Switching off also drops the collected marks, timings and counts.
  enablePerf(false);
});

test("a call reaches its handler only with a schema and sound parameters", async () => {
  const rpc = createRpcRouter(log);
  // Returns its own call argument, so that the answer shows which sender and call number the
  // handler was given.
  rpc.handle("tasks.list", (_params, call) => call as never);
  rpc.handle("no.schema" as "tasks.list", () => "never" as never);
  expect(await rpc.dispatch("tasks.list", undefined, 7)).toEqual({
    ok: true,
    result: { senderId: 7, callId: 1 },
  });
  // The first has a handler but no schema, the second a schema but no handler. The name
  // "constructor" is inherited by ordinary objects, so it would pass a lookup that didn't ask for
  // own properties.
  for (const method of ["no.schema", "tasks.cancel", "constructor", ""]) {
    expect(await rpc.dispatch(method, undefined)).toEqual({
      ok: false,
      error: { code: "unknown_method", message: `Unknown method ${method}` },
    });
  }
  // The empty path stands for the parameters as a whole.
  expect(await rpc.dispatch("tasks.list", 5)).toMatchObject({
    error: { code: "invalid_params", data: [{ path: "" }] },
  });
  expect(() => rpc.handle("tasks.list", () => [])).toThrow("already registered: tasks.list");
  expect(rpc.missing()).not.toContain("tasks.list");
  expect(rpc.missing()).toContain("tasks.cancel");
});

test("failures become answers, and only the unexpected ones are logged", async () => {
  const rpc = createRpcRouter(log);
  rpc.handle("tasks.list", () => {
    throw new TorvelError("conflict", "Busy", { reason: "closing" });
  });
  rpc.handle("tasks.cancel", () => Promise.reject(new Error("token=abcdef")));
  await expect(rpc.call("tasks.list", undefined)).rejects.toMatchObject({
    name: "TorvelError",
    code: "conflict",
    data: { reason: "closing" },
  });
  // A TorvelError with the code "conflict" is an expected answer and leaves no log line.
  expect(lines).toEqual([]);
  // A plain Error gets the code "internal"; its message is redacted before it reaches the caller,
  // and this time a line is logged.
  expect(await rpc.dispatch("tasks.cancel", { taskId: "task_1" })).toMatchObject({
    error: { code: "internal", message: "token=[redacted]" },
  });
  expect(lines[0]).toContain("rpc tasks.cancel failed");
});

test("canned answers stand in for handlers in end-to-end runs", async () => {
  expect(() => createRpcRouter(log).setFixtures({})).toThrow("only available in E2E builds");
  const rpc = createRpcRouter(log, { allowFixtures: true });
  rpc.handle("tasks.list", () => "handler" as never);
  const answer = async () => rpc.dispatch("tasks.list", undefined);
  rpc.setFixtures({ "tasks.list": { sequence: [1, 2] } });
  // Parameters are checked before the canned answer is taken, so this refusal uses up no step and
  // the sequence below still begins with 1.
  expect(await rpc.dispatch("tasks.list", 5)).toMatchObject({ error: { code: "invalid_params" } });
  // The third call stays on the last step: the index is the smaller of 2 and 1.
  expect([await answer(), await answer(), await answer()]).toMatchObject([
    { result: 1 },
    { result: 2 },
    { result: 2 },
  ]);
  rpc.setFixtures({ "tasks.list": { error: { code: "timeout", message: "Late" } } });
  expect(await answer()).toEqual({ ok: false, error: { code: "timeout", message: "Late" } });
  // Replacing clears the old answers before the new names are checked. The refused name therefore
  // leaves no fixture at all, and the handler answers next.
  expect(() => rpc.setFixtures({ "test.emit": {} }, true)).toThrow("Cannot fixture test.emit");
  expect(await answer()).toEqual({ ok: true, result: "handler" });
});

test("calls are timed while the performance log is on", async () => {
  // Must come before the router is made, because the router decides at creation whether it can
  // time calls.
  enablePerf(true);
  const rpc = createRpcRouter(log);
  rpc.handle("tasks.list", () => []);
  await rpc.dispatch("tasks.list", undefined, 3);
  // Any name without a schema is counted as "(unknown)", while the known test.perf is left out of
  // the log altogether.
  await rpc.dispatch("invented", undefined);
  await rpc.dispatch("test.perf", undefined);
  expect(perfSnapshot()).toMatchObject({
    marks: [{ name: "process-start", at: 0 }],
    rpc: [
      { method: "tasks.list", ok: true, from: "renderer", ms: expect.any(Number) },
      { method: "(unknown)", ok: false, from: "internal" },
    ],
    counts: { "tasks.list": 1, "(unknown)": 1 },
  });
});

test("an end-to-end run starts with the answers of a file, and without those it can't read", async () => {
  const ctx = createTestContext({
    flags: { e2e: true },
    log: createLogger("main", "info", (line) => lines.push(line)),
  });
  const path = join(ctx.paths.tmp, "fixtures.json");
  const load = (text: string) => {
    writeFileSync(path, text);
    loadRpcFixtures(ctx, { TORVEL_RPC_FIXTURES: path });
  };
  // Canned answers are used only for methods that have a handler, so one is registered although
  // its result never shows.
  ctx.rpc.handle("tasks.list", () => []);
  load(`{"tasks.list": {"result": "canned"}}`);
  // An empty sequence fails the schema and the next text isn't JSON. Each logs one line and leaves
  // the first answer working.
  load(`{"tasks.list": {"sequence": []}}`);
  load("{");
  expect(await ctx.rpc.call("tasks.list", undefined)).toBe("canned");
  expect(lines).toHaveLength(2);
  expect(lines[0]).toContain("TORVEL_RPC_FIXTURES could not be loaded");
});
