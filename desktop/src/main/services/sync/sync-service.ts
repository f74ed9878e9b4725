/** The one place that pulls Creator applications into workspaces. */
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { withTimeout } from "../../core/with-timeout.ts";
import { createImports, validateDsPath } from "./ds-import.ts";
import { createFullSync } from "./full-sync.ts";
import { recoverInterrupted } from "./interrupted-runs.ts";
import { createPipelineRunner } from "./pull-run.ts";
import { rebuildIfStale } from "./reindex.ts";
import { createRereads } from "./rereads.ts";
import { type ActiveRun, copyOf, createRunLifeCycle } from "./run-life-cycle.ts";
import { createRunStore, SYNC_MIGRATIONS } from "./run-store.ts";
import { createWorkspaceQueues } from "./workspace-queues.ts";

/** Closing doesn't wait longer for runs that don't react. */
const SHUTDOWN_MS = 2000;

export type SyncService = ReturnType<typeof createSyncService>;

export function createSyncService(ctx: ServiceContext) {
  // Taken once, when the service is made, so that `recoverInterrupted` below gets the same moment
  // however late it is called.
  const sessionStartMs = Date.now();
  // Migrates first, so that nothing below reaches the database ahead of the sync tables.
  ctx.db.migrate("sync", SYNC_MIGRATIONS);
  const store = createRunStore(ctx.db);
  const runs = createRunLifeCycle(ctx, store);
  const queues = createWorkspaceQueues();
  const rereads = createRereads(ctx, runs, queues);
  // Full syncs and imports get this same bundle. With queues of their own, the two could write one
  // workspace's mirror at once.
  const pulling = { queues, rereads, runPipeline: createPipelineRunner(ctx, runs, rereads) };
  const { startFull, start, startBackground, verifyFull } = createFullSync(ctx, runs, pulling);
  // `startImport` stays inside and goes to `rebuildIfStale`; the other import methods are handed
  // out as they are.
  const { startImport, ...imports } = createImports(ctx, runs, pulling);

  function activeOf(workspaceId: string): ActiveRun[] {
    return [...runs.active.values()].filter(({ run }) => run.workspaceId === workspaceId);
  }

  /** The newest run, one under way before all others. */
  function latest(workspaceId: string): SyncRun | null {
    // Of two runs started at 100 and 250, the one from 250 comes first. With none under way, index
    // 0 is undefined and the store answers.
    const newest = activeOf(workspaceId).toSorted((a, b) => b.startedMs - a.startedMs)[0];
    return newest ? copyOf(newest.run) : store.latest(workspaceId);
  }

  // Returns once the request is accepted, without waiting for the run to end; `cancelWorkspace`
  // does wait.
  function cancel(runId: string): void {
    if (!runs.active.has(runId)) throw new TorvelError("not_found", "That sync is not running");
    if (!runs.requestCancel(runId)) {
      throw new TorvelError("conflict", "Almost done — Torvel is saving the mirror history");
    }
  }

  // Asks every run before it waits for one, so they wind down side by side. A run that refuses is
  // waited for all the same, and `allSettled` keeps a failed run from cutting the wait short.
  async function stopRuns(entries: ActiveRun[]): Promise<void> {
    for (const { run } of entries) runs.requestCancel(run.id);
    await Promise.allSettled(entries.map(({ done }) => done));
  }

  async function shutdown(): Promise<void> {
    await withTimeout(stopRuns([...runs.active.values()]), SHUTDOWN_MS);
  }

  return {
    start,
    startBackground,
    verifyFull,
    validateDsPath,
    ...imports,
    rebuildIfStale: (workspaceId: string, parserVersion?: string) =>
      rebuildIfStale(ctx, { startImport, startFull }, { workspaceId, parserVersion }),
    latest,
    status: latest,
    history: store.history,
    cancel,
    /** Settles when the workspace's runs have ended; one that is saving its history ends in peace. */
    async cancelWorkspace(workspaceId: string): Promise<void> {
      // The pipeline works with the same `rereads`, so they are forgotten after the workspace's
      // runs have ended.
      await stopRuns(activeOf(workspaceId));
      rereads.forget(workspaceId);
    },
    /** Forgets the workspace's runs, inside the caller's transaction. */
    purgeWorkspace: store.removeWorkspace,
    recoverInterrupted: () => recoverInterrupted(ctx, { store, queues }, sessionStartMs),
    shutdown,
  };
}
