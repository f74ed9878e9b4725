/**
 * Opens the database at the start. A damaged one is never repaired or written to: it is copied, and
 * Torvel runs in recovery mode, from which a backup can be restored.
 */
import type { Logger } from "../logger.ts";
import { type AppDatabase, dbHealthListeners, openDatabase } from "./app-database.ts";
import { createBackup } from "./backups.ts";
import { isCorruptionError, summarizeDbError } from "./corruption.ts";
import { copiedFiles, exists, sizeOf } from "./database-files.ts";
import { checkDbFile, isLogWithoutDatabase, LOG_WITHOUT_DATABASE } from "./file-check.ts";
import { applyPendingRestore } from "./restore-swap.ts";
import type { RestoreHooks } from "./simulated-crash.ts";

/** Throws only what is no damage, such as a folder that can't be written to. */
export function openAppDatabase(path: string, log: Logger, hooks: RestoreHooks = {}): AppDatabase {
  if (applyPendingRestore(path, log, hooks) === "unresolved") {
    const summary = "a database restore was interrupted and could not be finished or undone";
    return enterRecovery(path, summary, log, { untouched: true });
  }
  if (isLogWithoutDatabase(path)) {
    return enterRecovery(path, LOG_WITHOUT_DATABASE, log, { untouched: true });
  }
  if (sizeOf(path)) {
    const { verdict, summary = "" } = checkDbFile(path);
    if (verdict === "corrupt") return enterRecovery(path, summary, log);
    if (verdict === "unknown") log.warn("database pre-check could not run", { error: summary });
  }
  try {
    const database: AppDatabase = openDatabase(path, {
      onCorrupt: (failure) => stopWriting(database, failure, log),
    });
    return database;
  } catch (failure) {
    if (!isCorruptionError(failure)) throw failure;
    return enterRecovery(path, summarizeDbError(failure), log);
  }
}

/** `untouched`: even opening the files could change them, and they may be all there is. */
function enterRecovery(
  path: string,
  summary: string,
  log: Logger,
  { untouched = false } = {},
): AppDatabase {
  log.error(
    "torvel.db is damaged: keeping it untouched, backing it up and running in recovery mode",
    { summary },
  );
  if (copiedFiles(path).some(exists)) backUpDamaged(path, summary, log);
  const database = (untouched ? null : openDamaged(path, log)) ?? openStandIn(path);
  database.health.state = "recovering";
  database.health.error = summary;
  return database;
}

function openDamaged(path: string, log: Logger): AppDatabase | null {
  let database: AppDatabase | null = null;
  try {
    database = openDatabase(path, { readOnly: true });
    database.raw.prepare("SELECT count(*) AS n FROM sqlite_master").get();
    return database;
  } catch (failure) {
    database?.close();
    log.warn("the damaged database cannot be opened read-only; using an empty in-memory stand-in", {
      error: summarizeDbError(failure),
    });
    return null;
  }
}

function openStandIn(path: string): AppDatabase {
  return openDatabase(":memory:", { standsFor: path });
}

/** Damage that shows while Torvel runs: reading goes on as far as it can, writing ends. */
function stopWriting(database: AppDatabase, failure: unknown, log: Logger): void {
  const summary = summarizeDbError(failure);
  log.error("torvel.db reported corruption while running: refusing further writes", { summary });
  Object.assign(database.health, { state: "recovering", readOnly: true, error: summary });
  try {
    database.raw.exec("PRAGMA query_only = ON");
  } catch (error) {
    log.error("could not make the damaged connection read-only", {
      error: summarizeDbError(error),
    });
  }
  backUpDamaged(database.path, summary, log);
  for (const listener of dbHealthListeners(database)) {
    try {
      listener();
    } catch (error) {
      log.error("a database health listener failed", { error: summarizeDbError(error) });
    }
  }
}

function backUpDamaged(path: string, summary: string, log: Logger): void {
  try {
    const { id, bytes } = createBackup(path, "corrupt", { note: summary });
    log.info("database backup written", { id, bytes });
  } catch (error) {
    log.error("could not back up the damaged database", { error: summarizeDbError(error) });
  }
}
