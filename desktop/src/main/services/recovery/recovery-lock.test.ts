/*
 * Runs the lock, the deletion sentinel and the exclusive writes against real files in a temporary
 * folder. The machine is played by a made-up judge with chosen process numbers, boot, start times
 * and uptime, so one test process can act as two owners, 100 and 200. A table checks how a single
 * lock file is judged, and the tests after it follow whole sequences of taking, refusing and
 * releasing. The sentinels held by this process live in a set of the lock module that both judges
 * share, so a test that goes on after a refusal has to release what it took.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createLogger, type LogLevel } from "../../core/logger.ts";
import { writeAtomic, writeIfFree } from "./exclusive-write.ts";
import { startTimeOfProcStat } from "./process-identity.ts";
import {
  DELETING_NAME,
  isBeingDeleted,
  judgeLock,
  LOCK_NAME,
  type LockJudge,
  recoveryLocksHeldUnder,
  takeDeletionSentinel,
  takeLock,
} from "./recovery-lock.ts";

const MINUTE = 60_000;

let root = "";
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "torvel-lock-"));
  // Taking a lock does not create this folder: without it, `takeLock` fails with ENOENT, as the
  // deletion test checks at its end.
  mkdirSync(join(root, ".torvel"));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/** A machine that started an hour ago, on which the processes 100 and 200 run. */
function judgeWith(overrides: Partial<LockJudge> = {}, identity: object = {}): LockJudge {
  return {
    log: createLogger("main", "error", () => {}),
    pid: 100,
    processes: {
      boot: async () => "boot 2",
      start: async (pid) => `start of ${pid}`,
      isAlive: (pid) => pid === 100 || pid === 200,
      ...identity,
    },
    now: Date.now,
    // Decides the two rows that have only a number: with the tolerance of one minute, such a file
    // counts as held up to an age of 61 minutes, so 5 is held and 62 is free.
    uptimeMs: () => 60 * MINUTE,
    ...overrides,
  };
}

/**
 * With neither answer, the judge has to fall back on comparing the file's age with the uptime.
 */
const SILENT = { boot: async () => null, start: async () => null };

/**
 * The age becomes the file's modification time. It matters just where the record names no process
 * or proves nothing about it; the other rows are decided by number, boot or start time, so their
 * age is 0.
 */
const OWNERS: Record<
  string,
  [record: object | string, ageMinutes: number, held: boolean, identity?: object]
> = {
  "a living process": [{ pid: 200, boot: "boot 2", start: "start of 200" }, 0, true],
  "a process that ended": [{ pid: 300, boot: "boot 2", start: "start of 300" }, 0, false],
  "a later process with its number": [{ pid: 200, boot: "boot 2", start: "earlier" }, 0, false],
  "a process before the last restart": [{ pid: 200, boot: "boot 1" }, 0, false],
  "this process itself": [{ pid: 100, boot: "boot 2", start: "start of 100" }, 0, false],
  "a file that is being written": ["", 9, true],
  "a file that nobody finished": ["", 11, false],
  "no more than a number": [{ pid: 200 }, 5, true, SILENT],
  "a number from before the restart": [{ pid: 200 }, 62, false, SILENT],
};

for (const [title, [record, ageMinutes, isHeld, identity]] of Object.entries(OWNERS)) {
  test(`owned by ${title}: ${isHeld ? "held" : "free"}`, async () => {
    const path = join(root, LOCK_NAME);
    writeFileSync(path, typeof record === "string" ? record : JSON.stringify(record));
    // `utimesSync` takes seconds, not milliseconds: an age of 9 minutes sets the time back by 540.
    const modified = Date.now() / 1000 - ageMinutes * 60;
    utimesSync(path, modified, modified);
    // The limit for unreadable files lies between the two empty rows: 9 minutes is still held, 11
    // is free.
    const verdict = await judgeLock(path, judgeWith({}, identity), 10 * MINUTE);
    expect(verdict.isHeld).toBe(isHeld);
  });
}

