import type { Off } from "./types.ts";

/** A notice that any number of listeners hear, in the order in which they came. */
export interface Signal<A extends unknown[]> {
  on(listener: (...args: A) => void): Off;
  emit(...args: A): void;
}

export function createSignal<A extends unknown[] = []>(): Signal<A> {
  const entries = new Set<{ listener: (...args: A) => void }>();
  return {
    on(listener) {
      const entry = { listener };
      entries.add(entry);
      return () => void entries.delete(entry);
    },
    emit(...args) {
      for (const { listener } of Array.from(entries)) listener(...args);
    },
  };
}

/** Asks every listener; true when one of them held the event back. */
export function isHeld(signal: Signal<[hold: () => void]>): boolean {
  let held = false;
  signal.emit(() => (held = true));
  return held;
}
