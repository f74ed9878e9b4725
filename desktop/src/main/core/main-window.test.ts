import { afterEach, expect, test, vi } from "vitest";
import type { ShellNotice } from "@torvel/contracts/app-state";
import { settingsServiceModule } from "../services/settings/settings-module.ts";
import { createMainWindow } from "./main-window.ts";
import { createTestContext, type TestContext } from "./test-context.ts";
import { windowSizeFor } from "./window-chrome.ts";
import { guardWindowClose } from "./window-close-guard.ts";
import { wireIpc } from "./window-channels.ts";

afterEach(() => {
  vi.useRealTimers();
});

async function open(ctx: TestContext) {
  await createMainWindow(ctx, { devServerUrl: null });
  const [window] = ctx.platform.hands.windows;
  if (!window) throw new Error("no window");
  return window;
}

test("the window fits the screen, follows the theme and hears every event until it closes", async () => {
  const ctx = createTestContext({ flags: { e2e: true } });
  settingsServiceModule.register(ctx);
  ctx.services.get("settings").update({ appearance: { theme: "light" } });
  wireIpc(ctx, { devServerUrl: null, isQuitting: () => false });
  const window = await open(ctx);
  expect(window).toMatchObject({ url: "app://torvel/index.html", background: "#F3F2F7" });
  ctx.services.get("settings").update({ appearance: { theme: "dark" } });
  expect(window.background).toBe("#0B0A0F");
  ctx.bus.emit("app.closeState", { phase: "idle" });
  expect(window.sent.at(-1)).toEqual({
    channel: "torvel:event",
    payload: { topic: "app.closeState", payload: { phase: "idle" } },
  });
  window.clickClose();
  expect([ctx.windows.main, ctx.windows.all()]).toEqual([null, []]);
});

test("window sizes", () => {
  const size = (width: number, height: number) => {
    const fitted = windowSizeFor({ x: 0, y: 0, width, height });
    return [fitted.width, fitted.height, fitted.minWidth, fitted.minHeight];
  };
  expect(size(2560, 1400)).toEqual([1600, 1000, 1100, 700]);
  expect(size(1280.5, 800)).toEqual([1280, 800, 1100, 700]);
  expect(size(1024, 600)).toEqual([1024, 600, 1024, 600]);
  expect(size(0, 600)).toEqual([1600, 1000, 1100, 700]);
});

test("the window's calls reach the router, unless they come from elsewhere or too late", async () => {
  const ctx = createTestContext();
  let quitting = false;
  wireIpc(ctx, { devServerUrl: null, isQuitting: () => quitting });
  await open(ctx);
  ctx.rpc.handle("tasks.list", () => []);
  ctx.rpc.handle("presence.touch", (_params, { senderId }) => void touched.push(senderId));
  ctx.rpc.handle("tasks.cancel", () => void touched.push("cancel"));
  const touched: unknown[] = [];
  const { answerAtLoad, post, request } = ctx.platform.hands;

  const list = { method: "tasks.list" };
  expect(await request("torvel:rpc", list)).toEqual({ ok: true, result: [] });
  expect(await request("torvel:rpc", null)).toMatchObject({ error: { code: "unknown_method" } });
  const fromFrame = await request("torvel:rpc", list, { mainFrame: false });
  expect(fromFrame).toMatchObject({ error: { code: "forbidden_sender" } });

  post("torvel:fire", { method: "presence.touch" });
  post("torvel:fire", { method: "presence.touch" }, { url: "https://creator.zoho.com/" });
  post("torvel:fire", { method: "tasks.cancel", params: { taskId: "task_1" } });
  const files = new Set(["/a.ds", "/b.ds"]);
  post("torvel:path-grant", "/a.ds", { files });
  post("torvel:path-grant", "/b.ds", { files, mainFrame: false });
  post("torvel:path-grant", "/c.ds", { files });
  await expect.poll(() => touched).toEqual([1]);
  expect(["/a.ds", "/b.ds", "/c.ds"].filter(ctx.pathGrants.has)).toEqual(["/a.ds"]);
  expect([answerAtLoad("torvel:perf-startup"), answerAtLoad("torvel:perf-startup", 9)]).toEqual([
    { packaged: false },
    { packaged: true },
  ]);

  quitting = true;
  expect(await request("torvel:rpc", list)).toMatchObject({ error: { code: "cancelled" } });
});

test("a page that dies is loaded again; when it dies again soon, the user decides", async () => {
  vi.useFakeTimers();
  const ctx = createTestContext();
  const notices: ShellNotice[] = [];
  const app = { setShellNotice: (notice: ShellNotice) => notices.push(notice) };
  ctx.services.provide("app", app as never);
  const window = await open(ctx);
  const reloads = vi.spyOn(window.window, "reload");
  const die = async (afterMs: number, reason?: string) => {
    await vi.advanceTimersByTimeAsync(afterMs);
    window.crash(reason);
    await vi.advanceTimersByTimeAsync(0);
    return [reloads.mock.calls.length, ctx.platform.hands.asked.length];
  };
  expect(await die(0, "clean-exit")).toEqual([0, 0]);
  expect(await die(0)).toEqual([1, 0]);
  expect(await die(90_000)).toEqual([2, 0]);
  expect(notices).toHaveLength(2);
  expect(await die(30_000)).toEqual([3, 1]);
  expect(notices).toHaveLength(2);

  const quits = vi.spyOn(ctx.platform.life, "quit");
  ctx.platform.hands.answers.push(1);
  expect(await die(10_000)).toEqual([3, 2]);
  expect(quits).toHaveBeenCalledOnce();
  ctx.bus.emit("app.closeState", { phase: "idle" });
  expect(reloads).toHaveBeenCalledTimes(4);
});

test("closing the window quits, and on macOS closes only the window after asking", async () => {
  const ctx = createTestContext();
  const quits = vi.spyOn(ctx.platform.life, "quit");
  const window = await open(ctx);
  expect([window.clickClose(), quits.mock.calls.length]).toEqual([false, 1]);

  const mac = createTestContext();
  const shell = await mac.platform.openWindow({
    title: "Torvel",
    size: { x: 0, y: 0, width: 9, height: 9 },
    minimum: { width: 1, height: 1 },
    background: "",
    args: [],
  });
  guardWindowClose(shell, mac, "darwin");
  expect(mac.platform.hands.windows[0]?.clickClose()).toBe(false);
  await expect.poll(() => mac.platform.hands.windows[0]?.open).toBe(false);
});
