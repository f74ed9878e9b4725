/**
 * The installation's one database. Each service owns its tables and migrates them itself.
 * Once the file proves damaged, the handle refuses writes for as long as the process lives.
 */
import { closeSync, openSync } from "node:fs";
import type Database from "better-sqlite3";
import { openSqlite } from "@torvel/creator-core/files/open-sqlite";
import { TorvelError } from "../torvel-error.ts";
import { isCorruptionError } from "./corruption.ts";
import { guardConnection } from "./guarded-connection.ts";

export interface DbMigration {
  version: number;
  sql: string;
}

export interface DbHealth {
  state: "ok" | "recovering";
  error: string | null;
  /** The connection shows a damaged file. */
  readOnly: boolean;
}

export interface AppDatabase {
  /** Guarded: every failing statement is looked at for signs of a damaged file. */
  readonly raw: Database.Database;
  readonly path: string;
  readonly health: DbHealth;
  migrate(owner: string, migrations: readonly DbMigration[]): void;
  /** Runs a synchronous body in one transaction. Transactions do not nest. */
  tx<T>(body: () => T): T;
  kvGet(key: string): unknown;
  kvSet(key: string, value: unknown): void;
  close(): void;
}

export interface OpenDatabaseOptions {
  readOnly?: boolean;
  /** Hears of the first damage that shows, and of no other. */
  onCorrupt?: (failure: unknown) => void;
  /** The file that an in-memory database stands in for. */
  standsFor?: string;
}

const TABLES = `
  CREATE TABLE IF NOT EXISTS _migrations (
    owner TEXT NOT NULL,
    version INTEGER NOT NULL,
    applied_at TEXT NOT NULL,
    PRIMARY KEY (owner, version)
  );
  CREATE TABLE IF NOT EXISTS kv (key TEXT PRIMARY KEY, value TEXT NOT NULL);
`;

/** What the kernel knows of each handle, and services needn't. */
const internals = new WeakMap<AppDatabase, { file: string; listeners: Set<() => void> }>();

/** `:memory:` opens an empty database that lives as long as its handle. */
export function openDatabase(path: string, options: OpenDatabaseOptions = {}): AppDatabase {
  const readOnly = options.readOnly ?? false;
  const raw = connect(path, readOnly);
  const health: DbHealth = {
    state: readOnly ? "recovering" : "ok",
    error: null,
    readOnly,
  };

  let reported = false;
  function observe(failure: unknown): void {
    if (reported || !options.onCorrupt || !isCorruptionError(failure)) return;
    reported = true;
    options.onCorrupt(failure);
  }
  guardConnection(raw, observe);

  function refuseWhileRecovering(): void {
    if (health.state === "ok") return;
    throw new TorvelError(
      "db_recovering",
      "Torvel is recovering its database; changes are not saved until you restore or restart",
    );
  }

  function tx<T>(body: () => T): T {
    refuseWhileRecovering();
    // Outside the try: a refused inner transaction must not roll the outer one back.
    raw.exec("BEGIN IMMEDIATE");
    try {
      const result = body();
      raw.exec("COMMIT");
      return result;
    } catch (failure) {
      try {
        // SQLite has already rolled back after some failures.
        if (raw.inTransaction) raw.exec("ROLLBACK");
      } catch {}
      throw failure;
    }
  }

  function migrate(owner: string, migrations: readonly DbMigration[]): void {
    if (health.state !== "ok") return;
    const applied = new Set(
      raw.prepare("SELECT version FROM _migrations WHERE owner = ?").pluck().all(owner),
    );
    const missing = migrations
      .filter(({ version }) => !applied.has(version))
      .toSorted((a, b) => a.version - b.version);
    for (const { version, sql } of missing) {
      tx(() => {
        raw.exec(sql);
        raw
          .prepare("INSERT INTO _migrations (owner, version, applied_at) VALUES (?, ?, ?)")
          .run(owner, version, new Date().toISOString());
      });
    }
  }

  function kvGet(key: string): unknown {
    // Asked first: the failure that shows the damage must not look like a missing value.
    const knownDamaged = health.state !== "ok";
    let text: unknown;
    try {
      text = raw.prepare("SELECT value FROM kv WHERE key = ?").pluck().get(key);
    } catch (failure) {
      // The damaged file may not even show this table.
      if (knownDamaged) return undefined;
      throw failure;
    }
    return typeof text === "string" ? JSON.parse(text) : undefined;
  }

  function kvSet(key: string, value: unknown): void {
    refuseWhileRecovering();
    raw
      .prepare(
        "INSERT INTO kv (key, value) VALUES (?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value",
      )
      .run(key, JSON.stringify(value));
  }

  const database: AppDatabase = {
    raw,
    path,
    health,
    migrate,
    tx,
    kvGet,
    kvSet,
    close: () => void raw.close(),
  };
  internals.set(database, { file: options.standsFor ?? path, listeners: new Set() });
  return database;
}

/** Where the installation's database lies, also when this handle only stands in for it. */
export function databaseFileOf(database: AppDatabase): string {
  return internals.get(database)?.file ?? database.path;
}

/** Tells when damage is found while running; answers a function that stops it. */
export function onDbHealthChange(database: AppDatabase, listener: () => void): () => void {
  const listeners = internals.get(database)?.listeners;
  listeners?.add(listener);
  return () => void listeners?.delete(listener);
}

export function dbHealthListeners(database: AppDatabase): (() => void)[] {
  return [...(internals.get(database)?.listeners ?? [])];
}

function connect(path: string, readOnly: boolean): Database.Database {
  if (!readOnly && path !== ":memory:") {
    // SQLite would let everybody on the machine read the file; its log takes over this mode.
    closeSync(openSync(path, "a", 0o600));
  }
  const raw = openSqlite(path, { readonly: readOnly });
  try {
    if (readOnly) {
      raw.exec("PRAGMA busy_timeout = 5000;");
    } else {
      raw.exec(
        "PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON; PRAGMA busy_timeout = 5000;",
      );
      raw.exec(TABLES);
    }
  } catch (failure) {
    raw.close();
    throw failure;
  }
  return raw;
}
