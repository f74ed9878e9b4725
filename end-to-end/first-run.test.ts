/*
 * Walks through a first visit in the real application: open the demo, filter the explorer, read a
 * function and search for a word. It then closes the application and starts it again on the same
 * profile, to see that the demo is still open. `start` keeps the latest instance in `running`,
 * which the clean-up closes before it removes the profile.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { startApplication } from "../tools/application.ts";
import type { RunningApplication } from "../tools/application.ts";

const userData = mkdtempSync(join(tmpdir(), "torvel-first-run-"));
let running: RunningApplication | null = null;

async function start(): Promise<Page> {
  running = await startApplication({ userData });
  running.page.setDefaultTimeout(20_000);
  return running.page;
}

afterAll(async () => {
  await running?.close();
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
});

test("a newcomer opens the sample, reads a function, finds a word, and comes back to it", async () => {
  let page = await start();
  await page.getByRole("button", { name: "Try the demo app" }).click();

  // Typed in lower case on purpose: the filter has to find `Release_Hold` all the same.
  await page.getByTestId("explorer-filter").fill("release_hold");
  await page.getByRole("treeitem", { name: "Release_Hold" }).first().click();
  const code = page.getByTestId("code");
  await expect.poll(() => code.textContent()).toContain("Orders.Release_Hold(");
  expect(await code.locator("span[class]").count(), "coloured words").toBeGreaterThan(20);

  await page.getByTestId("navigator-search").click();
  await page.getByTestId("search-input").fill("Update_Status");
  const hits = page.getByTestId("search-hits").getByText("Update_Status");
  await expect.poll(() => hits.count()).toBeGreaterThan(1);

  await running?.close();
  page = await start();
  await page.getByTestId("demo-pill").waitFor();
  await page.keyboard.press("Control+E");
  await page.getByTestId("explorer-filter").waitFor();
  // `count` does not wait, so this means something only after the explorer has appeared above.
  expect(await page.getByRole("button", { name: "Try the demo app" }).count()).toBe(0);
});
