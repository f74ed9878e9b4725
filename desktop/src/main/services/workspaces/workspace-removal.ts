/**
 * Removes a workspace, with its folder or without. The folder is moved aside first and deleted
 * last: whatever fails in between, it can be put back whole.
 */
import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { StoredWorkspace } from "@torvel/contracts/workspaces/workspace-record";
import { forgetRepo } from "@torvel/creator-core/history/repository";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { getInternal } from "../../core/service-internals.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { readWorkspaceJson } from "./workspace-folder.ts";
import type { WorkspaceRecords } from "./workspace-records.ts";

/**
 * Stops running work, claims and checks the folder, moves it aside, deletes the rows, and deletes
 * the folder last. An unknown id ends in the not_found error of stored(). A folder that can't be
 * deleted at the end doesn't undo the removal: the caller gets the error, but the workspace is
 * gone from the list.
 */
export async function removeWorkspace(
  ctx: ServiceContext,
  records: WorkspaceRecords,
  { id, deleteFiles, parentFolder }: { id: string; deleteFiles: boolean; parentFolder: string },
): Promise<void> {
  const workspace = records.stored(id);
  if (isShipping(ctx, id)) {
    throw new TorvelError(
      "conflict",
      "A ship run is still active for this workspace; finish or roll it back first",
    );
  }
  // Running work is cancelled while the rows and the folder still exist, before anything is taken
  // away.
  await ctx.services.find("sync")?.cancelWorkspace(id);
  await getInternal(ctx, "intel")?.cancelWorkspace(id);
  // Without its first import, a new workspace takes itself back.
  await nextTurn();
  // The record is read again because the waits above let other code run. If it is gone by now, the
  // call ends quietly, with no error and no announcement.
  if (!records.store.get(id)) return;

  // A folder that is already missing takes this path even with deleteFiles set, as there is
  // nothing to claim, check or rename.
  if (!deleteFiles || !existsSync(workspace.rootPath)) {
    getInternal(ctx, "mirror")?.close(id);
    deleteRows(ctx, records, id);
    activateAnother(ctx, records, id);
    records.emitChanged();
    return;
  }
  const sentinel = await claimFolder(ctx, workspace);
  // Held back instead of thrown, so that the claim is released and the list announced before the
  // caller hears of it.
  let failure: unknown = null;
  try {
    // The check comes before the mirror is closed and the folder renamed, so a refusal leaves both
    // as they were.
    await checkDeletable(workspace, parentFolder);
    getInternal(ctx, "mirror")?.close(id);
    const aside = await moveAside(workspace);
    try {
      deleteRows(ctx, records, id);
    } catch (error) {
      // putBack returns an error whether or not the folder got back to its place, so this path
      // always throws.
      throw await putBack(aside, workspace.rootPath, messageOf(error));
    }
    activateAnother(ctx, records, id);
    forgetRepo(workspace.rootPath);
    failure = await deleteFolder(ctx, aside);
  } finally {
    await sentinel?.release();
  }
  records.emitChanged();
  if (failure) throw failure;
}

/** Features that can't be read don't keep their workspace from being removed. */
function isShipping({ services, log }: ServiceContext, id: string): boolean {
  // A feature counts as shipping if its own record names a run or if the ship service knows one. A
  // service that isn't there counts as no run.
  try {
    const features = services.find("features")?.listForWorkspace(id) ?? [];
    const ship = services.find("ship");
    return features.some((feature) => feature.activeShipRunId || ship?.activeRun(feature.id));
  } catch (error) {
    if (error instanceof TorvelError) throw error;
    log.warn("active ship runs not checked", { workspaceId: id, message: messageOf(error) });
    return false;
  }
}

/** Null when nobody keeps recovery copies, so that none can be lost. */
async function claimFolder(
  ctx: ServiceContext,
  { rootPath }: StoredWorkspace,
): Promise<{ release(): Promise<void> } | null> {
  const recovery = getInternal(ctx, "recovery");
  if (!recovery) return null;
  const sentinel = await recovery.claimForDeletion(rootPath);
  if (sentinel) return sentinel;
  throw new TorvelError(
    "conflict",
    "Another Torvel window or process is still using this workspace and holds its unsaved-work copies. Close it, then try again; nothing was deleted",
  );
}

