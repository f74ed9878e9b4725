/*
 * Runs the history functions against real repositories, a new temporary folder for each test.
 * Files are written with put, committed by path, and then read back through the same module. Where
 * git is installed, a second group lets the git program judge the result and act as a person
 * working in the same folder. That shows whether commits, staging area and objects are sound for
 * others, and whether that person's work survives.
 */
import { execFileSync, spawnSync } from "node:child_process";
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import {
  changedUnder,
  commitPaths,
  headCommit,
  initRepo,
  logPath,
  readFileAt,
  refreshCommitMessage,
  treeOidAtHead,
} from "./repository.ts";

let dir = "";
beforeEach(async () => {
  dir = mkdtempSync(join(tmpdir(), "torvel-history-"));
  await initRepo(dir);
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

/**
 * Answers the path it was given, so that a call can stand directly in a list of paths to commit.
 */
function put(path: string, text: string): string {
  mkdirSync(dirname(join(dir, path)), { recursive: true });
  writeFileSync(join(dir, path), text);
  return path;
}

test("commits what changed, and nothing twice", async () => {
  expect(await headCommit(dir)).toBeNull();
  expect(await logPath(dir, "mirror/a")).toEqual([]);
  const path = put("mirror/a", "one");
  // The path is given twice on purpose: duplicates are dropped before the files are read.
  const first = await commitPaths(dir, [path, path], "First");
  expect(await commitPaths(dir, [path], "Again")).toBeNull();
  expect(await headCommit(dir)).toBe(first);

  put("mirror/a", "two");
  // Written and removed again before the commit, so the path is neither on disk nor in the last
  // commit. It must be passed over without an error.
  rmSync(join(dir, put("mirror/deep/b", "gone before the commit")));
  const second = await commitPaths(dir, [path, "mirror/deep/b"], "Second");
  expect(await readFileAt(dir, first!, path)).toBe("one");
  expect(await readFileAt(dir, second!, path)).toBe("two");
  expect(await readFileAt(dir, second!, "mirror/deep/b")).toBeNull();
  const log = await logPath(dir, path);
  expect(log.map(({ oid, message }) => [oid, message])).toEqual([
    [second, "Second"],
    [first, "First"],
  ]);
});

test("status names what differs under a folder", async () => {
  await commitPaths(dir, [put("mirror/a", "1"), put("mirror/b", "1"), put("other", "1")], "First");
  expect(await changedUnder(dir, "mirror")).toEqual([]);
  put("mirror/a", "2");
  put("mirror/new/ü c", "1");
  // Hidden files are left out when the disk is listed, and this one was never committed or staged,
  // so it is missing from the result below.
  put("mirror/.hidden", "1");
  put("other", "2");
  rmSync(join(dir, "mirror/b"));
  const changed = await changedUnder(dir, "mirror");
  expect(changed).toEqual(["mirror/a", "mirror/b", "mirror/new/ü c"]);
  const before = await treeOidAtHead(dir, "mirror");
  await commitPaths(dir, changed, "All");
  expect(await changedUnder(dir, "mirror")).toEqual([]);
  expect(await treeOidAtHead(dir, "mirror")).not.toBe(before);
});

test.skipIf(process.platform === "win32")(
  "a prepared repository leads no write out of it",
  async () => {
    const mine = join(dir, put("mine", "mine"));

    mkdirSync(join(dir, ".git/refs/heads"), { recursive: true });
    // These are the names under which the new index and the new branch file are first written.
    // Writing through the links would change the file "mine".
    for (const path of [".git/index.next", ".git/refs/heads/main.next"]) {
      symlinkSync(mine, join(dir, path));
    }
    await commitPaths(dir, [put("mirror/a", "1")], "First");
    // Joined to the .git folder, this ref would lead to the file "mine" beside it. HEAD is checked
    // just before the branch is written, so the commit is refused there.
    writeFileSync(join(dir, ".git/HEAD"), "ref: ../mine\n");
    await expect(commitPaths(dir, [put("mirror/a", "2")], "Second")).rejects.toThrow("no branch");
    expect(readFileSync(mine, "utf8")).toBe("mine");
  },
);

const hasGit = spawnSync("git", ["--version"]).status === 0;

describe.skipIf(!hasGit)("beside a person with git", () => {
  // Name and address are given with each call, so that commits work on a machine where git has
  // none set up.
  const git = (...args: string[]) =>
    execFileSync("git", ["-c", "user.name=A", "-c", "user.email=a@example.com", ...args], {
      cwd: dir,
      encoding: "utf8",
      stdio: ["ignore", "pipe", "pipe"],
    }).trimEnd();

  test("git finds a sound repository and a clean folder, with any names and many files", async () => {
    const paths = [put("mirror/an ümlaut and blanks", "1"), put("mirror/run.sh", "1")];
    chmodSync(join(dir, "mirror/run.sh"), 0o755);
    // Files are committed by their paths without asking the ignore rules, so the .deluge files
    // below must get in all the same.
    put(".gitignore", "*.deluge\n");
    for (let i = 0; i < 60; i++) paths.push(put(`mirror/f${i % 7}/a${i}.deluge`, `${i}`.repeat(i)));
    // A folder sorts among files as if its name ended with a slash.
    paths.push(put("mirror/f1.json", "1"), put("mirror/f1-x", "1"), ".gitignore");
    // More than 24 new objects go into one pack, while the next commit has only a few and writes
    // them singly. The check by fsck thus covers both ways of storing.
    await commitPaths(dir, paths, "Many");
    put("mirror/f1-x", "2");
    await commitPaths(dir, ["mirror/f1-x"], "One");
    expect(git("fsck", "--strict", "--full")).toBe("");
    expect(git("status", "--short")).toBe("");
    expect(git("ls-tree", "HEAD", "mirror/run.sh")).toMatch(/^100755/);
    expect(git("log", "--format=%s")).toBe("One\nMany");
  });

  test("what the person staged and committed stays", async () => {
    await commitPaths(dir, [put("mirror/a", "1")], "First");
    put("notes.md", "mine");
    git("add", "notes.md");
    git("commit", "-qm", "Mine");
    put("todo.md", "staged");
    git("add", "todo.md");
    git("update-index", "--index-version", "4");
    await commitPaths(dir, [put("mirror/a", "2")], "Second");
    expect(git("log", "--format=%s")).toBe("Second\nMine\nFirst");
    expect(git("status", "--short")).toBe("A  todo.md");
    expect(git("show", "--stat=80", "--format=")).toContain("1 file changed");
  });

  test("a repository of another form is left alone", async () => {
    // The repository from beforeEach must go first, since git can't change the object format of an
    // existing one.
    rmSync(join(dir, ".git"), { recursive: true });
    git("init", "-q", "--object-format=sha256");
    put("notes.md", "mine");
    git("add", "notes.md");
    // The form is checked before anything is written, so the staged file below is untouched.
    await expect(commitPaths(dir, [put("mirror/a", "1")], "First")).rejects.toThrow("sha256");
    expect(git("status", "--short", "notes.md")).toBe("A  notes.md");
  });

  test("a file renamed in letter case only is one file gone and one added", async () => {
    await commitPaths(dir, [put("mirror/Orders.deluge", "1")], "First");
    renameSync(join(dir, "mirror/Orders.deluge"), join(dir, "mirror/orders.deluge"));
    // On a disk that ignores letter case the old name would still open the file. Only the exact
    // look-up in the folder's listing shows that it is gone.
    await commitPaths(dir, ["mirror/Orders.deluge", "mirror/orders.deluge"], "Second");
    expect(git("ls-tree", "-r", "--name-only", "HEAD")).toBe("mirror/orders.deluge");
  });
});

test("messages of refreshes", () => {
  expect(refreshCommitMessage(1, "save")).toBe("Saved 1 component to Creator from Torvel");
  expect(refreshCommitMessage(2, "open")).toBe("Refresh 2 components (open)");
});
