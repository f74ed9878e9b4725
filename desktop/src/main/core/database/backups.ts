/**
 * Copies of the database, each in a folder of its own. A folder gets its name when it is whole, so a
 * listing never shows half a backup.
 */
import { mkdirSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { chmod } from "node:fs/promises";
import { basename, join } from "node:path";
import type { BackupSummary } from "@torvel/contracts/database-recovery";
import {
  atomicCopyFileSync,
  atomicWriteFileSync,
  fsyncDirSync,
  fsyncFile,
} from "@torvel/creator-core/files/atomic-write";
import type { Logger } from "../logger.ts";
import { type AppDatabase, databaseFileOf } from "./app-database.ts";
import {
  backupProblem,
  cachedDigest,
  digestAhead,
  type BackupFile,
  type BackupMeta,
  type FoundMeta,
  isLegacy,
  readMeta,
} from "./backup-judgement.ts";
import { shortNote, summarizeDbError } from "./corruption.ts";
import {
  backupsFolderOf,
  copiedFiles,
  exists,
  freeName,
  sizeOf,
  stampOf,
} from "./database-files.ts";
import { vacuumIntoAside } from "./vacuum-copy.ts";

const DAY_MS = 24 * 60 * 60_000;

/** Copies the database's files as they are. A failure leaves nothing behind. */
export function createBackup(
  dbPath: string,
  kind: "pre-restore" | "corrupt",
  { now = new Date(), note }: { now?: Date; note?: string } = {},
): BackupSummary {
  // Begun outside the try: if this fails, there is no draft to discard.
  const draft = beginBackup(dbPath, kind, now);
  try {
    // The log is often absent, for instance after a clean close, and is then left out of the copy
    // and its manifest.
    for (const path of copiedFiles(dbPath)) {
      if (exists(path)) atomicCopyFileSync(path, join(draft.folder, basename(path)), PRIVATE);
    }
    return draft.finish(note);
  } catch (error) {
    draft.discard();
    throw error;
  }
}

/** The rolling copy of a healthy database, once a day. Never fails; null when none was made. */
export async function backupHealthyDb(
  database: AppDatabase,
  log: Logger,
  { now = new Date(), minIntervalMs = DAY_MS, keep = 3 } = {},
): Promise<BackupSummary | null> {
  const dbPath = databaseFileOf(database);
  if (database.health.state !== "ok" || dbPath === ":memory:" || !exists(dbPath)) return null;
  let draft: BackupDraft | null = null;
  try {
    const [newest] = await healthyBackups(dbPath, now);
    // Only usable copies count here, so a spoiled one doesn't put off its replacement. With the
    // default interval, a copy 23 hours old ends the call and one of 24 hours doesn't.
    if (newest && now.getTime() - Date.parse(newest.createdAt) < minIntervalMs) return null;
    draft = beginBackup(dbPath, "healthy", now);
    const copy = join(draft.folder, basename(dbPath));
    await vacuumIntoAside(dbPath, copy);
    // The mode must be set before the digest is taken: `chmod` changes the file's ctime, which is
    // part of the digest cache's key, and `finish` would then read the whole file again,
    // synchronously.
    await chmod(copy, PRIVATE.mode);
    // The content has to be on disk before `finish` gives the folder its final name; `finish`
    // itself syncs only the backups folder.
    await fsyncFile(copy);
    await digestAhead(copy);
    const summary = draft.finish();
    // The new copy is already counted, so with `keep` at 3 the fourth newest and older go.
    // Unusable copies and those dated after `now` aren't in this list and stay.
    for (const { id } of (await healthyBackups(dbPath, now)).slice(keep)) {
      rmSync(join(backupsFolderOf(dbPath), id), { recursive: true, force: true });
    }
    log.debug("healthy database backup written", { id: summary.id, bytes: summary.bytes });
    return summary;
  } catch (error) {
    draft?.discard();
    log.warn("could not write the rolling database backup", { error: summarizeDbError(error) });
    return null;
  }
}

/** Reads the backups without holding anybody up, so that listing them afterwards is quick. */
export async function digestBackups(dbPath: string): Promise<void> {
  const backupsFolder = backupsFolderOf(dbPath);
  for (const id of foldersIn(backupsFolder)) {
    // These paths must come out exactly as `backupProblem` builds them, because the path is part
    // of the cache key. A missing log makes `digestAhead` reject, which is swallowed.
    for (const path of copiedFiles(join(backupsFolder, id, basename(dbPath)))) {
      // What can't be read is for the list to judge.
      await digestAhead(path).catch(() => {});
    }
  }
}

/** Newest first. Those that can't be restored are listed when asked for, with the reason. */
export function listBackups(dbPath: string, { includeUnusable = false } = {}): BackupSummary[] {
  const backupsFolder = backupsFolderOf(dbPath);
  // Names with a leading dot are drafts still being written, or left by a process that died. Equal
  // times fall back to the id, so `-2` comes before the name it was derived from.
  return foldersIn(backupsFolder)
    .filter((id) => !id.startsWith("."))
    .map((id) => summarize(join(backupsFolder, id), id, dbPath))
    .filter((backup) => backup !== null)
    .filter((backup) => includeUnusable || backup.unusable === undefined)
    .sort((a, b) => compare(b.createdAt, a.createdAt) || compare(b.id, a.id));
}

const PRIVATE = { mode: 0o600 };

type BackupDraft = ReturnType<typeof beginBackup>;

function beginBackup(dbPath: string, kind: BackupSummary["kind"], now: Date) {
  const backupsFolder = backupsFolderOf(dbPath);
  mkdirSync(backupsFolder, { recursive: true, mode: 0o700 });
  const stamp = stampOf(now);
  // `withoutManifest` reads the kind back from this prefix, and takes a bare stamp for "corrupt".
  const id = freeName(backupsFolder, kind === "corrupt" ? stamp : `${kind}-${stamp}`);
  // The draft lies beside its final place, so that finishing it is a plain rename within one
  // folder.
  const folder = join(backupsFolder, `.partial-${id}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });

  function finish(note?: string): BackupSummary {
    // Sizes and digests are taken from the copies, not from the live files, which may have changed
    // since.
    const files: BackupFile[] = copiedFiles(basename(dbPath)).flatMap((name) => {
      const path = join(folder, name);
      const bytes = sizeOf(path);
      return bytes === null ? [] : [{ name, bytes, sha256: cachedDigest(path) }];
    });
    const meta: BackupMeta = { id, kind, createdAt: now.toISOString(), files };
    if (note !== undefined) meta.note = shortNote(note);
    // The order matters: the manifest goes in last, the rename then makes the backup visible, and
    // the sync of the parent folder makes that rename last through a power cut.
    atomicWriteFileSync(join(folder, "meta.json"), JSON.stringify(meta, null, 2), PRIVATE);
    renameSync(folder, join(backupsFolder, id));
    fsyncDirSync(backupsFolder);
    return { id, kind, createdAt: meta.createdAt, bytes: sumOf(files.map(({ bytes }) => bytes)) };
  }

  return { folder, finish, discard: () => rmSync(folder, { recursive: true, force: true }) };
}

/** Without those of a clock that was ahead: they would put off the next copy for as long. */
async function healthyBackups(dbPath: string, now: Date): Promise<BackupSummary[]> {
  // Fills the digest cache first; otherwise the synchronous listing below would read each uncached
  // file in one go and block the process.
  await digestBackups(dbPath);
  return listBackups(dbPath).filter(
    ({ kind, createdAt }) => kind === "healthy" && Date.parse(createdAt) <= now.getTime(),
  );
}

/** Null for a folder that is no backup. */
function summarize(folder: string, id: string, dbPath: string): BackupSummary | null {
  const meta = readMeta(folder);
  if (!meta) return withoutManifest(folder, id, dbPath);
  const summary: BackupSummary = {
    id,
    kind: meta["kind"] as BackupSummary["kind"],
    createdAt: String(meta["createdAt"]),
    bytes: sumOf(recordedSizes(meta)),
  };
  // Without `fresh`, unchanged files are answered from the cache. Legacy is marked only on a
  // backup that has no problem.
  const problem = backupProblem(folder, meta, { dbPath });
  if (problem) summary.unusable = problem.reason;
  else if (isLegacy(meta)) summary.legacy = true;
  return summary;
}

function withoutManifest(folder: string, id: string, dbPath: string): BackupSummary | null {
  const files = copiedFiles(join(folder, basename(dbPath)));
  // The first path is the database itself; a folder with neither manifest nor database is dropped
  // from the list.
  if (!exists(files[0] ?? "")) return null;
  // The folder's own time has to serve as the creation time, or 1970 if the folder has vanished
  // meanwhile.
  const modified = statSync(folder, { throwIfNoEntry: false })?.mtime ?? new Date(0);
  return {
    id,
    kind:
      (/^(healthy|pre-restore)-/.exec(id)?.[1] as BackupSummary["kind"] | undefined) ?? "corrupt",
    createdAt: modified.toISOString(),
    bytes: sumOf(files.map(sizeOf)),
    unusable: "its manifest is missing or unreadable",
  };
}

/**
 * Runs before the manifest is judged, so `files` may be anything and its entries may be null.
 */
function recordedSizes({ files }: FoundMeta): unknown[] {
  return Array.isArray(files) ? files.map((file: { bytes?: unknown } | null) => file?.bytes) : [];
}

/**
 * Whatever is no number counts as nothing: 5, null and 3 make 8.
 */
function sumOf(sizes: unknown[]): number {
  return sizes.reduce<number>((sum, size) => sum + (typeof size === "number" ? size : 0), 0);
}

/**
 * No backups folder yet means an empty list, not a failure.
 */
function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => entry.name);
  } catch {
    return [];
  }
}

/**
 * Compares by character code, not by locale; for ISO times in UTC that is also their order in
 * time.
 */
function compare(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
