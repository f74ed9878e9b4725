/**
 * Puts a rendered application into the mirror folder. All new files are written and flushed aside
 * first, then a list of what is to happen; from then on the change is only carried out, if need be by
 * the next who comes. So a write that is cut off leaves the old mirror or, once finished, the new one.
 */
import { hash } from "node:crypto";
import {
  closeSync,
  existsSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmdirSync,
  rmSync,
  writeSync,
} from "node:fs";
import { dirname, join, sep } from "node:path";
import { atomicWriteFileSync, fsyncDirSync, TORVEL_TEMP_PATTERN } from "../files/atomic-write.ts";
import { renameOverSync } from "../files/patient-rename.ts";
import { ExactFiles } from "../history/exact-files.ts";
import { byCodeUnits } from "../index/ordering.ts";

export interface MirrorWriteSummary {
  /** Within the workspace folder, sorted, as all paths here. */
  changedPaths: string[];
  written: number;
  deleted: number;
  /** Files that somebody else had changed or added. */
  externalEdits: string[];
  tempsRemoved: number;
}

/** `recorded` holds the SHA-1 of each file as the index knows it, by workspace path. */
export function writeMirrorTree(
  mirrorDir: string,
  files: Readonly<Record<string, string>>,
  recorded: ReadonlyMap<string, string>,
  onProgress: (done: number, total: number) => void = () => {},
): MirrorWriteSummary {
  // Through a link, the files of another folder would give way to the mirror's.
  if (isLink(mirrorDir)) rmSync(mirrorDir);
  mkdirSync(mirrorDir, { recursive: true });
  finishMirrorWrite(mirrorDir);
  const externalEdits: string[] = [];
  const deletes: string[] = [];
  let tempsRemoved = 0;
  const present = new Set<string>();
  for (const path of listFiles(mirrorDir)) {
    if (TORVEL_TEMP_PATTERN.test(path)) {
      rmSync(join(mirrorDir, path), { force: true });
      tempsRemoved++;
    } else if (Object.hasOwn(files, path)) {
      present.add(path);
    } else {
      deletes.push(path);
      if (recorded.size > 0 && !recorded.has(`mirror/${path}`)) externalEdits.push(path);
    }
  }

  const writes: string[] = [];
  for (const path of Object.keys(files).sort(byCodeUnits)) {
    const current = present.has(path) ? readText(join(mirrorDir, path)) : null;
    if (current === files[path]) continue;
    writes.push(path);
    const known = recorded.get(`mirror/${path}`);
    if (current !== null && known !== undefined && known !== hash("sha1", current)) {
      externalEdits.push(path);
    }
  }

  if (writes.length > 0 || deletes.length > 0) {
    prepare(mirrorDir, { writes, deletes }, files, onProgress);
    finishMirrorWrite(mirrorDir);
  }
  const inWorkspace = (paths: string[]) => paths.map((path) => `mirror/${path}`).sort(byCodeUnits);
  return {
    changedPaths: inWorkspace([...writes, ...deletes]),
    written: writes.length,
    deleted: deletes.length,
    externalEdits: inWorkspace(externalEdits),
    tempsRemoved,
  };
}

/** Paths within the mirror folder. */
interface PendingChange {
  /** The new text of each lies aside under its position in this list. */
  writes: string[];
  deletes: string[];
}

const ASIDE = ".pending";
const CHANGE_FILE = "change.json";

function prepare(
  mirrorDir: string,
  change: PendingChange,
  files: Readonly<Record<string, string>>,
  onProgress: (done: number, total: number) => void,
): void {
  const aside = join(mirrorDir, ASIDE);
  mkdirSync(aside);
  try {
    const handles: number[] = [];
    const flush = () => {
      for (const file of handles.splice(0)) {
        try {
          fsyncSync(file);
        } finally {
          closeSync(file);
        }
      }
    };
    try {
      for (const [i, path] of change.writes.entries()) {
        const file = openSync(join(aside, String(i)), "w");
        handles.push(file);
        writeAll(file, Buffer.from(files[path]!, "utf8"));
        // Flushed together, the disk takes many files in one go.
        if (handles.length < MAX_OPEN) continue;
        flush();
        onProgress(i + 1, change.writes.length);
      }
    } finally {
      flush();
    }
    atomicWriteFileSync(join(aside, CHANGE_FILE), JSON.stringify(change));
  } catch (error) {
    rmSync(aside, { recursive: true, force: true });
    throw error;
  }
}

const MAX_OPEN = 512;

function writeAll(file: number, bytes: Buffer): void {
  for (let at = 0; at < bytes.length;) {
    const written = writeSync(file, bytes, at);
    if (written === 0) {
      throw new Error(`short write: wrote ${at} of ${bytes.length} bytes and then no more`);
    }
    at += written;
  }
}

/**
 * Carries out a change that was prepared in full, or clears away one that wasn't. Call it after a
 * pull was cancelled or crashed; each pull begins with it too.
 */
