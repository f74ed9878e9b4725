/*
 * Reads code in the demo workspace as a user would, by keys, clicks and commands. One application
 * and one page serve all tests, so each test starts from the screen the one before it left and
 * first moves to where it needs to be. The last test visits a list of screens in two themes and
 * gathers what `faultsOf` finds on each.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { call, runCommand, startApplication } from "../tools/application.ts";
import type { RunningApplication } from "../tools/application.ts";
import { faultsOf } from "../tools/pictures.ts";

let running: RunningApplication;
let page: Page;

// The hook gets 90 seconds of its own, since it starts the application and prepares the demo; the
// 20 seconds apply to single page actions.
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
  // Goes to whatever has the focus, so this also proves that the shortcut put the cursor into the
  // search field.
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
  // Pressed only after the caller is listed, as keys do not wait for rows. Home goes to the first
  // row, and the title below shows which one Enter opened.
  for (const key of ["Home", "Enter"]) await page.keyboard.press(key);
  await expect.poll(title).toBe("Order_Item_Saved");
});

test("a secret is neither shown nor copied", async () => {
  await page.keyboard.press("Control+E");
  await page.getByTestId("explorer-filter").fill("legacy_payment_alert");
  await page.keyboard.press("Enter");
  const code = page.getByTestId("code");
  await code.getByRole("img", { name: "masked secret" }).waitFor();
  // The event bubbles up to the document after the editor's own handlers have filled it, so this
  // reads what a copy would carry without touching the system clipboard.
  await page.evaluate(`document.addEventListener("copy", (event) => {
    globalThis.copied = event.clipboardData.getData("text/plain");
  })`);
  // With the focus in the code, Control+A selects the code and not the whole page.
  await code.getByRole("textbox").focus();
  for (const key of ["Control+A", "Control+C"]) await page.keyboard.press(key);
  expect(await page.evaluate("copied")).toContain('stripe_key = "TORVEL_SECRET_REDACTED"');
});

// The order of the screens matters, since several start from the one before: the keyboard section
// is reached from the open settings, and `Cancel_Order` can be clicked because the tree was just
// filtered by "orders".
test("every screen can be read in both themes, and its controls have names", async () => {
  const { keyboard } = page;
  const open = (id: string) => page.getByTestId(id).click();
  /** How to get to each screen, and what stands on it. */
  const screens: [shown: string, go: () => Promise<unknown>][] = [
    [".home", () => runCommand(page, "ui.openHome")],
    ["[data-testid=workspace-menu]", () => page.locator(".workspace-header").click()],
    ["[data-testid=import-dialog]", () => runCommand(page, "ui.importDs")],
    ["[data-section=appearance]", () => runCommand(page, "ui.openSettings")],
    ["[data-section=keyboard]", () => open("settings-nav-keyboard")],
    [".tvx-lint-band", () => openComponent("function", "Test.Smoke_Notifications")],
    ["[data-testid=explorer-tree]", () => page.getByTestId("explorer-filter").fill("orders")],
    ["[data-testid=row-menu]", () => page.getByText("Cancel_Order").click({ button: "right" })],
    ["[data-testid=form-section-fields]", () => openComponent("form", "Orders")],
    ["[data-testid=refs-usages]", () => keyboard.press("Shift+F12")],
    ["[data-testid=search-hits]", () => runCommand(page, "ui.searchMirror", { query: "Status" })],
    ["[data-testid=palette-row]", () => keyboard.press("Control+K")],
    ["[data-testid=status-popover]", () => open("status-trigger")],
  ];
  // Faults are gathered under keys such as "dark .home" and compared once at the end, so one run
  // reports every bad screen and not just the first.
  const faults: Record<string, string[]> = {};
  for (const theme of ["dark", "light"]) {
    await call(page, "settings.update", { patch: { appearance: { theme } } });
    for (const [shown, go] of screens) {
      await go();
      await page.locator(shown).first().waitFor();
      const found = await faultsOf(page);
      if (found.length > 0) faults[`${theme} ${shown}`] = found;
      // Goes by the selector's text: "row-menu" contains "menu" and gets an Escape, ".home" does
      // not. A layer left open would lie over the next screen.
      if (/menu|dialog|palette|popover/.test(shown)) await keyboard.press("Escape");
    }
  }
  expect(faults).toEqual({});
});

/**
 * Opens the explorer first, so its filter and tree are there for the steps that follow.
 */
async function openComponent(kind: string, name: string): Promise<void> {
  await runCommand(page, "ui.openExplorer");
  await runCommand(page, "ui.openFile", { ref: { kind, name } });
}
