import type { EventTopic, EventTopics } from "@torvel/contracts/event-topics";
import { messageOf } from "./error-shape.ts";
import type { Logger } from "./logger.ts";

/** The main process's one channel for announcements; the window hears all of them. */
export interface EventBus {
  /** Delivers to every listener before it returns. */
  emit<T extends EventTopic>(topic: T, payload: EventTopics[T]): void;
  on<T extends EventTopic>(topic: T, listener: (payload: EventTopics[T]) => void): () => void;
  onAny(listener: (topic: string, payload: unknown) => void): () => void;
}

export function createEventBus(log: Logger): EventBus {
  const listenersByTopic = new Map<string, Set<(payload: never) => void>>();
  const anyListeners = new Set<(topic: string, payload: unknown) => void>();

  function guarded(topic: string, call: () => void): void {
    try {
      call();
    } catch (error) {
      log.error(`event listener for ${topic} failed`, { message: messageOf(error) });
    }
  }

  return {
    // Copies: a listener may subscribe or unsubscribe while the event is under way.
    emit(topic, payload) {
      for (const listener of Array.from(listenersByTopic.get(topic) ?? [])) {
        guarded(topic, () => listener(payload as never));
      }
      for (const listener of Array.from(anyListeners))
        guarded(topic, () => listener(topic, payload));
    },
    on(topic, listener) {
      const listeners = listenersByTopic.get(topic) ?? new Set();
      listenersByTopic.set(topic, listeners.add(listener));
      return () => void listeners.delete(listener);
    },
    onAny(listener) {
      anyListeners.add(listener);
      return () => void anyListeners.delete(listener);
    },
  };
}
