/**
 * One process at a time writes into a folder of recovery copies. The owner's lock file stays behind
 * when the process ends; the next one judges its owner, and takes over from the dead.
 *
 * Taking over goes through a second file, the sentinel, so that of two processes that find a dead
 * owner only one replaces the lock. Another sentinel, at the root of all folders, holds everybody
 * off while a workspace is being deleted. What can't be judged counts as held.
 */
import { open, readdir, readFile } from "node:fs/promises";
import { uptime } from "node:os";
import { dirname, join } from "node:path";
import { isJsonObject } from "@torvel/contracts/json-object";
import { messageOf } from "../../core/error-shape.ts";
import type { Logger } from "../../core/logger.ts";
import {
  createExclusively,
  isContended,
  isMissing,
  makeDirs,
  removeFile,
  writeIfFree,
} from "./exclusive-write.ts";
import { type ProcessIdentity, systemProcessIdentity } from "./process-identity.ts";
import { asFile } from "./recovery-files.ts";

export const LOCK_NAME = ".lock";
export const SENTINEL_NAME = ".lock.takeover";
export const DELETING_NAME = ".deleting";

/** A file without a readable owner is left alone for so long: it may just be being written. */
const LOCK_UNREADABLE_MS = 10 * 60_000;
const SENTINEL_UNREADABLE_MS = 60_000;
/** Clocks and start times agree only roughly. */
const UPTIME_TOLERANCE_MS = 60_000;
const MAX_CLAIMS = 3;

/** Who asks, and what the machine says of processes. */
export interface LockJudge {
  log: Logger;
  pid: number;
  processes: ProcessIdentity;
  now(): number;
  uptimeMs(): number;
}

export function createLockJudge(log: Logger): LockJudge {
  return {
    log,
    pid: process.pid,
    processes: systemProcessIdentity,
    now: Date.now,
    uptimeMs: () => uptime() * 1000,
  };
}

interface SeenFile {
  text: string;
  modifiedMs: number;
  /** Differs between any two files, and between two states of one. */
  identity: string;
}

/** `seen` is null when there is no file any more. */
export type Verdict = { isHeld: true } | { isHeld: false; seen: SeenFile | null };

export interface Sentinel {
  release(): Promise<void>;
}

/** Whether this process owns the folder now, which it makes when it is missing. */
export async function takeLock(folder: string, judge: LockJudge): Promise<boolean> {
  const root = dirname(folder);
  if (await isBeingDeleted(root, judge)) return false;
  await makeDirs(folder);
  const lock = join(folder, LOCK_NAME);
  const body = await recordOf(judge);
  if (!(await writeIfFree(lock, body)) && !(await takeOver(lock, body, judge))) return false;
  // The deletion may have begun since; then it has not seen this lock.
  if (!(await isBeingDeleted(root, judge))) return true;
  await removeOwn(lock, body, judge, "recovery: a lock could not be given back");
  return false;
}

async function takeOver(lock: string, body: string, judge: LockJudge): Promise<boolean> {
  const before = await judgeLock(lock, judge, LOCK_UNREADABLE_MS);
  if (before.isHeld) return false;
  const sentinel = await claimSentinel(join(dirname(lock), SENTINEL_NAME), judge);
  if (!sentinel) return false;
  try {
    const now = await judgeLock(lock, judge, LOCK_UNREADABLE_MS);
    if (now.isHeld || now.seen?.text !== before.seen?.text) return false;
    return (await removeFile(lock)) && (await writeIfFree(lock, body));
  } finally {
    await sentinel.release();
  }
}

export async function judgeLock(
  path: string,
  judge: LockJudge,
  unreadableMs: number,
): Promise<Verdict> {
  let seen: SeenFile | null;
  try {
    seen = await look(path);
  } catch (error) {
    if (isContended(error)) return { isHeld: true };
    throw error;
  }
  return seen && (await hasLiveOwner(seen, judge, unreadableMs))
    ? { isHeld: true }
    : { isHeld: false, seen };
}

async function hasLiveOwner(
  { text, modifiedMs }: SeenFile,
  { pid: ownPid, processes, now, uptimeMs }: LockJudge,
  unreadableMs: number,
): Promise<boolean> {
  const record = parseObject(text);
  const pid = Number(record["pid"]);
  if (!Number.isInteger(pid) || pid <= 0) return now() - modifiedMs <= unreadableMs;
  // Its own file, or that of an earlier process with the same number.
  if (pid === ownPid || !processes.isAlive(pid)) return false;

  const { boot, start } = record;
  const currentBoot = typeof boot === "string" ? await processes.boot() : null;
  if (currentBoot !== null && currentBoot !== boot) return false;
  const currentStart = typeof start === "string" ? await processes.start(pid) : null;
  if (currentStart !== null) return currentStart === start;
  // Nothing tells the process from a later one of that number, unless the file is older than both.
  const machineStart = now() - uptimeMs();
  return currentBoot !== null || modifiedMs >= machineStart - UPTIME_TOLERANCE_MS;
}

