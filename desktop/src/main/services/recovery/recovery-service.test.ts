/*
 * Runs the recovery service with the real settings, app, secrets and workspaces modules on a demo
 * workspace, and checks what ends up on disk. The first test follows a copy with a secret through
 * put, list, get and drop over RPC. The second removes workspaces, with and without their files,
 * and sends late copies after them. The last one needs no service and checks how the ignore rules
 * are read.
 */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { registerAll } from "../../core/service-life.ts";
import { createTestContext } from "../../core/test-context.ts";
import { appServiceModule } from "../app/app-module.ts";
import { secretsServiceModule } from "../secrets/secrets-module.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import { workspacesServiceModule } from "../workspaces/workspaces-module.ts";
import { hasIgnoreLine } from "./recovery-ignore.ts";
import { recoveryServiceModule } from "./recovery-module.ts";
import { copy } from "./test-copies.ts";

async function setUp() {
  const ctx = createTestContext({ flags: { e2e: true } });
  registerAll(ctx, [
    settingsServiceModule,
    appServiceModule,
    secretsServiceModule,
    workspacesServiceModule,
    recoveryServiceModule,
  ]);
  const workspaces = ctx.services.get("workspaces");
  const { id: workspaceId } = await workspaces.create({ kind: "demo" });
  // Subscribes to changes of the workspaces. Without it, removing one would leave its copies on
  // disk.
  await recoveryServiceModule.start?.(ctx);
  return { ctx, workspaces, workspaceId, root: workspaces.paths(workspaceId).root };
}

test("a copy shows no secret, and a restore brings it back", async () => {
  const { ctx, workspaceId, root } = await setUp();
  const secret = ["sk", "live", "4eE85YcJunSKxlugA3hzu1yb"].join("_");
  const live = `key = "${secret}";`;
  // Gives the form in which the secret is expected to come back from the store.
  const { text: stored } = await ctx.services.get("secrets").redact(workspaceId, live);
  expect(stored).not.toContain(secret);

  // With the file gone, `prepare` has to call `ensureFolder`. The index rule checked further down
  // shows that it did, since `ignoreCopies` adds no more than its own line.
  rmSync(join(root, ".gitignore"));
  const text = `info 1;\n${live}`;
  const key = "fn:a";
  expect(await ctx.rpc.call("recovery.put", copy(1, text, { workspaceId, key }))).toMatchObject({
    ok: true,
  });
  expect(await ctx.rpc.call("recovery.list", { workspaceId })).toHaveLength(1);
  // The baseline holds the secret in the clear, so the answer must not repeat it in the fields for
  // display either.
  const found = await ctx.rpc.call("recovery.get", { workspaceId, key, baseline: live });
  expect(found).toMatchObject({ ok: true, text: `info 1;\n${stored}` });
  // The text is blanked because it was compared in full just above; this searches the remaining
  // fields.
  expect(JSON.stringify({ ...found, text: "" })).not.toContain(secret);

  const ignored = readFileSync(join(root, ".torvel/edits/recovery/.gitignore"), "utf8");
  expect(ignored).toBe("*\n");
  expect(readFileSync(join(root, ".gitignore"), "utf8")).toContain(".torvel/index.sqlite*\n");
  expect(await ctx.rpc.call("recovery.drop", { workspaceId, key, revision: 1 })).toEqual({
    ok: true,
    kept: null,
  });
});

test("the copies of a removed workspace go with it", async () => {
  const { ctx, workspaces, workspaceId, root } = await setUp();
  const recovery = ctx.services.get("recovery");
  await recovery.put(copy(1, "text", { workspaceId }));
  const folder = join(root, ".torvel/edits/recovery", workspaceId);
  expect(existsSync(folder)).toBe(true);
  await workspaces.remove(workspaceId, false);
  // The deletion is started by the change event and nobody awaits it, so the test has to poll.
  await expect.poll(() => existsSync(folder)).toBe(false);
  expect(await recovery.put(copy(2, "late", { workspaceId }))).toMatchObject({
    reason: "no_workspace",
  });

  const next = await workspaces.create({ kind: "demo" });
  await recovery.put(copy(1, "text", { workspaceId: next.id }));
  // This time the files go too, and the late copy must not create the workspace's folder again.
  await workspaces.remove(next.id, true);
  await recovery.put(copy(2, "late", { workspaceId: next.id }));
  expect(existsSync(next.rootPath)).toBe(false);
});

test("the last rule for the copies' folder wins", () => {
  // Covers blanks and a carriage return at the line's end, an unrelated rule behind the match, a
  // negation that comes last or first, and a comment line.
  const rules: Record<string, boolean> = {
    "": false,
    "/.torvel/edits/recovery  \r\nx": true,
    ".torvel/edits/recovery/\n!.torvel/edits/recovery/\n": false,
    "!.torvel/edits/recovery\n.torvel/edits/recovery/": true,
    "#.torvel/edits/recovery/": false,
  };
  for (const [text, isIgnored] of Object.entries(rules)) {
    expect(hasIgnoreLine(text), text).toBe(isIgnored);
  }
});
