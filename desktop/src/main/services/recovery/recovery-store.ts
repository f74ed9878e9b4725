/**
 * Encrypted copies of text that was typed and not saved yet, so that a crash loses nothing. A copy
 * that was confirmed can be read back; one that was saved or discarded never comes back.
 *
 * All work on one workspace's copies runs in turn, and only the process that holds the folder's lock
 * writes there.
 */
import { readdir, rm, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type {
  DamagedCopy,
  RecoveryDropResult,
  RecoveryGetResult,
  RecoveryItem,
  RecoveryPut,
  RecoveryPutResult,
} from "@torvel/contracts/rpc/areas/recovery";
import { cleanupTemps } from "@torvel/creator-core/files/atomic-write";
import { byCodeUnits } from "@torvel/creator-core/index/ordering";
import { messageOf } from "../../core/error-shape.ts";
import type { Logger } from "../../core/logger.ts";
import { createSerialQueues } from "../../core/serial-queues.ts";
import { isContended, removeFile, writeAtomic } from "./exclusive-write.ts";
import {
  asFile,
  digestOf,
  floorPath,
  folderNameOf,
  type GenerationName,
  isCovered,
  itemOf,
  listGenerations,
  parseGenerationName,
  readFloor,
  readGeneration,
  type ReadGeneration,
  type RecoveryFloor,
  type RecoveryGeneration,
  slotOf,
} from "./recovery-files.ts";
import {
  isBeingDeleted,
  type LockJudge,
  recoveryLockHeldElsewhere,
  takeLock,
} from "./recovery-lock.ts";

/**
 * Both limits are per folder and count copies, not floors. With 1999 copies one more fits, with
 * 2000 none does, and the bytes may reach 52,428,800 but not pass it.
 */
export const RECOVERY_MAX_GENERATIONS = 2000;
export const RECOVERY_MAX_BYTES = 50 * 1024 * 1024;
/**
 * 604,800,000 milliseconds. The same age decides about copies, floors, left-over temporary files
 * and the sessions inside a floor.
 */
export const RECOVERY_MAX_AGE_MS = 7 * 24 * 60 * 60_000;

/**
 * What the store needs from outside. `put` calls `redact` before `seal`, so secrets that are
 * already known are replaced before the text is sealed.
 */
export interface RecoveryStoreDeps {
  log: Logger;
  judge: LockJudge;
  /** The workspace's folder of copies; null for one that is gone. */
  folderOf(workspaceId: string): string | null;
  /** Runs once before the folder is used; it is tried again after a failure. */
  prepare(workspaceId: string): Promise<void>;
  /**
   * `put` and `get` give up early when this is false; `list` doesn't ask, because it can show
   * copies without their text.
   */
  keysAvailable(): boolean;
  /** Replaces the secrets that are already known. */
  redact(workspaceId: string, text: string): Promise<string>;
  /** Null when this system can't keep a secret. */
  seal(text: string): Promise<string | null>;
  /** Null for what other keys sealed; fails while the keys are locked. */
  open(sealed: string): Promise<string | null>;
}

/** A folder that this process may write into. */
interface OwnFolder {
  /**
   * Compared with the current path on each use: when the workspace's folder has moved, the
   * remembered state no longer counts and the new folder is taken afresh.
   */
  path: string;
  /** The highest number given to a copy. */
  seq: number;
  /** By file name, in bytes. */
  sizes: Map<string, number>;
  /** By digest: the newest copy. */
  newest: Map<string, { revision: number; slot: string }>;
}

export type RecoveryStore = ReturnType<typeof createRecoveryStore>;

/**
 * The state shared by all methods is the queue per workspace and the map of folders taken. The
 * inner functions call each other directly and rely on being inside a turn already; the turn is
 * entered in the returned object, or per file in `sweep`.
 */
export function createRecoveryStore(deps: RecoveryStoreDeps) {
  const { log, judge } = deps;
  const inTurn = createSerialQueues();
  const ownFolders = new Map<string, OwnFolder>();

  /** Null while another process owns the folder, or it is being deleted. */
  async function ownFolder(workspaceId: string, path: string): Promise<OwnFolder | null> {
    // Asked before the remembered folder is used, because a deletion may have begun since it was
    // taken.
    if (await isBeingDeleted(dirname(path), judge)) return null;
    const own = ownFolders.get(workspaceId);
    if (own?.path === path) return own;
    await deps.prepare(workspaceId);
    // The lock comes before the listing: until it is held, another process could add copies that
    // the numbers and sizes below would miss.
    if (!(await takeLock(path, judge))) return null;
    const taken: OwnFolder = { path, seq: 0, sizes: new Map(), newest: new Map() };
    // Numbering goes on after the highest number found, damaged copies included, so that a name is
    // not used twice: with copies 3 and 7 in the folder the next one becomes 8.
    for (const name of await readdir(path)) {
      const generation = parseGenerationName(name);
      if (!generation) continue;
      taken.seq = Math.max(taken.seq, generation.seq);
      await measure(taken, name);
    }
    // Remembered only once everything is measured; a failure before this leaves no entry, and the
    // next call starts again with `prepare`.
    ownFolders.set(workspaceId, taken);
    return taken;
  }

  // Goes from refusals to the write: folder and keys, ownership, staleness, sealing, budget, and
  // then the proven write. A failure at any of these steps is given back as a reason rather than
  // thrown from the steps that are guarded here.
  async function put(input: RecoveryPut): Promise<RecoveryPutResult> {
    const { workspaceId, text, ...about } = input;
    const path = deps.folderOf(workspaceId);
    if (path === null) return { ok: false, reason: "no_workspace" };
    if (!deps.keysAvailable()) return { ok: false, reason: "unavailable" };
    let folder: OwnFolder | null;
    try {
      folder = await ownFolder(workspaceId, path);
    } catch (error) {
      log.warn("recovery: the folder is not ready", { message: messageOf(error) });
      // Spreading `false` adds nothing, so `why` appears only when the error means that somebody
      // else holds the lock.
      const other = isContended(error) && { why: "other_process" as const };
      return { ok: false, reason: "unavailable", ...other };
    }
    if (!folder) return { ok: false, reason: "unavailable", why: "other_process" };

    const digest = digestOf(about.key);
    const floor = await readFloor(path, { key: about.key, digest });
    const newest = await newestOf(folder, digest);
    // When the floor or the newest copy can't be determined, this text may already be done with,
    // so nothing is written.
    if (!floor || !newest) return { ok: false, reason: "unavailable" };
    // Only a lower revision of the same slot is older. With revision 5 as the newest, 4 is stale,
    // while 5 is written again under a higher number.
    const isOlder = newest.slot === slotOf(about) && about.revision < newest.revision;
    if (isOlder || isCovered(floor, about)) return { ok: false, reason: "stale" };

    try {
      const redacted = await deps.redact(workspaceId, text);
      const sealed = await deps.seal(redacted);
      if (sealed === null) return { ok: false, reason: "no_secure_storage" };
      const at = new Date(judge.now()).toISOString();
      // `about` has neither the text nor the workspace id, so the text gets into the file only
      // sealed. The number must equal the one that `writeProven` takes next; nothing else raises
      // it during this turn.
      const generation = { v: 1 as const, ...about, at, seq: folder.seq + 1, sealed };
      const json = asFile(generation);
      // Counted in bytes of UTF-8, as on the disk; the length of the string would be too small for
      // text beyond ASCII.
      if (!hasRoom(folder, Buffer.byteLength(json))) {
        return { ok: false, reason: "unavailable", why: "budget" };
      }
      // The workspace may have been removed while its text was sealed.
      if (deps.folderOf(workspaceId) !== path) return { ok: false, reason: "no_workspace" };
      // The proof compares with the redacted text, since that is what was sealed; the typed text
      // would differ wherever a secret was replaced.
      if (!(await writeProven(folder, digest, json, redacted))) {
        return { ok: false, reason: "unavailable" };
      }
      // Only a proven copy becomes the newest. Otherwise a failed write could make the next
      // attempt look stale.
      folder.newest.set(digest, { revision: about.revision, slot: slotOf(about) });
      return { ok: true, at, revision: about.revision };
    } catch (error) {
      log.warn("recovery: a checkpoint was not written", { message: messageOf(error) });
      // Somebody may have taken the folder away: the next copy makes it again.
      ownFolders.delete(workspaceId);
      return { ok: false, reason: "unavailable" };
    }
  }

  /** The copy counts only when it reads back as the text; one that doesn't is taken away again. */
  async function writeProven(
    folder: OwnFolder,
    digest: string,
    json: string,
    text: string,
  ): Promise<boolean> {
    // A copy that fails its proof still uses up its number, so the next one gets another name.
    const seq = ++folder.seq;
    const name = `${digest}.${seq}.json`;
    await writeAtomic(join(folder.path, name), json, { mode: "new" });
    let isProven = false;
    try {
      // Reads the file from the disk again and opens it, so the proof covers writing, parsing and
      // sealing together.
      const read = await readGeneration(folder.path, { name, digest, seq });
      isProven = read.state === "copy" && (await deps.open(read.copy.sealed)) === text;
    } finally {
      // Also runs when opening throws; the error then goes on to the catch in `put`. A failure to
      // delete is swallowed so that it doesn't hide that first error.
      if (!isProven) await rm(join(folder.path, name), { force: true }).catch(() => {});
      // Measured after the possible deletion: a copy that was removed leaves the budget, and one
      // that could not be removed still counts.
      await measure(folder, name);
    }
    return isProven;
  }

  /** Null when a newer copy than any that can be read may exist. */
  async function newestOf(
    folder: OwnFolder,
    digest: string,
  ): Promise<{ revision: number; slot: string } | null> {
    // The disk is asked only until this process has written its first proven copy of the key; from
    // then on `put` keeps the entry up to date.
    const known = folder.newest.get(digest);
    if (known) return known;
    const generations = (await listGenerations(folder.path)).get(digest) ?? [];
    // Relies on the newest coming first, so the first copy that reads is the answer. Damaged ones
    // are passed over, but an unreadable one ends the search, because its revision is unknown.
    for (const generation of generations) {
      const read = await readGeneration(folder.path, generation);
      if (read.state === "unreadable") return null;
      if (read.state === "copy") return { revision: read.copy.revision, slot: slotOf(read.copy) };
    }
    // Revision 0 stands for having found no copy, so revisions from 0 up are not refused as older.
    return { revision: 0, slot: "" };
  }

  /** The newest copy of a key that isn't done with, past those that are damaged. */
  async function findOffer(folder: string, generations: readonly GenerationName[]): Promise<Offer> {
    const bad: ReadGeneration[] = [];
    for (const generation of generations) {
      const read = await readGeneration(folder, generation);
      if (read.state !== "copy") {
        bad.push(read);
        continue;
      }
      const { copy, digest } = read;
      // The file name holds just the digest, so the key has to come from the copy before its floor
      // can be read.
      const floor = await readFloor(folder, { key: copy.key, digest });
      // Without the floor nobody can tell whether this copy was discarded, so no text is offered,
      // not even an older one.
      if (!floor) return { kind: "floor-unknown", at: copy.at, bad };
      // A copy that is done with is not damage, so it stays out of `bad`; a key with only such
      // copies ends as `none` with nothing bad.
      if (isCovered(floor, copy)) continue;
      const found = { seq: generation.seq, copy, floor, bad };
      const opened = await openOrLocked(copy);
      // Locked keys end the search here. Going on would present an older copy as a fallback
      // although the newer one may open later.
      if (opened === LOCKED) return { kind: "locked", ...found };
      if (opened !== null) return { kind: "found", text: opened, ...found };
      // The file was read well but other keys sealed it, so `bad` can also hold entries in the
      // state `copy`. `get` and `damagedCopy` make use of what those still tell.
      bad.push(read);
    }
    return { kind: "none", bad };
  }

  // Has three outcomes: the text, null for a copy that these keys can't open, and `LOCKED` for any
  // failure to try.
  async function openOrLocked({ sealed }: RecoveryGeneration): Promise<string | null | Locked> {
    try {
      return await deps.open(sealed);
    } catch {
      return LOCKED;
    }
  }

  // Each key gives its unusable newer copies, then the copy on offer, then one for each further
  // session. No text is returned, so this also works while the keys are locked.
  async function list(workspaceId: string): Promise<(RecoveryItem | DamagedCopy)[]> {
    const folder = deps.folderOf(workspaceId);
    if (folder === null) return [];
    const entries: (RecoveryItem | DamagedCopy)[] = [];
    for (const generations of (await listGenerations(folder)).values()) {
      const offer = await findOffer(folder, generations);
      for (const read of offer.bad) entries.push(await damagedCopy(folder, read));
      if (offer.kind === "floor-unknown") {
        // The floor is unknown, so the key is shown as damaged under its newest file instead of
        // being left out.
        entries.push({ damaged: true, name: generations[0]!.name, at: offer.at });
      } else if (offer.kind !== "none") {
        entries.push(itemOf(offer.copy), ...(await otherSessions(folder, generations, offer)));
      }
    }
    const nameOf = (entry: RecoveryItem | DamagedCopy) =>
      "damaged" in entry ? entry.name : entry.key;
    // Newest first, then by name. The times are ISO strings in UTC, whose order as text is their
    // order in time.
    return entries.sort((a, b) => byCodeUnits(b.at, a.at) || byCodeUnits(nameOf(a), nameOf(b)));
  }

  /** The newest copy of each further editor that had the same text open. */
  async function otherSessions(
    folder: string,
    generations: readonly GenerationName[],
    offer: PickedOffer,
  ): Promise<RecoveryItem[]> {
    const items: RecoveryItem[] = [];
    const seen = new Set([slotOf(offer.copy)]);
    // Newer copies than the offer were already judged by `findOffer` as unusable or done with, so
    // only older ones are left to look at.
    for (const generation of generations.filter(({ seq }) => seq < offer.seq)) {
      const read = await readGeneration(folder, generation);
      if (read.state !== "copy" || seen.has(slotOf(read.copy))) continue;
      if (isCovered(offer.floor, read.copy)) continue;
      // Tried only when the keys are known to work. A copy that doesn't open is skipped before its
      // slot is marked as seen, so that an older copy of the same session can take its place.
      if (offer.kind === "found" && typeof (await openOrLocked(read.copy)) !== "string") continue;
      seen.add(slotOf(read.copy));
      items.push(itemOf(read.copy));
    }
    return items;
  }

  // Without `seq` this finds the newest usable copy; with it, exactly that copy or none, and the
  // newer ones are looked at only to describe its position.
  async function get(workspaceId: string, key: string, seq?: number): Promise<RecoveryGetResult> {
    const folder = deps.folderOf(workspaceId);
    if (folder === null) return { ok: false, reason: "absent" };
    if (!deps.keysAvailable()) return { ok: false, reason: "unavailable" };
    let generations: GenerationName[];
    try {
      generations = (await listGenerations(folder)).get(digestOf(key)) ?? [];
    } catch {
      return { ok: false, reason: "unavailable" };
    }
    const asked = generations.filter((generation) => seq === undefined || generation.seq === seq);
    const offer = await findOffer(folder, asked);
    if (offer.kind === "none") {
      // Unreadable outweighs damaged: the file may still hold a good copy, so the answer must not
      // sound final.
      const isUnreadable = offer.bad.some(({ state }) => state === "unreadable");
      if (isUnreadable) return { ok: false, reason: "unavailable" };
      return { ok: false, reason: offer.bad.length > 0 ? "damaged" : "absent" };
    }
    if (offer.kind !== "found") return { ok: false, reason: "unavailable" };

    const { copy, floor } = offer;
    const newer = [...offer.bad];
    // With `seq` the search saw a single copy, so the newer ones have to be read here; without it
    // they are already in `bad`.
    if (seq !== undefined) {
      for (const generation of generations.filter((other) => other.seq > seq)) {
        newer.push(await readGeneration(folder, generation));
      }
    }
    const copies = newer.flatMap((read) => (read.state === "copy" ? [read.copy] : []));
    const uncovered = copies.filter((other) => !isCovered(floor, other));
    // Only the same slot counts for `latest`. If revision 1 was opened and revision 2 of that slot
    // was not, `latest` is 2 and the caller learns that newer text existed.
    const own = uncovered.filter((other) => slotOf(other) === slotOf(copy));
    return {
      ok: true,
      item: itemOf(copy),
      text: offer.text,
      latest: Math.max(copy.revision, ...own.map(({ revision }) => revision)),
      seq: offer.seq,
      highestSeq: generations[0]!.seq,
      fallback: offer.bad.length > 0 || copies.length < newer.length,
      ...(seq !== undefined && own.length < uncovered.length && { newerSession: true as const }),
    };
  }

  /** Done with: up to the revision, or with `seq` only that copy. */
  async function drop(workspaceId: string, dropped: DroppedCopy): Promise<RecoveryDropResult> {
    const path = deps.folderOf(workspaceId);
    // Without a folder there is nothing that could come back, so the drop counts as done.
    if (path === null) return { ok: true, kept: null };
    try {
      const folder = await ownFolder(workspaceId, path);
      if (!folder) return { ok: false, reason: "io" };
      const generations = (await listGenerations(path)).get(digestOf(dropped.key)) ?? [];
      return dropped.seq === undefined
        ? await dropUpTo(folder, generations, dropped)
        : await dropOne(folder, generations, dropped);
    } catch (error) {
      log.warn("recovery: a copy could not be deleted", { message: messageOf(error) });
      return { ok: false, reason: "io" };
    }
  }

  async function dropOne(
    folder: OwnFolder,
    generations: readonly GenerationName[],
    dropped: DroppedCopy,
  ): Promise<RecoveryDropResult> {
    const generation = generations.find(({ seq }) => seq === dropped.seq);
    // A copy that is already gone counts as dropped, so repeating the call does no harm.
    if (!generation) return { ok: true, kept: null };
    const read = await readGeneration(folder.path, generation);
    // The number alone is not enough: slot and revision must match too, so that a wrong number
    // doesn't delete another text. The floor stays as it is, and the other copies remain on offer.
    const isMeant =
      read.state === "copy" &&
      slotOf(read.copy) === slotOf(dropped) &&
      read.copy.revision === dropped.revision;
    if (!isMeant || !(await remove(folder, generation.name))) return { ok: false, reason: "io" };
    return { ok: true, kept: null };
  }

  async function dropUpTo(
    folder: OwnFolder,
    generations: readonly GenerationName[],
    dropped: DroppedCopy,
  ): Promise<RecoveryDropResult> {
    const floor = await readFloor(folder.path, { ...dropped, digest: digestOf(dropped.key) });
    if (!floor) return { ok: false, reason: "io" };
    const reads: ReadGeneration[] = [];
    // Every copy of the key has to be read, since slot and revision are inside the files and not
    // in their names.
    for (const generation of generations) {
      reads.push(await readGeneration(folder.path, generation));
    }
    const own = reads.flatMap((read) =>
      read.state === "copy" && slotOf(read.copy) === slotOf(dropped)
        ? [{ name: read.name, revision: read.copy.revision }]
        : [],
    );
    // With revisions 4, 5, 5 and 6 in the slot and 5 dropped, three files go and `kept` becomes 6.
    // Copies of other slots are left alone.
    const covered = own.filter(({ revision }) => revision <= dropped.revision);
    const kept = own.filter(({ revision }) => revision > dropped.revision);

    // The floor comes first: a crash between the two must not bring a discarded text back.
    const isLast = covered.length === reads.length;
    const raised = raiseFloor(floor, dropped, judge.now(), isLast);
    await writeAtomic(floorPath(folder.path, digestOf(dropped.key)), asFile(raised));
    for (const { name } of covered) {
      // The floor already covers the files that are left, so stopping halfway doesn't put them on
      // offer again.
      if (!(await remove(folder, name))) return { ok: false, reason: "io" };
    }
    // An unreadable file may be one of those that should go, so success is not reported although
    // the floor was raised.
    if (reads.some(({ state }) => state === "unreadable")) return { ok: false, reason: "io" };
    return {
      ok: true,
      kept: kept.length > 0 ? Math.max(...kept.map(({ revision }) => revision)) : null,
    };
  }

  /** Takes away what is older than a week; answers how many files. */
  async function sweep(workspaceId: string): Promise<number> {
    const path = deps.folderOf(workspaceId);
    if (path === null) return 0;
    const names = await readdir(path).catch(() => []);
    const copies = names.filter(parseGenerationName);
    // Floors are handled after the copies: a floor stays while its key has copies, so this order
    // lets both go in the same sweep.
    const floors = names.filter((name) => name.endsWith(".floor"));
    let count = 0;
    // Other work on the copies may come in between.
    for (const name of [...copies, ...floors]) {
      const isRemoved = await inTurn(workspaceId, () => removeIfOld(workspaceId, path, name)).catch(
        (error: unknown) => {
          log.debug("recovery: a copy could not be checked", { message: messageOf(error) });
          return false;
        },
      );
      if (isRemoved) count++;
    }
    const temps = await cleanupTemps(path, { olderThanMs: RECOVERY_MAX_AGE_MS, now: judge.now() });
    return count + temps.length;
  }

  async function removeIfOld(workspaceId: string, path: string, name: string): Promise<boolean> {
    const { mtimeMs } = await stat(join(path, name));
    // Judged by the time of the last writing, not by the `at` inside; exactly a week old still
    // stays.
    if (judge.now() - mtimeMs <= RECOVERY_MAX_AGE_MS) return false;
    // While a key has copies, its floor tells which of them are done with.
    const isNeeded =
      name.endsWith(".floor") && (await listGenerations(path)).has(name.slice(0, -".floor".length));
    // Asked again in each turn, because the workspace may have gone or moved since the names were
    // listed.
    if (isNeeded || deps.folderOf(workspaceId) !== path) return false;
    // The lock is taken only when something is really due, so sweeping a folder of recent copies
    // doesn't claim it.
    const folder = await ownFolder(workspaceId, path);
    return folder !== null && remove(folder, name);
  }

  /** Deletes the copies of a workspace that is gone; answers whether the folder was its own to delete. */
  async function removeWorkspace(workspaceId: string, path: string): Promise<boolean> {
    // Forgotten before all checks, so that the next `put` has to take the folder and its lock
    // again, whatever happens below.
    ownFolders.delete(workspaceId);
    // The deletion below is recursive, so a path that doesn't end in this workspace's folder name
    // is refused.
    if (basename(path) !== folderNameOf(workspaceId)) return false;
    if (await recoveryLockHeldElsewhere(path, judge)) {
      log.warn("recovery: a folder held by another running process was not deleted", {
        workspaceId,
      });
      return false;
    }
    // A failed deletion is swallowed and still answers true: the result speaks of ownership, not
    // of an empty disk.
    await rm(path, { recursive: true, force: true }).catch(() => {});
    return true;
  }

  // Everything but `sweep` runs as one turn per call; `sweep` takes a turn for each file, so that
  // a long one doesn't hold up typing.
  return {
    put: (input: RecoveryPut) => inTurn(input.workspaceId, () => put(input)),
    list: (workspaceId: string) => inTurn(workspaceId, () => list(workspaceId)),
    get: (workspaceId: string, key: string, seq?: number) =>
      inTurn(workspaceId, () => get(workspaceId, key, seq)),
    drop: (workspaceId: string, dropped: DroppedCopy) =>
      inTurn(workspaceId, () => drop(workspaceId, dropped)),
    sweep,
    removeWorkspace: (workspaceId: string, path: string) =>
      inTurn(workspaceId, () => removeWorkspace(workspaceId, path)),
  };
}

/**
 * Says what is done with. `seq` chooses the way: without it the floor is raised and all covered
 * copies go, with it one file goes.
 */
export interface DroppedCopy {
  key: string;
  revision: number;
  session?: string;
  seq?: number;
}

/**
 * A symbol can't be mistaken for a text or for the null that `open` gives.
 */
const LOCKED = Symbol("locked");
type Locked = typeof LOCKED;

/**
 * An offer with a copy behind it. Both kinds carry the floor, so `otherSessions` can judge older
 * copies without reading it again.
 */
type PickedOffer = { seq: number; copy: RecoveryGeneration; floor: RecoveryFloor } & (
  | { kind: "found"; text: string }
  | { kind: "locked" }
);

/** `bad` holds the newer copies that can't be used. */
type Offer = { bad: ReadGeneration[] } & (
  | PickedOffer
  | { kind: "floor-unknown"; at: string }
  | { kind: "none" }
);

function hasRoom({ sizes }: OwnFolder, bytes: number): boolean {
  let sum = bytes;
  for (const size of sizes.values()) sum += size;
  return sizes.size < RECOVERY_MAX_GENERATIONS && sum <= RECOVERY_MAX_BYTES;
}

/**
 * Takes the size from the disk instead of the string that was written, and forgets a file that
 * can't be found.
 */
async function measure({ path, sizes }: OwnFolder, name: string): Promise<void> {
  const found = await stat(join(path, name)).catch(() => null);
  if (found) sizes.set(name, found.size);
  else sizes.delete(name);
}

/**
 * The size is forgotten only after the file is really gone, or the budget would lose sight of it.
 * Floors pass through here too; they have no size entry, so nothing changes for them.
 */
async function remove(folder: OwnFolder, name: string): Promise<boolean> {
  const isRemoved = await removeFile(join(folder.path, name));
  if (isRemoved) folder.sizes.delete(name);
  return isRemoved;
}

async function damagedCopy(folder: string, read: ReadGeneration): Promise<DamagedCopy> {
  const { name } = read;
  // A copy that only failed to open still knows its own time; otherwise the file's time has to do,
  // and the current time when even that is missing.
  if (read.state === "copy") return { damaged: true, name, at: read.copy.at };
  const found = await stat(join(folder, name)).catch(() => null);
  return { damaged: true, name, at: (found?.mtime ?? new Date()).toISOString() };
}

/** Sessions end, and nobody needs their floors a week after the key's last copy went. */
function raiseFloor(
  { sessions, times, ...floor }: RecoveryFloor,
  dropped: DroppedCopy,
  now: number,
  isLast: boolean,
): RecoveryFloor {
  const slot = slotOf(dropped);
  // While copies remain, every session stays. After the last one, those untouched for more than a
  // week go; a session without a time counts as current and stays.
  const isNeeded = ([other]: [string, number]) =>
    !isLast || !((times[other] ?? now) < now - RECOVERY_MAX_AGE_MS);
  // The revision never goes down: dropping 5 where 6 was dropped before keeps 6. `hasOwn` keeps a
  // slot from matching an inherited property name.
  const revision = Math.max(
    dropped.revision,
    Object.hasOwn(sessions, slot) ? sessions[slot]! : dropped.revision,
  );
  // The entry for this slot comes last, and in `Object.fromEntries` the last one wins, so it
  // replaces the old value.
  return {
    ...floor,
    sessions: Object.fromEntries([...Object.entries(sessions).filter(isNeeded), [slot, revision]]),
    times: Object.fromEntries([...Object.entries(times).filter(isNeeded), [slot, now]]),
    at: new Date(now).toISOString(),
  };
}
