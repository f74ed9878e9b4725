/**
 * Keeps one value of a store current: a first load, then the topics that change it. Whatever the
 * order in which answers and events arrive, the newest wins:
 * - the topics are heard before the load starts, and a value they bring beats the load's answer;
 * - an answer to an older load, or for an older key, is dropped.
 */
import type { EventTopic, EventTopics } from "@torvel/contracts/event-topics";
import { onTopic } from "./client.ts";

/** A topic's answer to "what is the value now?" when the event doesn't carry it. */
export const RELOAD = Symbol("reload");
/** The event is about something else. */
export const IGNORE = Symbol("ignore");

export interface FeedOptions<K, T> {
  /** What the value belongs to, such as the active workspace; with null nothing is loaded. */
  key: K | null;
  load: (key: K) => Promise<T>;
  /** For each topic, how its payload changes the value. */
  topic: {
    [Topic in EventTopic]?: (
      payload: EventTopics[Topic],
      key: K,
    ) => T | typeof RELOAD | typeof IGNORE;
  };
  onValue: (value: T, key: K) => void;
  /** Without it a failed load leaves the value as it was. */
  onError?: (error: unknown, key: K) => void;
}

export interface Feed<K> {
  /** Follows another key from now on, and loads its value. The same key again changes nothing. */
  follow(key: K | null): void;
  reload(): void;
  stop(): void;
}

export function feed<K, T>(options: FeedOptions<K, T>): Feed<K> {
  let key = options.key;
  let newest = 0;

  function reload(): void {
    const asked = key;
    const turn = ++newest;
    if (asked === null) return;
    options.load(asked).then(
      (value) => {
        if (turn === newest) options.onValue(value, asked);
      },
      (error: unknown) => {
        if (turn === newest) options.onError?.(error, asked);
      },
    );
  }

  function hear<Topic extends EventTopic>(topic: Topic): () => void {
    return onTopic(topic, (payload) => {
      const read = options.topic[topic];
      if (key === null || !read) return;
      const value = read(payload, key);
      if (value === IGNORE) return;
      if (value === RELOAD) return reload();
      newest++;
      options.onValue(value, key);
    });
  }

  const subscriptions = (Object.keys(options.topic) as EventTopic[]).map((topic) => hear(topic));
  reload();

  return {
    follow(next) {
      if (Object.is(next, key)) return;
      key = next;
      reload();
    },
    reload,
    stop() {
      newest++;
      key = null;
      for (const end of subscriptions) end();
    },
  };
}
