/*
 * Starts the application over a fake platform and a temporary folder, then checks the order of the
 * services' steps, the hand-over to a running instance, quitting and the end after a crash.
 * Modules push their steps into an array that belongs to the test, and the fake's hands show what
 * became of windows and process. The quit and crash tests change to fake timers, so that a service
 * that never stops costs no real waiting.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFakePlatform, type FakePlatform } from "../platform/fake.ts";
import { installProcessGuards } from "./process-guards.ts";
import { resolveRuntimeFlags } from "./runtime-flags.ts";
import type { ServiceModule } from "./service-module.ts";
import { shutdownOf } from "./shutdown-state.ts";
import { startUp } from "./start-up.ts";
import { createTestContext } from "./test-context.ts";

/**
 * Counted while the file loads, so that clean-up can tell the test runner's own listeners from
 * those a test adds.
 */
const listenersBefore: Record<string, number> = {
  uncaughtException: process.listenerCount("uncaughtException"),
  unhandledRejection: process.listenerCount("unhandledRejection"),
};
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "torvel-start-"));
  vi.spyOn(process.stdout, "write").mockReturnValue(true);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  for (const event of ["uncaughtException", "unhandledRejection"]) {
    // Listeners come in the order they were added: with one counted before, slice(1) spares that
    // one and removes the later ones. Otherwise a guard of one test would hear errors of the next.
    for (const listener of process.listeners(event as "exit").slice(listenersBefore[event])) {
      process.off(event, listener);
    }
  }
  rmSync(folder, { recursive: true });
});
const start = (platform: FakePlatform, modules: readonly ServiceModule[]) =>
  startUp({
    platform,
    flags: resolveRuntimeFlags({}, { packaged: false }),
    environment: {},
    userData: join(folder, "data"),
    workspacesRoot: join(folder, "apps"),
    devEnvFile: null,
    devServerUrl: null,
    mainDir: folder,
    version: "1.2.3",
    loadServices: async () => modules,
  });

/** Notes each step of its life. */
function noting(name: string, steps: string[], rest: Partial<ServiceModule> = {}): ServiceModule {
  return {
    name,
    // The void drops the number that push returns, so the step returns nothing, as a service
    // without work would.
    register: () => void steps.push(`${name} register`),
    start: () => void steps.push(`${name} start`),
    ready: () => void steps.push(`${name} ready`),
    stop: () => void steps.push(`${name} stop`),
    ...rest,
  };
}

test("services live in order, a failing one is marked and the others go on", async () => {
  const platform = createFakePlatform();
  const steps: string[] = [];
  const degraded: string[] = [];
  const app = {
    markDegraded: (...mark: string[]) => degraded.push(mark.join(": ")),
    publishState: () => steps.push("published"),
  };
  await start(platform, [
    noting("app", steps, { register: (ctx) => ctx.services.provide("app", app as never) }),
    noting("sync", steps, {
      start: () => {
        // Notes the window's address at this moment, which proves that the window is open before
        // this service starts.
        steps.push(`window open: ${platform.hands.windows[0]?.url}`);
        return Promise.reject(new Error("no network"));
      },
    }),
    noting("push", steps, {
      register: () => {
        throw new Error("no table");
      },
    }),
  ]);
  await expect.poll(() => steps).toContain("push ready");
  // The mark for push comes first although sync stands before it in the list: push fails while
  // registering, sync only later while starting.
  expect(degraded).toEqual(["push: no table", "sync: no network"]);
  // A failure ends just that one step: push is still started after its register threw, and sync
  // still gets ready. No "app register" appears, because the replaced register notes nothing.
  expect(steps).toEqual([
    "sync register",
    "app start",
    "window open: app://torvel/index.html",
    "push start",
    "published",
    "app ready",
    "sync ready",
    "push ready",
  ]);
});

test("a second start hands over before it touches anything, and the first comes to the front", async () => {
  const platform = createFakePlatform({ secondInstance: true });
  expect(await start(platform, [])).toBeNull();
  // The data folder must not exist yet, since the first instance may be using it.
  expect([platform.hands.ended, existsSync(join(folder, "data"))]).toEqual([true, false]);

  const first = createFakePlatform();
  await start(first, []);
  first.hands.startAgain();
  expect(first.hands.windows.map(({ window }) => window.isFocused())).toEqual([true]);
});

