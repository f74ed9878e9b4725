/** Measures how long the event loop is held up: a timer due every millisecond tells by its delay. */
const TICK_MS = 1;
/**
 * Delays up to this many milliseconds are taken as ordinary timer jitter and not kept.
 */
const NOTICED_MS = 2;

interface Gap {
  start: number;
  end: number;
  ms: number;
}

export interface LagReport {
  maxMs: number;
  over10: number;
  samples: number;
}

export type LagMonitor = ReturnType<typeof startLagMonitor>;

export function startLagMonitor() {
  let noticed: Gap[] = [];
  let samples = 0;
  const excluded: { start: number; end: number }[] = [];
  let last = performance.now();
  let timer = setTimeout(tick, TICK_MS);

  function tick(): void {
    const now = performance.now();
    samples += 1;
    // With the last tick at 100 and this one at 115, the loop was held up for 115 - 100 - 1 = 14
    // ms.
    const ms = now - last - TICK_MS;
    if (ms > NOTICED_MS) noticed.push({ start: last, end: now, ms });
    last = now;
    timer = setTimeout(tick, TICK_MS);
  }

  /** Holding the loop up during these runs is not counted. */
  function exclude<A extends unknown[], R>(run: (...args: A) => R): (...args: A) => R {
    return (...args) => {
      // The open end makes a gap that is read during the run count as overlapping.
      const window = { start: performance.now(), end: Infinity };
      excluded.push(window);
      const close = () => void (window.end = performance.now());
      let result: R;
      try {
        result = run(...args);
      } catch (error) {
        close();
        throw error;
      }
      // A promise keeps the window open until it settles. The caller gets the original promise, so
      // a rejection still reaches it.
      if (result instanceof Promise) result.then(close, close);
      else close();
      return result;
    };
  }

  function gaps(): Gap[] {
    // One shared moment is enough to drop the whole gap, not just the overlapping part.
    return noticed.filter(
      (gap) => !excluded.some((window) => gap.start < window.end && gap.end > window.start),
    );
  }

  // Excluded windows stay, and so does the running timer.
  function reset(): void {
    noticed = [];
    samples = 0;
  }

  function stop(): LagReport {
    clearTimeout(timer);
    const lengths = gaps().map(({ ms }) => ms);
    const longest = lengths.reduce((longest, ms) => Math.max(longest, ms), 0);
    return {
      maxMs: Math.round(longest * 10) / 10,
      over10: lengths.filter((ms) => ms > 10).length,
      samples,
    };
  }

  return { exclude, reset, gaps, stop };
}
