/*
 * Runs the settings service through its module, over a test context with a key-value store. Some
 * tests call the service directly, others go through the RPC call that the window uses, and the
 * difference matters: protected and unknown paths are refused on the second way alone. Restarts
 * are played by creating a second service over the same context, which has to read the store
 * again.
 */
import { torvelDefaults } from "@torvel/contracts/settings/settings-schema";
import { expect, test, vi } from "vitest";
import { createTestContext } from "../../core/test-context.ts";
import { createSettingsService } from "./settings-service.ts";
import { settingsServiceModule } from "./settings-module.ts";

/**
 * The record is stored before the module registers, as if an earlier session had left it. Version
 * 3 is the current one, so no migration runs unless a test asks for it.
 */
function withSettings(stored?: unknown, version = 3) {
  const ctx = createTestContext();
  if (stored !== undefined) {
    ctx.db.kvSet("settings", stored);
    ctx.db.kvSet("settings.version", version);
  }
  settingsServiceModule.register(ctx);
  return { ctx, settings: ctx.services.get("settings") };
}

/** What a window's call answers: the new record, or the failure's message. */
async function patched(ctx: ReturnType<typeof createTestContext>, patch: object) {
  const envelope = await ctx.rpc.dispatch("settings.update", { patch }, 1);
  return envelope.ok ? envelope.result : envelope.error.message;
}

test("the first start stores the defaults, dark", () => {
  const { ctx, settings } = withSettings();
  expect(settings.get()).toEqual(torvelDefaults());
  expect(settings.get().appearance.theme).toBe("dark");
  // The call to get above has written the defaults back, together with the version.
  expect(ctx.db.kvGet("settings")).toEqual(torvelDefaults());
  expect(ctx.db.kvGet("settings.version")).toBe(3);
});

test("a damaged section gets its defaults, the others stay", () => {
  // A scale of 2 does not fit the schema, so the whole appearance section falls, the valid light
  // theme included.
  const { ctx, settings } = withSettings({
    appearance: { theme: "light", uiScale: 2 },
    notifications: { sound: true },
  });
  expect(settings.get().appearance).toEqual(torvelDefaults().appearance);
  expect(settings.get().notifications.sound).toBe(true);
  expect(ctx.db.kvGet("settings")).toEqual(settings.get());
});

test("a record that is no record counts as empty", () => {
  expect(withSettings(["rubbish"]).settings.get()).toEqual(torvelDefaults());
});

test("a changed setting survives a restart, with what depends on no schema default", async () => {
  const { ctx, settings } = withSettings();
  const heard = vi.fn();
  ctx.bus.on("settings.changed", heard);
  // A commit catches what a listener throws, so the patches below still succeed and the bus still
  // hears of them.
  settings.onChange(() => {
    throw new Error("a listener's own trouble");
  });
  // Null removes the theme, and the schema's default, system, takes its place, not the dark of
  // torvelDefaults. The key `view.close` holds a dot and must stay one key.
  await patched(ctx, {
    appearance: { theme: null, density: "comfortable" },
    shortcuts: { save: "Ctrl+S", "view.close": "Ctrl+W" },
  });
  await patched(ctx, { shortcuts: { save: null } });
  // The new service has nothing in memory, so this comes from the store.
  const restarted = createSettingsService(ctx).get();
  expect(restarted.appearance).toMatchObject({ theme: "system", density: "comfortable" });
  expect(restarted.shortcuts).toEqual({ "view.close": "Ctrl+W" });
  expect(heard).toHaveBeenLastCalledWith(restarted);
});

test("a model selection is replaced whole", async () => {
  const { ctx, settings } = withSettings();
  const choose = (builder: object) =>
    patched(ctx, { models: { harnesses: { smart: { builder } } } });
  await choose({ provider: "openai", modelId: "a", effort: "high" });
  // Merged key by key, the second choice would have kept the high effort of the first.
  await choose({ provider: "openai", modelId: "b" });
  expect(settings.get().models.harnesses.smart.builder).toEqual({
    provider: "openai",
    modelId: "b",
  });
});

const PROTECTED = "These settings can only be changed through their dedicated, confirmed actions";
// The cases follow the order of the checks: protected paths, unknown paths, then the schema and
// the rules between keys. `{ zoho: null }` names no protected path itself, but would remove those
// beneath it.
test.each([
  [{ privacy: { diagnostics: false } }, PROTECTED],
  [{ models: { disabledModels: [] } }, PROTECTED],
  [{ zoho: null }, PROTECTED],
  [{ zoho: { writeGrants: { a: true } } }, PROTECTED],
  [{ constructor: 1 }, "Unknown setting: constructor"],
  [{ nope: 1, agent: { never: {} } }, "Unknown settings: nope, agent.never"],
  [{ agent: { budgets: { threadSoftUsd: 20 } } }, "The soft limit must not be above the hard stop"],
  [
    { models: { harnesses: { max: { planner: { provider: "openai", modelId: "off" } } } } },
    "off is turned off in Enabled models",
  ],
  [{ zoho: { maxParallelPushes: 9 } }, expect.stringContaining("zoho.maxParallelPushes: ")],
])("the window can't write %j", async (patch, message) => {
  const { ctx, settings } = withSettings();
  // A direct update may write the protected disabledModels, which the case with the model `off`
  // needs.
  const before = settings.update({ models: { disabledModels: ["openai:off"] } });
  expect(await patched(ctx, patch)).toEqual(message);
  // The very same object, not an equal one: a refused patch leaves the record in memory untouched.
  expect(settings.get()).toBe(before);
});

test("one section can be reset", () => {
  const { settings } = withSettings();
  settings.update({ appearance: { theme: "light" }, privacy: { presenceName: "Ada" } });
  expect(settings.reset("appearance").appearance.theme).toBe("dark");
  expect(settings.get().privacy.presenceName).toBe("Ada");
  // Objects inherit `toString`, so this fails just because the service asks for the section as an
  // own key.
  expect(() => settings.reset("toString")).toThrow("Unknown settings section toString");
});

test("the window does not see one-click push while the vendor withdraws it", async () => {
  const { ctx, settings } = withSettings();
  // The function reads this variable at each call, so the test can give one-click push back later.
  let on = false;
  ctx.services.provide("remoteConfig", { onePushEnabled: () => on });
  expect(await patched(ctx, {})).toMatchObject({ experimental: { onePush: false } });
  // The service still holds true; only the window's view was changed.
  expect(settings.get().experimental.onePush).toBe(true);

  const heard = vi.fn();
  ctx.bus.on("settings.changed", heard);
  on = true;
  ctx.bus.emit("remoteConfig.changed", {});
  // With the push allowed again, the window's view is the service's record as it is.
  expect(heard).toHaveBeenCalledWith(settings.get());
});

test("a database in recovery can still be asked", () => {
  const { ctx, settings } = withSettings();
  // Nothing has been read so far, so the first get meets the recovering database and must do
  // without writing the defaults back.
  Object.assign(ctx.db.health, { state: "recovering", error: "torn" });
  expect(settings.get()).toEqual(torvelDefaults());
  const change = () => settings.update({ appearance: { theme: "light" } });
  expect(change).toThrow(expect.objectContaining({ code: "db_recovering" }));
  // The write failed before the record in memory was replaced.
  expect(settings.get()).toEqual(torvelDefaults());
});