/** Null when the file is missing. */
async function look(path: string): Promise<SeenFile | null> {
  try {
    const file = await open(path, "r");
    try {
      const { dev, ino, size, mtimeNs, mtimeMs } = await file.stat({ bigint: true });
      const identity = [dev, ino, size, mtimeNs].join(":");
      return { text: await file.readFile("utf8"), modifiedMs: Number(mtimeMs), identity };
    } finally {
      await file.close();
    }
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** Two callers of this process can't be told apart by the files. */
const ownSentinels = new Set<string>();

/** Null while somebody else holds it. */
async function claimSentinel(path: string, judge: LockJudge): Promise<Sentinel | null> {
  if (ownSentinels.has(path)) return null;
  ownSentinels.add(path);
  let isClaimed = false;
  try {
    const body = await recordOf(judge);
    for (let tries = 0; tries < MAX_CLAIMS && !isClaimed; tries++) {
      isClaimed = await writeIfFree(path, body);
      if (isClaimed) break;
      const verdict = await judgeLock(path, judge, SENTINEL_UNREADABLE_MS);
      if (verdict.isHeld || !(await evictDead(path, verdict.seen, judge))) return null;
    }
    if (!isClaimed) return null;
    return {
      async release() {
        ownSentinels.delete(path);
        await removeOwn(path, body, judge, "recovery: a sentinel could not be removed");
      },
    };
  } finally {
    if (!isClaimed) ownSentinels.delete(path);
  }
}

const warnedClaims = new Set<string>();

/**
 * Deletes a dead owner's sentinel; answers whether the way is clear. The claim keeps a second process
 * from deleting what a third has written there since.
 */
async function evictDead(path: string, seen: SeenFile | null, judge: LockJudge): Promise<boolean> {
  if (!seen) return true;
  const claim = `${path}.claim`;
  const { identity: observed, text } = seen;
  const body = asFile({ ...parseObject(await recordOf(judge)), observed, text });
  try {
    await createExclusively(claim, body);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST" && !isContended(error)) throw error;
    if (!warnedClaims.has(claim)) {
      warnedClaims.add(claim);
      const owner = (await readFile(claim, "utf8").catch(() => "unreadable")).slice(0, 2000).trim();
      judge.log.warn(
        "recovery: an eviction claim exists, so a stale sentinel was not removed; if no recovery process is running, delete the claim file by hand",
        { claim, owner },
      );
    }
    return false;
  }
  try {
    const now = await look(path);
    const isSame = now?.identity === observed && now.text === text;
    return !isSame || (await removeFile(path));
  } finally {
    await removeOwn(claim, body, judge, "recovery: an eviction claim could not be removed");
  }
}

/** Holds every process off the folders below while their workspace is being deleted. */
export async function takeDeletionSentinel(
  recoveryRoot: string,
  judge: LockJudge,
): Promise<Sentinel | null> {
  try {
    await makeDirs(recoveryRoot);
  } catch (error) {
    // Without the workspace's own folder there is nothing that anybody could hold.
    if (isMissing(error)) return { release: async () => {} };
    throw error;
  }
  return claimSentinel(join(recoveryRoot, DELETING_NAME), judge);
}

export async function isBeingDeleted(recoveryRoot: string, judge: LockJudge): Promise<boolean> {
  const sentinel = join(recoveryRoot, DELETING_NAME);
  if (ownSentinels.has(sentinel)) return true;
  try {
    return (await judgeLock(sentinel, judge, SENTINEL_UNREADABLE_MS)).isHeld;
  } catch {
    return true;
  }
}

export async function recoveryLockHeldElsewhere(
  folder: string,
  judge: LockJudge,
): Promise<boolean> {
  const sentinel = join(folder, SENTINEL_NAME);
  try {
    return (
      (await judgeLock(join(folder, LOCK_NAME), judge, LOCK_UNREADABLE_MS)).isHeld ||
      (await judgeLock(sentinel, judge, SENTINEL_UNREADABLE_MS)).isHeld
    );
  } catch {
    return true;
  }
}

export async function recoveryLocksHeldUnder(
  recoveryRoot: string,
  judge: LockJudge,
): Promise<boolean> {
  try {
    for (const entry of await readdir(recoveryRoot, { withFileTypes: true })) {
      if (!entry.isDirectory()) continue;
      if (await recoveryLockHeldElsewhere(join(recoveryRoot, entry.name), judge)) return true;
    }
    return false;
  } catch (error) {
    return !isMissing(error);
  }
}

async function recordOf({ pid, processes, now }: LockJudge): Promise<string> {
  const at = new Date(now()).toISOString();
  return asFile({ pid, at, boot: await processes.boot(), start: await processes.start(pid) });
}

/** Leaves a file alone that somebody else has written meanwhile. */
async function removeOwn(
  path: string,
  body: string,
  { log }: LockJudge,
  failure: string,
): Promise<void> {
  try {
    if ((await look(path))?.text === body) await removeFile(path);
  } catch (error) {
    log.warn(failure, { message: messageOf(error) });
  }
}

function parseObject(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    return isJsonObject(value) ? value : {};
  } catch {
    return {};
  }
}
