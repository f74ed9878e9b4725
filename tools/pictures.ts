import { mkdirSync, readFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";

const root = join(import.meta.dirname, "..");
const LOOK_EVERY_MS = 300;
const PATIENCE_MS = 15_000;

/** Waits until the page has stopped changing. */
export async function settled(page: Page): Promise<void> {
  const deadline = Date.now() + PATIENCE_MS;
  let before = "";
  let now = await page.content();
  while (now !== before && Date.now() < deadline) {
    await sleep(LOOK_EVERY_MS);
    before = now;
    now = await page.content();
  }
}

/** Writes what the settled page shows; answers the file's path. */
export async function takePicture(page: Page, name: string): Promise<string> {
  await settled(page);
  const file = join(root, name);
  mkdirSync(dirname(file), { recursive: true });
  await page.screenshot({ path: file });
  return relative(process.cwd(), file);
}

/** What some people can't read or use on the page. */
export async function faultsOf(page: Page): Promise<string[]> {
  return page.evaluate(readFileSync(join(import.meta.dirname, "page-faults.js"), "utf8"));
}
