import { isAbsolute, resolve } from "node:path";
import { TorvelError } from "./torvel-error.ts";

/** Paths that the user picked or dropped a moment ago: each may be read once. */
export interface PathGrants {
  grant(path: string): void;
  /** True for a live grant, which is then used up. */
  consume(path: string): boolean;
  has(path: string): boolean;
}

export function createPathGrants({
  ttlMs = 10 * 60_000,
  max = 64,
  now = Date.now,
} = {}): PathGrants {
  /** Oldest grant first. */
  const expiryByPath = new Map<string, number>();

  function has(path: string): boolean {
    const key = keyOf(path);
    const expiry = key === null ? undefined : expiryByPath.get(key);
    if (key === null || expiry === undefined) return false;
    if (expiry > now()) return true;
    expiryByPath.delete(key);
    return false;
  }

  return {
    grant(path) {
      const key = keyOf(path);
      if (key === null) return;
      expiryByPath.delete(key);
      expiryByPath.set(key, now() + ttlMs);
      for (const oldest of expiryByPath.keys()) {
        if (expiryByPath.size <= max) break;
        expiryByPath.delete(oldest);
      }
    },
    consume: (path) => has(path) && expiryByPath.delete(keyOf(path) ?? ""),
    has,
  };
}

/**
 * Works on a file that the window names: only one that the user picked. The choice stays good when
 * the work fails, so that it can be tried again.
 */
export async function withPickedPath<T>(
  grants: PathGrants,
  { path, refusal }: { path: string; refusal: string },
  work: () => Promise<T>,
): Promise<T> {
  if (!grants.consume(path)) throw new TorvelError("forbidden_sender", refusal);
  try {
    return await work();
  } catch (error) {
    grants.grant(path);
    throw error;
  }
}

/** Null for what can't be granted. The window sends the paths, so anything may come. */
function keyOf(path: unknown): string | null {
  if (typeof path !== "string" || path.includes("\0") || !isAbsolute(path)) return null;
  return resolve(path);
}
