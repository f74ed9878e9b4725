import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestContext, type TestContextOverrides } from "../../core/test-context.ts";
import { createFakePlatform } from "../../platform/fake.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import { appServiceModule } from "./app-module.ts";
import { startLagMonitor } from "./lag-monitor.ts";
import { defaultLegalFiles } from "./legal-notices.ts";

function createApp(flags: TestContextOverrides["flags"] = {}) {
  const platform = createFakePlatform();
  const ctx = createTestContext({ platform, flags });
  settingsServiceModule.register(ctx);
  appServiceModule.register(ctx);
  const published = vi.fn();
  ctx.bus.on("app.state", published);
  const app = ctx.services.get("app");
  const settings = ctx.services.get("settings");
  return { ctx, app, settings, published, hands: platform.hands };
}

test("the state tells the active workspace, the onboarding and what fails", async () => {
  const { ctx, app, published } = createApp();
  ctx.services.provide("demo", {
    isDemoWorkspace(id) {
      if (id === "broken") throw new Error("not ready");
      return id === "demo-1";
    },
  });
  expect(app.getState()).toMatchObject({ activeWorkspaceId: null, demoMode: false, update: null });
  expect(app.setActiveWorkspace("demo-1")).toMatchObject({ demoMode: true });
  expect(app.setActiveWorkspace("broken")).toMatchObject({ demoMode: false });

  app.markDegraded("bridge", 'password="hunter22"');
  app.markDegraded("sync", "no room");
  app.markDegraded("bridge", "port taken");
  expect(published).toHaveBeenCalledTimes(2);
  await ctx.rpc.call("app.completeOnboarding", undefined);
  const state = published.mock.lastCall?.[0];
  expect(state).toMatchObject({
    activeWorkspaceId: "broken",
    onboarding: { completed: true, step: "done" },
    degraded: [{ service: "bridge" }, { service: "sync" }, { service: "bridge" }],
  });
  expect(structuredClone(state)).toEqual(state);
  expect(JSON.stringify(state)).not.toContain("hunter22");
  app.clearDegraded("bridge");
  expect(app.getState().degraded).toEqual([{ service: "sync", message: "no room" }]);
});

test("what the user picks is granted; what is no web address stays closed", async () => {
  const { ctx, hands } = createApp();
  const picked = join(ctx.paths.tmp, "picked.ds");
  const saved = join(ctx.paths.tmp, "saved.txt");
  hands.answers.push(picked, null, saved);
  expect(await ctx.rpc.call("app.pickFile", {})).toBe(picked);
  expect(ctx.pathGrants.has(picked)).toBe(true);
  expect(await ctx.rpc.call("app.pickFolder", { title: "Where?" })).toBeNull();
  await ctx.rpc.call("app.saveFile", { text: "é" });
  expect(readFileSync(saved, "utf8")).toBe("é");

  await ctx.rpc.call("app.openExternal", { url: "https://example.com/" });
  for (const url of ["http://example.com/", "file:///etc/passwd"]) {
    expect(await ctx.rpc.dispatch("app.openExternal", { url }, 1)).toMatchObject({
      error: { message: "Only https URLs can be opened externally" },
    });
  }
  expect(hands.opened).toEqual(["https://example.com/"]);
});

test("notifications obey the settings, and a click leads to their subject", () => {
  const { ctx, app, settings, hands } = createApp();
  let focused = true;
  ctx.windows.add({ pageId: 1, send: () => {}, isFocused: () => focused });
  const commands = vi.fn();
  ctx.bus.on("shell.command", commands);
  const tell = (title: string) =>
    app.notify({ kind: "sync-done", title, open: { command: "ui.open", args: { id: 1 } } });

  tell("the user looks on");
  focused = false;
  tell("shown");
  settings.update({ notifications: { onlyWhenUnfocused: false, sound: true } });
  focused = true;
  tell("shown aloud");
  settings.update({ notifications: { os: false } });
  tell("not wanted");
  expect(hands.notifications).toMatchObject([
    { title: "shown", body: "", silent: true },
    { title: "shown aloud", silent: false },
  ]);
  hands.notifications[0]?.click();
  expect(commands).toHaveBeenCalledWith({ command: "ui.open", args: { id: 1 }, source: "main" });
});

