/*
 * Runs the backup functions and the file check against real SQLite files in throwaway folders.
 * Each test builds its own database through one helper, then lists copies, spoils them on disk or
 * damages the database itself, and compares the verdict. Where ids and order matter the time is
 * passed in, so folder names can be foretold to the letter. The tests of raw copies keep the
 * connection open, because SQLite removes the write-ahead log when the last connection closes.
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createLogger } from "../logger.ts";
import { openDatabase } from "./app-database.ts";
import { backupHealthyDb, createBackup, listBackups } from "./backups.ts";
import { checkDbFile } from "./file-check.ts";

const log = createLogger("test", "error", () => {});
const NOON = new Date("2026-03-01T12:00:00.000Z");
const HOUR_MS = 60 * 60_000;

/**
 * The row just written still sits in `torvel.db-wal`, which raw copies are expected to contain.
 * The cleanup runs after a failed test too, and closes first because Windows won't delete open
 * files.
 */
function createDatabase() {
  const folder = mkdtempSync(join(tmpdir(), "torvel-backups-"));
  const dbPath = join(folder, "torvel.db");
  const database = openDatabase(dbPath);
  database.kvSet("greeting", "hello");
  onTestFinished(() => {
    database.close();
    rmSync(folder, { recursive: true, force: true });
  });
  return { database, dbPath, backups: join(folder, "torvel-db-backups") };
}

const idsOf = (dbPath: string) => listBackups(dbPath).map(({ id }) => id);

test("raw copies hold the log too, are private and never overwrite each other", () => {
  const { dbPath, backups } = createDatabase();
  // One note for three rules: the line break is folded, the password scrubbed, and the 400 letters
  // push the text past the limit of 300.
  const note = `damaged\n  password="hunter22" ${"x".repeat(400)}`;
  const first = createBackup(dbPath, "corrupt", { now: NOON, note });
  createBackup(dbPath, "corrupt", { now: NOON });
  createBackup(dbPath, "pre-restore", { now: NOON });
  // All three share one time, so the id decides, in descending order: "p" sorts after "2", and the
  // longer `-2` name after its own beginning.
  expect(idsOf(dbPath)).toEqual([
    "pre-restore-20260301T120000000Z",
    "20260301T120000000Z-2",
    "20260301T120000000Z",
  ]);
  const folder = join(backups, first.id);
  expect(readdirSync(folder).sort()).toEqual(["meta.json", "torvel.db", "torvel.db-wal"]);
  const meta = JSON.parse(readFileSync(join(folder, "meta.json"), "utf8"));
  expect(meta.note).toHaveLength(300);
  expect(meta.note).not.toContain("hunter22");
  // Windows doesn't keep these permission bits.
  if (process.platform === "win32") return;
  expect(statSync(folder).mode & 0o777).toBe(0o700);
  expect(statSync(join(folder, "torvel.db")).mode & 0o777).toBe(0o600);
});

test("a healthy copy is made once a day, and the newest three stay", async () => {
  const { database, dbPath, backups } = createDatabase();
  const made: (string | undefined)[] = [];
  // At 23 hours the last copy is too young; at exactly 24 it no longer is. The fourth copy, at 72
  // hours, pushes out the first.
  for (const hours of [0, 23, 24, 48, 72]) {
    const now = new Date(NOON.getTime() + hours * HOUR_MS);
    made.push((await backupHealthyDb(database, log, { now }))?.id);
  }
  expect(made).toEqual([
    "healthy-20260301T120000000Z",
    undefined,
    "healthy-20260302T120000000Z",
    "healthy-20260303T120000000Z",
    "healthy-20260304T120000000Z",
  ]);
  expect(idsOf(dbPath)).toEqual(made.slice(2).reverse());
  const newest = join(backups, made[4] ?? "");
  // Listed before the copy is opened, since opening it in WAL mode can put more files beside it.
  expect(readdirSync(newest).sort()).toEqual(["meta.json", "torvel.db"]);
  const copy = openDatabase(join(newest, "torvel.db"));
  expect(copy.kvGet("greeting")).toBe("hello");
  copy.close();
  // The clock had been ahead.
  expect(await backupHealthyDb(database, log, { now: NOON })).toMatchObject({ id: made[0] });
});

