import Database from "better-sqlite3";

/** The only way to open an SQLite file: on an older Node the driver would crash the process. */
export function openSqlite(path: string, options?: Database.Options): Database.Database {
  if (!(Number(process.versions.napi) >= 10)) {
    throw new Error(
      `Torvel needs Node 24 for its database, and this is Node ${process.versions.node}. ` +
        "Start it through npm (npm start, npm run …, npx …), which brings the right one.",
    );
  }
  return new Database(path, options);
}
