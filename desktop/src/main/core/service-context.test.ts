import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestContext } from "./test-context.ts";

test("a test gets a working kernel of its own", async () => {
  const ctx = createTestContext({ flags: { e2e: true } });
  ctx.db.kvSet("app.test", { n: 1 });
  ctx.rpc.handle("tasks.list", () => ctx.tasks.list());
  ctx.tasks.start({ kind: "other", title: "Reading", cancellable: false });
  expect(ctx.db.kvGet("app.test")).toEqual({ n: 1 });
  expect(await ctx.rpc.call("tasks.list", undefined)).toMatchObject([{ title: "Reading" }]);
  expect(existsSync(ctx.paths.attachments)).toBe(true);
  expect(ctx.flags).toMatchObject({ e2e: true, packaged: false });
});