test("a copy that fails leaves nothing and is only logged", async () => {
  const { database, dbPath, backups } = createDatabase();
  const warn = vi.spyOn(log, "warn");
  database.close();
  // The handle's health still says "ok", so the attempt gets past the early return and fails while
  // copying.
  writeFileSync(dbPath, "no database ".repeat(100));
  expect(await backupHealthyDb(database, log)).toBeNull();
  expect(warn).toHaveBeenCalledWith("could not write the rolling database backup", {
    error: expect.stringContaining("not a database"),
  });
  // The backups folder itself exists, which shows that a draft had been begun and was removed.
  expect(readdirSync(backups)).toEqual([]);
});

const META = (change: (meta: { files: Record<string, unknown>[] }) => void) => (folder: string) => {
  const path = join(folder, "meta.json");
  const meta = JSON.parse(readFileSync(path, "utf8"));
  change(meta);
  writeFileSync(path, JSON.stringify(meta));
};
test.each<[string | undefined, (folder: string) => void]>([
  [undefined, () => {}],
  ["its manifest is missing or unreadable", (folder) => rmSync(join(folder, "meta.json"))],
  ["its metadata is damaged", META((meta) => (meta.files = {} as never))],
  ["its metadata is damaged", META((meta) => (meta.files[0]!["name"] = "../torvel.db"))],
  ["its torvel.db-wal file is missing", (folder) => rmSync(join(folder, "torvel.db-wal"))],
  ["its torvel.db file is incomplete", (folder) => appendFileSync(join(folder, "torvel.db"), "x")],
  [
    "its torvel.db file does not match its recorded checksum",
    (folder) => {
      // Ten bytes change and the size stays, so only the digest can tell.
      const path = join(folder, "torvel.db");
      writeFileSync(path, readFileSync(path).fill(7, 100, 110));
    },
  ],
  ["it holds an unlisted torvel.db-wal file", META((meta) => meta.files.pop())],
])("a backup is unusable when %s", (reason, spoil) => {
  const { dbPath, backups } = createDatabase();
  const { id } = createBackup(dbPath, "pre-restore");
  // This listing also caches the digests, so the next one must notice that a file has changed
  // since.
  expect(listBackups(dbPath)).toHaveLength(1);
  spoil(join(backups, id));
  const [listed] = listBackups(dbPath, { includeUnusable: true });
  expect(listed).toMatchObject({ id, kind: "pre-restore" });
  expect(listed?.unusable).toBe(reason);
  expect(listBackups(dbPath)).toHaveLength(reason === undefined ? 1 : 0);
});

test("a backup without digests is judged by its sizes", () => {
  const { dbPath, backups } = createDatabase();
  const { id } = createBackup(dbPath, "corrupt");
  META((meta) => meta.files.forEach((file) => delete file["sha256"]))(join(backups, id));
  expect(listBackups(dbPath)).toMatchObject([{ id, legacy: true }]);
});

test("a file's check tells damage from what could not be checked", () => {
  const { database, dbPath } = createDatabase();
  expect(checkDbFile(dbPath, { full: true }).verdict).toBe("ok");
  database.close();
  expect(checkDbFile(join(dbPath, "..", "gone.db")).verdict).toBe("unknown");

  writeFileSync(dbPath, "");
  writeFileSync(`${dbPath}-wal`, "the last changes");
  expect(checkDbFile(dbPath)).toMatchObject({
    verdict: "corrupt",
    summary: "the database file is empty but its write-ahead log holds data",
  });
  // The verdict came before SQLite opened anything, so the log is still there.
  expect(existsSync(`${dbPath}-wal`)).toBe(true);
  rmSync(`${dbPath}-wal`);
  writeFileSync(dbPath, "no database ".repeat(100));
  expect(checkDbFile(dbPath).verdict).toBe("corrupt");
  // A folder can't be opened as a database, but that is no sign of damage.
  mkdirSync(`${dbPath}.folder`);
  expect(checkDbFile(`${dbPath}.folder`).verdict).toBe("unknown");
});
