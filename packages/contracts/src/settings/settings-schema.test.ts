/*
 * Pins down how a settings record is completed and checked. Defaults must reach nested sections
 * and be fresh on every call, a missing theme becomes dark, and an old view mode stays readable. A
 * table of faulty records then shows that each fault is reported at its own path.
 */
import { expect, test } from "vitest";
import { checkRecord } from "../check-record.ts";
import {
  defaultSettings,
  settingsSchema,
  torvelDefaults,
  withThemeDefault,
} from "./settings-schema.ts";

test("an empty record has every default, those of nested sections too", () => {
  const settings = defaultSettings();
  expect(settings.agent.budgets).toEqual({
    threadSoftUsd: 5,
    threadHardUsd: 15,
    monthlyUsd: null,
  });
  expect(settings.models.harnesses.economy.utility).toBeNull();
  expect(settings.zoho.push.reuseReadSeconds).toBe(15);
  // The schema's own default theme is `system`; the dark one is the sole difference between the
  // two default records.
  expect(torvelDefaults()).toEqual({
    ...settings,
    appearance: { ...settings.appearance, theme: "dark" },
  });
});

test("two default records share nothing that can be changed", () => {
  // The changes go to throwaway records. If the default list or map were shared, they would show
  // up in the next record.
  defaultSettings().models.favorites.push("x");
  defaultSettings().zoho.agentRuns["ws"] = true;
  expect(defaultSettings().models.favorites).toEqual([]);
  expect(defaultSettings().zoho.agentRuns).toEqual({});
});

// The other keys of the section stay, and a stored theme wins.
test("only a missing theme is filled in", () => {
  expect(withThemeDefault({ appearance: { density: "compact" } })).toEqual({
    appearance: { density: "compact", theme: "dark" },
  });
  expect(withThemeDefault({ appearance: { theme: "light" } })).toEqual({
    appearance: { theme: "light" },
  });
});

test("the old view mode reads as the normal one", () => {
  expect(
    checkRecord(settingsSchema, { agent: { viewMode: "summary", sendKey: "mod-enter" } }),
  ).toMatchObject({
    ok: true,
    value: { agent: { viewMode: "normal", sendKey: "mod-enter" } },
  });
});

const prompt = { name: "fix", prompt: "Fix it" };
// Each record has a single fault, and the whole list of paths is compared, so a second problem
// would fail the test. 31 letters are one too many for a prompt's name, and 51 prompts one too
// many for the list.
test.each<[string, unknown]>([
  ["appearance.uiScale", { appearance: { uiScale: 1.05 } }],
  ["appearance.codeFontSize", { appearance: { codeFontSize: "12" } }],
  ["agent", { agent: null }],
  ["agent.budgets", { agent: { budgets: [] } }],
  ["agent.budgets.threadSoftUsd", { agent: { budgets: { threadSoftUsd: -1 } } }],
  ["agent.autoApplyMaxPasses", { agent: { autoApplyMaxPasses: 4 } }],
  ["agent.savedPrompts.1.name", { agent: { savedPrompts: [prompt, { ...prompt, name: "Fix" }] } }],
  ["agent.savedPrompts.0.name", { agent: { savedPrompts: [{ ...prompt, name: "a".repeat(31) }] } }],
  ["agent.savedPrompts", { agent: { savedPrompts: Array.from({ length: 51 }, () => prompt) } }],
  ["zoho.agentRuns.ws_1", { zoho: { agentRuns: { ws_1: "yes" } } }],
  ["zoho.maxParallelPushes", { zoho: { maxParallelPushes: 2.5 } }],
  // 33 emoji are 66 units of text.
  ["privacy.presenceName", { privacy: { presenceName: "😀".repeat(33) } }],
])("a bad %s is named by its path", (path, value) => {
  const checked = checkRecord(settingsSchema, value);
  expect(checked.ok ? [] : checked.problems.map((problem) => problem.path)).toEqual([path]);
});
