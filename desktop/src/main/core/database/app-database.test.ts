/*
 * Tests the database wrapper against real SQLite files in a temporary folder: file setup,
 * migrations, transactions, damage and the recovering state. Databases opened through the helper
 * are closed after each test. The damage tests write a healthy file, close it, overwrite some of
 * its pages and open it again, in that order.
 */
import { closeSync, mkdtempSync, openSync, rmSync, statSync, writeSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AppDatabase, openDatabase } from "./app-database.ts";
import { isCorruptionError } from "./corruption.ts";

let folder = "";
let path = "";
const open: AppDatabase[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "torvel-db-"));
  path = join(folder, "torvel.db");
});
afterEach(() => {
  // Closing comes before removing the folder, since Windows refuses to delete a file that is open.
  // `splice(0)` also empties the list for the next test.
  for (const database of open.splice(0)) database.close();
  rmSync(folder, { recursive: true, force: true });
});

function opened(...args: Parameters<typeof openDatabase>): AppDatabase {
  const database = openDatabase(...args);
  open.push(database);
  return database;
}

/**
 * Leaves out the wrapper's own two tables, so an empty list means that no migration has made a
 * table.
 */
const tables = (database: AppDatabase) =>
  database.raw
    .prepare(
      "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT IN ('kv', '_migrations')",
    )
    .pluck()
    .all();

test("a fresh file is private, logs ahead and keeps foreign keys", () => {
  const { raw } = opened(path);
  expect(raw.pragma("journal_mode", { simple: true })).toBe("wal");
  expect(raw.pragma("foreign_keys", { simple: true })).toBe(1);
  expect(raw.pragma("synchronous", { simple: true })).toBe(1);
  // Windows has no such permission bits to compare.
  if (process.platform === "win32") return;
  for (const file of [path, `${path}-wal`]) expect(statSync(file).mode & 0o777).toBe(0o600);
});

test("migrations run once, in order, and stop at the first that fails", () => {
  const database = opened(path);
  // Version 3 stands first on purpose: run as listed, it would alter a table that does not exist
  // yet.
  const migrations = [
    { version: 3, sql: "ALTER TABLE a ADD COLUMN third" },
    { version: 1, sql: "CREATE TABLE a (first)" },
    { version: 2, sql: "ALTER TABLE a ADD COLUMN second" },
  ];
  database.migrate("one", migrations);
  // Running version 1 a second time would fail because the table exists, so this call shows that
  // versions already applied are skipped. The gap before version 5 is allowed.
  database.migrate("one", [...migrations, { version: 5, sql: "CREATE TABLE b (x)" }]);
  expect(database.raw.pragma("table_info(a)")).toMatchObject([
    { name: "first" },
    { name: "second" },
    { name: "third" },
  ]);

  // The first statement of version 1 succeeds and the second fails, because "a" exists. Neither
  // "c" nor "d" may remain: a migration is undone as a whole, and later ones are not tried.
  const broken = [
    { version: 1, sql: "CREATE TABLE c (x); CREATE TABLE a (x)" },
    { version: 2, sql: "CREATE TABLE d (x)" },
  ];
  expect(() => database.migrate("two", broken)).toThrow("already exists");
  expect(tables(database)).toEqual(["a", "b"]);
  // Version 1 can run now because its failure was not recorded. That "one" has a version 1 too
  // does not matter, since versions are counted per name.
  database.migrate("two", [{ version: 1, sql: "CREATE TABLE c (x)" }]);
  expect(tables(database)).toEqual(["a", "b", "c"]);
});

test("a refused inner transaction leaves the outer one alone", () => {
  const database = opened(":memory:");
  database.tx(() => {
    database.kvSet("outer", { kept: [1, null] });
    // The inner call is refused before its callback runs. The error is caught here, inside the
    // outer callback, so the outer transaction still commits.
    expect(() => database.tx(() => database.kvSet("inner", 1))).toThrow("within a transaction");
  });
  expect(database.kvGet("outer")).toEqual({ kept: [1, null] });
  expect(database.kvGet("inner")).toBeUndefined();

  expect(() =>
    database.tx(() => {
      database.kvSet("outer", 2);
      throw new Error("changed my mind");
    }),
  ).toThrow("changed my mind");
  expect(database.kvGet("outer")).toEqual({ kept: [1, null] });
});

