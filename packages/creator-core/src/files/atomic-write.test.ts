/*
 * Checks on a real disk that writes and copies replace a file whole, and that the clean-up takes
 * just what it should. The promise-based and the synchronous writer run through the same tests; a
 * fake `io` stands in for the disk where a write has to fail half-way.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import {
  atomicCopyFileSync,
  atomicWriteFile,
  atomicWriteFileSync,
  cleanupTemps,
  tempNameFor,
} from "./atomic-write.ts";

let folder = "";
// A new folder for each test lets the listings below count exactly what that test left behind.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "torvel-atomic-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const writers = {
  atomicWriteFile,
  // The async wrapper turns a throw into a rejection, so `rejects` works for both writers.
  atomicWriteFileSync: async (...args: Parameters<typeof atomicWriteFileSync>) =>
    atomicWriteFileSync(...args),
};

describe.each(Object.entries(writers))("%s", (_name, write) => {
  test("replaces the content, makes the folder and keeps private files private", async () => {
    const path = join(folder, "deep", "key");
    await write(path, "old");
    // The bytes spell "new". The mode is set on the temporary file and arrives with the rename,
    // whatever mode the old file had.
    await write(path, new Uint8Array([110, 101, 119]), { mode: 0o600 });
    expect(readFileSync(path, "utf8")).toBe("new");
    if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);
  });

  test("a failure leaves no temporary file and the target as it was", async () => {
    mkdirSync(join(folder, "taken"));
    writeFileSync(join(folder, "taken", "inside"), "kept");
    // A folder with content can't be replaced by a file, so this fails at the rename, after the
    // temporary file was written. The next call fails earlier, when opening it.
    await expect(write(join(folder, "taken"), "x")).rejects.toThrow();
    await expect(write(join(folder, "absent", "a"), "x", { mkdir: false })).rejects.toThrow(
      "ENOENT",
    );
    expect(readdirSync(folder)).toEqual(["taken"]);
    expect(readFileSync(join(folder, "taken", "inside"), "utf8")).toBe("kept");
  });
});

test("a write that fails half-way closes and removes its temporary file", async () => {
  const done: string[] = [];
  const step = (name: string) => async () => void done.push(name);
  const io = {
    open: async () => ({
      write: () => Promise.reject(new Error("disk full")),
      sync: step("sync"),
      close: step("close"),
    }),
    rename: step("rename"),
    remove: step("remove"),
    makeFolder: step("makeFolder"),
    syncFolder: step("syncFolder"),
  };
  await expect(atomicWriteFile(join(folder, "a"), "x", { io })).rejects.toThrow("disk full");
  // The inner `finally` closes the file before the outer `catch` removes it; flushing and renaming
  // are never reached.
  expect(done).toEqual(["makeFolder", "close", "remove"]);
});

test("copying a file onto itself keeps its content and sets its mode", () => {
  const path = join(folder, "a.db");
  writeFileSync(path, "content", { mode: 0o644 });
  // The content goes to a temporary file first, so the source is never emptied while it is read.
  atomicCopyFileSync(path, path, { mode: 0o600 });
  expect(readFileSync(path, "utf8")).toBe("content");
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);
});

test("the clean-up removes old temporary files and nothing else", async () => {
  const now = Date.now();
  const put = (name: string, ageMs: number) => {
    const path = join(folder, name);
    mkdirSync(join(path, ".."), { recursive: true });
    writeFileSync(path, "");
    utimesSync(path, new Date(now - ageMs), new Date(now - ageMs));
    return path;
  };
  // 30 seconds is under the default age limit of 60, so this one stays.
  put(relative(folder, tempNameFor(join(folder, "young.md"))), 30_000);
  const old = put(relative(folder, tempNameFor(join(folder, "a.md"))), 120_000);
  const partial = put("b.torvel-tmp-partial", 120_000);
  const deep = put("one/two/c.torvel-tmp", 120_000);
  put("d.torvel-tmp.md", 120_000);
  put(".git/e.torvel-tmp", 120_000);
  put("node_modules/f.torvel-tmp", 120_000);
  // A link is not a regular file to the sweep, so it stays despite its name.
  symlinkSync(join(folder, "d.torvel-tmp.md"), join(folder, "link.torvel-tmp"));

  expect(new Set(await cleanupTemps(folder, { now }))).toEqual(new Set([old, partial]));
  // By default subfolders aren't entered, so `deep` lasted until now; `.git` and `node_modules`
  // stay closed at any depth.
  expect(await cleanupTemps(folder, { now, depth: 4 })).toEqual([deep]);
  expect(await cleanupTemps(join(folder, "absent"))).toEqual([]);
  // Left are the young file, `one`, `d.torvel-tmp.md`, `.git`, `node_modules` and the link.
  expect(readdirSync(folder)).toHaveLength(6);
});
