/*
 * Plays restores and database damage through on real files, with a fresh temporary folder for each
 * test. Helpers build the state that a killed process leaves behind, stage a restore as the
 * running program would, and start again on the same path. A crash is simulated by throwing from
 * the onStep hook at a named step, after which a second start has to finish or undo the work. The
 * values "saved" and "live" tell which database came out on top. Later tests cover damage found at
 * the start or while running, untrusted markers and refused backups.
 */
import {
  appendFileSync,
  copyFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createLogger } from "../logger.ts";
import { type AppDatabase, onDbHealthChange, openDatabase } from "./app-database.ts";
import { backupHealthyDb, createBackup, listBackups } from "./backups.ts";
import { openAppDatabase } from "./open-app-database.ts";
import { dbDiagnostics, dbRecoveryStatus } from "./recovery-status.ts";
import { restoreFromBackup } from "./restore-staging.ts";
import { SimulatedCrash } from "./simulated-crash.ts";

const log = createLogger("test", "error", () => {});
let dbPath = "";
let markerPath = "";
/**
 * Databases to be closed before their folder is deleted. Some tests close theirs earlier, so close
 * has to bear a second call.
 */
const opened: AppDatabase[] = [];

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), "torvel-restore-"));
  dbPath = join(folder, "torvel.db");
  markerPath = `${dbPath}.restore-pending.json`;
  onTestFinished(() => {
    // splice(0) empties the shared list while handing over its entries, so the next test begins
    // with none.
    for (const database of opened.splice(0)) database.close();
    rmSync(folder, { recursive: true, force: true });
  });
});

function start(crashAfter?: string): AppDatabase {
  const database = openAppDatabase(dbPath, log, crashing(crashAfter));
  // Not reached when a simulated crash throws out of the opening, so there is then nothing to
  // close.
  opened.push(database);
  return database;
}

const crashing = (after: string | undefined) => ({
  onStep(label: string) {
    // Without a label nothing is thrown, because no step is called undefined.
    if (label === after) throw new SimulatedCrash(label);
  },
});

/** Leaves the files of a process that was killed: the newest value stands in the log alone. */
function leaveKilled(value: string): void {
  const elsewhere = mkdtempSync(join(tmpdir(), "torvel-killed-"));
  const path = join(elsewhere, "torvel.db");
  const database = openDatabase(path);
  database.kvSet("value", "older");
  // Writes "older" into the main file and empties the log, so the value set next stands in the log
  // alone. A restore that loses the log would then show "older".
  database.raw.pragma("wal_checkpoint(TRUNCATE)");
  database.kvSet("value", value);
  // Copied while the database is open: closing the last connection would normally move the log
  // into the main file and delete it.
  for (const suffix of ["", "-wal"]) copyFileSync(path + suffix, dbPath + suffix);
  database.close();
  rmSync(elsewhere, { recursive: true });
}

/** A backup that says "saved" beside a killed database that says "live". */
function createSaved(): string {
  leaveKilled("saved");
  // The backup is taken before the live files are overwritten, so it holds "saved" together with
  // its log.
  const { id } = createBackup(dbPath, "pre-restore");
  leaveKilled("live");
  return id;
}

/** Stages as a running Torvel does, and is then killed: the log stays. */
function stage(id: string, crashAfter?: string) {
  const standIn = openDatabase(":memory:", { standsFor: dbPath });
  try {
    return restoreFromBackup(standIn, id, log, crashing(crashAfter));
  } finally {
    standIn.close();
  }
}

const overwritePages = () => {
  const file = readFileSync(dbPath);
  // Everything after the first 4096 bytes is overwritten. The file header survives, so the file
  // can still be opened, though not used as sound.
  writeFileSync(dbPath, file.fill(7, 4096, file.length));
};

// The marker is the turning point: a crash at any step before it leaves "live", one right after it
// leads to "saved".
test.each([
  ["restore:copy-checked", "live"],
  ["restore:image-verified", "live"],
  ["restore:safety-backup", "live"],
  ["restore:marker", "saved"],
])("after a crash at %s the next start finds the value %s", (label, value) => {
  const id = createSaved();
  expect(() => stage(id, label)).toThrow(SimulatedCrash);
  expect(start().kvGet("value")).toBe(value);
  const leftOver = readdirSync(join(dirname(dbPath), "torvel-db-backups"));
  // Staging folders begin with a dot, so none may be left, whether the restore was dropped or
  // finished.
  expect(leftOver.filter((name) => name.startsWith("."))).toEqual([]);
});

/**
 * In the order in which swapIn reports them. There is no step for -shm because leaveKilled doesn't
 * copy one.
 */
