/*
 * Drives the real close gate in a test context, with a scripted window, scripted dialog answers
 * and fake timers. The tests look at what the gate returns, which phases it puts on the bus, which
 * questions it asked and whether writes are still held. A test first sets up its window and
 * answers, then starts the close and moves the clock, because the gate's timeouts and polling
 * would otherwise never end.
 */
import type { UnsavedReply } from "@torvel/contracts/rpc/areas/app";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { unsavedDialog } from "./close-dialogs.ts";
import { closeGateOf } from "./close-gate-of-context.ts";
import { CLOSE_WAIT_MESSAGE } from "./close-gate.ts";
import { failExit, passCloseGate } from "./exit-gate.ts";
import { shutdownOf } from "./shutdown-state.ts";
import { createTestContext, type TestContext } from "./test-context.ts";
import { writesOf } from "./write-registry.ts";

type Report = Omit<UnsavedReply, "requestId">;

const edit = (label: string) => ({ label, scope: "edits" as const });
const clean: Report = { unsaved: [] };

let ctx: TestContext;
let phases: string[];

beforeEach(() => {
  vi.useFakeTimers();
  ctx = createTestContext();
  phases = [];
  ctx.bus.on("app.closeState", ({ phase }) => phases.push(phase));
});
afterEach(() => {
  vi.useRealTimers();
});

/** A window that answers each request of the gate in turn, and then falls silent. */
function openWindow(...reports: Report[]): string[] {
  // The returned list fills while the gate asks, so a test can read it after the close. Once the
  // reports run out, a request stays unanswered and the gate's own timeout ends the wait.
  const actions: string[] = [];
  ctx.windows.add({ pageId: 1, send: () => {}, isFocused: () => true });
  ctx.bus.on("app.unsavedRequest", ({ requestId, action }) => {
    actions.push(action);
    const report = reports.shift();
    if (report) shutdownOf(ctx).channel?.reply({ requestId, ...report });
  });
  return actions;
}

async function close(reason: "quit" | "close" = "quit"): Promise<boolean> {
  // The promise is kept and not awaited yet, since it can settle only once the clock moves.
  const answer = closeGateOf(ctx).run(reason);
  // Fifteen seconds cover one unanswered report (3 s) and the full drain (10 s) together, but not
  // the 60 s that a save may take.
  await vi.advanceTimersByTimeAsync(15_000);
  return answer;
}

const asked = () => ctx.platform.hands.asked.map(({ options }) => options);

test("nothing unsaved: Torvel closes and writes stay held", async () => {
  const actions = openWindow(clean, clean);
  expect(await close()).toBe(true);
  expect(actions).toEqual(["report", "final"]);
  expect(phases).toEqual(["closing"]);
  // A close that succeeds never lifts the hold, so no write can start between the gate's answer
  // and the real exit.
  expect(() => writesOf(ctx).admit("push 1")).toThrow("Torvel is closing");
});

/**
 * The answers are button indexes of the unsaved-edits question: 0 saves all, 1 discards, 2
 * cancels. `says` is compared with the last dialog, which is the question itself when the user
 * cancels and otherwise the explanation after it.
 */
const stays: Record<string, { reports: Report[]; answers?: number[]; says: string | RegExp }> = {
  "the user cancels": { reports: [{ unsaved: [edit("a")] }], answers: [2], says: /^1 edit is/ },
  "the window does not answer": { reports: [], says: "Torvel did not close" },
  "a save fails": {
    reports: [
      { unsaved: [edit("a"), edit("b")] },
      { unsaved: [edit("b")], failed: [{ label: "b", message: "Disk full." }] },
    ],
    answers: [0],
    says: "1 edit could not be saved",
  },
  "an edit can't be discarded": {
    reports: [{ unsaved: [edit("a")] }, { unsaved: [edit("a")] }],
    answers: [1],
    says: "1 edit could not be discarded",
  },
  "an edit comes in at the last moment": {
    reports: [clean, { unsaved: [edit("a")] }],
    says: "Torvel did not close",
  },
};
for (const [title, { reports, answers = [], says }] of Object.entries(stays)) {
  test(`Torvel stays open when ${title}`, async () => {
    openWindow(...reports);
    ctx.platform.hands.answers.push(...answers);
    expect(await close()).toBe(false);
    // None of these cases gets as far as the drain, so "closing" never shows up before "idle".
    expect(phases).toEqual(["idle"]);
    expect(asked().at(-1)).toMatchObject({
      message: typeof says === "string" ? says : expect.stringMatching(says),
    });
    expect(writesOf(ctx).held()).toBe(false);
  });
}

test("a dialog that breaks leaves Torvel open, and the next quit asks again", async () => {
  // The first report belongs to the attempt whose dialog fails. The two clean ones serve the
  // "report" and "final" requests of the next attempt.
  openWindow({ unsaved: [edit("a")] }, clean, clean);
  ctx.platform.dialogs.ask = () => Promise.reject(new Error("window is gone"));
  expect(await close()).toBe(false);
  expect(phases).toEqual(["idle"]);
  expect(await close()).toBe(true);
});

