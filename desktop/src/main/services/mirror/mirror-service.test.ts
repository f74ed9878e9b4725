/*
 * Exercises the mirror service against index files that are written to disk for each test. The
 * setup registers the real module in a test context and records each announcement of changes; a
 * test then writes an index, asks through the service or over RPC, and compares. Announcements
 * come only from `reopen`, directly or at the end of a reindex, so a pull alone records nothing.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { openIndexForWrite } from "@torvel/creator-core/index/schema";
import { expect, onTestFinished, test } from "vitest";
import { getInternal } from "../../core/service-internals.ts";
import type { TestContextOverrides } from "../../core/test-context.ts";
import { createWorkerPool } from "../../core/worker-pool.ts";
import type { SecretsService } from "../secrets/secrets-service.ts";
import { mirrorServiceModule } from "./mirror-module.ts";
import {
  createMirrorContext,
  modelWith,
  pullInto,
  WORKSPACE_ID as workspaceId,
} from "./test-mirror.ts";
import type { LintRequest } from "./mirror-service.ts";

/**
 * The order matters: later tests drop `Orders.check` with `slice(1)` and `report` with `pop()`.
 */
const small = modelWith(["void Orders.check()\n{\n\tinfo 1;\n}", "void report()\n{\n}"]);

function setUp(overrides?: TestContextOverrides) {
  const { ctx, root } = createMirrorContext(overrides);
  mirrorServiceModule.register(ctx);
  const changes: string[][] = [];
  ctx.bus.on("mirror.changed", ({ changedQnames }) => changes.push(changedQnames));
  return { ctx, root, changes, mirror: ctx.services.get("mirror") };
}

test("questions are answered emptily until the first pull, then without a restart", async () => {
  const { ctx, root, mirror } = setUp();
  const ref = { kind: "form", name: "Orders" } as const;
  // A function, so that the same service instance can be asked before and after the pull.
  const ask = async () => [
    mirror.stats(workspaceId),
    await mirror.tree(workspaceId),
    mirror.search(workspaceId, "order"),
    await mirror.grep(workspaceId, "order"),
    mirror.getComponent(workspaceId, ref),
    await mirror.model(workspaceId),
    await mirror.history(workspaceId, ref),
  ];
  expect(await ask()).toEqual([null, [], [], [], null, null, []]);
  const call = ctx.rpc.call("mirror.getComponent", { workspaceId, ref: { ...ref, parent: "A" } });
  await expect(call).rejects.toMatchObject({
    code: "not_found",
    message: "A.Orders is not in the mirror",
  });

  await pullInto(root);
  for (const answer of await ask()) {
    expect(answer).not.toBeNull();
    expect(answer).not.toEqual([]);
  }
  // An unknown workspace is an error, unlike a known one that has no index yet.
  await expect(mirror.tree("ws_gone")).rejects.toMatchObject({ code: "not_found" });
});

test("what a write changed is announced once", async () => {
  const { root, changes, mirror } = setUp();
  await pullInto(root, small);
  await mirror.reopen(workspaceId);
  // The second call finds the write time it has already announced, so it still emits, but with an
  // empty list.
  await mirror.reopen(workspaceId);
  expect(changes[0]).toEqual(["fn:Orders.check", "fn:report"]);
  expect(changes[1]).toEqual([]);

  // Only `report` is left, and the removed function is what counts as changed.
  await pullInto(root, { ...small, functions: small.functions.slice(1) });
  // Deliberately not awaited: `reopen` closes the index while the tree may still be being built,
  // and the service must then start over on the new one.
  const reading = mirror.tree(workspaceId);
  expect(await mirror.reopen(workspaceId)).toMatchObject({ functions: 1 });
  expect(changes[2]).toEqual(["fn:Orders.check"]);
  // It was under way while the index was closed.
  expect(await reading).toEqual(await mirror.tree(workspaceId));
});

test("a damaged index counts as none", async () => {
  const { ctx, root, mirror } = setUp();
  await pullInto(root, small);
  writeFileSync(ctx.services.get("workspaces").paths(workspaceId).indexDb, "no database at all");
  expect(mirror.stats(workspaceId)).toBeNull();
  expect(getInternal(ctx, "mirror")!.indexInfo(workspaceId).exists).toBe(false);
});

