/*
 * Starts the real application and puts it through the hard moments of its life: a second start, a
 * close during a write, a killed browser, a crashed interface and a damaged database. Each test
 * gets a new profile directory, and `start` records the instance so that it is closed before the
 * directory goes. Where a test outlives its browser, it connects to the same main process again.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { browsersOf } from "../desktop/src/main/platform/test-desktop.ts";
import { MAIN, call, connect, startApplication } from "../tools/application.ts";
import type { RunningApplication, StartOptions } from "../tools/application.ts";

/** As a user starts it: one instance, and questions before it closes. */
const AS_USERS_DO = { TORVEL_E2E: "", TORVEL_DEV_FILE_SECRETS: "1" };

let userData: string;
let running: RunningApplication | null;
// Setting `running` to null keeps the clean-up from closing an earlier test's instance when a
// start fails.
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), "torvel-start-and-end-"));
  running = null;
});
afterEach(async () => {
  await running?.close();
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
});

async function start(options: StartOptions): Promise<RunningApplication> {
  running = await startApplication({ userData, ...options });
  running.page.setDefaultTimeout(20_000);
  return running;
}

const startButton = (page: Page) => page.getByRole("button", { name: "Try the demo app" });

test("a second start leaves all to the first, and never opens the database", async () => {
  const { page } = await start({ env: AS_USERS_DO });
  // Loaded into the second process ahead of the application. On exit it prints the native
  // libraries that the process had loaded, which tells whether the database engine was among them.
  const report = `process.on("exit", () => console.log(process.report.getReport().sharedObjects.join()))`;
  const second = spawn(process.execPath, ["--import", `data:text/javascript,${report}`, MAIN], {
    stdio: ["ignore", "pipe", "inherit"],
    env: { ...process.env, ...AS_USERS_DO, TORVEL_USER_DATA: userData },
  });
  let loaded = "";
  second.stdout.on("data", (chunk: Buffer) => (loaded += chunk.toString()));
  // Waits for "close" and not "exit", because only then has all of the output been read.
  expect(await new Promise((resolve) => second.once("close", resolve))).toBe(0);
  // Proves that the list was printed at all; with empty output the next check would pass for
  // nothing.
  expect(loaded).toContain("libc");
  expect(loaded).not.toContain("sqlite");
  // The first one goes on, alone.
  expect(page.context().pages()).toHaveLength(1);
  await startButton(page).waitFor();
});

test("closing waits for a write that is under way, then ends in good order", async () => {
  const main = join(import.meta.dirname, "application-that-writes.ts");
  const { page, ended } = await start({ main, env: AS_USERS_DO });
  await startButton(page).waitFor();
  // Not awaited yet: the state comes only after the close below, so waiting here would never end.
  const phase = page.evaluate(
    () =>
      new Promise((resolve) => {
        globalThis.torvel?.on("app.closeState", (state) => resolve(state));
      }),
  );
  const hands = await page.context().newCDPSession(page);
  await hands.send("Page.close");
  expect(await phase).toEqual({ phase: "closing" });
  // Nothing ends by itself: only the write's own end lets the window go.
  expect(await Promise.race([ended, page.waitForTimeout(1000)])).toBeUndefined();
  // The file that `application-that-writes.ts` looks for; it releases the write.
  writeFileSync(join(userData, "written"), "");
  expect(await ended).toBe(0);
});

test("a killed browser comes back with the window; when that dies too, the user decides", async () => {
  const { page, process: main } = await start({});
  await call(page, "demo.ensureWorkspace", { completeOnboarding: true });
  for (const id of browsersOf(main.pid ?? 0)) process.kill(id, "SIGKILL");
  // The old page died with its browser, so the test needs a new connection to the same main
  // process.
  const second = await connect(userData, main);
  await second.page.getByTestId("shell-notice").getByText("Torvel reloaded this window").waitFor();

  const windows = second.page.context();
  // Listens before the crash, or the window with the question could open unnoticed.
  const question = windows.waitForEvent("page");
  const hands = await windows.newCDPSession(second.page);
  // The crashing page may never answer this command. It is therefore not awaited, and its
  // rejection is swallowed so that it cannot fail the run.
  void hands.send("Page.crash").catch(() => {});
  await (await question).getByRole("button", { name: "Reload" }).click();
  await second.disconnect();
  const third = await connect(userData, main);
  await third.page.getByTestId("demo-pill").waitFor();
  await third.disconnect();
});

test("the crash screen loads the window again", async () => {
  const { page } = await start({});
  await startButton(page).waitFor();
  // A record that no part of the interface can show.
  await call(page, "test.emit", { topic: "app.state", payload: {} });
  await page.getByTestId("crash-screen").getByRole("button", { name: "Reload" }).click();
  await startButton(page).waitFor();
});

test("a damaged database leads to the recovery screen, and stays as it is", async () => {
  const database = join(userData, "torvel.db");
  // The text is repeated to fill 8192 bytes. It begins with the header of a real SQLite file, so
  // the damage shows only behind it.
  const damaged = Buffer.alloc(8192, "SQLite format 3\0 and then nothing that makes sense");
  writeFileSync(database, damaged);
  const { page, ended, process: main } = await start({ env: AS_USERS_DO });
  await page.getByTestId("recovery-screen").getByText("The damaged database ·").waitFor();
  main.kill("SIGINT");
  expect(await ended).toBe(0);
  expect(readFileSync(database).equals(damaged)).toBe(true);
});