test("a push in flight: its own steps go on, Torvel waits, and quits by itself when it ends", async () => {
  openWindow(clean, clean);
  const quits = vi.spyOn(ctx.platform.life, "quit");
  const push = writesOf(ctx).admit("push 1");
  expect(await close()).toBe(false);
  // The push outlasts the ten seconds of the drain, so the gate answers false and goes on waiting
  // in the background.
  expect(phases).toEqual(["closing", "waiting"]);
  expect(writesOf(ctx).tryAdmit("push 2")).toBeNull();
  // A step admitted under a running push passes the hold, so the push can finish. Once the push is
  // released, the same parent no longer opens the way.
  writesOf(ctx).admit("step", push).release();
  push.release();
  expect(writesOf(ctx).tryAdmit("late step", push)).toBeNull();
  // The gate looks every 100 ms, so one interval is enough for it to notice that the push ended.
  await vi.advanceTimersByTimeAsync(100);
  expect(quits).toHaveBeenCalledOnce();
  expect(CLOSE_WAIT_MESSAGE).toContain("still running");
});

test("keep open: writes are admitted again and nothing quits by itself", async () => {
  openWindow(clean, clean);
  const quits = vi.spyOn(ctx.platform.life, "quit");
  const push = writesOf(ctx).admit("push 1");
  await close();
  closeGateOf(ctx).cancel();
  writesOf(ctx).admit("push 2").release();
  push.release();
  // Fifty polling intervals pass after the push ends, so a wait that had survived the cancel would
  // have quit by now.
  await vi.advanceTimersByTimeAsync(5000);
  expect(quits).not.toHaveBeenCalled();
  expect(phases).toEqual(["closing", "waiting", "idle"]);
});

test("closing only the window does not wait for a push; a quit that joins it does", async () => {
  // Two attempts with two requests each use up the four reports. The quit further down joins the
  // second attempt and asks the window nothing itself.
  openWindow(clean, clean, clean, clean);
  writesOf(ctx).admit("push 1");
  expect(await close("close")).toBe(true);
  expect(phases).toEqual([]);

  const window = closeGateOf(ctx).run("close");
  const quit = closeGateOf(ctx).run("quit");
  await vi.advanceTimersByTimeAsync(15_000);
  // Both callers hold the same promise, so the window's close also gets false once the quit has
  // turned it into a full drain.
  expect([await window, await quit]).toEqual([false, false]);
  expect(phases).toEqual(["closing", "waiting"]);
});

test("schedules are asked about once, and a broken service does not keep Torvel open", async () => {
  let count = () => 2;
  ctx.services.provide("scheduledRuns", { onCount: () => count() });
  expect(await close()).toBe(false);
  expect(asked()).toMatchObject([{ message: "Scheduled runs stop while Torvel is closed" }]);
  ctx.platform.hands.answers.push(1);
  expect(await close()).toBe(true);
  // The count now throws, which is read as 0 schedules. That is why the number of questions stays
  // at 2.
  count = () => {
    throw new Error("no table");
  };
  expect(await close()).toBe(true);
  expect(asked()).toHaveLength(2);
});

// At "save-all" the quit arrives before the gate's first look at the schedules, at "final" after
// it. The two moments therefore reach different checks in the gate.
for (const moment of ["save-all", "final"]) {
  test(`a quit that joins the window's close at "${moment}" still asks about schedules`, async () => {
    ctx.services.provide("scheduledRuns", { onCount: () => 1 });
    // This listener is registered before the window's own, so the quit has joined before the
    // window replies.
    ctx.bus.on("app.unsavedRequest", ({ action }) => {
      if (action === moment) void closeGateOf(ctx).run("quit");
    });
    openWindow({ unsaved: [edit("a")] }, clean, clean);
    ctx.platform.hands.answers.push(0);
    expect(await close("close")).toBe(false);
    expect(asked().at(-1)).toMatchObject({
      message: "Scheduled runs stop while Torvel is closed",
    });
  });
}

test("with nobody to ask, an end-to-end run closes over a write", async () => {
  // The write never ends, yet the answer is true: a silent run waits out the drain and then
  // closes.
  ctx = createTestContext({ flags: { e2e: true } });
  writesOf(ctx).admit("push 1");
  expect(await close()).toBe(true);
  expect(asked()).toEqual([]);
});

test("an exit pass is given once and can be revoked", async () => {
  const actions = openWindow(clean, clean);
  expect(await passCloseGate(ctx, "update")).toBe(true);
  // The second call gets its yes from the pass already given, so the window still has seen just
  // two requests.
  expect(await passCloseGate(ctx, "quit")).toBe(true);
  expect(actions).toHaveLength(2);
  // A failure reported for the quit leaves the update's hold in place. Only the report that brings
  // the pass along lifts the hold and clears the pass.
  failExit(ctx, "quit");
  expect(writesOf(ctx).held()).toBe(true);
  failExit(ctx, "update", shutdownOf(ctx).pass);
  expect([writesOf(ctx).held(), shutdownOf(ctx).pass, phases.at(-1)]).toEqual([
    false,
    null,
    "idle",
  ]);
});

test("the question names five edits and the schedules", () => {
  const edits = ["a", "b", "c", "d", "e", "f"].map(edit);
  const { message, detail } = unsavedDialog("update", edits, 1);
  expect(message).toBe("6 edits are not saved. Save before restarting to update?");
  expect(detail).toMatch(/^a, b, c, d, e, and 1 more\.\n\nSave all .*\n\n1 schedule stops until/);
  // The same edits and the same schedule count, but a window close must not speak of schedules.
  expect(unsavedDialog("close", edits, 1).detail).not.toContain("schedule");
});
