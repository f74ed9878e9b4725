import { openSqlite } from "@torvel/creator-core/files/open-sqlite";
import { isCorruptionError, shortNote, summarizeDbError } from "./corruption.ts";
import { sizeOf } from "./database-files.ts";

export interface DbFileCheck {
  /** `unknown`: the file could not be checked, which says nothing about it. */
  verdict: "ok" | "corrupt" | "unknown";
  /** Absent for a sound file. */
  summary?: string;
  /** What the check said, line by line. */
  lines: string[];
}

export const LOG_WITHOUT_DATABASE = "the database file is empty but its write-ahead log holds data";

/** SQLite would take the log of a lost database for rubbish, and delete it. */
export function isLogWithoutDatabase(path: string): boolean {
  return !sizeOf(path) && Boolean(sizeOf(`${path}-wal`));
}

/** Reads the whole file. SQLite may leave a log beside it: check copies, not backups. */
export function checkDbFile(path: string, { full = false } = {}): DbFileCheck {
  if (isLogWithoutDatabase(path)) {
    return { verdict: "corrupt", summary: LOG_WITHOUT_DATABASE, lines: [LOG_WITHOUT_DATABASE] };
  }
  try {
    const lines = integrityLines(path, full);
    if (lines.length === 1 && lines[0] === "ok") return { verdict: "ok", lines };
    const summary = shortNote(`integrity check failed: ${lines[0] ?? "no result"}`);
    return { verdict: "corrupt", summary, lines };
  } catch (failure) {
    const verdict = isCorruptionError(failure) ? "corrupt" : "unknown";
    return { verdict, summary: summarizeDbError(failure), lines: [] };
  }
}

function integrityLines(path: string, full: boolean): string[] {
  const connection = openSqlite(path, { readonly: true });
  try {
    connection.pragma("busy_timeout = 5000");
    return connection
      .prepare(full ? "PRAGMA integrity_check(30)" : "PRAGMA quick_check(5)")
      .pluck()
      .all()
      .map(String)
      .filter((line) => line !== "");
  } finally {
    connection.close();
  }
}
