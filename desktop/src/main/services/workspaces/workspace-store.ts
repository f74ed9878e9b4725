/*
 * Keeps the workspace records in one SQLite table and translates between its rows and the objects
 * the rest of the program uses. Reads go through fromRow and writes through toRow, so these two
 * must stay each other's inverse. The statements for insert and update are built from the keys of
 * toRow's result, which ties those keys to the columns that the migrations create. The store holds
 * no cache: each read asks the database anew.
 */
import type { StoredWorkspace, Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { AppDatabase, DbMigration } from "../../core/database/app-database.ts";

/**
 * The steps build on each other, and a database that has run the first goes on with the later
 * ones, so add new steps at the end and leave old ones as they are. In version 2 the order of the
 * updates matters: the rows that were already on are marked as the user's answer first, because
 * the second update turns the others on too and would make them look the same.
 */
export const WORKSPACE_MIGRATIONS: readonly DbMigration[] = [
  {
    version: 1,
    sql: `
      CREATE TABLE workspaces (
        id TEXT PRIMARY KEY,
        dc TEXT NOT NULL,
        owner TEXT NOT NULL,
        app TEXT NOT NULL,
        display_name TEXT NOT NULL,
        display_name_auto INTEGER NOT NULL DEFAULT 0,
        source_kind TEXT NOT NULL,
        source_json TEXT NOT NULL,
        transport TEXT,
        environment TEXT NOT NULL,
        environments_enabled INTEGER NOT NULL DEFAULT 0,
        features_folder_json TEXT NOT NULL,
        root_path TEXT NOT NULL UNIQUE,
        created_at TEXT NOT NULL,
        last_sync_json TEXT,
        stats_json TEXT,
        context_folder TEXT,
        needs_full_stage INTEGER NOT NULL DEFAULT 0
      );
      CREATE INDEX workspaces_app ON workspaces (dc, owner, app);`,
  },
  {
    version: 2,
    // "Off" used to be the default and nobody's answer, so those workspaces are asked again.
    sql: `
      ALTER TABLE workspaces ADD COLUMN environments_source TEXT NOT NULL DEFAULT 'unknown';
      UPDATE workspaces SET environments_source = 'user'
        WHERE source_kind = 'live' AND environments_enabled = 1;
      UPDATE workspaces SET environments_enabled = 1, environment = 'development'
        WHERE source_kind = 'live' AND environments_enabled = 0;`,
  },
  { version: 3, sql: "ALTER TABLE workspaces ADD COLUMN push_on_save INTEGER;" },
];

/**
 * A row as SQLite holds it: booleans are 0 or 1, nested objects are JSON text. Its keys serve as
 * column names and as statement parameters, so a new key needs a migration that adds its column.
 */
interface WorkspaceRow {
  id: string;
  dc: string;
  owner: string;
  app: string;
  display_name: string;
  display_name_auto: number;
  source_kind: string;
  source_json: string;
  transport: string | null;
  environment: string;
  environments_enabled: number;
  environments_source: string;
  features_folder_json: string;
  root_path: string;
  created_at: string;
  last_sync_json: string | null;
  stats_json: string | null;
  context_folder: string | null;
  needs_full_stage: number;
  push_on_save: number | null;
}

/** The columns that stay as they were inserted. */
const FIXED_COLUMNS = ["id", "root_path", "created_at"];

export type WorkspaceStore = ReturnType<typeof createWorkspaceStore>;

export function createWorkspaceStore({ raw }: Pick<AppDatabase, "raw">) {
  function all(): StoredWorkspace[] {
    // The id settles the order of workspaces created at the same moment, so the list comes out the
    // same each time.
    return raw
      .prepare<[], WorkspaceRow>("SELECT * FROM workspaces ORDER BY created_at, id")
      .all()
      .map(fromRow);
  }

  function get(id: string): StoredWorkspace | null {
    const row = raw
      .prepare<[string], WorkspaceRow>("SELECT * FROM workspaces WHERE id = ?")
      .get(id);
    return row ? fromRow(row) : null;
  }

  // Finds at most one, since root_path is unique. The text must match exactly: the path isn't
  // normalized here.
  function byRoot(rootPath: string): StoredWorkspace | null {
    const row = raw
      .prepare<[string], WorkspaceRow>("SELECT * FROM workspaces WHERE root_path = ?")
      .get(rootPath);
    return row ? fromRow(row) : null;
  }

  // Columns and placeholders come from the same keys, for example id and :id, so they can't get
  // out of step. An id or root path that is already taken makes the insert throw.
  function insert(workspace: StoredWorkspace): void {
    const row = toRow(workspace);
    const columns = Object.keys(row);
    const values = columns.map((column) => `:${column}`);
    raw
      .prepare(`INSERT INTO workspaces (${columns.join(", ")}) VALUES (${values.join(", ")})`)
      .run(row);
  }

  // Writes the whole record except the fixed columns, so a stale copy would overwrite newer
  // values. The id is left out of SET but still bound for WHERE. An id without a row changes
  // nothing and raises no error.
  function update(workspace: StoredWorkspace): void {
    const row = toRow(workspace);
    const changes = Object.keys(row)
      .filter((column) => !FIXED_COLUMNS.includes(column))
      .map((column) => `${column} = :${column}`);
    raw.prepare(`UPDATE workspaces SET ${changes.join(", ")} WHERE id = :id`).run(row);
  }

  function remove(id: string): void {
    raw.prepare("DELETE FROM workspaces WHERE id = ?").run(id);
  }

  return { all, get, byRoot, insert, update, remove };
}

/**
 * A null push_on_save leaves the pushOnSave key out altogether, as spreading false adds nothing.
 * So "not chosen" stays distinct from a stored 0, which gives false.
 */
export function fromRow(row: WorkspaceRow): StoredWorkspace {
  return {
    id: row.id,
    app: { dc: row.dc as StoredWorkspace["app"]["dc"], owner: row.owner, app: row.app },
    displayName: row.display_name,
    source: JSON.parse(row.source_json),
    transport: row.transport as StoredWorkspace["transport"],
    environment: row.environment as StoredWorkspace["environment"],
    environmentsEnabled: row.environments_enabled === 1,
    environmentsSource: row.environments_source as StoredWorkspace["environmentsSource"],
    featuresFolder: JSON.parse(row.features_folder_json),
    rootPath: row.root_path,
    createdAt: row.created_at,
    lastSync: parsedOrNull(row.last_sync_json),
    stats: parsedOrNull(row.stats_json),
    contextFolder: row.context_folder,
    ...(row.push_on_save !== null && { pushOnSave: row.push_on_save === 1 }),
    displayNameAuto: row.display_name_auto === 1,
    needsFullStage: row.needs_full_stage === 1,
  };
}

/**
 * source_kind repeats what source_json holds, so that SQL can select by it, as the version 2
 * migration does. A pushOnSave of undefined becomes null, false becomes 0 and true 1.
 */
function toRow(workspace: StoredWorkspace): WorkspaceRow {
  const { app, lastSync, stats, pushOnSave } = workspace;
  return {
    id: workspace.id,
    dc: app.dc,
    owner: app.owner,
    app: app.app,
    display_name: workspace.displayName,
    display_name_auto: Number(workspace.displayNameAuto),
    source_kind: workspace.source.kind,
    source_json: JSON.stringify(workspace.source),
    transport: workspace.transport,
    environment: workspace.environment,
    environments_enabled: Number(workspace.environmentsEnabled),
    environments_source: workspace.environmentsSource,
    features_folder_json: JSON.stringify(workspace.featuresFolder),
    root_path: workspace.rootPath,
    created_at: workspace.createdAt,
    last_sync_json: lastSync && JSON.stringify(lastSync),
    stats_json: stats && JSON.stringify(stats),
    context_folder: workspace.contextFolder,
    needs_full_stage: Number(workspace.needsFullStage),
    push_on_save: pushOnSave === undefined ? null : Number(pushOnSave),
  };
}

function parsedOrNull(json: string | null) {
  return json === null ? null : JSON.parse(json);
}

/** What leaves the main process: the record without its bookkeeping. */
export function toPublic(workspace: StoredWorkspace): Workspace {
  // Private fields are left out by name, so a field newly added to StoredWorkspace goes out with
  // the rest unless it is listed here. The copy is shallow: nested objects are shared with the
  // argument.
  const { displayNameAuto: _auto, needsFullStage: _stage, ...rest } = workspace;
  return rest;
}