const SWAP_STEPS = [
  "swap:originals-recorded",
  "swap:moved:torvel.db",
  "swap:moved:torvel.db-wal",
  "swap:marker-moved",
  "swap:installed",
  "swap:before-clear",
  "swap:cleared",
];
test.each(SWAP_STEPS)("a swap that crashed at %s is finished, and loses nothing", (label) => {
  const { safetyBackupId } = stage(createSaved());
  expect(() => start(label)).toThrow(SimulatedCrash);
  const database = start();
  expect(database.health.state).toBe("ok");
  expect(database.kvGet("value")).toBe("saved");
  expect(existsSync(markerPath)).toBe(false);
  expect(existsSync(`${markerPath}.applied`)).toBe(true);

  database.close();
  // Restoring the safety backup must bring back "live", which stood in the log alone, so this also
  // proves that the log was saved.
  stage(safetyBackupId);
  expect(start().kvGet("value")).toBe("live");
});

// Without a crash the image is spoilt before the swap begins; the other two cases leave one file,
// or both, to be moved back.
test.each([undefined, "swap:moved:torvel.db", "swap:marker-moved"])(
  "a spoilt image brings the old database back, also after a crash at %s",
  (label) => {
    stage(createSaved());
    if (label !== undefined) expect(() => start(label)).toThrow(SimulatedCrash);
    const { stagingDir } = JSON.parse(readFileSync(markerPath, "utf8"));
    // One extra byte changes the digest, so requireImage fails and undo takes over.
    appendFileSync(join(stagingDir, "torvel.db"), "x");
    const database = start();
    expect(database.health.state).toBe("ok");
    expect(database.kvGet("value")).toBe("live");
    expect(existsSync(`${markerPath}.failed`)).toBe(true);
  },
);

test("a damaged database is kept, shown as far as it goes, and replaced by a backup", async () => {
  const healthy = start();
  healthy.kvSet("value", "saved");
  healthy.migrate("test", [{ version: 1, sql: "CREATE TABLE t (x)" }]);
  const backup = await backupHealthyDb(healthy, log);
  healthy.close();
  overwritePages();
  const damagedBytes = readFileSync(dbPath);

  const database = start();
  expect(database.health).toMatchObject({ state: "recovering", readOnly: true });
  expect(() => database.kvSet("value", 1)).toThrow(
    expect.objectContaining({ code: "db_recovering" }),
  );
  const status = dbRecoveryStatus(database);
  // The start itself has backed up the damaged file, hence the "corrupt" entry ahead of the
  // "healthy" one.
  expect(status.backups.map(({ kind }) => kind)).toEqual(["corrupt", "healthy"]);
  expect(status.pendingRestore).toBeNull();
  const text = dbDiagnostics(database, { version: "1.2.3", shell: "", engine: "140" });
  expect(text).toContain("Torvel 1.2.3");
  expect(text).toMatch(/Database state: recovering \(damaged file open read-only\)/);
  expect(text).toContain(backup?.id);
  // Opening, reporting and checking must not have changed a byte of the damaged file.
  expect(readFileSync(dbPath)).toEqual(damagedBytes);

  restoreFromBackup(database, backup?.id ?? "", log);
  expect(dbRecoveryStatus(database).pendingRestore).toEqual({ backupId: backup?.id });
  database.close();
  const restored = start();
  expect(restored.health.state).toBe("ok");
  expect(restored.kvGet("value")).toBe("saved");
});

test("one raw backup can be restored again and again", () => {
  const id = createSaved();
  // The second round shows that the first restore left the backup's own files as they were: the
  // checks and the compacting work on a copy.
  for (let round = 0; round < 2; round++) {
    stage(id);
    const database = start();
    expect(database.kvGet("value")).toBe("saved");
    database.kvSet("value", "changed");
    database.close();
  }
});

test("a file that is no database gives way to an empty stand-in", () => {
  // These 6000 bytes have no SQLite header, so the file can't be opened even for reading.
  writeFileSync(dbPath, "no database ".repeat(500));
  const database = start();
  expect(database.path).toBe(":memory:");
  expect(database.health).toMatchObject({ state: "recovering", readOnly: false });
  expect(database.kvGet("value")).toBeUndefined();
  expect(() => database.tx(() => {})).toThrow("recovering its database");
  // The status names the real file, although the open database is in memory.
  expect(dbRecoveryStatus(database).dbPath).toBe(dbPath);
  expect(listBackups(dbPath)).toMatchObject([{ kind: "corrupt" }]);
});

