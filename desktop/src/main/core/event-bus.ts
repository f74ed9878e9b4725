import type { EventTopic, EventTopics } from "@torvel/contracts/event-topics";

/** The main process's one channel for announcements; the window hears all of them. */
export interface EventBus {
  /** Delivers to every listener before it returns. */
  emit<T extends EventTopic>(topic: T, payload: EventTopics[T]): void;
  on<T extends EventTopic>(topic: T, listener: (payload: EventTopics[T]) => void): () => void;
  onAny(listener: (topic: string, payload: unknown) => void): () => void;
}
