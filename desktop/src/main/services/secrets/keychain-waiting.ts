/*
 * Repeats a call while its error message reads as temporarily unavailable, with growing pauses
 * between the tries, and throws any other error at once.
 */
import { setTimeout as sleepFor } from "node:timers/promises";

export const SAFE_STORAGE_WAIT_MS = 30_000;
const FIRST_PAUSE_MS = 250;
const LONGEST_PAUSE_MS = 2000;

export interface WaitingOptions {
  now?: () => number;
  sleep?: (ms: number) => Promise<unknown>;
  waitMs?: number;
}

/** Tries again while the system's keychain is locked or its service is still starting. */
export async function untilAvailable<T>(
  run: () => Promise<T>,
  { now = Date.now, sleep = sleepFor, waitMs = SAFE_STORAGE_WAIT_MS }: WaitingOptions = {},
): Promise<T> {
  const deadline = now() + waitMs;
  // Pauses run 250, 500, 1000, 2000 ms and then stay at 2000.
  for (let pauseMs = FIRST_PAUSE_MS; ; pauseMs = Math.min(pauseMs * 2, LONGEST_PAUSE_MS)) {
    try {
      return await run();
    } catch (error) {
      // The clock is looked at only after a failure, so even a waitMs of 0 gives one try.
      if (!isTemporarilyUnavailable(error) || now() >= deadline) throw error;
    }
    await sleep(pauseMs);
  }
}

export function isTemporarilyUnavailable(error: unknown): boolean {
  return error instanceof Error && /temporarily unavailable/i.test(error.message);
}