test("the log of a lost database is left alone", () => {
  leaveKilled("live");
  // SQLite takes a file of zero length for a new, empty database and may discard the log beside
  // it, which here holds the only copy of the value.
  writeFileSync(dbPath, "");
  const logBytes = readFileSync(`${dbPath}-wal`);
  expect(start().health.error).toContain("write-ahead log holds data");
  expect(readFileSync(`${dbPath}-wal`)).toEqual(logBytes);
});

test("damage that shows while running ends the writing and is announced", () => {
  const database = start();
  database.raw.exec("CREATE TABLE t (x)");
  database.tx(() => {
    const insert = database.raw.prepare("INSERT INTO t VALUES (?)");
    // 2000 rows of 200 characters make some 400,000 bytes, more than the 204,800 up to which the
    // file is overwritten below.
    for (let row = 0; row < 2000; row++) insert.run("x".repeat(200));
  });
  database.raw.pragma("wal_checkpoint(TRUNCATE)");
  // Together with the checkpoint this makes the query read the overwritten file, not the log or
  // pages kept in memory.
  database.raw.pragma("cache_size = 0");
  const heard = vi.fn();
  // Registered first, so that its exception would keep the second listener from hearing anything
  // if it weren't caught.
  onDbHealthChange(database, () => {
    throw new Error("a listener's own trouble");
  });
  onDbHealthChange(database, heard);
  const file = readFileSync(dbPath);
  writeFileSync(dbPath, file.fill(7, 5 * 4096, 50 * 4096));

  expect(() => database.raw.prepare("SELECT * FROM t").all()).toThrow("malformed");
  expect(heard).toHaveBeenCalledTimes(1);
  expect(database.health).toMatchObject({ state: "recovering", readOnly: true });
  expect(() => database.raw.exec("DELETE FROM kv")).toThrow("readonly");
  expect(listBackups(dbPath)).toMatchObject([{ kind: "corrupt" }]);
});

test("a marker that can't be trusted changes no file", () => {
  const id = createSaved();
  stage(id);
  const marker = JSON.parse(readFileSync(markerPath, "utf8"));
  const before = readFileSync(dbPath);
  // Each change breaks a different rule of isMarker: the form of the safety backup's id, the place
  // of the staging folder, and the plain name of the image.
  for (const change of [
    { safetyBackupId: "../../elsewhere" },
    { stagingDir: join(dirname(dbPath), ".restore-1") },
    { image: { ...marker.image, name: "../torvel.db" } },
  ]) {
    writeFileSync(markerPath, JSON.stringify({ ...marker, ...change }));
    const database = start();
    expect(database.health.error).toContain("could not be finished or undone");
    expect(dbRecoveryStatus(database).pendingRestore).toEqual({ backupId: "unknown" });
    expect(() => stage(id)).toThrow("already pending and cannot be read");
  }
  expect(readFileSync(dbPath)).toEqual(before);

  // Torn text differs from an untrusted marker: with the live files still in place, no swap has
  // begun, so a new restore may replace it.
  writeFileSync(markerPath, "{ torn");
  expect(stage(id).restartRequired).toBe(true);
});

test("what would not bring data back is refused", () => {
  const id = createSaved();
  const folder = join(dirname(dbPath), "torvel-db-backups", id);
  const refusal = (id: string) => {
    try {
      return stage(id);
    } catch (error) {
      return (error as Error).message;
    }
  };
  // "gone" is a well-formed id without a folder, while the other two fail the pattern; all get the
  // same answer.
  for (const id of ["gone", "../torvel-db-backups", ""]) {
    expect(refusal(id)).toBe("That backup does not exist");
  }
  const path = join(folder, "torvel.db");
  const sound = readFileSync(path);
  // Bytes 100 to 199 change and the length stays, so the checksum alone can tell. The damage below
  // adds to this: first a wrong size, then no manifest.
  writeFileSync(path, Buffer.from(sound).fill(7, 100, 200));
  expect(refusal(id)).toMatch(/^That backup is damaged \(.*checksum\)/);
  appendFileSync(path, "x");
  expect(refusal(id)).toMatch(/^That backup is incomplete \(/);
  rmSync(join(folder, "meta.json"));
  expect(refusal(id)).toMatch(/no readable manifest/);
  // None of the refusals may leave a marker, or the next start would try to restore.
  expect(existsSync(markerPath)).toBe(false);

  const empty = openDatabase(dbPath);
  // Dropping both tables leaves a valid file with an empty schema, which passes the file check and
  // is stopped by holdsData.
  empty.raw.exec("DROP TABLE kv; DROP TABLE _migrations");
  empty.close();
  const { id: emptyId } = createBackup(dbPath, "corrupt");
  expect(refusal(emptyId)).toBe("That backup holds no data and cannot be restored");
});
