/**
 * Renames over a file that another program may hold open for a moment: on Windows, virus scanners and
 * indexers do that with every new file.
 */
import { renameSync } from "node:fs";
import { rename } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const RENAME_BACKOFF_MS = [20, 100, 400];
const RENAME_BLOCKED: ReadonlySet<unknown> = new Set(["EPERM", "EBUSY", "EACCES"]);

export async function renameOver(
  from: string,
  to: string,
  move: (from: string, to: string) => Promise<void> = rename,
): Promise<void> {
  for (const waitMs of RENAME_BACKOFF_MS) {
    try {
      return await move(from, to);
    } catch (error) {
      if (!isBlocked(error)) throw error;
      await sleep(waitMs);
    }
  }
  return move(from, to);
}

export function renameOverSync(from: string, to: string): void {
  for (const waitMs of RENAME_BACKOFF_MS) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!isBlocked(error)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, waitMs);
    }
  }
  renameSync(from, to);
}

function isBlocked(error: unknown): boolean {
  return RENAME_BLOCKED.has((error as NodeJS.ErrnoException).code);
}
