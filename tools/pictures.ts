import { mkdirSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";

const root = join(import.meta.dirname, "..");
const LOOK_EVERY_MS = 300;
const PATIENCE_MS = 15_000;

/** Waits until the page has stopped changing, then writes what it shows; answers the file's path. */
export async function takePicture(page: Page, name: string): Promise<string> {
  const deadline = Date.now() + PATIENCE_MS;
  let before = "";
  let now = await page.content();
  while (now !== before && Date.now() < deadline) {
    await sleep(LOOK_EVERY_MS);
    before = now;
    now = await page.content();
  }
  const file = join(root, name);
  mkdirSync(dirname(file), { recursive: true });
  await page.screenshot({ path: file });
  return relative(process.cwd(), file);
}
