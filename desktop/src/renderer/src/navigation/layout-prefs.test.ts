/*
 * Feeds broken, outdated and partial preferences to the normalizer and expects a complete layout
 * each time.
 */
import { expect, test } from "vitest";
import { normalizeLayoutPrefs } from "./layout-prefs.ts";

test("stored preferences of any kind give a usable layout", () => {
  const usual = normalizeLayoutPrefs(null);
  expect(normalizeLayoutPrefs("x")).toEqual(usual);
  // 9999 is cut to the most allowed, "wide" falls back to the usual width, and 300.4 is rounded.
  expect(
    normalizeLayoutPrefs({ sidebarWidth: 9999, rightWidth: "wide", explorerWidth: 300.4 }),
  ).toEqual({ ...usual, sidebarWidth: 400, explorerWidth: 300 });
  expect(normalizeLayoutPrefs({ rightTab: "deploy" }).rightTab).toBe("activity");
  expect(normalizeLayoutPrefs({ rightTab: "file" }).rightTab).toBe(usual.rightTab);
  expect(normalizeLayoutPrefs({ preset: "explore" }).layout).toBe("editor");
  // A stored layout wins over the preset, which only decides when there is none.
  expect(normalizeLayoutPrefs({ preset: "explore", layout: "agent" }).layout).toBe("agent");
});
