/** An index that an older build wrote is made anew, from the last export that was kept. */
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import { DS_PARSER_VERSION } from "@torvel/creator-core/ds/parse-document";
import { INDEX_SCHEMA_VERSION, INDEX_WRITER_VERSION } from "@torvel/creator-core/index/schema";
import type { ServiceContext } from "../../core/service-context.ts";
import { getInternal } from "../../core/service-internals.ts";
import type { IndexInfo } from "../mirror/mirror-service.ts";
import type { Imports } from "./ds-import.ts";
import type { FullSync } from "./full-sync.ts";
import { snapshots } from "./snapshots.ts";

type StaleReason = "index-missing" | "index-outdated" | "parser-upgrade" | "writer-upgrade";

export function staleReason(
  info: IndexInfo,
  parserVersion = DS_PARSER_VERSION,
): StaleReason | null {
  if (!info.exists) return "index-missing";
  if (info.schemaVersion !== INDEX_SCHEMA_VERSION) return "index-outdated";
  if (info.parserVersion !== parserVersion) return "parser-upgrade";
  return info.writerVersion === INDEX_WRITER_VERSION ? null : "writer-upgrade";
}

/** Null when there was nothing to do, or nothing to do it with. */
export async function rebuildIfStale(
  ctx: ServiceContext,
  { startImport, startFull }: Pick<Imports, "startImport"> & Pick<FullSync, "startFull">,
  { workspaceId, parserVersion }: { workspaceId: string; parserVersion?: string },
): Promise<SyncRun | null> {
  const workspaces = ctx.services.get("workspaces");
  const workspace = workspaces.get(workspaceId);
  const mirror = getInternal(ctx, "mirror");
  if (!workspace?.lastSync || !mirror) return null;
  const reason = staleReason(mirror.indexInfo(workspaceId), parserVersion);
  const [newest] = reason ? await snapshots(workspaces.paths(workspaceId).dotTorvel) : [];
  if (!reason || !newest) return null;
  ctx.log.info("re-indexing a workspace from its latest snapshot", { workspaceId, reason });
  // The same texts are only indexed in a new way.
  const preserveMirror = reason === "writer-upgrade";
  const run = await startImport(workspaceId, {
    path: newest,
    origin: "rebuild",
    reason: "rebuild",
    title: `Re-indexing ${workspace.displayName}`,
    preserveMirror,
  }).done;
  if (run.phase === "done" && !preserveMirror && workspace.source.kind === "live") {
    // What was saved since that export fell back to its old text; Creator has the new one.
    startFull(workspaceId, { reason: "re-indexed", quiet: true });
  }
  return run;
}
