import { resolve } from "node:path";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ServiceModule } from "../../core/service-module.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { createSyncService, type SyncService } from "./sync-service.ts";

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
  stop: ({ services }) => services.get("sync").shutdown(),
};

function handleMethods({ rpc, pathGrants }: ServiceContext, sync: SyncService): void {
  rpc.handle("sync.start", ({ workspaceId, mode }) => {
    if (mode === "targeted") {
      throw new TorvelError("not_implemented", "Single components can't be refreshed yet");
    }
    return sync.startBackground(workspaceId);
  });
  rpc.handle("sync.cancel", ({ runId }) => sync.cancel(runId));
  rpc.handle("sync.status", ({ workspaceId }) => sync.status(workspaceId));
  rpc.handle("sync.history", ({ workspaceId, limit }) => sync.history(workspaceId, limit));
  rpc.handle("sync.importDs", async ({ workspaceId, path }) => {
    if (!pathGrants.consume(path)) {
      throw new TorvelError("forbidden_sender", "Choose the .ds file with the file picker");
    }
    return sync.importDsBackground(workspaceId, resolve(path));
  });
}
