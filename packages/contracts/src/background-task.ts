export interface TaskProgress {
  /** 0 to 1, or null while unknown. */
  fraction: number | null;
  label: string;
}

/** Long work that the window shows while it runs. */
export interface BackgroundTask {
  id: string;
  kind: "sync" | "import" | "ship" | "other";
  title: string;
  workspaceId?: string;
  featureId?: string;
  cancellable: boolean;
  /** ISO-8601, UTC. */
  startedAt: string;
  progress: TaskProgress;
}
