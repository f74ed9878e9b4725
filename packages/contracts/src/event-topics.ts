import type { BackgroundTask } from "./background-task.ts";

/**
 * What the main process announces, and with what. Every event also reaches the window.
 * One line a topic, in alphabetical order.
 */
export interface EventTopics {
  "app.closeState": { phase: "idle" | "closing" } | { phase: "waiting"; message: string };
  "app.dbHealth": { state: "ok" | "recovering"; error: string | null };
  "app.unsavedRequest": { requestId: string; action: string };
  "shell.command": { command: string; args?: unknown; source: "menu" | "main" };
  "tasks.changed": BackgroundTask[];
}

export type EventTopic = keyof EventTopics;
