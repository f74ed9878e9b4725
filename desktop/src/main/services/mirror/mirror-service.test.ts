import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { getInternal } from "../../core/service-internals.ts";
import { mirrorServiceModule } from "./mirror-module.ts";
import {
  createMirrorContext,
  modelWith,
  pullInto,
  WORKSPACE_ID as workspaceId,
} from "./test-mirror.ts";

const small = modelWith(["void Orders.check()\n{\n\tinfo 1;\n}", "void report()\n{\n}"]);

function setUp() {
  const { ctx, root } = createMirrorContext();
  mirrorServiceModule.register(ctx);
  const changes: string[][] = [];
  ctx.bus.on("mirror.changed", ({ changedQnames }) => changes.push(changedQnames));
  return { ctx, root, changes, mirror: ctx.services.get("mirror") };
}

test("questions are answered emptily until the first pull, then without a restart", async () => {
  const { ctx, root, mirror } = setUp();
  const ref = { kind: "form", name: "Orders" } as const;
  const ask = async () => [
    mirror.stats(workspaceId),
    await mirror.tree(workspaceId),
    mirror.search(workspaceId, "order"),
    await mirror.grep(workspaceId, { pattern: "order" }),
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
  await expect(mirror.tree("ws_gone")).rejects.toMatchObject({ code: "not_found" });
});

test("what a write changed is announced once", async () => {
  const { root, changes, mirror } = setUp();
  await pullInto(root, small);
  await mirror.reopen(workspaceId);
  await mirror.reopen(workspaceId);
  expect(changes[0]).toEqual(["fn:Orders.check", "fn:report"]);
  expect(changes[1]).toEqual([]);

  await pullInto(root, { ...small, functions: small.functions.slice(1) });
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

test("an expression made to run for ever is stopped", async () => {
  const { ctx, root, mirror } = setUp();
  const trap = `${"a".repeat(40)}!`;
  await pullInto(root, modelWith([`void slow()\n{\n\t// ${trap}\n}`]));
  const started = performance.now();
  await mirror.grep(workspaceId, { pattern: "(a+)+$", regex: true });
  expect(performance.now() - started).toBeLessThan(3000);
  expect(await mirror.grep(workspaceId, { pattern: trap })).toHaveLength(1);
  const wrong = ctx.rpc.call("mirror.grep", { workspaceId, pattern: "(", regex: true });
  await expect(wrong).rejects.toMatchObject({
    code: "invalid_params",
    message: "That is not a valid regular expression",
  });
});
