import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { call, startApplication } from "../tools/application.ts";
import type { RunningApplication } from "../tools/application.ts";

let running: RunningApplication;
let page: Page;

beforeAll(async () => {
  running = await startApplication();
  page = running.page;
  page.setDefaultTimeout(20_000);
  await call(page, "demo.ensureWorkspace", { completeOnboarding: true });
  await page.getByTestId("demo-pill").waitFor();
}, 90_000);

afterAll(() => running.close());

const title = () => page.locator(".viewer-title").textContent();

test("from a search to its line, and on to who uses it, with keys alone", async () => {
  await page.keyboard.press("Control+Shift+F");
  await page.keyboard.type("Recalculate_Total");
  await page.getByTestId("search-hits").waitFor();
  // The first component, then its first line.
  for (const key of ["ArrowDown", "ArrowDown", "Enter"]) await page.keyboard.press(key);
  const line = page.locator(".tvx-revealed");
  await expect.poll(() => line.textContent()).toContain("Recalculate_Total");

  await page.keyboard.press("Control+E");
  await page.getByTestId("explorer-filter").fill("orders.recalculate_total");
  await page.keyboard.press("Enter");
  await expect.poll(title).toBe("Orders.Recalculate_Total");
  await page.keyboard.press("Shift+F12");
  const callers = page.getByTestId("refs-calls");
  await callers.getByText("Order_Item_Saved").waitFor();
  for (const key of ["Home", "Enter"]) await page.keyboard.press(key);
  await expect.poll(title).toBe("Order_Item_Saved");
});

test("a secret is neither shown nor copied", async () => {
  await page.keyboard.press("Control+E");
  await page.getByTestId("explorer-filter").fill("legacy_payment_alert");
  await page.keyboard.press("Enter");
  const code = page.getByTestId("code");
  await code.getByRole("img", { name: "masked secret" }).waitFor();
  await page.evaluate(`document.addEventListener("copy", (event) => {
    globalThis.copied = event.clipboardData.getData("text/plain");
  })`);
  await code.getByRole("textbox").focus();
  for (const key of ["Control+A", "Control+C"]) await page.keyboard.press(key);
  expect(await page.evaluate("copied")).toContain('stripe_key = "TORVEL_SECRET_REDACTED"');
});