async function checkDeletable({ id, rootPath }: StoredWorkspace, parent: string): Promise<void> {
  // A missing or unreadable identity file reads as null, which matches no id, so such a folder is
  // refused as well.
  if ((await readWorkspaceJson(rootPath))?.["id"] !== id) {
    throw new TorvelError(
      "conflict",
      "The workspace folder does not belong to this workspace; it was left in place",
    );
  }
  const folder = resolve(rootPath);
  // Refuses the folder that holds the workspaces, and a file system root: only a root is its own
  // parent, as dirname("/") is "/".
  if (folder === resolve(parent) || folder === dirname(folder)) {
    throw new TorvelError("conflict", "Refusing to delete this folder");
  }
}

async function moveAside({ id, rootPath }: StoredWorkspace): Promise<string> {
  // For eu__acme__desk and the id ws_1 this gives a name like
  // eu__acme__desk.deleting-ws_1-0a1b2c3d. The four random bytes, eight hex digits, keep it apart
  // from a leftover of an earlier try. It stays in the same parent, so a rename is enough.
  const name = `${basename(rootPath)}.deleting-${id}-${randomBytes(4).toString("hex")}`;
  const aside = join(dirname(rootPath), name);
  try {
    await rename(rootPath, aside);
    return aside;
  } catch (error) {
    throw new TorvelError(
      "conflict",
      `The workspace folder could not be moved aside, so nothing was deleted: ${messageOf(error)}`,
    );
  }
}

/**
 * One transaction for the row and for what sync and intel keep, so that a purge that throws
 * doesn't leave the workspace half removed.
 */
function deleteRows(ctx: ServiceContext, { store }: WorkspaceRecords, id: string): void {
  ctx.db.tx(() => {
    store.remove(id);
    ctx.services.find("sync")?.purgeWorkspace(id);
    getInternal(ctx, "intel")?.purgeWorkspace(id);
  });
}

/**
 * Returns the error for the caller to throw. The two messages differ in where the folder now lies:
 * still at the aside path, or back at its root.
 */
async function putBack(aside: string, root: string, cause: string): Promise<TorvelError> {
  try {
    await rename(aside, root);
  } catch {
    return new TorvelError(
      "conflict",
      `The workspace could not be removed (${cause}) and its folder could not be put back: it was left, whole, at ${aside}. Move it back to ${root} yourself; nothing was deleted`,
    );
  }
  return new TorvelError(
    "conflict",
    `The workspace could not be removed because Torvel's database did not accept the change (${cause}); nothing was deleted and the workspace is still here. Try again in a moment`,
  );
}

/**
 * Must run after the rows are deleted, or list() could offer the removed workspace again. The list
 * is in order of creation, so the oldest one left becomes active, or null if none is left. A
 * failure is only logged, because the removal itself has already succeeded.
 */
function activateAnother(ctx: ServiceContext, { list }: WorkspaceRecords, removed: string): void {
  try {
    const app = ctx.services.get("app");
    if (app.getState().activeWorkspaceId === removed) app.setActiveWorkspace(list()[0]?.id ?? null);
  } catch (error) {
    ctx.log.debug("no other workspace made active", { message: messageOf(error) });
  }
}

/** Its features and history may be the only ones, so it can be had back where there is a trash. */
async function deleteFolder(
  { flags, platform }: ServiceContext,
  aside: string,
): Promise<TorvelError | null> {
  try {
    // A trash that answers false leads on to the real deletion below; one that throws does not,
    // and the folder stays at its aside path.
    if (!flags.e2e && (await platform.desktop.moveToTrash(aside))) return null;
    await rm(aside, { recursive: true, force: true, maxRetries: 5, retryDelay: 20 });
    return null;
  } catch (error) {
    return new TorvelError(
      "conflict",
      `The workspace was removed from Torvel, but its folder could not be deleted and was left at ${aside}; delete that folder yourself: ${messageOf(error)}`,
    );
  }
}
