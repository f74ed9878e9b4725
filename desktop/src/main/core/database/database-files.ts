/** Where the database and its copies lie, and what tells one content from another. */
import { createHash } from "node:crypto";
import { closeSync, openSync, readSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";

const BLOCK_BYTES = 1024 * 1024;

/** The database file and its write-ahead log: what a raw copy takes. */
export function copiedFiles(dbPath: string): string[] {
  return [dbPath, `${dbPath}-wal`];
}

export function backupsFolderOf(dbPath: string): string {
  return join(dirname(dbPath), "torvel-db-backups");
}

/** A plain file name: it can't lead out of its folder. */
export function isPlainName(name: unknown): name is string {
  return typeof name === "string" && !/^\.{0,2}$|[/\\\0]/.test(name) && basename(name) === name;
}

/** Null for a file that isn't there. */
export function sizeOf(path: string): number | null {
  return statSync(path, { throwIfNoEntry: false })?.size ?? null;
}

export function exists(path: string): boolean {
  return sizeOf(path) !== null;
}

/** The time as it stands in names of folders. */
export function stampOf(time: Date): string {
  return time.toISOString().replace(/[-:.]/g, "");
}

/** The name, or with `-2`, `-3` and so on when it is taken. */
export function freeName(folder: string, name: string): string {
  for (let count = 1; ; count++) {
    const candidate = count === 1 ? name : `${name}-${count}`;
    if (!exists(join(folder, candidate))) return candidate;
  }
}

export function sha256Of(path: string): string {
  const hash = createHash("sha256");
  const block = Buffer.allocUnsafe(BLOCK_BYTES);
  const file = openSync(path, "r");
  try {
    for (let bytes; (bytes = readSync(file, block)) > 0;) hash.update(block.subarray(0, bytes));
  } finally {
    closeSync(file);
  }
  return hash.digest("hex");
}

/** What a file must be like to be the one that was recorded. */
export interface FileDigest {
  bytes: number;
  sha256: string;
}

/** Null for a file that isn't there. */
export function digestOf(path: string): FileDigest | null {
  const bytes = sizeOf(path);
  return bytes === null ? null : { bytes, sha256: sha256Of(path) };
}

export function hasDigest(path: string, digest: FileDigest): boolean {
  return sizeOf(path) === digest.bytes && sha256Of(path) === digest.sha256;
}
