import { mkdirSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import type { Page } from "playwright-core";

const root = join(import.meta.dirname, "..");
const SETTLED_MS = 400;

/** Waits until the page has stopped changing, then writes what it shows; answers the file's path. */
export async function takePicture(page: Page, name: string): Promise<string> {
  await page.waitForFunction(
    (quietMs) =>
      new Promise((resolve) => {
        const done = () => resolve(document.fonts.status === "loaded");
        let timer = setTimeout(done, quietMs);
        new MutationObserver(() => {
          clearTimeout(timer);
          timer = setTimeout(done, quietMs);
        }).observe(document, { subtree: true, childList: true, characterData: true });
      }),
    SETTLED_MS,
  );
  const file = join(root, name);
  mkdirSync(dirname(file), { recursive: true });
  await page.screenshot({ path: file });
  return relative(process.cwd(), file);
}
