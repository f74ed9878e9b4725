/**
 * What the main process knows of the active workspace, kept current for every screen. Loads fail
 * silently here: a field keeps its empty value, and the status control says what is wrong.
 */
import type { BackgroundTask } from "@torvel/contracts/background-task";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { create } from "zustand";
import { hasBridge, rpcInvoke } from "../rpc/client.ts";
import { feed, IGNORE } from "../rpc/feed.ts";
import { activeWorkspaceIdNow, useAppState } from "./app-state.ts";

interface WorkspaceStatus {
  /** The active workspace. */
  workspaceId: string | null;
  workspace: Workspace | null;
  workspaces: readonly Workspace[];
  stats: IndexStats | null;
  /** The newest sync run of the active workspace. */
  sync: SyncRun | null;
  tasks: readonly BackgroundTask[];
}

export const useWorkspaceStatus = create<WorkspaceStatus>(() => ({
  workspaceId: null,
  workspace: null,
  workspaces: [],
  stats: null,
  sync: null,
  tasks: [],
}));

let installed = false;

/** Once per window, and only with a bridge. */
export function initWorkspaceStatus(): void {
  if (installed || !hasBridge()) return;
  installed = true;
  const set = useWorkspaceStatus.setState;

  feed({
    key: "all",
    load: () => rpcInvoke("workspaces.list"),
    topic: { "workspaces.changed": (workspaces) => workspaces },
    onValue: (workspaces) =>
      set(({ workspaceId, workspace }) => ({
        workspaces,
        workspace: workspaces.find((each) => each.id === workspaceId) ?? workspace,
      })),
  });
  feed({
    key: "all",
    load: () => rpcInvoke("tasks.list"),
    topic: { "tasks.changed": (tasks) => tasks },
    onValue: (tasks) => set({ tasks }),
  });
  const stats = feed<string, IndexStats | null>({
    key: null,
    load: (workspaceId) => rpcInvoke("mirror.stats", { workspaceId }),
    topic: {
      "mirror.changed": (change, workspaceId) =>
        change.workspaceId === workspaceId ? change.stats : IGNORE,
    },
    onValue: (value) => set({ stats: value }),
  });
  const sync = feed<string, SyncRun | null>({
    key: null,
    load: (workspaceId) => rpcInvoke("sync.status", { workspaceId }),
    topic: {
      "sync.progress": (run, workspaceId) => (run.workspaceId === workspaceId ? run : IGNORE),
    },
    onValue: (value) => set({ sync: value }),
  });

  function follow(workspaceId: string | null): void {
    if (workspaceId === useWorkspaceStatus.getState().workspaceId) return;
    set(({ workspaces }) => ({
      workspaceId,
      workspace: workspaces.find((each) => each.id === workspaceId) ?? null,
      stats: null,
      sync: null,
    }));
    stats.follow(workspaceId);
    sync.follow(workspaceId);
  }
  useAppState.subscribe(() => follow(activeWorkspaceIdNow()));
  follow(activeWorkspaceIdNow());
}

const ENDED: ReadonlySet<SyncRun["phase"]> = new Set(["done", "failed", "cancelled"]);

/** The sync run that goes on in the active workspace. */
export function useRunningSync(): SyncRun | null {
  return useWorkspaceStatus(({ sync }) => (sync && !ENDED.has(sync.phase) ? sync : null));
}
