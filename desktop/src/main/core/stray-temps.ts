import { cleanupTemps } from "@torvel/creator-core/files/atomic-write";
import { messageOf } from "./error-shape.ts";
import type { ServiceContext } from "./service-context.ts";

/** Folders with their own order, or too large to look through at each start. */
const KEPT_BY_OTHERS = ["logs", "workspaces", "torvel-db-backups"];

/** Removes what interrupted writes left behind, wherever Torvel writes small files. */
export async function cleanupStrayTemps(ctx: ServiceContext): Promise<void> {
  const log = ctx.log.child("temp-cleanup");
  await cleanupTemps(ctx.paths.userData, { log, depth: 1, skip: KEPT_BY_OTHERS });
  await cleanupTemps(ctx.paths.tmp, { log, depth: 1 });
  const workspaces = ctx.services.find("workspaces");
  for (const { id } of workspaces?.list() ?? []) {
    try {
      const { features, dotTorvel } = workspaces!.paths(id);
      await cleanupTemps(features, { log, depth: 4 });
      await cleanupTemps(dotTorvel, { log, depth: 1 });
    } catch (error) {
      log.debug("skipped a workspace", { workspaceId: id, message: messageOf(error) });
    }
  }
}
