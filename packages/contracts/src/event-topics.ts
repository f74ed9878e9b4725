import type { AppState } from "./app-state.ts";
import type { BackgroundTask } from "./background-task.ts";
import type { IndexStats } from "./mirror/index-stats.ts";
import type { Settings } from "./settings/settings-schema.ts";
import type { SyncRun } from "./sync/sync-run.ts";
import type { Workspace } from "./workspaces/workspace-record.ts";

/**
 * What the main process announces, and with what. Every event also reaches the window.
 * One line a topic, in alphabetical order.
 */
export interface EventTopics {
  "app.closeState": { phase: "idle" | "closing" } | { phase: "waiting"; message: string };
  "app.dbHealth": { state: "ok" | "recovering"; error: string | null };
  "app.state": AppState;
  "app.unsavedRequest": { requestId: string; action: string };
  /** The features of a workspace, or one of them. */
  "features.changed": { workspaceId: string; featureId?: string };
  /** Every account's live-data connection. */
  "mcp.status": { accountId: string; state: string; connectedAt?: string }[];
  /** The names that the last pull changed, announced once. */
  "mirror.changed": { workspaceId: string; stats: IndexStats | null; changedQnames: string[] };
  notify: Notice;
  "remoteConfig.changed": Record<string, never>;
  "settings.changed": Settings;
  "shell.command": { command: string; args?: unknown; source: "menu" | "main" };
  "sync.progress": SyncRun;
  "tasks.changed": BackgroundTask[];
  /** All of them, in the order in which they were made. */
  "workspaces.changed": Workspace[];
}

export type EventTopic = keyof EventTopics;

/** What every window shows in a corner. */
export interface Notice {
  id: string;
  level: "info" | "success" | "warning" | "error";
  title: string;
  body?: string;
  action?: { label: string; command: string; args?: unknown };
}
