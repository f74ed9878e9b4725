import type { BackgroundTask, TaskProgress } from "@torvel/contracts/background-task";

export interface TaskHandle {
  id: string;
  signal: AbortSignal;
  /** Merges the given fields into the task's progress. */
  update(progress: Partial<TaskProgress>): void;
  /** The owner calls it when the work ends, however it ended. */
  finish(): void;
}

export type TaskInput = Omit<BackgroundTask, "id" | "startedAt" | "progress"> & {
  progress?: TaskProgress;
};

export interface TaskRegistry {
  start(input: TaskInput): TaskHandle;
  list(): BackgroundTask[];
  cancel(id: string): void;
}
