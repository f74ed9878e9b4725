/*
 * Checks how the index opens, using real SQLite files in a temporary folder: when stored rows
 * survive a second opening, when they are dropped, and what becomes of damaged files and symbolic
 * links. Each test gets a new folder and path. `reopen` holds the course that the version tests
 * share: create, store one file row and one fact, change something, close and open again. The
 * other tests cover the handle for reading, facts that don't parse and the escaping for LIKE.
 */
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { getMeta, likeEscape, openIndexForRead, openIndexForWrite, setMeta } from "./schema.ts";

let folder = "";
let path = "";
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "torvel-index-"));
  // The folder `deep` doesn't exist yet, so opening for writing has to create it.
  path = join(folder, "deep", "index.sqlite");
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

function reopen(change: (db: ReturnType<typeof openIndexForWrite>["db"]) => void) {
  const first = openIndexForWrite(path);
  expect(first.fresh).toBe(true);
  first.db.exec("INSERT INTO files (path) VALUES ('mirror/a')");
  setMeta(first.db, "stats", { functions: 1 });
  change(first.db);
  first.db.close();
  const { db, fresh } = openIndexForWrite(path);
  const files = db.prepare("SELECT count(*) FROM files").pluck().get();
  const found = { fresh, files, stats: getMeta(db, "stats") };
  db.close();
  return found;
}

test("an index of this version stays", () => {
  expect(reopen(() => {})).toEqual({ fresh: false, files: 1, stats: { functions: 1 } });
});

test("an index of another version is emptied", () => {
  // Version 2 is defined but isn't the current 1, so all tables are dropped, `meta` with its stats
  // included.
  const found = reopen((db) => setMeta(db, "schemaVersion", 2));
  expect(found).toEqual({ fresh: true, files: 0, stats: undefined });
});

test("an index without a version keeps its rows until they are written anew", () => {
  // An undefined version makes the index fresh but skips the drop, so the row in `files` survives.
  const found = reopen((db) => db.exec("DELETE FROM meta WHERE key = 'schemaVersion'"));
  expect(found).toMatchObject({ fresh: true, files: 1 });
});

test("a damaged file is no obstacle", () => {
  openIndexForWrite(path).db.close();
  // These bytes lack SQLite's header, so the first attempt fails as damaged and the second starts
  // from no file.
  writeFileSync(path, "x".repeat(8192));
  const { db, fresh } = openIndexForWrite(path);
  expect(fresh).toBe(true);
  db.close();
});

test.skipIf(process.platform === "win32")("a link in its place leads nowhere", () => {
  const mine = join(folder, "mine");
  for (const ending of ["", "-wal", "-shm"]) {
    openIndexForWrite(path).db.close();
    writeFileSync(mine, "");
    rmSync(path + ending, { force: true });
    symlinkSync(mine, path + ending);
    expect(() => openIndexForRead(path)).toThrow("is a link");
    openIndexForWrite(path).db.close();
    // Only the link was removed: nothing was written through it into its target.
    expect(readFileSync(mine, "utf8")).toBe("");
  }
});

test("readers can't write, and take a broken fact for none", () => {
  const { db } = openIndexForWrite(path);
  db.exec("INSERT INTO meta VALUES ('broken', '{')");
  db.close();
  const reader = openIndexForRead(path);
  expect(getMeta(reader, "broken")).toBeUndefined();
  expect(() => setMeta(reader, "a", 1)).toThrow("readonly");
  reader.close();
});

test("a name is no pattern", () => {
  // The backslash is escaped too, or it would itself escape the letter after it.
  expect(likeEscape("a_b%c\\d")).toBe("a\\_b\\%c\\\\d");
});