test("while a workspace is deleted, nobody takes its folders", async () => {
  const recoveryRoot = join(root, ".torvel", "edits", "recovery");
  const folder = join(recoveryRoot, "ws_1");
  const other = judgeWith({ pid: 200 });
  expect(await takeLock(folder, other)).toBe(true);
  expect(await recoveryLocksHeldUnder(recoveryRoot, judgeWith())).toBe(true);
  // A lock with the asker's own number never counts as held, so the same file that stops process
  // 100 does not stop 200.
  expect(await recoveryLocksHeldUnder(recoveryRoot, other)).toBe(false);

  const sentinel = await takeDeletionSentinel(recoveryRoot, judgeWith());
  // The file alone would not refuse this, as it carries the asker's own number. The set of
  // sentinels held in this process does.
  expect(await takeDeletionSentinel(recoveryRoot, judgeWith())).toBeNull();
  expect(await takeLock(join(recoveryRoot, "ws_2"), other)).toBe(false);
  await sentinel?.release();
  expect(await isBeingDeleted(recoveryRoot, other)).toBe(false);
  expect(await takeLock(join(recoveryRoot, "ws_2"), other)).toBe(true);

  // Once the workspace's folder is gone, a late writer must fail and not bring it back.
  rmSync(join(root, ".torvel"), { recursive: true });
  await expect(takeLock(folder, other)).rejects.toThrow("ENOENT");
  expect(existsSync(join(root, ".torvel"))).toBe(false);
});

// The sentinel names process 300, which does not run, so it may be evicted. The claim file beside
// it stands for another process in the middle of that, and blocks the eviction whatever it
// contains.
test("a dead owner's sentinel goes, unless somebody is at it", async () => {
  const warnings: string[] = [];
  const log = createLogger("main", "warn" satisfies LogLevel, (line) =>
    warnings.push(String(line)),
  );
  const path = join(root, ".torvel", DELETING_NAME);
  writeFileSync(path, JSON.stringify({ pid: 300 }));
  writeFileSync(`${path}.claim`, "somebody");
  const recoveryRoot = join(root, ".torvel");
  expect(await takeDeletionSentinel(recoveryRoot, judgeWith({ log }))).toBeNull();
  expect(await takeDeletionSentinel(recoveryRoot, judgeWith({ log }))).toBeNull();
  // Both attempts met the claim, but the warning is given once per claim path.
  expect(warnings).toHaveLength(1);
  rmSync(`${path}.claim`);
  expect(await takeDeletionSentinel(recoveryRoot, judgeWith({ log }))).not.toBeNull();
  expect(existsSync(`${path}.claim`)).toBe(false);
});

test("a new file never takes another's place, with or without hard links", async () => {
  const path = join(root, "a.json");
  // Makes hard links fail as they do across devices, so that the write has to get by without them
  // and must still refuse a name that is taken.
  const linkFile = () => Promise.reject(Object.assign(new Error("no links"), { code: "EXDEV" }));
  await writeAtomic(path, "first", { mode: "new", linkFile });
  await expect(writeAtomic(path, "second", { mode: "new", linkFile })).rejects.toThrow("EEXIST");
  expect(await writeIfFree(path, "second")).toBe(false);
  expect(readFileSync(path, "utf8")).toBe("first");
});

test("a command's name may look like the fields behind it", () => {
  // Each value equals its field's position in the stat line: the process number is field 1, the
  // name in brackets field 2, and the list runs from 3 to 32. The start time is field 22, hence
  // "22". Cutting at the first closing bracket would shift the count, because this name contains
  // brackets and blanks itself.
  const fields = Array.from({ length: 30 }, (_, index) => String(index + 3));
  expect(startTimeOfProcStat(`12 (a) b (c) ${fields.join(" ")}`)).toBe("22");
  expect(startTimeOfProcStat("")).toBeNull();
});
