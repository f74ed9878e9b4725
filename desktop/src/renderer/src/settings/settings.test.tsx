/*
 * Mounts the settings screen against a fake bridge, and runs the keyboard helpers on tables of
 * input. The first two tests go through `showSettings`, which resets the stored settings, renders
 * the screen and hands back finders, a click and an unmount. The stores are module-wide and
 * outlive a screen, so these tests end one screen before they mount the next.
 */
import { torvelDefaults, type Settings } from "@torvel/contracts/settings/settings-schema";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { chordText, parseChord } from "../navigation/chords.ts";
import { useNavigation } from "../navigation/navigation.ts";
import { failure, installFakeBridge, type Fixtures } from "../rpc/fake-bridge.ts";
import { useAppState } from "../state/app-state.ts";
import { SettingsScreen } from "./settings-screen.tsx";
import { shortcutRows } from "./shortcut-rows.ts";

declare global {
  var IS_REACT_ACT_ENVIRONMENT: boolean;
}
// React expects this flag wherever `act` is used; without it, it logs warnings about the
// environment.
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

async function showSettings(fixtures: Fixtures, section?: string) {
  const bridge = installFakeBridge(fixtures);
  // The store keeps what an earlier screen set. The refusal below counts on this reset: it expects
  // the dark tile to be checked again after the light one was kept.
  useAppState.setState({ settings: torvelDefaults() });
  const page = document.createElement("div");
  document.body.append(page);
  const root = createRoot(page);
  const end = async () => {
    await act(async () => root.unmount());
    page.remove();
  };
  // Runs even when the test has already called `end` itself; unmounting and removing a second time
  // does nothing.
  onTestFinished(end);
  const route = { name: "settings" as const, ...(section && { section }) };
  await act(async () => root.render(<SettingsScreen route={route} />));
  const find = (testId: string) => page.querySelector<HTMLElement>(`[data-testid="${testId}"]`);
  // A missing test id makes the click do nothing, so it is the expectation after it that fails.
  const click = (testId: string) => act(async () => find(testId)?.click());
  return { bridge, page, find, click, end };
}

const light = (): Settings => {
  const settings = torvelDefaults();
  return { ...settings, appearance: { ...settings.appearance, theme: "light" } };
};

test("a theme is chosen once it is kept; a refusal says why and changes nothing", async () => {
  // The unknown section must still lead to the theme tiles, or the click below would hit nothing.
  const kept = await showSettings({ "settings.update": light }, "no-such-section");
  await kept.click("theme-light");
  expect(kept.find("theme-light")?.getAttribute("aria-checked")).toBe("true");
  // Compares the whole list: one call, whose patch holds the changed field alone.
  expect(kept.bridge.calls).toEqual([
    { method: "settings.update", params: { patch: { appearance: { theme: "light" } } } },
  ]);
  await kept.end();

  const refused = await showSettings({
    "settings.update": () => {
      throw failure("The settings file is read-only");
    },
  });
  await refused.click("theme-light");
  expect(refused.find("theme-dark")?.getAttribute("aria-checked")).toBe("true");
  expect(refused.page.textContent).toContain("The settings file is read-only");
});

test("the pane beside the settings comes back when they are left", async () => {
  const { setRightOpen } = useNavigation.getState();
  const isOpen = () => useNavigation.getState().right.open;
  setRightOpen(true);
  const screen = await showSettings({});
  expect(isOpen()).toBe(false);
  await screen.end();
  expect(isOpen()).toBe(true);
  // The other half of the rule: a pane that was closed before the visit stays closed after it.
  setRightOpen(false);
  await (await showSettings({})).end();
  expect(isOpen()).toBe(false);
});

test("shortcut rows: the first keys count, the user's own win", () => {
  const defaults = [
    { command: "ui.zoom", keys: "Mod+1" },
    { command: "app.doThis", keys: "Mod+2" },
    { command: "ui.zoom", keys: "Mod+3" },
  ];
  // "app.doThis" gets no name here, so its row falls back to "Do this", made from the id, and to
  // the group "General".
  const named = (id: string) =>
    id === "ui.zoom" ? ({ title: "Zoom", group: "View" } as const) : undefined;
  const rows = (overrides: Record<string, string>) =>
    shortcutRows(defaults, overrides, named).map(({ label, group, keys, overridden }) =>
      [group, label, keys, overridden].join(" "),
    );
  expect(rows({})).toEqual(["General Do this Mod+2 false", "View Zoom Mod+1 false"]);
  // An empty override is kept as no keys, hence the two spaces, and counts as overridden. An
  // override equal to the default keys does not.
  expect(rows({ "ui.zoom": "", "app.doThis": "Mod+2" })).toEqual([
    "General Do this Mod+2 false",
    "View Zoom  true",
  ]);
});

test("a pressed shortcut reads back as the same press", () => {
  // Each row holds the press, whether it happens on a Mac, and the text expected. Ctrl reads as
  // "Mod" off the Mac, while on it the meta key does and Ctrl keeps its own name. A modifier
  // pressed alone gives null.
  const presses: [KeyboardEventInit, boolean, string | null][] = [
    [{ key: "P", code: "KeyP", ctrlKey: true, shiftKey: true }, false, "Mod+Shift+P"],
    [{ key: "p", ctrlKey: true, metaKey: true }, true, "Mod+Ctrl+P"],
    [{ key: "+", ctrlKey: true }, false, "Mod++"],
    [{ key: " ", altKey: true }, false, "Alt+Space"],
    [{ key: "Control", ctrlKey: true }, false, null],
  ];
  for (const [press, isMac, text] of presses) {
    const event = new KeyboardEvent("keydown", press);
    expect(chordText(event, isMac)).toBe(text);
    if (text === null) continue;
    const { meta, ctrl, alt, shift, key } = parseChord(text, isMac);
    // The key is compared in lower case, so Shift with "P" comes back as "p" plus the shift flag.
    expect([meta, ctrl, alt, shift, key]).toEqual([
      event.metaKey,
      event.ctrlKey,
      event.altKey,
      event.shiftKey,
      event.key.toLowerCase(),
    ]);
  }
});
