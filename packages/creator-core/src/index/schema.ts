/**
 * The code index of a workspace: one SQLite file with everything that is asked of the mirrored
 * application. It is derived data. A file that is damaged or of another version is emptied and
 * written anew, and only the jobs that pull or refresh write to it.
 */
import type Database from "better-sqlite3";
import { lstatSync, mkdirSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import { openSqlite } from "../files/open-sqlite.ts";
import { codedError } from "../jobs/coded-error.ts";

export type IndexDatabase = Database.Database;

export const INDEX_SCHEMA_VERSION = 1;
/** Goes up when the same application gives other rows. */
export const INDEX_WRITER_VERSION = 2;

/** In the order in which they are dropped. */
export const ALL_OBJECTS = [
  "components",
  "edges",
  "code_fts",
  "names_fts",
  "lints",
  "secrets",
  "files",
  "meta",
  "reach",
] as const;

/** `fresh` tells that the index is empty: the caller must write everything. */
export function openIndexForWrite(path: string): { db: IndexDatabase; fresh: boolean } {
  mkdirSync(dirname(path), { recursive: true });
  try {
    return prepare(path);
  } catch (error) {
    if (!isDamaged(error)) throw error;
    discardIndex(path);
    return prepare(path);
  }
}

export function discardIndex(path: string): void {
  for (const file of filesOf(path)) rmSync(file, { force: true });
}

function filesOf(path: string): string[] {
  return ["", "-wal", "-shm"].map((ending) => path + ending);
}

/** Through a link, a file elsewhere would be emptied and written over, also by a reader. */
function openOwnFile(path: string, options?: Database.Options): IndexDatabase {
  const link = filesOf(path).find((file) =>
    lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink(),
  );
  if (link) throw codedError(`${link} is a link, not an index`, "SQLITE_NOTADB");
  return openSqlite(path, options);
}

function prepare(path: string): { db: IndexDatabase; fresh: boolean } {
  const db = openOwnFile(path);
  try {
    db.pragma("busy_timeout = 5000");
    db.pragma("journal_mode = WAL");
    db.pragma("synchronous = NORMAL");
    // A first pull changes far more pages than the usual 2 MB; each would be written several times.
    db.pragma("cache_size = -65536");
    const version = getMeta(db, "schemaVersion");
    const fresh = version !== INDEX_SCHEMA_VERSION;
    if (fresh && version !== undefined) {
      for (const name of ALL_OBJECTS) db.exec(`DROP TABLE IF EXISTS ${name}`);
    }
    db.exec(TABLES + INDEXES);
    if (!hasColumn(db, "components", "fp")) db.exec("ALTER TABLE components ADD COLUMN fp TEXT");
    if (fresh) setMeta(db, "schemaVersion", INDEX_SCHEMA_VERSION);
    return { db, fresh };
  } catch (error) {
    db.close();
    throw error;
  }
}

/**
 * Empties all tables but `meta`. Dropping them spares taking every text out of the search again.
 * Call `createIndexes` once they are filled: sorted in one go, the rows are there much sooner.
 */
export function emptyIndex(db: IndexDatabase): void {
  for (const name of ALL_OBJECTS) if (name !== "meta") db.exec(`DROP TABLE ${name}`);
  db.exec(TABLES);
}

export function createIndexes(db: IndexDatabase): void {
  db.exec(INDEXES);
}

export function isDamaged(error: unknown): boolean {
  const { code } = Object(error) as { code?: unknown };
  return typeof code === "string" && /^SQLITE_(?:NOTADB|CORRUPT)/.test(code);
}

/** The file must exist. Nothing can be written through this handle. */
export function openIndexForRead(path: string): IndexDatabase {
  const db = openOwnFile(path, { fileMustExist: true });
  db.pragma("busy_timeout = 2000");
  db.pragma("query_only = ON");
  return db;
}

/** Undefined when there is no such fact, or none that can be read. */
export function getMeta(db: IndexDatabase, key: string): unknown {
  try {
    const value = db.prepare("SELECT value FROM meta WHERE key = ?").pluck().get(key);
    return typeof value === "string" ? JSON.parse(value) : undefined;
  } catch (error) {
    if (isDamaged(error)) throw error;
    return undefined;
  }
}

export function setMeta(db: IndexDatabase, key: string, value: unknown): void {
  const put = db.prepare("INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)");
  put.run(key, JSON.stringify(value ?? null));
}

/** For patterns of `LIKE … ESCAPE '\'`: names are full of underscores. */
export function likeEscape(text: string): string {
  return text.replace(/[\\%_]/g, "\\$&");
}

function hasColumn(db: IndexDatabase, table: string, column: string): boolean {
  const columns = db.pragma(`table_info(${table})`) as { name: string }[];
  return columns.some(({ name }) => name === column);
}

const TABLES = `
CREATE TABLE IF NOT EXISTS components (
  id INTEGER PRIMARY KEY,
  qname TEXT NOT NULL UNIQUE,
  kind TEXT NOT NULL,
  name TEXT NOT NULL,
  namespace TEXT,
  parent_qname TEXT,
  display_name TEXT,
  path TEXT,
  start_line INT,
  end_line INT,
  ds_line INT,
  signature TEXT,
  return_type TEXT,
  params_json TEXT,
  data_type TEXT,
  loc INT,
  tokens_est INT,
  content_hash TEXT,
  raw_hash TEXT,
  flags TEXT,
  summary TEXT,
  first_seen TEXT,
  last_seen TEXT,
  deleted_at TEXT,
  ord INT,
  name_lc TEXT,
  qname_lc TEXT,
  hidden INT NOT NULL DEFAULT 0,
  changed_at TEXT,
  fp TEXT,
  -- Last, since a form's is long: SQLite reads a row from its start.
  attrs_json TEXT
);
CREATE TABLE IF NOT EXISTS edges (
  src_qname TEXT NOT NULL,
  dst_qname TEXT NOT NULL,
  kind TEXT NOT NULL,
  line INT,
  arg_count INT,
  path TEXT
);
CREATE VIRTUAL TABLE IF NOT EXISTS code_fts USING fts5 (
  qname UNINDEXED, path UNINDEXED, body, tokenize = 'trigram'
);
CREATE VIRTUAL TABLE IF NOT EXISTS names_fts USING fts5 (
  qname UNINDEXED, name, display_name, summary, tokenize = "unicode61 tokenchars '._'"
);
CREATE TABLE IF NOT EXISTS lints (
  qname TEXT,
  line INT,
  col INT,
  rule TEXT,
  severity TEXT,
  message TEXT,
  diag_json TEXT
);
CREATE TABLE IF NOT EXISTS secrets (
  qname TEXT,
  line INT,
  kind TEXT,
  placeholder TEXT,
  path TEXT
);
CREATE TABLE IF NOT EXISTS files (
  id INTEGER PRIMARY KEY,
  path TEXT NOT NULL UNIQUE,
  qname TEXT,
  sha1 TEXT
);
CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT);
CREATE TABLE IF NOT EXISTS reach (
  qname TEXT PRIMARY KEY,
  root TEXT,
  root_enabled INTEGER,
  reachable INTEGER NOT NULL,
  depth INTEGER,
  via TEXT,
  via_kind TEXT,
  root_qname TEXT,
  callers INTEGER NOT NULL DEFAULT 0,
  live_callers INTEGER NOT NULL DEFAULT 0,
  hidden_nav INTEGER NOT NULL DEFAULT 0
) WITHOUT ROWID;
`;

const INDEXES = `
CREATE INDEX IF NOT EXISTS components_kind ON components (kind, deleted_at);
CREATE INDEX IF NOT EXISTS components_parent ON components (parent_qname);
CREATE INDEX IF NOT EXISTS components_qname_lc ON components (qname_lc);
CREATE INDEX IF NOT EXISTS edges_src ON edges (src_qname, kind);
CREATE INDEX IF NOT EXISTS edges_dst ON edges (dst_qname, kind);
CREATE INDEX IF NOT EXISTS lints_qname ON lints (qname);
CREATE INDEX IF NOT EXISTS secrets_qname ON secrets (qname);
CREATE INDEX IF NOT EXISTS files_qname ON files (qname);
`;
