/**
 * Swaps a staged database in, at the start and before anybody opens the old one. Live files are
 * moved aside and back, never deleted, and after a crash at any point the next start goes on.
 */
import { mkdirSync, readdirSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { isJsonObject } from "@torvel/contracts/json-object";
import { atomicCopyFileSync, fsyncDirSync } from "@torvel/creator-core/files/atomic-write";
import type { Logger } from "../logger.ts";
import { backupProblem, type BackupFile, isLegacy, readMeta } from "./backup-judgement.ts";
import { summarizeDbError } from "./corruption.ts";
import {
  backupsFolderOf,
  copiedFiles,
  digestOf,
  exists,
  type FileDigest,
  hasDigest,
} from "./database-files.ts";
import { checkDbFile } from "./file-check.ts";
import {
  asideFolderOf,
  inspectMarker,
  isDigest,
  type PendingRestoreMarker,
  retireMarker,
  STAGING_PREFIX,
  writeMarker,
} from "./restore-marker.ts";
import { type RestoreHooks, SimulatedCrash } from "./simulated-crash.ts";

/** `unresolved`: neither done nor undone, and no file may be touched. */
export type RestoreOutcome = "none" | "applied" | "rolled-back" | "unresolved";

/**
 * One marker object is shared by the swap and its undoing. swapIn sets originals and phase on it,
 * so undo sees how far this very run has come, not just what was read at the start.
 */
interface Swap {
  dbPath: string;
  marker: PendingRestoreMarker;
  /** Holds the live files while the new database takes their place. */
  aside: string;
}

export function applyPendingRestore(
  dbPath: string,
  log: Logger,
  { onStep }: RestoreHooks = {},
): RestoreOutcome {
  const inspected = inspectMarker(dbPath);
  // Without a marker nothing refers to a staging folder, so whatever lies there is left from a
  // staging that was cut short or a swap that is over.
  if (inspected.state === "absent") {
    removeStagingFolders(dbPath);
    return "none";
  }
  if (inspected.state !== "valid") {
    log.error(
      "a database restore marker exists but cannot be read: staying in recovery mode, no file is touched",
    );
    return "unresolved";
  }
  const { marker } = inspected;
  const swap: Swap = { dbPath, marker, aside: asideFolderOf(dbPath, marker) };
  try {
    swapIn(swap, (label) => onStep?.(label));
  } catch (error) {
    // Passed on before any undoing, so that the files stay just as a killed process would leave
    // them.
    if (error instanceof SimulatedCrash) throw error;
    log.error("could not apply the pending database restore", { error: summarizeDbError(error) });
    return undoSafely(swap, log);
  }
  // Comes after swapIn has retired the marker; as long as that is in place, a further start may
  // need the image.
  removeFolder(marker.stagingDir);
  const { backupId, safetyBackupId } = marker;
  log.info("database restored from backup", { backupId, safetyBackupId });
  return "applied";
}

/**
 * Each stage looks at what has been done already, so a start can enter halfway. After a crash at
 * swap:moved:torvel.db the phase is still "staged": the originals are kept, the log is moved as
 * the last live file, and the image is installed.
 */
function swapIn(swap: Swap, step: (label: string) => void): void {
  const { dbPath, marker, aside } = swap;
  const { image } = marker;
  if (!image) throw new Error("the pending restore has no verified image");
  const imagePath = join(marker.stagingDir, image.name);
  // Asked before the first move and again right before installing, because a start that begins
  // with the phase "moved" skips the first call.
  const requireImage = () => {
    if (exists(imagePath) && hasDigest(imagePath, image)) return;
    throw new Error("the staged image is missing or changed");
  };

  if (marker.phase !== "moved") {
    // The digests must describe the complete old set. Once the aside folder holds something, a
    // file may have moved, and recording then would note a missing database as if there had never
    // been one.
    if (!marker.originals && isEmpty(aside) && copiedFiles(dbPath).some(exists)) {
      marker.originals = { db: digestOf(dbPath), wal: digestOf(`${dbPath}-wal`) };
      writeMarker(dbPath, marker);
      step("swap:originals-recorded");
    }
    requireImage();
    for (const path of liveFiles(dbPath)) {
      if (moveAside(path, aside)) step(`swap:moved:${basename(path)}`);
    }
    // Both folders are flushed before the marker says "moved"; otherwise a power cut could keep
    // the claim and lose the renames.
    fsyncDirSync(aside);
    fsyncDirSync(dirname(dbPath));
    marker.phase = "moved";
    writeMarker(dbPath, marker);
    step("swap:marker-moved");
  }

  // Skipped when a crash came after the installing. Whatever else lies at dbPath is moved aside
  // rather than overwritten.
  if (!exists(dbPath) || !hasDigest(dbPath, image)) {
    requireImage();
    for (const path of liveFiles(dbPath)) moveAside(path, aside);
    atomicCopyFileSync(imagePath, dbPath, { mode: 0o600 });
    step("swap:installed");
  }
  if (!isInstalled(swap)) {
    throw new Error("the installed database does not match the verified image");
  }
  fsyncDirSync(dirname(dbPath));
  step("swap:before-clear");
  // The restore counts as done from this rename on. If it fails, the error leads to undo, which
  // recognizes the installed image and tries once more to retire the marker instead of bringing
  // the old files back.
  if (!retireMarker(dbPath, "applied")) throw new Error("the restore marker could not be retired");
  step("swap:cleared");
}

/** Also gets a log out of the way that would be played into the new database. */
function isInstalled({ dbPath, marker, aside }: Swap): boolean {
  // The digest decides first: if dbPath holds something other than the image, the log beside it
  // may belong to that file and must stay.
  if (!marker.image || !hasDigest(dbPath, marker.image)) return false;
  for (const path of liveFiles(dbPath)) if (path !== dbPath) moveAside(path, aside);
  return checkDbFile(dbPath, { full: true }).verdict === "ok";
}

function undoSafely(swap: Swap, log: Logger): RestoreOutcome {
  try {
    return undo(swap, log);
  } catch (error) {
    log.error("could not undo the pending database restore", { error: summarizeDbError(error) });
    // The marker is normally still there, so the next start makes another attempt.
    return "unresolved";
  }
}

function undo(swap: Swap, log: Logger): RestoreOutcome {
  const { dbPath, marker, aside } = swap;
  // The old files must not come back over a database that is already the new one.
  if (marker.image && exists(dbPath) && hasDigest(dbPath, marker.image)) {
    return finishAfterAll(swap, log);
  }
  // A database that isn't the image is at its place although the marker says the old one was
  // moved. Here nothing is moved; the digests alone decide.
  if (marker.phase === "moved" && exists(dbPath)) {
    // An earlier start may have brought the old files back and crashed before it could say so.
    return areOriginals(swap) && retireMarker(dbPath, "failed") ? "rolled-back" : "unresolved";
  }

  // The database comes last: without it, nobody takes the other two for a whole.
  for (const path of liveFiles(dbPath).reverse()) {
    const moved = join(aside, basename(path));
    // Either this file was never moved, or it didn't exist, or an earlier undo has brought it
    // back.
    if (!exists(moved)) continue;
    // With a file in both places it is unclear which one counts, and on many systems a rename
    // would replace the live one without a word.
    if (exists(path)) return "unresolved";
    try {
      renameSync(moved, path);
    } catch (error) {
      log.error("could not move a database file back", { error: summarizeDbError(error) });
      return "unresolved";
    }
  }
  fsyncDirSync(dirname(dbPath));

  // The marker is given up only after this check, since without it the next start opens whatever
  // lies at dbPath.
  if (!areOriginals(swap)) {
    log.error(
      "the pending restore could not be applied and the original database files could not be verified: staying in recovery mode, nothing is changed",
    );
    return "unresolved";
  }
  return retireMarker(dbPath, "failed") ? "rolled-back" : "unresolved";
}

/** The new database is in place, so only what came after it has failed. */
function finishAfterAll(swap: Swap, log: Logger): RestoreOutcome {
  // Both failures end as "unresolved" with the marker kept; neither moves the old files back.
  try {
    if (isInstalled(swap)) return retireMarker(swap.dbPath, "applied") ? "applied" : "unresolved";
    log.error("the installed database file matches the staged image but fails its integrity check");
  } catch (error) {
    log.error("could not verify the installed database", { error: summarizeDbError(error) });
  }
  return "unresolved";
}

/** Whether the live files are those from before the swap, byte by byte. */
function areOriginals({ dbPath, marker }: Swap): boolean {
  // The marker's own digests go first, then those of the safety backup. With neither, nothing can
  // be proved and the answer is false.
  const expected = recordedOriginals(marker) ?? originalsInSafetyBackup(dbPath, marker);
  if (!expected) return false;
  const matches = (path: string, digest: FileDigest | null) =>
    digest ? exists(path) && hasDigest(path, digest) : !exists(path);
  // A null entry demands absence: a log that has turned up where there was none makes the
  // comparison fail.
  return matches(dbPath, expected.db) && matches(`${dbPath}-wal`, expected.wal);
}

type Originals = NonNullable<PendingRestoreMarker["originals"]>;

/**
 * isMarker doesn't look at originals, so their shape is checked here before use. At least one
 * digest is required: two nulls would let an empty place pass for the old database.
 */
function recordedOriginals({ originals }: PendingRestoreMarker): Originals | null {
  if (!isJsonObject(originals)) return null;
  const { db, wal } = originals;
  const isEntry = (entry: unknown) => entry === null || isDigest(entry);
  return isEntry(db) && isEntry(wal) && (db ?? wal) !== null ? { db, wal } : null;
}

function originalsInSafetyBackup(
  dbPath: string,
  { safetyBackupId }: PendingRestoreMarker,
): Originals | null {
  if (safetyBackupId === "") return null;
  const folder = join(backupsFolderOf(dbPath), safetyBackupId);
  const meta = readMeta(folder);
  // A legacy backup has no checksums, so it can't prove that files are the same.
  if (!meta || isLegacy(meta) || backupProblem(folder, meta, { fresh: true, dbPath })) return null;
  const files = meta["files"] as BackupFile[];
  // Relies on copiedFiles naming the database first and the log second. One that the manifest
  // doesn't list becomes null, so it must be absent.
  const [db = null, wal = null] = copiedFiles(basename(dbPath)).map((name) =>
    files.find((file) => file.name === name),
  );
  return (db ?? wal) ? { db: db ?? null, wal: wal ?? null } : null;
}

/**
 * The -shm file is moved with the others but is neither backed up nor compared, because SQLite can
 * rebuild it from the log.
 */
function liveFiles(dbPath: string): string[] {
  return [...copiedFiles(dbPath), `${dbPath}-shm`];
}

/** False for a file that isn't there. */
function moveAside(path: string, aside: string): boolean {
  if (!exists(path)) return false;
  mkdirSync(aside, { recursive: true, mode: 0o700 });
  const name = basename(path);
  let target = join(aside, name);
  // Earlier files keep their names: with torvel.db already there, the next becomes torvel.db.2,
  // then torvel.db.3. undo brings back the one without a number, which came first.
  for (let count = 2; exists(target); count++) target = join(aside, `${name}.${count}`);
  renameSync(path, target);
  return true;
}

function isEmpty(folder: string): boolean {
  return !exists(folder) || readdirSync(folder).length === 0;
}

function removeStagingFolders(dbPath: string): void {
  // Call this just when no marker exists, since it also takes the folder that a pending restore
  // would need.
  const backupsFolder = backupsFolderOf(dbPath);
  if (!exists(backupsFolder)) return;
  for (const name of readdirSync(backupsFolder)) {
    if (name.startsWith(STAGING_PREFIX)) removeFolder(join(backupsFolder, name));
  }
}

/** What stays behind takes room and does no harm. */
function removeFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true });
  } catch {
    // The next start tries again.
  }
}
