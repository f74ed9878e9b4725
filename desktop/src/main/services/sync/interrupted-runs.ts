import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { cleanupTemps } from "@torvel/creator-core/files/atomic-write";
import type { ServiceContext } from "../../core/service-context.ts";
import { leaveMirrorWhole } from "./pull-run.ts";
import type { RunStore } from "./run-store.ts";
import type { WorkspaceQueues } from "./workspace-queues.ts";

/** Exports of runs, of imported texts, and of Creator downloads with their second attempts. */
const STALE_TMP = /^(?:sync_[0-9a-f]{12}|(?:import|export)-[0-9a-f-]{36})\.ds(?:\.retry)?$/;

/**
 * Ends the runs that the last session left open, and removes what they left on disk. The window may
 * have started a run already, so only what is older than this session counts.
 */
export async function recoverInterrupted(
  ctx: ServiceContext,
  { store, queues }: { store: RunStore; queues: WorkspaceQueues },
  sessionStartMs: number,
): Promise<void> {
  for (const run of store.interrupted()) {
    if (Date.parse(run.startedAt) >= sessionStartMs) continue;
    store.save({
      ...run,
      phase: "failed",
      endedAt: run.endedAt ?? new Date().toISOString(),
      error: { code: "interrupted", message: "Torvel quit while this sync was running" },
    });
  }
  for (const folder of [ctx.paths.tmp, join(ctx.paths.tmp, "zoho")]) {
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter((name) => STALE_TMP.test(name))) {
      const path = join(folder, name);
      const changed = await stat(path).catch(() => null);
      if (changed && changed.mtimeMs < sessionStartMs)
        await rm(path, { force: true }).catch(() => {});
    }
  }
  const workspaces = ctx.services.get("workspaces");
  const olderThanMs = Date.now() - sessionStartMs;
  for (const { id } of workspaces.list()) {
    // Quiet runs are cut off too, and no store tells of them.
    void queues.enqueue(id, () => leaveMirrorWhole(ctx, id));
    // A large mirror takes a while to look through, and nobody needs to wait for it.
    void cleanupTemps(workspaces.paths(id).mirror, { depth: 16, olderThanMs }).catch(() => {});
  }
}
