/*
 * Pins down the order of the status rules, where several facts hold at once and one has to win.
 * The first test covers how a workspace is reached, the second the state and the wording built on
 * it.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { expect, test } from "vitest";
import { syncedLabel } from "../text/ages.ts";
import {
  reachState,
  statusLabel,
  statusState,
  UPDATE_READY,
  type ZohoLink,
} from "./status-state.ts";

/**
 * Holds just the two fields that `reachState` reads; `satisfies` checks them against the real type
 * while keeping the literal keys for `cases`.
 */
const SOURCES = {
  demo: { source: { kind: "demo" }, transport: "fixture" },
  file: { source: { kind: "ds-file", path: "", importedAt: "" }, transport: null },
  live: { source: { kind: "live", accountId: "a" }, transport: "electron" },
  chrome: { source: { kind: "live", accountId: "a" }, transport: "extension" },
} satisfies Record<string, Pick<Workspace, "source" | "transport">>;

test("how a workspace reaches Creator", () => {
  // Columns are the source, the link, whether the computer is offline, and the expected result.
  // The demo and file rows show that being offline doesn't matter to them, and "chrome" differs
  // from "live" only by its transport.
  const cases: [keyof typeof SOURCES, ZohoLink | null, boolean, string][] = [
    ["demo", "login_required", true, "local"],
    ["file", null, true, "ds-file"],
    ["file", "connected", false, "ok"],
    ["live", "disconnected", false, "sign-in"],
    ["live", "login_required", true, "offline"],
    ["chrome", "disconnected", false, "bridge"],
    ["live", "connected", false, "ok"],
  ];
  for (const [name, zoho, offline, reach] of cases) {
    expect(reachState(SOURCES[name], { demoMode: false, offline, zoho }), name).toBe(reach);
  }
  expect(reachState(null, { demoMode: false, offline: true, zoho: null })).toBe("none");
});

test("the status line tells what matters most", () => {
  // Two days back, which the next lines expect to count as stale, except for a local workspace.
  const freshness = syncedLabel(new Date(Date.now() - 2 * 86_400_000).toISOString());
  const facts = { reach: "ok", syncing: false, issues: 0, freshness } as const;
  expect(statusState(facts)).toBe("stale");
  expect(statusState({ ...facts, reach: "local" })).toBe("synced");
  expect(statusState({ ...facts, issues: 1 })).toBe("issues");
  expect(statusState({ ...facts, issues: 1, syncing: true })).toBe("syncing");
  expect(statusState({ ...facts, reach: "sign-in", syncing: true })).toBe("sign-in");

  // Flattens the result to label and tone, so it relies on `statusLabel` writing its properties in
  // that order.
  const line = (...args: Parameters<typeof statusLabel>) => Object.values(statusLabel(...args));
  expect(line("issues", [UPDATE_READY], null, "")).toEqual(["Update ready", "info"]);
  expect(line("issues", ["a", UPDATE_READY, "b"], null, "")).toEqual([
    "Update ready · 2",
    "warning",
  ]);
  // 0.456 is 45.6 percent, which rounds to 46.
  expect(line("syncing", [], 0.456, "")).toEqual(["Syncing 46%", "quiet"]);
  expect(line("syncing", ["a"], null, "")).toEqual(["Syncing · 1 issue", "warning"]);
  expect(line("stale", [], null, "Synced 2d ago")).toEqual(["Synced 2d ago", "quiet"]);
});
