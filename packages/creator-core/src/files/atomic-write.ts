/**
 * Files that must never be left half-written. New content goes to a temporary file beside the
 * target, is flushed, and takes the target's place by a rename: a reader sees the old file or the
 * new one, and a crash leaves at most a temporary file, which `cleanupTemps` removes later.
 */
import { randomBytes } from "node:crypto";
import {
  chmodSync,
  closeSync,
  copyFileSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { lstat, mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";

/** Tells temporary files by their name, also those that the mirror names itself. */
export const TORVEL_TEMP_PATTERN = /\.torvel-tmp(?:-[\w.-]+)?$/;

/** Folders that a clean-up never enters: their content is not Torvel's, and may be huge. */
const FOREIGN_FOLDERS = [".git", "node_modules"];

export interface AtomicFile {
  write(data: string | Uint8Array): Promise<void>;
  sync(): Promise<void>;
  close(): Promise<void>;
}

export interface AtomicFileOperations {
  /** Creates the file, or empties it. */
  open(path: string, mode: number): Promise<AtomicFile>;
  rename(from: string, to: string): Promise<void>;
  remove(path: string): Promise<void>;
  makeFolder(path: string): Promise<void>;
  syncFolder(path: string): Promise<void>;
}

export interface AtomicWriteSyncOptions {
  /** Create the target's folder first; true unless told otherwise. */
  mkdir?: boolean;
  /** Permission bits of the new file, less the process's mask: 0o600 for private files. */
  mode?: number;
}

export interface AtomicWriteOptions extends AtomicWriteSyncOptions {
  /** For example one that tries again while another process holds the target open. */
  rename?: (from: string, to: string) => Promise<void>;
  io?: AtomicFileOperations;
}

export interface CleanupOptions {
  pattern?: RegExp;
  /** Younger files stay: a write may still be going on. */
  olderThanMs?: number;
  now?: number;
  /** Names of folders that are not entered. */
  skip?: readonly string[];
  /** How many levels of folders below the first are entered. */
  depth?: number;
  log?: {
    debug(message: string, data?: unknown): void;
    info(message: string, data?: unknown): void;
  };
}

const DISK: AtomicFileOperations = {
  async open(path, mode) {
    const file = await open(path, "w", mode);
    return {
      write: (data) => file.writeFile(data),
      sync: () => file.sync(),
      close: () => file.close(),
    };
  },
  rename,
  remove: (path) => rm(path, { force: true }),
  async makeFolder(path) {
    await mkdir(path, { recursive: true });
  },
  async syncFolder(path) {
    const folder = await open(path, "r");
    try {
      await folder.sync();
    } finally {
      await folder.close();
    }
  },
};

export async function atomicWriteFile(
  path: string,
  data: string | Uint8Array,
  options: AtomicWriteOptions = {},
): Promise<void> {
  const io = options.io ?? DISK;
  const folder = dirname(path);
  if (options.mkdir !== false) await io.makeFolder(folder);
  const temp = tempNameFor(path);
  try {
    const file = await io.open(temp, options.mode ?? 0o666);
    try {
      await file.write(data);
      await file.sync();
    } finally {
      await file.close();
    }
    await (options.rename ?? io.rename)(temp, path);
  } catch (error) {
    await io.remove(temp).catch(() => {});
    throw error;
  }
  // Some platforms can't flush a folder; the file itself is safe by now.
  await io.syncFolder(folder).catch(() => {});
}

export function atomicWriteFileSync(
  path: string,
  data: string | Uint8Array,
  options: AtomicWriteSyncOptions = {},
): void {
  if (options.mkdir !== false) mkdirSync(dirname(path), { recursive: true });
  replaceWith(path, (temp) => {
    const file = openSync(temp, "w", options.mode ?? 0o666);
    try {
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  });
}

/** Copying a file onto itself is allowed: it sets the file's mode and flushes its content. */
export function atomicCopyFileSync(
  from: string,
  to: string,
  options: { mode?: number } = {},
): void {
  mkdirSync(dirname(to), { recursive: true });
  replaceWith(to, (temp) => {
    copyFileSync(from, temp);
    if (options.mode !== undefined) chmodSync(temp, options.mode);
    const file = openSync(temp, "r+");
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  });
}

/**
 * Opens an empty file for writing. Whatever lies in its place goes first: through a link, the text
 * would overwrite a file elsewhere.
 */
export function openNewFileSync(path: string): number {
  rmSync(path, { force: true });
  return openSync(path, "wx");
}

/** Beside the target, so that the rename never crosses file systems. */
export function tempNameFor(path: string): string {
  return `${path}.${randomBytes(6).toString("hex")}.torvel-tmp`;
}

export async function fsyncFile(path: string): Promise<void> {
  const file = await open(path, "r+");
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Makes renames in the folder durable. Never fails: some platforms can't flush a folder. */
export function fsyncDirSync(folder: string): void {
  try {
    const handle = openSync(folder, "r");
    try {
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
  } catch {
    // Nothing to be done about it.
  }
}

/** Removes the temporary files that interrupted writes left behind; answers their paths. */
export async function cleanupTemps(
  folder: string,
  options: CleanupOptions = {},
): Promise<string[]> {
  const { pattern = TORVEL_TEMP_PATTERN, olderThanMs = 60_000, log } = options;
  const skip = options.skip ?? FOREIGN_FOLDERS;
  const now = options.now ?? Date.now();
  const removed: string[] = [];

  async function sweep(folder: string, depth: number): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true }).catch((error: unknown) => {
      if (!isMissing(error)) {
        log?.debug("temp cleanup: could not read a folder", { folder, error: String(error) });
      }
      return [];
    });
    for (const entry of entries) {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) {
        if (depth > 0 && !skip.includes(entry.name)) await sweep(path, depth - 1);
      } else if (entry.isFile() && entry.name.search(pattern) !== -1) {
        try {
          if (now - (await lstat(path)).mtimeMs < olderThanMs) continue;
          await rm(path);
          removed.push(path);
        } catch (error) {
          log?.debug("temp cleanup: could not remove a temp file", { path, error: String(error) });
        }
      }
    }
  }

  await sweep(folder, options.depth ?? 0);
  if (removed.length > 0) log?.info("removed stray temp files", { count: removed.length });
  return removed;
}

function replaceWith(path: string, write: (temp: string) => void): void {
  const temp = tempNameFor(path);
  try {
    write(temp);
    renameSync(temp, path);
  } catch (error) {
    try {
      rmSync(temp, { force: true });
    } catch {
      // The first failure is the one to tell.
    }
    throw error;
  }
  fsyncDirSync(dirname(path));
}

function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === "ENOENT";
}
