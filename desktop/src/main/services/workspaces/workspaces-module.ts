/*
 * Plugs the workspaces service into the main process. Registration builds the service, provides it
 * to the other services by name and binds the RPC methods to it; the start step, which looks the
 * service up again, then reports folders that are gone. The handlers pass their parameters on and
 * hold no state of their own.
 */
import { withPickedPath } from "../../core/path-grants.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ServiceModule } from "../../core/service-module.ts";
import { isFolder } from "./user-paths.ts";
import {
  checkFolder,
  createWorkspacesService,
  type WorkspacesService,
} from "./workspaces-service.ts";

/**
 * Adds the service to the locator's map by declaration merging, which gives
 * services.get("workspaces") its type.
 */
declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    workspaces: WorkspacesService;
  }
}

export const workspacesServiceModule: ServiceModule = {
  name: "workspaces",

  register(ctx) {
    const workspaces = createWorkspacesService(ctx);
    ctx.services.provide("workspaces", workspaces);
    handleMethods(ctx, workspaces);
  },

  async start({ services, log }) {
    // Only warns and creates nothing, so a folder on a disk that is not mounted yet isn't replaced
    // by an empty one at start.
    for (const { id, rootPath } of services.get("workspaces").list()) {
      if (await isFolder(rootPath)) continue;
      log.warn("workspace folder is missing; the next sync recreates it", { workspaceId: id });
    }
  },
};

function handleMethods({ rpc, pathGrants }: ServiceContext, workspaces: WorkspacesService): void {
  rpc.handle("workspaces.list", () => workspaces.list());
  rpc.handle("workspaces.get", ({ workspaceId }) => workspaces.require(workspaceId));
  // A source of kind ds-file names a path on disk, so creation is wrapped in a check against the
  // paths the user picked. Other sources carry no path and go straight through.
  rpc.handle("workspaces.create", ({ source }) => {
    const create = () => workspaces.create(source);
    if (source.kind !== "ds-file") return create();
    const refusal = "Choose the .ds file with the file picker";
    return withPickedPath(pathGrants, { path: source.path, refusal }, create);
  });
  rpc.handle("workspaces.remove", ({ workspaceId, deleteFiles }) =>
    workspaces.remove(workspaceId, deleteFiles),
  );
  rpc.handle("workspaces.setActive", ({ workspaceId }) => workspaces.setActive(workspaceId));
  rpc.handle("workspaces.revealFolder", ({ workspaceId }) => workspaces.revealFolder(workspaceId));
  rpc.handle("workspaces.setContextFolder", ({ workspaceId, path }) =>
    workspaces.setContextFolder(workspaceId, path),
  );
  rpc.handle("workspaces.update", ({ workspaceId, patch }) =>
    workspaces.update(workspaceId, patch),
  );
  rpc.handle("workspaces.connectLive", ({ workspaceId, accountId }) =>
    workspaces.connectLive(workspaceId, accountId),
  );
  rpc.handle("workspaces.checkFolder", ({ path }) => checkFolder(path));
}
