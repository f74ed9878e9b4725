/** What the recovery screen shows, and what it lets the user copy for support. */
import { statSync } from "node:fs";
import { homedir } from "node:os";
import type { DbRecoveryStatus } from "@torvel/contracts/database-recovery";
import { scrub } from "../secret-scrubber.ts";
import { type AppDatabase, databaseFileOf } from "./app-database.ts";
import { listBackups } from "./backups.ts";
import { backupsFolderOf, copiedFiles, exists } from "./database-files.ts";
import { checkDbFile } from "./file-check.ts";
import { inspectMarker } from "./restore-marker.ts";

/**
 * A marker that exists but can't be read, parsed or trusted is still reported as a pending
 * restore, under the id "unknown". Just an absent marker gives null, so the screen doesn't call
 * the way clear while a restore is unresolved.
 */
export function dbRecoveryStatus(database: AppDatabase): DbRecoveryStatus {
  const dbPath = databaseFileOf(database);
  const { state, readOnly, error } = database.health;
  const pending = inspectMarker(dbPath);
  return {
    state,
    dbPath,
    backupsDir: backupsFolderOf(dbPath),
    readOnly,
    error,
    backups: listBackups(dbPath),
    pendingRestore:
      pending.state === "absent"
        ? null
        : { backupId: pending.state === "valid" ? pending.marker.backupId : "unknown" },
  };
}

export interface ProgramVersions {
  version: string;
  shell: string;
  engine: string;
}

/**
 * The whole text goes through scrub after it has been joined, so error messages, backup ids and
 * check results pass through it too. Unlike the status above, it asks for unusable backups as well
 * and gives the reason for each.
 */
export function dbDiagnostics(database: AppDatabase, versions: ProgramVersions): string {
  const dbPath = databaseFileOf(database);
  const { state, readOnly, error } = database.health;
  const { version, shell, engine } = versions;
  // Read for the state "recovering" alone, where readOnly tells its two cases apart.
  const opened = readOnly
    ? " (damaged file open read-only)"
    : " (damaged file could not be opened; empty in-memory stand-in)";
  return scrub(
    [
      `Torvel ${version} (${process.platform} ${process.arch}), shell ${shell || "n/a"}, browser engine ${engine || "n/a"}, Node ${process.versions.node}`,
      `Generated: ${new Date().toISOString()}`,
      `Database state: ${state}${state === "recovering" ? opened : ""}`,
      `Error: ${error ?? "none"}`,
      "Files:",
      ...[...copiedFiles(dbPath), `${dbPath}-shm`].map(fileLine),
      `Backups folder: ${fromHome(backupsFolderOf(dbPath))}`,
      ...listBackups(dbPath, { includeUnusable: true }).map(
        ({ id, kind, createdAt, bytes, legacy, unusable }) =>
          `  ${id} (${kind}, ${createdAt}, ${bytes} bytes)` +
          (legacy ? "; no checksums (older backup)" : "") +
          (unusable === undefined ? "" : `; UNUSABLE: ${unusable}`),
      ),
      "Integrity check:",
      ...integrityLines(dbPath),
    ].join("\n"),
  );
}

function fileLine(path: string): string {
  // A missing file gives undefined instead of an exception and becomes a "missing" line; the -wal
  // and -shm files are often absent.
  const status = statSync(path, { throwIfNoEntry: false });
  const state = status ? `${status.size} bytes, modified ${status.mtime.toISOString()}` : "missing";
  return `  ${fromHome(path)}: ${state}`;
}

function integrityLines(dbPath: string): string[] {
  if (!exists(dbPath)) return ["  no database file"];
  // A verdict other than "ok" without lines means there are no findings to list, so the summary
  // tells why. Findings are cut to 300 characters each.
  const { verdict, lines, summary } = checkDbFile(dbPath, { full: true });
  if (verdict === "ok") return ["  ok"];
  if (lines.length === 0) return [`  could not run: ${summary}`];
  return lines.map((line) => `  ${line.slice(0, 300)}`);
}

/**
 * With the home folder /home/u, the path /home/u/data/torvel.db becomes ~/data/torvel.db, which
 * keeps the account name out of the copied text.
 */
function fromHome(path: string): string {
  const home = homedir();
  return path.startsWith(home) ? `~${path.slice(home.length)}` : path;
}