export function finishMirrorWrite(mirrorDir: string): void {
  const aside = join(mirrorDir, ASIDE);
  const change = readChange(join(aside, CHANGE_FILE));
  if (change) carryOut(mirrorDir, aside, change);
  rmSync(aside, { recursive: true, force: true });
}

/** Null for what no pull has written: the folder may come from somebody else. */
function readChange(path: string): PendingChange | null {
  let change: unknown;
  try {
    change = JSON.parse(readFileSync(path, "utf8"));
  } catch {
    return null;
  }
  const { writes, deletes } = Object(change) as Partial<Record<keyof PendingChange, unknown>>;
  return isPathList(writes) && isPathList(deletes) ? { writes, deletes } : null;
}

function isPathList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((path) => typeof path === "string" && isOurs(path));
}

/** The mirror has no hidden files, and so no path with `..` either. */
function isOurs(path: string): boolean {
  return path.split(sep === "/" ? "/" : /[/\\]/).every((name) => !/^(?:\.|$)/.test(name));
}

function carryOut(mirrorDir: string, aside: string, { writes, deletes }: PendingChange): void {
  // Deleted first, and never again once a new file is in place: on some disks its name is that of an
  // old one in other letter case.
  const isBegun = writes.length > 0 && !existsSync(join(aside, "0"));
  const present = new ExactFiles(mirrorDir);
  for (const path of isBegun ? [] : deletes) {
    // What is reached through a link is not the mirror's.
    if (!present.has(path)) continue;
    try {
      rmSync(join(mirrorDir, path), { force: true });
    } catch {
      // Held by another program: the next pull tries again.
      continue;
    }
    removeEmptyFolders(mirrorDir, dirname(path));
  }
  const folders = new Folders(mirrorDir);
  const touched = new Set<string>();
  for (const [i, path] of writes.entries()) {
    const next = join(aside, String(i));
    // Somebody began to carry this out before.
    if (!existsSync(next)) continue;
    const folder = dirname(path);
    folders.ensure(folder);
    touched.add(folder);
    const target = join(mirrorDir, path);
    // A folder that somebody put there would stop this pull and every later one.
    if (lstatSync(target, { throwIfNoEntry: false })?.isDirectory()) {
      rmSync(target, { recursive: true });
    }
    renameOverSync(next, target);
  }
  for (const folder of touched) fsyncDirSync(join(mirrorDir, folder));
}

function removeEmptyFolders(mirrorDir: string, folder: string): void {
  for (let path = folder; path !== "."; path = dirname(path)) {
    try {
      rmdirSync(join(mirrorDir, path));
    } catch {
      return;
    }
  }
}

/** Makes folders exist in exactly their spelling, also where the disk ignores letter case. */
class Folders {
  private readonly root: string;
  private readonly ready = new Set<string>(["."]);
  private readonly namesByFolder = new Map<string, Set<string>>();

  constructor(root: string) {
    this.root = root;
  }

  ensure(path: string): void {
    if (this.ready.has(path)) return;
    const parent = dirname(path);
    this.ensure(parent);
    const name = path.slice(parent === "." ? 0 : parent.length + 1);
    const full = join(this.root, path);
    const names = this.namesIn(parent);
    if (!names.has(name)) {
      const other = [...names].find((found) => found.toLowerCase() === name.toLowerCase());
      if (other === undefined) mkdirSync(full);
      else renameSync(join(this.root, parent, other), full);
      if (other !== undefined) names.delete(other);
      names.add(name);
    }
    // A link would lead the files out of the mirror.
    if (!lstatSync(full).isDirectory()) {
      rmSync(full);
      mkdirSync(full);
    }
    this.ready.add(path);
  }

  private namesIn(folder: string): Set<string> {
    let names = this.namesByFolder.get(folder);
    if (!names) {
      names = new Set(readdirSync(join(this.root, folder)));
      this.namesByFolder.set(folder, names);
    }
    return names;
  }
}

/** Every file of the mirror in order, without hidden ones; a folder that can't be read has none. */
export function listFiles(root: string): string[] {
  const files: string[] = [];
  const visit = (folder: string) => {
    let entries;
    try {
      entries = readdirSync(join(root, folder), { withFileTypes: true });
    } catch {
      return;
    }
    for (const entry of entries) {
      if (entry.name.startsWith(".")) continue;
      const path = folder === "" ? entry.name : `${folder}/${entry.name}`;
      if (entry.isDirectory()) visit(path);
      else if (entry.isFile()) files.push(path);
    }
  };
  visit("");
  return files.sort(byCodeUnits);
}

function isLink(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
}

/** Null for a file that isn't there or can't be read. */
export function readText(path: string): string | null {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return null;
  }
}

/** As `readText`, and null too for a file that lies outside the folder: a link may lead there. */
export function readTextWithin(folder: string, path: string): string | null {
  try {
    const file = realpathSync(join(folder, path));
    return file.startsWith(realpathSync(folder) + sep) ? readFileSync(file, "utf8") : null;
  } catch {
    return null;
  }
}
