/**
 * Builds the parts whose sources changed since their last build. One build of a folder runs at a
 * time, and a part counts as built only once all its files are written.
 */
import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { lockInstance } from "../desktop/src/main/platform/instance-lock.ts";

export interface Part {
  name: string;
  /** Files and folders. */
  sources: string[];
  /** The built file that everything begins with. */
  entry: string;
  /** The folder in which each build leaves files of new names. */
  pieces: string;
  build(): Promise<unknown>;
}

/** A running Torvel loads some of its files late, so those of earlier builds stay for a while. */
const KEEP_MS = 24 * 60 * 60_000;

/** Answers the names of the parts that it built. */
export async function buildStale(
  parts: readonly Part[],
  folder: string,
  { all = false } = {},
): Promise<string[]> {
  const stampOf = (part: Part) => join(folder, `.built-${part.name}`);
  const findStale = () => {
    const stateOf = readSources();
    return parts
      .map((part) => ({ part, state: part.sources.map(stateOf).join("\n") }))
      .filter(({ part, state }) => {
        return all || !existsSync(part.entry) || readIfThere(stampOf(part)) !== state;
      });
  };
  if (findStale().length === 0) return [];

  mkdirSync(folder, { recursive: true });
  const lock = await waitForTurn(folder);
  try {
    // Whoever built before may have done this work too.
    const stale = findStale();
    await Promise.all(
      stale.map(async ({ part, state }) => {
        rmSync(stampOf(part), { force: true });
        await part.build();
        removeOld(part.pieces);
        writeFileSync(stampOf(part), state);
      }),
    );
    return stale.map(({ part }) => part.name);
  } finally {
    lock.release();
  }
}

async function waitForTurn(folder: string): Promise<{ release(): void }> {
  for (;;) {
    const lock = await lockInstance(folder, () => {});
    if (lock) return lock;
    await sleep(50);
  }
}

/** Parts share sources, and each is looked at once. */
function readSources(): (source: string) => string {
  const states = new Map<string, string>();
  return (source) => {
    const state = states.get(source) ?? stateOf(source);
    states.set(source, state);
    return state;
  };
}

/** A digest of the files' names, sizes and times: reading them whole would cost more than it saves. */
function stateOf(source: string): string {
  const hash = createHash("sha256");
  const visit = (path: string) => {
    const stat = statSync(path);
    if (stat.isDirectory()) {
      for (const name of readdirSync(path).sort()) visit(join(path, name));
    } else if (!/\.test\.tsx?$/.test(path)) {
      hash.update(`${path} ${stat.size} ${stat.mtimeMs}\n`);
    }
  };
  visit(source);
  return hash.digest("hex");
}

/** Every build writes all its files anew, so an old file belongs to an earlier one. */
function removeOld(folder: string): void {
  const limit = Date.now() - KEEP_MS;
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isFile() && statSync(path).mtimeMs < limit) rmSync(path);
  }
}

function readIfThere(path: string): string | null {
  return existsSync(path) ? readFileSync(path, "utf8") : null;
}
