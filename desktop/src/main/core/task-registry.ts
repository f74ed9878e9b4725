import type { BackgroundTask, TaskProgress } from "@torvel/contracts/background-task";
import type { EventBus } from "./event-bus.ts";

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

/** Every change is announced with the whole list. A task lives until its owner finishes it. */
export function createTaskRegistry(bus: EventBus): TaskRegistry {
  const running = new Map<string, { task: BackgroundTask; abort: AbortController }>();
  let started = 0;

  // Records are replaced, never changed, so a list once handed out stays as it was.
  const list = () => [...running.values()].map(({ task }) => task);
  const publish = () => bus.emit("tasks.changed", list());

  return {
    start(input) {
      const id = `task_${++started}`;
      const abort = new AbortController();
      const task: BackgroundTask = {
        ...input,
        id,
        startedAt: new Date().toISOString(),
        progress: { fraction: null, label: input.title, ...input.progress },
      };
      running.set(id, { task, abort });
      publish();
      return {
        id,
        signal: abort.signal,
        update(progress) {
          const entry = running.get(id);
          if (!entry) return;
          entry.task = { ...entry.task, progress: { ...entry.task.progress, ...progress } };
          publish();
        },
        finish() {
          if (running.delete(id)) publish();
        },
      };
    },
    list,
    cancel(id) {
      const entry = running.get(id);
      if (entry?.task.cancellable) entry.abort.abort();
    },
  };
}
