import {
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { createTestContext, type TestContext } from "../../core/test-context.ts";
import { createMainWindow } from "../../core/main-window.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import { appServiceModule } from "./app-module.ts";
import { MAX_ATTACHMENT_BYTES } from "./attachments.ts";

function createApp(flags: Parameters<typeof createTestContext>[0] = {}): TestContext {
  const ctx = createTestContext(flags);
  settingsServiceModule.register(ctx);
  appServiceModule.register(ctx);
  return ctx;
}

let ctx: TestContext;
beforeEach(() => {
  ctx = createApp();
});

/** The user picks a file of this name; answers its path. */
async function pick(name: string, content = ""): Promise<string> {
  const path = join(ctx.paths.userData, name);
  writeFileSync(path, content);
  ctx.platform.hands.answers.push(path);
  await ctx.rpc.call("app.pickFile", {});
  return path;
}

test("a picked file is kept under its digest, once for each pick", async () => {
  const path = await pick("Photo.JPG", "pixels");
  const stored = await ctx.rpc.call("app.registerAttachment", { path });
  expect(stored).toMatchObject({ name: "Photo.JPG", kind: "image", mime: "image/png", bytes: 6 });
  await expect(ctx.rpc.call("app.registerAttachment", { path })).rejects.toMatchObject({
    code: "forbidden_sender",
  });
  const again = await ctx.rpc.call("app.registerAttachment", { path: await pick("b", "pixels") });
  expect(again).toMatchObject({ kind: "text", sha256: stored.sha256 });
  expect(readdirSync(ctx.paths.attachments)).toEqual([stored.sha256]);
  const { storedPath } = ctx.services.get("app").attachment(again.id) ?? { storedPath: "" };
  expect(readFileSync(storedPath, "utf8")).toBe("pixels");
});

test("a picked folder is remembered, not copied", async () => {
  const path = join(ctx.paths.userData, "docs");
  mkdirSync(path);
  ctx.pathGrants.grant(path);
  const { id, ...folder } = await ctx.rpc.call("app.registerAttachment", { path: `${path}/` });
  expect(folder).toMatchObject({ name: "docs", kind: "folder", bytes: 0 });
  expect(ctx.services.get("app").attachment(id)?.storedPath).toBe(path);
});

test("a file that grows too large, or is none, is refused before it is read", async () => {
  const large = await pick("large");
  truncateSync(large, MAX_ATTACHMENT_BYTES + 1);
  const device = join(ctx.paths.userData, "endless");
  symlinkSync("/dev/zero", device);
  const refusals = { [large]: "larger than 20 MB", [device]: "Only regular files" };
  for (const [path, refusal] of Object.entries(refusals)) {
    ctx.pathGrants.grant(path);
    await expect(ctx.rpc.call("app.registerAttachment", { path })).rejects.toThrow(refusal);
  }
  const app = ctx.services.get("app");
  const bytes = new Uint8Array(MAX_ATTACHMENT_BYTES);
  const pasted = await app.storeAttachment({ name: "a.bin", mime: "application/pdf", bytes });
  expect(pasted).toMatchObject({ kind: "pdf", bytes: MAX_ATTACHMENT_BYTES });
});

test("notifications come while nobody looks, and a click leads to what they tell of", async () => {
  await createMainWindow(ctx, { devServerUrl: null });
  const { notifications, windows } = ctx.platform.hands;
  const commands: unknown[] = [];
  ctx.bus.on("shell.command", (event) => commands.push(event));
  const notify = () =>
    ctx.services.get("app").notify({
      kind: "sync-done",
      title: "Synced",
      open: { command: "ui.openExplorer" },
    });
  windows[0]?.setFocused(true);
  notify();
  expect(notifications).toEqual([]);
  windows[0]?.setFocused(false);
  notify();
  notifications[0]?.click();
  expect(notifications).toMatchObject([{ title: "Synced", body: "", silent: true }]);
  expect(commands).toMatchObject([{ command: "ui.openExplorer", source: "main" }]);
  ctx.services.get("settings").update({ notifications: { os: false } });
  notify();
  expect(notifications).toHaveLength(1);
});

test("the system stays awake until the last worker is done", () => {
  const { keepAwake } = ctx.services.get("app");
  const steps: [key: string, on: boolean][] = [
    ["agent:1", true],
    ["agent:1", true],
    ["scheduled-runs", true],
    ["agent:1", false],
    ["scheduled-runs", false],
  ];
  const awake = steps.map(([key, on]) => {
    keepAwake(key, on);
    return ctx.platform.hands.awake;
  });
  expect(awake).toEqual([true, true, true, true, false]);
});

test("the diagnostics file holds neither secrets nor the names of applications", async () => {
  ctx = createApp({ flags: { protectedApps: ["us/ada/crm"] } });
  const token = `sk-ant-${"k".repeat(40)}`;
  ctx.services.get("app").markDegraded("sync", `refused: ${token}`);
  ctx.services.get("settings").update({ agent: { instructions: { standards: `Use ${token}` } } });
  const { path } = await ctx.rpc.call("app.exportDiagnostics", undefined);
  const text = readFileSync(path, "utf8");
  expect(JSON.parse(text)).toMatchObject({
    flags: { protectedApps: 1 },
    degraded: [{ service: "sync", message: "refused: [redacted]" }],
  });
  expect(text).not.toContain("kkkk");
});

test("only safe addresses leave for the browser", async () => {
  await ctx.rpc.call("app.openExternal", { url: "https://creator.zoho.com/" });
  for (const url of ["http://creator.zoho.com/", "file:///etc/passwd"]) {
    await expect(ctx.rpc.call("app.openExternal", { url })).rejects.toMatchObject({
      code: "invalid_params",
    });
  }
  expect(ctx.platform.hands.opened).toEqual(["https://creator.zoho.com/"]);
});

test("the methods of end-to-end runs work nowhere else", async () => {
  const codes = [];
  for (const flags of [{}, { e2e: true, packaged: true }, { e2e: true }]) {
    const { rpc } = createApp({ flags });
    const answer = await rpc.dispatch("test.perf", { lag: "stop" });
    codes.push(answer.ok ? answer.result : answer.error.code);
  }
  expect(codes).toEqual([
    "forbidden_sender",
    "forbidden_sender",
    expect.objectContaining({ lag: null }),
  ]);
});
