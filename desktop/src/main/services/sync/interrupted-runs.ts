import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { cleanupTemps } from "@torvel/creator-core/files/atomic-write";
import type { ServiceContext } from "../../core/service-context.ts";
import type { RunStore } from "./run-store.ts";

/** Exports of runs, of imported texts, and of Creator downloads with their second attempts. */
const STALE_TMP = /^(?:sync_[0-9a-f]{12}|(?:import|export)-[0-9a-f-]{36})\.ds(?:\.retry)?$/;

/** Ends the runs that the last session left open, and removes what they left on disk. */
export async function recoverInterrupted(ctx: ServiceContext, store: RunStore): Promise<void> {
  for (const run of store.interrupted()) {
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
      await rm(join(folder, name), { force: true }).catch(() => {});
    }
  }
  if (!ctx.services.has("workspaces")) return;
  const workspaces = ctx.services.get("workspaces");
  for (const { id } of workspaces.list()) {
    // A large mirror takes a while to look through, and nobody needs to wait for it.
    void cleanupTemps(workspaces.paths(id).mirror, { depth: 16, olderThanMs: 0 }).catch(() => {});
  }
}
