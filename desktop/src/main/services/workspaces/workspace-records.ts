/**
 * The records of all workspaces, and what must follow a change of one: its folder's identity file
 * is written anew, and the list is announced.
 */
import type { StoredWorkspace, Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import { messageOf } from "../../core/error-shape.ts";
import { createSerialQueues } from "../../core/serial-queues.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { identityFile, workspaceJson } from "./workspace-folder.ts";
import { createWorkspaceStore, toPublic } from "./workspace-store.ts";

export type WorkspaceRecords = ReturnType<typeof createWorkspaceRecords>;

export function createWorkspaceRecords({ db, bus, log }: ServiceContext) {
  const store = createWorkspaceStore(db);
  const inTurn = createSerialQueues();

  function list(): Workspace[] {
    return store.all().map(toPublic);
  }

  function stored(id: string): StoredWorkspace {
    const workspace = store.get(id);
    if (!workspace) throw new TorvelError("not_found", `Workspace ${id} not found`);
    return workspace;
  }

  function emitChanged(): void {
    bus.emit("workspaces.changed", list());
  }

  /** Best effort: the database holds the truth. */
  function writeIdentity(id: string): Promise<void> {
    return inTurn(id, async () => {
      const workspace = store.get(id);
      if (!workspace) return;
      const text = workspaceJson(toPublic(workspace), workspace.stats?.parserVersion ?? null);
      try {
        await atomicWriteFile(identityFile(workspace.rootPath), text);
      } catch (error) {
        log.warn("could not write workspace.json", { workspaceId: id, message: messageOf(error) });
      }
    });
  }

  /** Stores before it returns, so read the record just before: another may have changed it. */
  async function save(workspace: StoredWorkspace): Promise<Workspace> {
    store.update(workspace);
    await writeIdentity(workspace.id);
    emitChanged();
    return toPublic(workspace);
  }

  return { store, list, stored, emitChanged, writeIdentity, save };
}
