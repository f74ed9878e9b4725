import type Database from "better-sqlite3";

export interface DbMigration {
  version: number;
  sql: string;
}

export interface DbHealth {
  state: "ok" | "recovering";
  error: string | null;
  readOnly: boolean;
}

/** The installation's one database. Each service owns its tables and migrates them itself. */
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
