/*
 * Pins what migrate makes of records stored by older versions, and what it leaves alone. The
 * stored version is passed by hand in each case, because it alone decides which steps run. The
 * last test also hands a migrated record to salvage, to show that the new shape fits the schema
 * with no section reset.
 */
import { expect, test } from "vitest";
import { migrate } from "./settings-migrations.ts";
import { salvage } from "./settings-salvage.ts";

const gpt = { provider: "openai", modelId: "gpt" };
const claude = { provider: "anthropic", modelId: "claude", effort: "high" };

// The second column is the stored version. At 0 the step that mends scales runs: 110 is above 5,
// so it is read as 1.1, and 0.95 lies halfway between 0.9 and 1, where 1 wins. At 1 that step is
// skipped, so 0.93 stays.
test.each([
  ["a free scale finds its nearest", 0, { appearance: { uiScale: 0.93 } }, { uiScale: 0.9 }],
  ["a percentage is read as one", 0, { appearance: { uiScale: 110 } }, { uiScale: 1.1 }],
  ["a tie keeps the normal scale", 0, { appearance: { uiScale: 0.95 } }, { uiScale: 1 }],
  ["a scale that is no number goes", 0, { appearance: { uiScale: "big" } }, {}],
  ["the font size is clamped", 0, { appearance: { codeFontSize: 40 } }, { codeFontSize: 20 }],
  ["the theme gets its new name", 0, { appearance: { theme: "auto" } }, { theme: "system" }],
  ["later records keep their scale", 1, { appearance: { uiScale: 0.93 } }, { uiScale: 0.93 }],
])("%s", (_title, version, stored, appearance) => {
  expect(migrate(stored, version).record).toEqual({ appearance });
});

test("background sync is switched on once", () => {
  const stored = { zoho: { autoSyncMinutes: 0 } };
  // A step runs when its `from` is not below the stored version. Version 1 still gets this one; at
  // version 2 a zero is the user's own choice and stays.
  expect(migrate(stored, 1).record).toEqual({ zoho: { autoSyncMinutes: 30 } });
  expect(migrate(stored, 2).record).toEqual({ zoho: { autoSyncMinutes: 0 } });
});

test("write permission leaves the settings, and the changes say so", () => {
  const { record, changes } = migrate({ zoho: { writesEnabled: true }, onboarding: [] }, 0);
  expect(record).toEqual({ zoho: {}, onboarding: [] });
  expect(changes).toEqual(["zoho.writesEnabled removed (write permission is not a setting)"]);
});

test("roles move into the preset that was chosen", () => {
  const models = { preset: "max", planner: claude, builder: claude, reviewer: gpt, favorites: [] };
  const { record } = migrate({ models }, 2);
  expect(record).toEqual({
    models: {
      defaultHarness: "max",
      harnesses: { max: { main: claude, planner: claude, builder: claude, reviewer: gpt } },
      favorites: [],
    },
  });
  expect(salvage(record).resetSections).toEqual([]);

  // An unknown preset falls back to smart. Planner and builder differ here, so no main is derived
  // from them.
  const unknown = migrate({ models: { preset: "huge", planner: gpt, builder: claude } }, 2);
  expect(unknown.record).toEqual({
    models: { defaultHarness: "smart", harnesses: { smart: { planner: gpt, builder: claude } } },
  });
});