test("damage is reported once, whichever way it is met", () => {
  const first = openDatabase(path);
  first.raw.exec("CREATE TABLE t (x)");
  const insert = first.raw.prepare("INSERT INTO t VALUES (?)");
  first.tx(() => {
    for (let row = 0; row < 2000; row++) insert.run("x".repeat(200));
  });
  // Closing moves the write-ahead log into the main file. Otherwise the pages could be read from
  // the log and the damage below would go unnoticed.
  first.close();
  const file = openSync(path, "r+");
  // The rows hold about 400 kB. The damage starts at byte 20,480 and covers 200,000 bytes, so the
  // first five pages, with the schema, stay whole and the file still opens.
  writeSync(file, Buffer.alloc(200_000, 7), 0, 200_000, 5 * 4096);
  closeSync(file);

  const ways: Record<string, (database: AppDatabase) => unknown> = {
    all: ({ raw }) => raw.prepare("SELECT * FROM t").all(),
    iterate: ({ raw }) => [...raw.prepare("SELECT * FROM t").iterate()],
    exec: ({ raw }) => raw.exec("SELECT sum(length(x)) FROM t; CREATE TABLE u AS SELECT * FROM t"),
    tx: (database) => database.tx(() => database.raw.prepare("DELETE FROM t").run()),
  };
  for (const [way, read] of Object.entries(ways)) {
    const onCorrupt = vi.fn();
    const database = opened(path, { onCorrupt });
    // An ordinary SQL error must not count as damage.
    expect(() => database.raw.prepare("SELECT * FROM absent"), way).toThrow("no such table");
    expect(onCorrupt, way).not.toHaveBeenCalled();
    expect(() => read(database), way).toThrow("malformed");
    // The second failure still throws, but the handler has had its one call.
    expect(() => read(database), way).toThrow("malformed");
    expect(onCorrupt, way).toHaveBeenCalledTimes(1);
  }
});

test("the lookup that shows the damage fails; only later ones find nothing", () => {
  const first = openDatabase(path);
  first.kvSet("a", 1);
  first.close();
  const file = openSync(path, "r+");
  // The pages of the values and of their index.
  writeSync(file, Buffer.alloc(2 * 4096, 7), 0, 2 * 4096, 3 * 4096);
  closeSync(file);

  // The handler changes the state during the failing lookup. That lookup throws all the same; the
  // next one starts in the recovering state and finds nothing.
  const database = opened(path, {
    onCorrupt: () => void (database.health.state = "recovering"),
  });
  expect(() => database.kvGet("a")).toThrow("malformed");
  expect(database.kvGet("a")).toBeUndefined();
});

test("while recovering, nothing is written and reading goes on", () => {
  const database = opened(path);
  database.kvSet("a", 1);
  Object.assign(database.health, { state: "recovering", error: "torn" });

  const refusal = expect.objectContaining({ code: "db_recovering" });
  expect(() => database.kvSet("a", 2)).toThrow(refusal);
  expect(() => database.tx(() => {})).toThrow(refusal);
  // Unlike a write, a migration does not throw while recovering. It is skipped, and the table is
  // never made.
  database.migrate("x", [{ version: 1, sql: "CREATE TABLE never (x)" }]);
  expect(tables(database)).toEqual([]);
  expect(database.kvGet("a")).toBe(1);

  // This second handle has its own health, so the "torn" set by hand on the first does not appear
  // in it. Being read-only is enough to put it in the recovering state.
  const view = opened(path, { readOnly: true });
  expect(view.health).toEqual({ state: "recovering", error: null, readOnly: true });
  expect(view.kvGet("a")).toBe(1);
});

// SQLite keeps the primary code in the low byte, so 26 | (3 << 8), which is 794, still counts as
// 26. The text "malformed" alone is not enough: bad JSON with an ordinary error code is no damage.
test.each([
  [true, { code: 11 }],
  [true, { code: 26 | (3 << 8) }],
  [true, { code: "SQLITE_CORRUPT_VTAB", message: "x" }],
  [true, new Error("database disk image is malformed")],
  [true, new Error("file is not a database")],
  [false, { code: "SQLITE_CONSTRAINT", message: "UNIQUE constraint failed" }],
  [false, { code: "SQLITE_ERROR", message: "malformed JSON" }],
  [false, undefined],
])("corruption %s: %o", (expected, failure) => {
  expect(isCorruptionError(failure)).toBe(expected);
});
