/*
 * Keeps sync runs in an SQLite table, so that their history outlives the session. Each row holds
 * the whole run as JSON beside a few columns of its own; the queries filter and sort by those
 * columns, while what they return is parsed from the JSON alone. A run is saved again as it moves
 * on, and pruning is a separate call that saving doesn't make.
 */
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import type { AppDatabase, DbMigration } from "../../core/database/app-database.ts";

export const SYNC_MIGRATIONS: readonly DbMigration[] = [
  {
    version: 1,
    sql: `
      CREATE TABLE sync_runs (
        id TEXT PRIMARY KEY,
        workspace_id TEXT NOT NULL,
        mode TEXT NOT NULL,
        phase TEXT NOT NULL,
        started_at TEXT NOT NULL,
        ended_at TEXT,
        run_json TEXT NOT NULL
      );
      CREATE INDEX sync_runs_ws ON sync_runs (workspace_id, started_at);`,
  },
];

/** Of each workspace. */
export const RUNS_KEPT = 100;

/** Runs of one instant stand in the order in which they were stored. */
const NEWEST_FIRST = "ORDER BY started_at DESC, rowid DESC";

export type RunStore = ReturnType<typeof createRunStore>;

export function createRunStore({ raw }: Pick<AppDatabase, "raw">) {
  // The id decides between a new row and an update. An update leaves `mode`, `workspace_id` and
  // `started_at` as first stored, and the row keeps its rowid, so saving an old run again doesn't
  // move it up among the newest.
  function save(run: SyncRun): void {
    raw
      .prepare(
        `INSERT INTO sync_runs (id, workspace_id, mode, phase, started_at, ended_at, run_json)
         VALUES (:id, :workspaceId, :mode, :phase, :startedAt, :endedAt, :json)
         ON CONFLICT (id) DO UPDATE
         SET phase = excluded.phase, ended_at = excluded.ended_at, run_json = excluded.run_json`,
      )
      .run({
        id: run.id,
        workspaceId: run.workspaceId,
        mode: run.mode,
        phase: run.phase,
        startedAt: run.startedAt,
        endedAt: run.endedAt ?? null,
        json: JSON.stringify(run),
      });
  }

  function prune(workspaceId: string): void {
    raw
      .prepare(
        `DELETE FROM sync_runs WHERE workspace_id = :workspaceId AND id NOT IN (
           SELECT id FROM sync_runs WHERE workspace_id = :workspaceId ${NEWEST_FIRST} LIMIT :kept)`,
      )
      .run({ workspaceId, kept: RUNS_KEPT });
  }

  // `where` goes into the SQL as it is and may carry an order and a limit too; what callers pass
  // in belongs in `values`, bound to the placeholders.
  function read(where: string, ...values: (string | number)[]): SyncRun[] {
    return raw
      .prepare<(string | number)[], string>(`SELECT run_json FROM sync_runs WHERE ${where}`)
      .pluck()
      .all(...values)
      .map((json) => JSON.parse(json) as SyncRun);
  }

  return {
    save,
    prune,
    /** Newest first. */
    history: (workspaceId: string, limit = 20) =>
      read(`workspace_id = ? ${NEWEST_FIRST} LIMIT ?`, workspaceId, limit),
    latest: (workspaceId: string) =>
      read(`workspace_id = ? ${NEWEST_FIRST} LIMIT 1`, workspaceId)[0] ?? null,
    /** Runs that never came to their end, of any workspace. */
    interrupted: () => read("phase NOT IN ('done', 'failed', 'cancelled')"),
    removeWorkspace: (workspaceId: string) =>
      void raw.prepare("DELETE FROM sync_runs WHERE workspace_id = ?").run(workspaceId),
  };
}
