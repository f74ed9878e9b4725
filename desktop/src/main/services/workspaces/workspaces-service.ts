/** The workspaces and their folders. Nobody else writes the records. */
import { accessSync, constants } from "node:fs";
import type { AppState } from "@torvel/contracts/app-state";
import type { AppRef } from "@torvel/contracts/creator/app-ref";
import type { FolderCheck } from "@torvel/contracts/rpc/areas/workspaces";
import { sameApp, type Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { ServiceContext } from "../../core/service-context.ts";
import { cloudSyncedProvider } from "./cloud-folders.ts";
import { createEnvironmentsDetection } from "./environments-detection.ts";
import { absoluteUserPath, expandHome, isFolder } from "./user-paths.ts";
import { createWorkspaceChanges } from "./workspace-changes.ts";
import { createWorkspaceCreation } from "./workspace-creation.ts";
import { ensureFolder, type WorkspacePaths, workspacePaths } from "./workspace-folder.ts";
import { createWorkspaceRecords } from "./workspace-records.ts";
import { removeWorkspace } from "./workspace-removal.ts";
import { toPublic, WORKSPACE_MIGRATIONS } from "./workspace-store.ts";

/**
 * Derived from the object the factory returns, so adding or removing a method there changes the
 * type for every user of it.
 */
export type WorkspacesService = ReturnType<typeof createWorkspacesService>;

export function createWorkspacesService(ctx: ServiceContext) {
  // Runs before the records are created, so nothing below can touch the store until its migrations
  // have been requested.
  ctx.db.migrate("workspaces", WORKSPACE_MIGRATIONS);
  const records = createWorkspaceRecords(ctx);
  const { store, list, stored } = records;
  // `detect` is handed to both creation and changes further down, while `onMcpStatus` lets the
  // same detection react to bus events.
  const { detect, onMcpStatus } = createEnvironmentsDetection(ctx, records);
  ctx.bus.on("mcp.status", onMcpStatus);

  // An unknown id gives null here, whereas `require` fails for it; choose by whether absence is a
  // normal case for the caller.
  function get(id: string): Workspace | null {
    const workspace = store.get(id);
    return workspace && toPublic(workspace);
  }

  // `find` with optional chaining lets this be called while there is no app service, which counts
  // as having no active workspace. An active id without a record also ends as null, through `get`.
  function active(): Workspace | null {
    const id = ctx.services.find("app")?.getState().activeWorkspaceId;
    return id ? get(id) : null;
  }

  function paths(id: string): WorkspacePaths {
    const { rootPath, featuresFolder } = stored(id);
    return workspacePaths(rootPath, featuresFolder);
  }

  /** Where new workspaces get their folders; those that exist stay where they are. */
  function parentFolder(): string {
    // End-to-end runs skip the setting and use the default root. An unset or empty `mirrorRoot`
    // leads there too.
    const chosen = ctx.flags.e2e ? null : ctx.services.get("settings").get().zoho.mirrorRoot;
    return chosen ? absoluteUserPath(chosen) : ctx.paths.workspacesRoot;
  }

  // Demo workspaces are passed over even when their app matches, so a caller looking for the real
  // application never gets the sample.
  function findByApp(app: AppRef): Workspace | null {
    const found = list().find(
      ({ source, app: own }) => source.kind !== "demo" && sameApp(own, app),
    );
    return found ?? null;
  }

  function markNeedsFullStage(id: string, on: boolean): void {
    const workspace = store.get(id);
    // A missing record is ignored rather than reported, and an unchanged value causes no store
    // update.
    if (!workspace || workspace.needsFullStage === on) return;
    store.update({ ...workspace, needsFullStage: on });
  }

  async function remove(id: string, deleteFiles: boolean): Promise<void> {
    // The parent folder is worked out at the moment of removal, so it follows the present setting,
    // not the one in force at creation.
    await removeWorkspace(ctx, records, { id, deleteFiles, parentFolder: parentFolder() });
  }

  function setActive(id: string): AppState {
    // Called only for its failure: an unknown id must stop here, before it becomes the active one
    // in the app state.
    stored(id);
    return ctx.services.get("app").setActiveWorkspace(id);
  }

  async function revealFolder(id: string): Promise<void> {
    const { rootPath } = stored(id);
    // A folder that fails to open is passed over silently, but an unknown id has already failed
    // above, in end-to-end runs as well.
    if (!ctx.flags.e2e) await ctx.platform.desktop.openPath(rootPath).catch(() => {});
  }

  return {
    list,
    get,
    /** Fails with `not_found`. */
    require: (id: string) => toPublic(stored(id)),
    active,
    paths,
    parentFolder,
    findByApp,
    ensureFolder: (id: string) => ensureFolder(stored(id)),
    stored,
    save: records.save,
    emitChanged: records.emitChanged,
    markNeedsFullStage,
    ...createWorkspaceCreation(ctx, records, { parentFolder, detectEnvironments: detect }),
    ...createWorkspaceChanges(ctx, records, detect),
    remove,
    setActive,
    revealFolder,
  };
}

export async function checkFolder(path: string): Promise<FolderCheck> {
  const folder = expandHome(path);
  const exists = await isFolder(folder);
  return {
    cloudProvider: cloudSyncedProvider(path),
    exists,
    writable: exists && isWritable(folder),
  };
}

/**
 * `accessSync` reports a refusal by throwing, so the exception is turned into the answer false.
 */
function isWritable(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}
