/**
 * The demo: one workspace over the sample application, offline. Its mirror comes from an ordinary
 * import, so everything behaves as it does with a user's own application.
 */
import type { DemoStatus } from "@torvel/contracts/rpc/areas/demo";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { AppModel } from "@torvel/creator-core/model/app-model";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { createFixture } from "./fixture-file.ts";
import { createSeed } from "./seed-model.ts";

const KV_WORKSPACE = "demo.workspaceId";
/** The version of the sample application that the workspace's mirror was made from. */
const KV_IMPORTED = "demo.importedSeedVersion";
/** The version of the sample application that a release brings. */
const KV_RELEASED = "demo.releasedSeedVersion";

export interface DemoOptions {
  seed?: () => Promise<AppModel>;
  persistDebounceMs?: number;
}

export type DemoService = ReturnType<typeof createDemoService>;

export function createDemoService(ctx: ServiceContext, options: DemoOptions = {}) {
  const { db, services } = ctx;
  const seed = createSeed(options.seed);
  const fixture = createFixture(ctx, seed, options);
  let bootstrap: Promise<Workspace> | null = null;

  function isDemoWorkspace(workspaceId: string): boolean {
    if (db.kvGet(KV_WORKSPACE) === workspaceId) return true;
    return services.find("workspaces")?.get(workspaceId)?.source.kind === "demo";
  }

  function findDemoWorkspace(): Workspace | null {
    const demos = services.get("workspaces").list().filter(isDemo);
    return demos.find(({ id }) => id === db.kvGet(KV_WORKSPACE)) ?? demos[0] ?? null;
  }

  /** Building the sample holds everything else up, so a release does it once and not at each start. */
  async function sampleVersion(): Promise<string> {
    if (!ctx.flags.packaged) return (await seed()).version;
    const known = db.kvGet(KV_RELEASED) as { release: string; version: string } | undefined;
    if (known?.release === ctx.version) return known.version;
    const { version } = await seed();
    db.kvSet(KV_RELEASED, { release: ctx.version, version });
    return version;
  }

  /** Answers the workspace once it can be browsed. All callers wait for one and the same import. */
  function ensureDemoWorkspace(): Promise<Workspace> {
    // Marked before the work begins: its own events ask for the workspace, too.
    bootstrap ??= Promise.resolve()
      .then(importWhereNeeded)
      .finally(() => {
        bootstrap = null;
      });
    return bootstrap;
  }

  async function importWhereNeeded(): Promise<Workspace> {
    const workspaces = services.get("workspaces");
    const workspace = findDemoWorkspace() ?? (await workspaces.create({ kind: "demo" }));
    db.kvSet(KV_WORKSPACE, workspace.id);
    const { model, version } = await seed();
    const isNewSample = db.kvGet(KV_IMPORTED) !== version;
    // A mirror that got lost is made from the application as the user left it.
    if (isNewSample) fixture.set(structuredClone(model));
    if (isNewSample || !hasMirror(workspace)) {
      await importModel(workspace.id);
      db.kvSet(KV_IMPORTED, version);
    }
    return workspaces.require(workspace.id);
  }

  async function importModel(workspaceId: string): Promise<void> {
    const startedMs = performance.now();
    const { writeDs } = await import("@torvel/creator-core/ds/write-document");
    const text = writeDs(await fixture.get());
    const run = await services.get("sync").importDs(workspaceId, text, "demo");
    if (run.phase !== "done") {
      throw new TorvelError(
        run.phase === "cancelled" ? "cancelled" : "internal",
        run.error?.message ?? "The demo app could not be imported",
      );
    }
    ctx.log.info("demo workspace imported", { ms: Math.round(performance.now() - startedMs) });
  }

  /** The folder of a removed demo may bring an old index along: only a pull of its own counts. */
  function hasMirror({ id, lastSync }: Workspace): boolean {
    return lastSync !== null && services.get("mirror").stats(id) !== null;
  }

  /** Imports a demo workspace that was made elsewhere, or by a build with another sample. */
  async function onWorkspacesChanged(list: readonly Workspace[]): Promise<void> {
    const workspace = list.find(isDemo);
    if (!workspace || bootstrap) return;
    try {
      const version = await sampleVersion();
      const isCurrent =
        hasMirror(workspace) &&
        db.kvGet(KV_IMPORTED) === version &&
        db.kvGet(KV_WORKSPACE) === workspace.id;
      if (!isCurrent) await ensureDemoWorkspace();
    } catch (error) {
      ctx.log.warn("demo import after workspace creation failed", { message: messageOf(error) });
    }
  }

  async function status(): Promise<DemoStatus> {
    const { activeWorkspaceId } = services.get("app").getState();
    return {
      active: activeWorkspaceId !== null && isDemoWorkspace(activeWorkspaceId),
      workspaceId: findDemoWorkspace()?.id ?? null,
      fixtureVersion: await sampleVersion().catch(() => "unavailable"),
      mockLlm: ctx.flags.mockLlm,
    };
  }

  return {
    isDemoWorkspace,
    ensureDemoWorkspace,
    onWorkspacesChanged,
    status,
    /** Shared: a change goes through `setFixtureModel` with a new model. */
    fixtureModel: fixture.get,
    setFixtureModel: fixture.set,
    flush: fixture.flush,
  };
}

function isDemo({ source }: Workspace): boolean {
  return source.kind === "demo";
}
