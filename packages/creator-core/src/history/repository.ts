/**
 * The history of a workspace's folder, a git repository of its own. Torvel only adds commits, of its
 * own files alone: what a person stages or commits in that folder stays.
 */
import fs, {
  closeSync,
  existsSync,
  fsyncSync,
  lstatSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { openNewFileSync, TORVEL_TEMP_PATTERN } from "../files/atomic-write.ts";
import { renameOver } from "../files/patient-rename.ts";
import { ExactFiles } from "./exact-files.ts";
import {
  type GitObject,
  gitObject,
  readTreeEntries,
  storeObjects,
  type TreeEntry,
  treeObject,
} from "./git-objects.ts";
import {
  isUntouched,
  parseStagingArea,
  stagedFile,
  type StagedFile,
  stagedMode,
  stagedOid,
  writeStagingArea,
} from "./staging-area.ts";

/** Loaded on first use: it is large, and the application starts without it. */
const git = () => import("isomorphic-git");

export interface HistoryEntry {
  /** The commit's id. */
  oid: string;
  message: string;
  /** ISO-8601, UTC. */
  at: string;
}

const AUTHOR = "Torvel <torvel@localhost>";
const FILE_MODE = 0o100644;
const EXECUTABLE_MODE = 0o100755;

/** What the git library has read of each folder's repository. */
const caches = new Map<string, object>();

function repository(dir: string) {
  let cache = caches.get(dir);
  if (!cache) caches.set(dir, (cache = {}));
  return { fs, dir, cache };
}

export function forgetRepo(dir: string): void {
  caches.delete(dir);
}

export async function initRepo(dir: string): Promise<void> {
  if (existsSync(join(dir, ".git"))) return;
  await (await git()).init({ fs, dir, defaultBranch: "main" });
}

/** Null when there is no commit yet. */
export async function headCommit(dir: string): Promise<string | null> {
  try {
    return await (await git()).resolveRef({ ...repository(dir), ref: "HEAD" });
  } catch {
    return null;
  }
}

/** The id of a folder's tree in the last commit. */
export async function treeOidAtHead(dir: string, path: string): Promise<string | null> {
  const oid = await headCommit(dir);
  if (oid === null) return null;
  try {
    return (await (await git()).readTree({ ...repository(dir), oid, filepath: path })).oid;
  } catch {
    return null;
  }
}

/** The commits that touched a file, newest first. */
export async function logPath(dir: string, path: string, depth = 30): Promise<HistoryEntry[]> {
  if ((await headCommit(dir)) === null) return [];
  try {
    const commits = await (
      await git()
    ).log({ ...repository(dir), filepath: path, depth, force: true });
    return commits.map(({ oid, commit }) => ({
      oid,
      message: commit.message.trim(),
      at: new Date(commit.author.timestamp * 1000).toISOString(),
    }));
  } catch {
    return [];
  }
}

export async function readFileAt(dir: string, oid: string, path: string): Promise<string | null> {
  try {
    const { blob } = await (await git()).readBlob({ ...repository(dir), oid, filepath: path });
    return Buffer.from(blob).toString("utf8");
  } catch {
    return null;
  }
}

export function refreshCommitMessage(count: number, reason: string): string {
  const components = `${count} component${count === 1 ? "" : "s"}`;
  if (reason === "snapshot") return `Snapshot ${components} before ship`;
  if (reason === "save") return `Saved ${components} to Creator from Torvel`;
  return `Refresh ${components} (${reason})`;
}

/** How often a commit starts over because somebody else committed meanwhile. */
const MAX_TRIES = 5;

/** Commits these files of the workspace as they are; null when the last commit has them so already. */
export async function commitPaths(
  dir: string,
  paths: readonly string[],
  message: string,
): Promise<string | null> {
  await checkForm(dir);
  const files = readFiles(dir, paths);
  for (let tries = 1; ; tries++) {
    const parent = await headCommit(dir);
    const root = parent === null ? null : await rootTree(dir, parent);
    const objects = new Map<string, GitObject>();
    const tree = (await writeTree(dir, root, treeChanges(files), objects)) ?? emptyTree(objects);
    if (parent !== null && tree === root) {
      await stageFiles(dir, files);
      return null;
    }
    const commit = commitObject(tree, parent, message, new Date());
    objects.set(commit.oid, commit);
    await storeObjects(join(dir, ".git"), [...objects.values()]);
    // Staged first: should the commit not come about, the next one finds these files as they are.
    await stageFiles(dir, files);
    if ((await headCommit(dir)) === parent) {
      await moveHead(dir, commit.oid);
      return commit.oid;
    }
    if (tries === MAX_TRIES) throw new Error("another program keeps committing to this folder");
  }
}

/** A repository that a person made may name its objects or keep its branches in another way. */
async function checkForm(dir: string): Promise<void> {
  const { getConfig } = await git();
  for (const [name, ours] of [
    ["objectformat", "sha1"],
    ["refstorage", "files"],
  ]) {
    const form: unknown = await getConfig({ ...repository(dir), path: `extensions.${name}` });
    if (form === undefined || form === ours) continue;
    throw new Error(`Torvel can't write to a Git repository with ${String(form)}`);
  }
}

// Files

interface CommittedFile {
  /** The path's bytes, each as one character. */
  path: string;
  /** Null for a file that is gone. */
  blob: GitObject | null;
  mode: number;
  stats: fs.BigIntStats | null;
}

function readFiles(dir: string, paths: readonly string[]): CommittedFile[] {
  const exact = new ExactFiles(dir);
  return [...new Set(paths)].map((path) => {
    const bytes = toBytes(path);
    if (!exact.has(path)) return { path: bytes, blob: null, mode: 0, stats: null };
    const stats = lstatSync(join(dir, path), { bigint: true });
    const blob = gitObject("blob", readFileSync(join(dir, path)));
    return { path: bytes, blob, mode: modeOf(stats), stats };
  });
}

function modeOf(stats: fs.BigIntStats): number {
  return (stats.mode & 0o111n) !== 0n && process.platform !== "win32" ? EXECUTABLE_MODE : FILE_MODE;
}

// Trees

/** Changes of a folder: a file, a file that is gone, or changes within. */
type Changes = Map<string, CommittedFile | Changes>;

function treeChanges(files: readonly CommittedFile[]): Changes {
  const root: Changes = new Map();
  // Files that are gone come first: where a file and a folder changed places, what is there wins.
  const gone = files.filter(({ blob }) => blob === null);
  const present = files.filter(({ blob }) => blob !== null);
  for (const file of [...gone, ...present]) {
    const segments = file.path.split("/");
    const name = segments.pop()!;
    let folder = root;
    for (const segment of segments) {
      const next = folder.get(segment);
      const below: Changes = next instanceof Map ? next : new Map();
      folder.set(segment, below);
      folder = below;
    }
    if (file.blob !== null || !folder.has(name)) folder.set(name, file);
  }
  return root;
}

/** Answers the id of the changed tree, null for one that is empty; adds what is new to `objects`. */
async function writeTree(
  dir: string,
  oid: string | null,
  changes: Changes,
  objects: Map<string, GitObject>,
): Promise<string | null> {
  const entries = new Map((oid === null ? [] : await readTree(dir, oid)).map((e) => [e.name, e]));
  for (const [name, change] of changes) {
    const old = entries.get(name);
    if (change instanceof Map) {
      const below = old?.mode === "40000" ? old.oid : null;
      const tree = await writeTree(dir, below, change, objects);
      if (tree !== null) entries.set(name, { mode: "40000", name, oid: tree });
      // A file in the folder's place stays when nothing came into the folder.
      else if (old?.mode === "40000") entries.delete(name);
    } else if (change.blob === null) {
      if (old?.mode !== "40000") entries.delete(name);
    } else {
      const mode = change.mode.toString(8);
      if (old?.oid !== change.blob.oid) objects.set(change.blob.oid, change.blob);
      entries.set(name, { mode, name, oid: change.blob.oid });
    }
  }
  if (entries.size === 0) return null;
  const tree = treeObject([...entries.values()]);
  if (tree.oid !== oid) objects.set(tree.oid, tree);
  return tree.oid;
}

function emptyTree(objects: Map<string, GitObject>): string {
  const tree = treeObject([]);
  objects.set(tree.oid, tree);
  return tree.oid;
}

async function readTree(dir: string, oid: string): Promise<TreeEntry[]> {
  const { object } = await (await git()).readObject({ ...repository(dir), oid, format: "content" });
  return readTreeEntries(object as Uint8Array);
}

async function rootTree(dir: string, commit: string): Promise<string> {
  return (await (await git()).readCommit({ ...repository(dir), oid: commit })).commit.tree;
}

function commitObject(tree: string, parent: string | null, message: string, at: Date): GitObject {
  const offset = -at.getTimezoneOffset();
  const digits = (value: number) => String(value).padStart(2, "0");
  const minutes = Math.abs(offset);
  const zone = `${offset < 0 ? "-" : "+"}${digits(Math.floor(minutes / 60))}${digits(minutes % 60)}`;
  const when = `${Math.floor(at.getTime() / 1000)} ${zone}`;
  const lines = [
    `tree ${tree}`,
    ...(parent === null ? [] : [`parent ${parent}`]),
    `author ${AUTHOR} ${when}`,
    `committer ${AUTHOR} ${when}`,
    "",
    `${message.replaceAll("\0", "").trimEnd()}\n`,
  ];
  return gitObject("commit", Buffer.from(lines.join("\n"), "utf8"));
}

// Staging area and head

async function stageFiles(dir: string, files: readonly CommittedFile[]): Promise<void> {
  const staged = readStaged(dir);
  // A form that we can't write is left to the Git that wrote it.
  if (!staged) return;
  const ours = new Set(files.map(({ path }) => path));
  const kept = staged.files.filter(({ path }) => !ours.has(path));
  const added = files.flatMap(({ path, blob, mode, stats }) =>
    blob && stats ? [stagedFile(path, { oid: blob.oid, mode }, stats)] : [],
  );
  await replaceFile(join(dir, ".git", "index"), writeStagingArea([...kept, ...added]));
}

function readStaged(dir: string): { files: StagedFile[]; writtenAtNs: bigint } | null {
  const path = join(dir, ".git", "index");
  if (!existsSync(path)) return { files: [], writtenAtNs: 0n };
  const writtenAtNs = statSync(path, { bigint: true }).mtimeNs;
  const files = parseStagingArea(readFileSync(path));
  return files && { files, writtenAtNs };
}

/** As Git wants it: below `refs`, and no part begins with a dot. */
const BRANCH_PATH = /^refs(?:\/[^./\\][^/\\]*)+$/;

async function moveHead(dir: string, oid: string): Promise<void> {
  const head = join(dir, ".git", "HEAD");
  const ref = /^ref: (.+)$/m.exec(readFileSync(head, "utf8"))?.[1]?.trim();
  // Any other path would be overwritten like a branch.
  if (ref !== undefined && !BRANCH_PATH.test(ref)) throw new Error("its HEAD names no branch");
  const path = ref === undefined ? head : join(dir, ".git", ref);
  await mkdir(dirname(path), { recursive: true });
  await replaceFile(path, `${oid}\n`);
}

async function replaceFile(path: string, content: Buffer | string): Promise<void> {
  const next = `${path}.next`;
  try {
    const file = openNewFileSync(next);
    try {
      writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    await renameOver(next, path);
  } catch (error) {
    await rm(next, { force: true }).catch(() => {});
    throw error;
  }
}

// Status

/** The files under a folder that are not everywhere the same: last commit, staging area and disk. */
export async function changedUnder(dir: string, prefix: string): Promise<string[]> {
  const committed = new Map<string, TreeEntry>();
  const tree = await treeOidAtHead(dir, prefix);
  if (tree !== null) await collectFiles(dir, tree, toBytes(prefix), committed);
  const { files: stagedFiles, writtenAtNs } = readStaged(dir) ?? { files: [], writtenAtNs: 0n };
  const staged = new Map(
    stagedFiles
      .filter(({ path }) => path.startsWith(`${toBytes(prefix)}/`))
      .map((file) => [file.path, file]),
  );
  const onDisk = new Set(listFiles(dir, prefix));

  const changed: string[] = [];
  for (const path of new Set([...onDisk, ...committed.keys(), ...staged.keys()])) {
    const old = committed.get(path);
    const stage = staged.get(path);
    const isCommitted =
      old !== undefined &&
      stage !== undefined &&
      old.oid === stagedOid(stage) &&
      Number.parseInt(old.mode, 8) === stagedMode(stage);
    if (isCommitted && onDisk.has(path) && isOnDisk(dir, stage, writtenAtNs)) continue;
    changed.push(Buffer.from(path, "latin1").toString("utf8"));
  }
  return changed.sort();
}

function isOnDisk(dir: string, staged: StagedFile, writtenAtNs: bigint): boolean {
  const path = join(dir, Buffer.from(staged.path, "latin1").toString("utf8"));
  const stats = lstatSync(path, { bigint: true });
  if (modeOf(stats) !== stagedMode(staged) && process.platform !== "win32") return false;
  if (isUntouched(staged, stats, writtenAtNs)) return true;
  return gitObject("blob", readFileSync(path)).oid === stagedOid(staged);
}

async function collectFiles(
  dir: string,
  tree: string,
  path: string,
  files: Map<string, TreeEntry>,
): Promise<void> {
  for (const entry of await readTree(dir, tree)) {
    const below = `${path}/${entry.name}`;
    if (entry.mode === "40000") await collectFiles(dir, entry.oid, below, files);
    else files.set(below, entry);
  }
}

/** Without hidden files, and without those that a write left behind. */
function* listFiles(dir: string, path: string): Generator<string> {
  if (!existsSync(join(dir, path))) return;
  for (const entry of readdirSync(join(dir, path), { withFileTypes: true })) {
    const below = `${path}/${entry.name}`;
    if (entry.name.startsWith(".") || TORVEL_TEMP_PATTERN.test(entry.name)) continue;
    if (entry.isDirectory()) yield* listFiles(dir, below);
    else if (entry.isFile()) yield toBytes(below);
  }
}

function toBytes(path: string): string {
  return Buffer.from(path, "utf8").toString("latin1");
}
