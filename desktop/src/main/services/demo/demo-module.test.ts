/*
 * Drives the demo through real service modules over a test context. A restart is played by
 * building a second context on the same database and paths, so what the first one saved decides
 * what the second one does. The first two tests go through the RPC methods and `ready`; the last
 * two build the demo service directly with small samples of their own, to see when a saved sample
 * or version is used again and when it is replaced.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { type AppModel, emptyModel } from "@torvel/creator-core/model/app-model";
import { expect, test } from "vitest";
import { registerAll } from "../../core/service-life.ts";
import { createTestContext, type TestContext } from "../../core/test-context.ts";
import { appServiceModule } from "../app/app-module.ts";
import { mirrorServiceModule } from "../mirror/mirror-module.ts";
import { secretsServiceModule } from "../secrets/secrets-module.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import { syncServiceModule } from "../sync/sync-module.ts";
import { workspacesServiceModule } from "../workspaces/workspaces-module.ts";
import { demoServiceModule } from "./demo-module.ts";
import { createDemoService } from "./demo-service.ts";

/**
 * Ensuring the demo reaches into settings, app, workspaces, sync and mirror, so the real modules
 * are registered alongside it.
 */
const MODULES = [
  settingsServiceModule,
  appServiceModule,
  secretsServiceModule,
  workspacesServiceModule,
  syncServiceModule,
  mirrorServiceModule,
  demoServiceModule,
];

/**
 * The tests call `ready` and `stop` themselves where they need them.
 */
function application(overrides: Partial<TestContext> = {}): TestContext {
  const ctx = createTestContext(overrides);
  registerAll(ctx, MODULES);
  return ctx;
}

test("one click makes the sample application browsable, and a restart imports nothing", async () => {
  const ctx = application();
  // A set keeps the order of first appearance, so repeated progress events of one phase collapse
  // into one entry.
  const phases = new Set<string>();
  ctx.bus.on("sync.progress", ({ phase }) => void phases.add(phase));

  // Both calls are made before either import could end, so they have to share one workspace.
  const [workspace, twin] = await Promise.all([
    ctx.rpc.call("demo.ensureWorkspace", undefined),
    ctx.rpc.call("demo.ensureWorkspace", undefined),
  ]);
  expect(twin.id).toBe(workspace.id);
  expect(workspace).toMatchObject({ displayName: "Dure Voz", transport: "fixture" });
  expect(workspace.stats?.functions).toBeGreaterThan(10);
  expect([...phases]).toEqual([
    "queued",
    "parsing",
    "writing-mirror",
    "indexing",
    "committing",
    "done",
  ]);
  expect(existsSync(join(workspace.rootPath, "mirror", "app.json"))).toBe(true);
  expect(ctx.services.get("app").getState()).toMatchObject({
    activeWorkspaceId: workspace.id,
    demoMode: true,
  });

  // Stopping flushes the sample, so that the next context finds it in storage.
  await demoServiceModule.stop?.(ctx);
  const restarted = application({ db: ctx.db, paths: ctx.paths });
  await demoServiceModule.ready?.(restarted);
  await restarted.rpc.call("demo.ensureWorkspace", { completeOnboarding: true });
  // A single run in the history proves that neither `ready` nor the second call imported again.
  expect(await restarted.rpc.call("sync.history", { workspaceId: workspace.id })).toHaveLength(1);
  expect(restarted.services.get("app").getState().onboarding.completed).toBe(true);

  // Its folder, which stays, holds an index.
  await restarted.services.get("workspaces").remove(workspace.id, false);
  // A mirror counts only if the workspace record has a last sync too, so the index left in the
  // folder does not stand in for an import.
  const next = await restarted.rpc.call("demo.ensureWorkspace", undefined);
  expect(next).toMatchObject({ rootPath: workspace.rootPath, stats: { forms: 12 } });
});

test("a failed import is reported, and the next start makes up for it", async () => {
  // Every job given to these workers fails, and the import with it.
  const workers = { run: () => Promise.reject(new Error("disk full")), close: async () => {} };
  const ctx = application({ workers });
  await expect(ctx.rpc.call("demo.ensureWorkspace", undefined)).rejects.toThrow("disk full");
  const next = application({ db: ctx.db, paths: ctx.paths });
  // The imported version is saved only after a successful import, so this start finds the
  // workspace out of date and imports.
  await demoServiceModule.ready?.(next);
  expect(next.services.get("workspaces").list()).toMatchObject([{ stats: { forms: 12 } }]);
});

test("the demo application stays as the user left it, until a build brings another", async () => {
  const ctx = createTestContext();
  // The display name is part of the model, so samples with different names get different versions.
  const sample = (displayName: string) => async () => ({
    ...emptyModel(),
    header: { displayName },
  });
  const demo = createDemoService(ctx, { seed: sample("first") });
  // The model is shared, so the change is made on a copy.
  const changed = { ...(await demo.fixtureModel()), header: { displayName: "changed" } };
  demo.setFixtureModel(changed);
  // Saving may be delayed; the services built below read what was stored.
  await demo.flush();
  const headerIn = async (seed: string) =>
    (await createDemoService(ctx, { seed: sample(seed) }).fixtureModel()).header.displayName;
  // The same seed keeps the user's change, while another seed replaces it.
  expect(await headerIn("first")).toBe("changed");
  expect(await headerIn("second")).toBe("second");
});

test("a release builds its sample application once, and the next release its own", async () => {
  const first = application();
  // Only a packaged run remembers the sample's version for its release.
  const flags = { ...first.flags, packaged: true };
  const versionIn = async (version: string, seed: () => Promise<AppModel>) => {
    const ctx = application({ db: first.db, flags, version });
    return (await createDemoService(ctx, { seed }).status()).fixtureVersion;
  };
  const sample = async () => emptyModel();
  // This seed fails if it is called at all, so getting the same version back proves that the
  // stored one was used.
  const unbuildable = () => Promise.reject(new Error("built again"));
  const version = await versionIn("1.0.0", sample);
  expect(version).toMatch(/^[0-9a-f]{16}$/);
  expect(await versionIn("1.0.0", unbuildable)).toBe(version);
  // A new release has to build its sample again; the failure shows as "unavailable" and does not
  // reject the status.
  expect(await versionIn("1.1.0", unbuildable)).toBe("unavailable");
});
