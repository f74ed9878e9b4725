/**
 * Prepares a restore while Torvel runs: a checked, compacted copy of the backup lies ready, and the
 * marker makes the next start swap it in. The live files are read, never touched.
 */
import { mkdirSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import type { RestoreStaged } from "@torvel/contracts/database-recovery";
import { atomicCopyFileSync, fsyncDirSync } from "@torvel/creator-core/files/atomic-write";
import { openSqlite } from "@torvel/creator-core/files/open-sqlite";
import type { Logger } from "../logger.ts";
import { TorvelError } from "../torvel-error.ts";
import { type AppDatabase, databaseFileOf } from "./app-database.ts";
import { backupProblem, type BackupFile, type FoundMeta, readMeta } from "./backup-judgement.ts";
import { createBackup } from "./backups.ts";
import { summarizeDbError } from "./corruption.ts";
import {
  backupsFolderOf,
  copiedFiles,
  exists,
  freeName,
  sha256Of,
  sizeOf,
  stampOf,
} from "./database-files.ts";
import { checkDbFile } from "./file-check.ts";
import {
  inspectMarker,
  isBackupId,
  type PendingRestoreMarker,
  STAGING_PREFIX,
  writeMarker,
} from "./restore-marker.ts";
import { type RestoreHooks, SimulatedCrash } from "./simulated-crash.ts";
import { vacuumInto } from "./vacuum-copy.ts";

/**
 * Backups hold the user's data, so copies and images are readable and writable by the owner alone.
 */
const PRIVATE = { mode: 0o600 };

/** Takes effect at the next start. Refuses whatever would not bring a sound database back. */
export function restoreFromBackup(
  database: AppDatabase,
  backupId: string,
  log: Logger,
  { onStep }: RestoreHooks = {},
): RestoreStaged {
  const dbPath = databaseFileOf(database);
  const backupsFolder = backupsFolderOf(dbPath);
  const backupFolder = join(backupsFolder, backupId);
  // The id is checked before the disk is asked: "../torvel-db-backups" fails the pattern at its
  // first character, so no path outside the backups folder is looked up.
  if (!isBackupId(backupId) || !exists(join(backupFolder, basename(dbPath)))) {
    throw new TorvelError("not_found", "That backup does not exist");
  }
  // Both refusals come before the staging folder is made, so they leave none behind.
  const earlier = replaceableMarker(dbPath);
  const meta = restorableMeta(backupFolder, dbPath);

  // The prefix is part of the contract: isMarker accepts just a folder with this prefix directly
  // inside the backups folder, and the next start finds leftovers by it.
  const stagingName = freeName(backupsFolder, STAGING_PREFIX + stampOf(new Date()));
  const stagingDir = join(backupsFolder, stagingName);
  // Turns true once the marker is on disk. Until then the staging folder belongs to this call,
  // which removes it on failure; afterwards it belongs to the pending restore.
  let marked = false;
  try {
    mkdirSync(stagingDir, { mode: 0o700 });
    const copy = copyBackup(backupFolder, meta, join(stagingDir, "copy"), dbPath);
    onStep?.("restore:copy-checked");
    const image = join(stagingDir, basename(dbPath));
    buildImage(copy, image);
    // Takes the whole copy folder, with whatever SQLite put beside the copy. From here on the
    // compacted image is enough.
    rmSync(dirname(copy), { recursive: true, force: true });
    onStep?.("restore:image-verified");

    const carried = carriedOver(dbPath, earlier);
    // An empty carried id is kept, because ?? replaces null and undefined alone. It means that
    // there were no live files to back up, so no new backup is made for it.
    const safetyBackupId = carried?.safetyBackupId ?? backUpLiveFiles(dbPath, backupId);
    onStep?.("restore:safety-backup");
    // The folder's entries must be on disk before the marker names them, or a power cut could
    // leave a marker without its image.
    fsyncDirSync(stagingDir);
    // This write commits the restore and replaces an earlier marker. A carried phase "moved" stays
    // "moved", so the next start goes straight to installing the new image instead of treating the
    // files as not yet moved.
    writeMarker(dbPath, {
      backupId,
      stagingDir,
      safetyBackupId,
      at: new Date().toISOString(),
      image: { name: basename(dbPath), bytes: sizeOf(image) ?? 0, sha256: sha256Of(image) },
      phase: carried?.phase ?? "staged",
      ...(carried?.originals && { originals: carried.originals }),
    });
    marked = true;
    onStep?.("restore:marker");
    // Waits for the new marker, since the old one needs its image for as long as it is the one on
    // disk.
    if (earlier && earlier.stagingDir !== stagingDir) removeSuperseded(earlier.stagingDir, log);
    log.info("database restore staged; it takes effect at the next start", {
      backupId,
      safetyBackupId: safetyBackupId || null,
    });
    return { restartRequired: true, restoredBackupId: backupId, safetyBackupId };
  } catch (error) {
    // Once the marker is written, the next start needs the image.
    if (!marked && !(error instanceof SimulatedCrash))
      rmSync(stagingDir, { recursive: true, force: true });
    // After a SimulatedCrash the folder stays, as it would after a real one; a start that finds no
    // marker clears it away.
    throw error;
  }
}

/** The pending restore that this one takes the place of, if there is one. */
function replaceableMarker(dbPath: string): PendingRestoreMarker | null {
  // Null means that a new marker may be written, either because there is none or because the torn
  // one counts for nothing.
  const inspected = inspectMarker(dbPath);
  if (inspected.state === "valid") return inspected.marker;
  if (inspected.state === "absent") return null;
  // Torn text beside live files: no swap has begun, since that would have read it.
  if (inspected.state === "unparseable" && copiedFiles(dbPath).some(exists)) return null;
  // Reached for an unreadable or untrusted marker, and for torn text with no live files beside it.
  // Writing over it could lose the record of an unfinished swap.
  throw new TorvelError(
    "conflict",
    "A database restore is already pending and cannot be read, so a new one cannot be staged. Restart Torvel to let the pending restore finish or be undone first",
  );
}

function restorableMeta(backupFolder: string, dbPath: string): FoundMeta {
  // The manifest comes first because backupProblem judges the folder's files against it.
  const meta = readMeta(backupFolder);
  if (!meta) {
    throw new TorvelError(
      "conflict",
      "That backup has no readable manifest (meta.json) and cannot be restored",
    );
  }
  const problem = backupProblem(backupFolder, meta, { fresh: true, dbPath });
  if (problem) {
    // The restore tests show the difference: bytes overwritten at the same length count as
    // damaged, an appended byte as incomplete.
    const what = problem.damaged ? "damaged" : "incomplete";
    throw new TorvelError(
      "conflict",
      `That backup is ${what} (${problem.reason}) and cannot be restored`,
    );
  }
  return meta;
}

/** Answers the path of the copied database. Checks go to the copy: SQLite may write beside it. */
function copyBackup(
  backupFolder: string,
  meta: FoundMeta,
  copyFolder: string,
  dbPath: string,
): string {
  // Given a bare file name, copiedFiles answers bare names, which fit both folders. A file that
  // isn't there is skipped, as a backup needn't have a log.
  for (const name of copiedFiles(basename(dbPath))) {
    const path = join(backupFolder, name);
    if (exists(path)) atomicCopyFileSync(path, join(copyFolder, name), PRIVATE);
  }
  // Compares the copy with the manifest, so a change made after restorableMeta had looked at the
  // backup is noticed here. Where the manifest has no checksum, the size alone decides.
  for (const { name, bytes, sha256 } of meta["files"] as (BackupFile & { sha256?: string })[]) {
    const path = join(copyFolder, name);
    if (sizeOf(path) !== bytes || (sha256 !== undefined && sha256Of(path) !== sha256)) {
      throw new TorvelError(
        "conflict",
        `That backup is damaged (its ${name} file changed while it was being copied) and cannot be restored`,
      );
    }
  }
  const copy = join(copyFolder, basename(dbPath));
  if (checkDbFile(copy).verdict !== "ok") throw damagedToo();
  return copy;
}

function buildImage(copy: string, image: string): void {
  try {
    vacuumInto(copy, image);
  } catch {
    throw damagedToo();
  }
  // Copying the image onto itself gives it the PRIVATE mode, which vacuumInto isn't passed. It
  // comes before the check and the digest, so both apply to the final file.
  atomicCopyFileSync(image, image, PRIVATE);
  if (checkDbFile(image).verdict !== "ok") throw damagedToo();
  // A database without a single table can still pass the file check, so emptiness needs a test of
  // its own.
  if (!holdsData(image)) {
    throw new TorvelError("conflict", "That backup holds no data and cannot be restored");
  }
}

function holdsData(path: string): boolean {
  const connection = openSqlite(path, { readonly: true });
  try {
    // One schema entry is enough: tables without rows count as data.
    return connection.prepare("SELECT 1 FROM sqlite_schema LIMIT 1").get() !== undefined;
  } finally {
    connection.close();
  }
}

/** An earlier restore knows more of the live files than can be seen once its swap has begun. */
function carriedOver(
  dbPath: string,
  earlier: PendingRestoreMarker | null,
): PendingRestoreMarker | null {
  if (!earlier) return null;
  // Recorded originals count as begun even in the phase "staged", because they are written just
  // before the first file moves and some may have moved since.
  const begun = earlier.phase === "moved" || earlier.originals !== undefined;
  // Without live files there is nothing to back up, so the earlier marker's knowledge is kept then
  // too. An untouched "staged" restore beside live files gives null, which leads to a fresh safety
  // backup.
  return begun || !copiedFiles(dbPath).some(exists) ? earlier : null;
}

function backUpLiveFiles(dbPath: string, backupId: string): string {
  // With the empty id, asideFolderOf names its folder after the marker's time instead.
  if (!copiedFiles(dbPath).some(exists)) return "";
  return createBackup(dbPath, "pre-restore", { note: `before restoring ${backupId}` }).id;
}

function removeSuperseded(stagingDir: string, log: Logger): void {
  try {
    rmSync(stagingDir, { recursive: true, force: true });
  } catch (error) {
    // The new restore is already staged, so a folder that can't be removed is logged and doesn't
    // fail the call.
    log.warn("could not remove the superseded restore staging folder", {
      error: summarizeDbError(error),
    });
  }
}

function damagedToo(): TorvelError {
  return new TorvelError("conflict", "That backup is damaged too and cannot be restored");
}