test("an expression made to run for ever is stopped, and the application goes on", async () => {
  const workers = createWorkerPool({
    workerPath: join(import.meta.dirname, "../../worker/worker.ts"),
  });
  onTestFinished(() => workers.close());
  const { ctx, root, mirror } = setUp({ workers });
  // The closing "!" keeps `(a+)+$` from matching, so the engine tries the exponentially many ways
  // of splitting forty letters.
  const trap = `${"a".repeat(40)}!`;
  await pullInto(root, modelWith([`void slow()\n{\n\t// ${trap}\n}`]));
  // The timer can only fire while this thread is free, so the count shows that the search did not
  // block it.
  let turns = 0;
  const timer = setInterval(() => turns++, 5);
  await mirror.grep(workspaceId, "(a+)+$", { regex: true });
  clearInterval(timer);
  expect(turns).toBeGreaterThan(10);

  // A plain search still finds the one line after the endless one was stopped.
  expect(await mirror.grep(workspaceId, trap)).toHaveLength(1);
  const wrong = ctx.rpc.call("mirror.grep", { workspaceId, pattern: "(", regex: true });
  await expect(wrong).rejects.toMatchObject({
    code: "invalid_params",
    message: "That is not a valid regular expression",
  });
});

test("single components are written into the index and announced", async () => {
  const { ctx, root, changes, mirror } = setUp();
  // Writing the index asks for this key before the job is handed to a worker.
  ctx.services.provide("secrets", {
    indexPlaceholderKey: async () => "5e".repeat(32),
  } as SecretsService);
  await pullInto(root, small);
  // Holds the changed component only; `report` must survive in the stored model.
  const changed = modelWith(["int Orders.check()\n{\n\treturn 1;\n}"]);
  await mirror.reindex(workspaceId, changed, ["fn:Orders.check"]);
  expect(changes).toEqual([["fn:Orders.check"]]);
  expect(mirror.search(workspaceId, "check")[0]?.subtitle).toBe("Orders · returns int");

  const { patchModel } = getInternal(ctx, "mirror")!;
  await patchModel(workspaceId, (model) => void model.functions.pop());
  // Two functions less the popped one leave one, which also shows that the reindex kept `report`.
  expect((await mirror.model(workspaceId))?.functions).toHaveLength(1);
  // Reopening makes the service forget its model, so the second reading shows that the patch was
  // stored.
  await mirror.reopen(workspaceId);
  expect((await mirror.model(workspaceId))?.functions).toHaveLength(1);
});

test("findings are told of one component, of all, and of a text", async () => {
  const { ctx, root, mirror } = setUp();
  await pullInto(root, small);
  const { indexDb } = ctx.services.get("workspaces").paths(workspaceId);
  const { db } = openIndexForWrite(indexDb);
  const add = db.prepare("INSERT INTO lints VALUES (?, ?, 1, 'DLG001', ?, '', ?)");
  // Severity and line are stored twice: the columns decide the order, the JSON is what the answer
  // is made of.
  const finding = (severity: string, line: number) => JSON.stringify({ severity, line });
  add.run("fn:report", 2, "warning", finding("warning", 2));
  add.run("fn:report", 1, "info", finding("info", 1));
  add.run("fn:Orders.check", 3, "error", finding("error", 3));
  db.close();

  const lines = async (input?: LintRequest) =>
    (await mirror.lint(workspaceId, input)).map(({ line }) => line);
  // Over the whole application severity decides, giving error 3, warning 2, info 1; for one
  // component the line does, giving 1, 2 although 2 was inserted first.
  expect(await lines()).toEqual([3, 2, 1]);
  expect(await lines({ qname: "REPORT" })).toEqual([1, 2]);
  expect((await mirror.lint(workspaceId))[0]).toHaveProperty("ref.name", "Orders.check");
  expect(await lines({ code: 'void a()\n{\n\tb = "x,y".split(",");\n}' })).toContain(3);
  await expect(lines({ qname: "nobody" })).rejects.toThrow("nobody is not in the mirror");
});
