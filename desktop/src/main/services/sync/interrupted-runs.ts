import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { cleanupTemps } from "@torvel/creator-core/files/atomic-write";
import { finishMirrorWrite } from "@torvel/creator-core/pipeline/mirror-write";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import type { RunStore } from "./run-store.ts";

/** Exports of runs, of imported texts, and of Creator downloads with their second attempts. */
const STALE_TMP = /^(?:sync_[0-9a-f]{12}|(?:import|export)-[0-9a-f-]{36})\.ds(?:\.retry)?$/;

/**
 * Ends the runs that the last session left open, and removes what they left on disk. The window may
 * have started a run already, so only what is older than this session counts.
 */
export async function recoverInterrupted(
  ctx: ServiceContext,
  store: RunStore,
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
    finishWrite(ctx, run.workspaceId);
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
    // A large mirror takes a while to look through, and nobody needs to wait for it.
    void cleanupTemps(workspaces.paths(id).mirror, { depth: 16, olderThanMs }).catch(() => {});
  }
}

/** The run may have ended while its files were being put in place. */
function finishWrite(ctx: ServiceContext, workspaceId: string): void {
  try {
    finishMirrorWrite(ctx.services.get("workspaces").paths(workspaceId).mirror);
  } catch (error) {
    ctx.log.debug("mirror not finished", { workspaceId, message: messageOf(error) });
  }
}