test("the system stays awake until the last worker is done", () => {
  const { app, settings, hands } = createApp();
  app.keepAwake("agent:1", true);
  app.keepAwake("agent:2", true);
  app.keepAwake("agent:1", false);
  expect(hands.awake).toBe(true);
  app.keepAwake("agent:2", false);
  expect(hands.awake).toBe(false);
  settings.update({ notifications: { keepAwake: false } });
  app.keepAwake("agent:3", true);
  expect(hands.awake).toBe(false);
});

test("a shell notice waits until it is acknowledged", async () => {
  const { ctx, app } = createApp();
  const notice = { id: "n1", title: "Reloaded", body: "", at: "2026-01-01T00:00:00.000Z" };
  app.setShellNotice(notice);
  expect(await ctx.rpc.call("app.shellNotice", { ack: "other" })).toBeNull();
  expect(await ctx.rpc.call("app.shellNotice", undefined)).toEqual(notice);
  expect(await ctx.rpc.call("app.shellNotice", { ack: "n1" })).toBeNull();
  expect(await ctx.rpc.call("app.shellNotice", undefined)).toBeNull();
});

test("the diagnostics hold no secret and no application's name", async () => {
  const { ctx, settings } = createApp({ protectedApps: ["com/owner/payroll"] });
  settings.update({ agent: { instructions: { standards: 'token = "abcdef123456"' } } });
  const { path } = await ctx.rpc.call("app.exportDiagnostics", undefined);
  const text = readFileSync(path, "utf8");
  expect(JSON.parse(text)).toMatchObject({ info: { name: "Torvel" }, flags: { protectedApps: 1 } });
  expect(text).not.toMatch(/payroll|abcdef123456/);
});

test("test methods answer in an unpackaged end-to-end run only", async () => {
  for (const flags of [{}, { e2e: true, packaged: true }]) {
    const { ctx } = createApp(flags);
    expect(await ctx.rpc.dispatch("test.networkLog", undefined, 1)).toMatchObject({
      error: { code: "forbidden_sender" },
    });
  }
  const { ctx } = createApp({ e2e: true });
  expect(await ctx.rpc.call("test.perf", { lag: "stop" })).toMatchObject({ lag: null });
  await ctx.rpc.call("test.perf", { lag: "start" });
  expect(await ctx.rpc.call("test.perf", { lag: "stop" })).toMatchObject({
    lag: { over50: expect.any(Number) },
  });
});

test("the lag monitor counts what holds the loop up, save for excluded work", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  let now = 0;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now);
  onTestFinished(() => {
    vi.useRealTimers();
    clock.mockRestore();
  });
  const work = (ms: number) => void (now += ms);
  const tick = () => {
    now += 1;
    vi.advanceTimersByTime(1);
  };
  const monitor = startLagMonitor();
  tick();
  monitor.exclude(work)(80);
  tick();
  work(12.34);
  tick();
  work(60);
  tick();
  work(1);
  tick();
  expect(monitor.gaps().map(({ ms }) => Math.round(ms))).toEqual([12, 60]);
  expect(monitor.stop()).toEqual({ maxMs: 60, over10: 2, samples: 5 });
});

test("legal files lie where each system keeps them", () => {
  const at = { mainDir: "/app/dist/main", execPath: "/A.app/Contents/MacOS/x" };
  expect(defaultLegalFiles({ ...at, platform: "darwin" })).toEqual({
    notices: "/app/dist/THIRD_PARTY_NOTICES.txt",
    chromiumLicenses: ["/LICENSES.chromium.html"],
  });
  expect(
    defaultLegalFiles({
      mainDir: "C:\\T\\app\\main",
      resourcesPath: "C:\\T\\resources",
      execPath: "C:\\T\\torvel.exe",
      platform: "win32",
    }).chromiumLicenses,
  ).toEqual(["C:\\T\\resources\\LICENSES.chromium.html", "C:\\T\\LICENSES.chromium.html"]);
});
