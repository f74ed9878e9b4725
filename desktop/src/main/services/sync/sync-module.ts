/*
 * Ties the sync service to the program's life and to its RPC methods. Registering must come first,
 * because the later steps fetch the service by name. Starting settles the runs left open, and
 * getting ready then goes through the workspaces to finish or rebuild what is lacking.
 */
import { resolve } from "node:path";
import { messageOf } from "../../core/error-shape.ts";
import { withPickedPath } from "../../core/path-grants.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ServiceModule } from "../../core/service-module.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { createSyncService, type SyncService } from "./sync-service.ts";

/**
 * Only tells the compiler what `get("sync")` returns; the service itself is there once `register`
 * has provided it.
 */
declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    sync: SyncService;
  }
}

export const syncServiceModule: ServiceModule = {
  name: "sync",

  register(ctx) {
    const sync = createSyncService(ctx);
    ctx.services.provide("sync", sync);
    handleMethods(ctx, sync);
  },

  start: ({ services }) => services.get("sync").recoverInterrupted(),

  async ready({ services, log }) {
    const sync = services.get("sync");
    // One workspace after another. An error is logged and skips the rest of that workspace's work,
    // but the next one still gets its turn.
    for (const { id } of services.get("workspaces").list()) {
      try {
        await sync.resumeFirstImport(id);
        await sync.rebuildIfStale(id);
      } catch (error) {
        log.warn("re-index failed", { workspaceId: id, message: messageOf(error) });
      }
    }
  },

  stop: ({ services }) => services.get("sync").shutdown(),
};

function handleMethods({ rpc, pathGrants }: ServiceContext, sync: SyncService): void {
  rpc.handle("sync.start", ({ workspaceId, mode }) => {
    // Refused before the service hears of it, so no run begins or is stored.
    if (mode === "targeted") {
      throw new TorvelError("not_implemented", "Single components can't be refreshed yet");
    }
    return sync.startBackground(workspaceId);
  });
  rpc.handle("sync.cancel", ({ runId }) => sync.cancel(runId));
  rpc.handle("sync.status", ({ workspaceId }) => sync.status(workspaceId));
  rpc.handle("sync.history", ({ workspaceId, limit }) => sync.history(workspaceId, limit));
  rpc.handle("sync.importDs", ({ workspaceId, path }) =>
    withPickedPath(pathGrants, { path, refusal: "Choose the .ds file with the file picker" }, () =>
      sync.importDsBackground(workspaceId, resolve(path)),
    ),
  );
}