test("a quit asks once, stops every service side by side and closes the database", async () => {
  const platform = createFakePlatform();
  const steps: string[] = [];
  const ctx = await start(platform, [
    noting("stuck", steps, { stop: () => new Promise(() => {}) }),
    noting("broken", steps, {
      stop: () => {
        throw new Error("stop");
      },
    }),
    noting("good", steps),
  ]);
  if (!ctx) throw new Error("not started");
  // Set only after the start, which runs on real time.
  vi.useFakeTimers();
  ctx.bus.on("app.unsavedRequest", ({ requestId }) => {
    steps.push("asked");
    // An empty list means nothing is unsaved, so the quit may go on.
    queueMicrotask(() => shutdownOf(ctx).channel?.reply({ requestId, unsaved: [] }));
  });
  platform.life.quit();
  platform.life.quit();
  await vi.advanceTimersByTimeAsync(2900);
  // The replaced stops of stuck and broken note nothing. That "good stop" is there shows that
  // neither the hanging nor the throwing one holds back the service after them.
  expect(steps.slice(-3)).toEqual(["asked", "asked", "good stop"]);
  expect(await platform.hands.request("torvel:rpc", { method: "tasks.list" })).toMatchObject({
    error: { message: "Torvel is quitting" },
  });
  expect(platform.hands.ended).toBe(false);
  // The service stuck never stops, so the quit gives up on it: not yet at 2900 ms, but by 3100 ms.
  await vi.advanceTimersByTimeAsync(200);
  expect(platform.hands.ended).toBe(true);
  expect(() => ctx.db.kvGet("x")).toThrow();
});

test("a quit while services start lets no other service start", async () => {
  const platform = createFakePlatform();
  const steps: string[] = [];
  const app = { publishState: () => steps.push("published") };
  await start(platform, [
    noting("slow", steps, {
      register(ctx) {
        ctx.services.provide("app", app as never);
        ctx.bus.on("app.unsavedRequest", ({ requestId }) => {
          queueMicrotask(() => shutdownOf(ctx).channel?.reply({ requestId, unsaved: [] }));
        });
      },
      async start() {
        platform.life.quit();
        // This start stays pending until the quit is through, so the quit runs its whole course in
        // the middle of starting.
        await expect.poll(() => platform.hands.ended).toBe(true);
      },
    }),
    noting("late", steps),
  ]);
  // There is no "late start" and no "published". Yet late is stopped without ever having started,
  // so a service's stop must bear that.
  expect(steps).toEqual(["late register", "slow stop", "late stop"]);
});

test("a folder that can't be made fails the start", async () => {
  const platform = createFakePlatform();
  const data = join(folder, "data");
  // A file stands where the folder has to go, so making the folder fails.
  writeFileSync(data, "a file in the way");
  await expect(start(platform, [])).rejects.toThrow(data);
});

test("an uncaught exception pauses runs, closes the database and ends the process", async () => {
  vi.useFakeTimers();
  const ctx = createTestContext();
  const stopAll = vi.fn(() => new Promise<void>(() => {}));
  ctx.services.provide("ship", { engine: { stopAll } } as never);
  const exits: number[] = [];
  const remove = installProcessGuards(ctx, (code) => exits.push(code));
  // The guard was installed last, so it is the last listener. Calling it directly keeps the error
  // from the test runner's own listeners.
  const guard = process.listeners("uncaughtException").at(-1);
  guard?.(new Error("boom"), "uncaughtException");
  await vi.advanceTimersByTimeAsync(2900);
  expect([exits, stopAll.mock.calls.length]).toEqual([[], 1]);
  // A second exception doesn't wait for the runs to pause but exits at once.
  guard?.(new Error("again"), "uncaughtException");
  expect(exits).toEqual([1]);
  await vi.advanceTimersByTimeAsync(200);
  // The first exception's wait runs out as well, between 2900 and 3100 ms. The exit here is only a
  // recorder, so both calls show.
  expect(exits).toEqual([1, 1]);
  expect(() => ctx.db.kvGet("x")).toThrow();
  remove();
  expect(process.listeners("uncaughtException")).not.toContain(guard);
});
