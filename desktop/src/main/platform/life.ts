/**
 * The application's life: one instance, asked before it quits, told of shut-down and sleep.
 * The desktop's own notices come in from outside, so the same rules hold for tests.
 */
import { createSignal, isHeld } from "./signal.ts";
import type { Life } from "./types.ts";

export interface LifeOptions {
  /** Becomes the one instance, or hands over to it; `onSecondStart` hears later starts. */
  takeSingleInstance(onSecondStart: () => void): Promise<boolean>;
  ready(): Promise<void>;
  hasWindow(): boolean;
  /** The quit went through: end everything. */
  end(): void;
}

export interface LifeNotices {
  allWindowsClosed(): void;
  shutdown(): void;
  resume(): void;
}

export function createLife(options: LifeOptions): { life: Life; notices: LifeNotices } {
  const secondStart = createSignal();
  const beforeQuit = createSignal<[hold: () => void]>();
  const allWindowsClosed = createSignal();
  const activate = createSignal();
  const shutdown = createSignal();
  const resume = createSignal();
  let ending = false;

  function quit(): void {
    if (ending || isHeld(beforeQuit)) return;
    ending = true;
    options.end();
  }

  const life: Life = {
    takeSingleInstance: () =>
      options.takeSingleInstance(() => {
        if (options.hasWindow()) secondStart.emit();
        // Without a window there is nothing to bring to the front: the user wants a new one.
        else activate.emit();
      }),
    onSecondStart: secondStart.on,
    ready: options.ready,
    onBeforeQuit: beforeQuit.on,
    onAllWindowsClosed: allWindowsClosed.on,
    onActivate: activate.on,
    onShutdown: shutdown.on,
    onResume: resume.on,
    quit,
  };
  const notices: LifeNotices = {
    allWindowsClosed() {
      if (!ending) allWindowsClosed.emit();
    },
    shutdown() {
      shutdown.emit();
      quit();
    },
    resume: resume.emit,
  };
  return { life, notices };
}
