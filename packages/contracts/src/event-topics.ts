import type { AppState } from "./app-state.ts";
import type { BackgroundTask } from "./background-task.ts";
import type { Settings } from "./settings/settings-schema.ts";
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
  "settings.changed": Settings;
  "shell.command": { command: string; args?: unknown; source: "menu" | "main" };
  "tasks.changed": BackgroundTask[];
  "workspaces.changed": Workspace[];
}

export type EventTopic = keyof EventTopics;
