/** Whether a backup can be trusted: each holds a manifest of its files with their digests. */
import { createHash } from "node:crypto";
import { createReadStream, readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import type { BackupSummary } from "@torvel/contracts/database-recovery";
import { isJsonObject } from "@torvel/contracts/json-object";
import { copiedFiles, exists, isPlainName, sha256Of, sizeOf } from "./database-files.ts";

export interface BackupFile {
  name: string;
  bytes: number;
  sha256: string;
}

export interface BackupMeta {
  id: string;
  kind: BackupSummary["kind"];
  createdAt: string;
  note?: string;
  files: BackupFile[];
}

/** What stands in a manifest's file, before anybody has judged it. */
export type FoundMeta = Record<string, unknown>;

export interface BackupProblem {
  reason: string;
  /** The content changed, as against a backup that never was whole. */
  damaged: boolean;
}

const DAMAGED_METADATA = { reason: "its metadata is damaged", damaged: false };
const CACHED_DIGESTS = 200;
const digestByState = new Map<string, string>();

export function readMeta(folder: string): FoundMeta | null {
  try {
    const meta: unknown = JSON.parse(readFileSync(join(folder, "meta.json"), "utf8"));
    return isJsonObject(meta) ? meta : null;
  } catch {
    return null;
  }
}

/** From before digests were kept: only the sizes tell. */
export function isLegacy(meta: FoundMeta): boolean {
  const files = Array.isArray(meta["files"]) ? (meta["files"] as unknown[]) : [];
  return files.some((file) => isJsonObject(file) && typeof file["sha256"] !== "string");
}

/** Null for a backup that can be restored. `fresh` reads every file again. */
export function backupProblem(
  folder: string,
  meta: FoundMeta,
  { fresh = false, dbPath = "torvel.db" } = {},
): BackupProblem | null {
  if (!Array.isArray(meta["files"])) return DAMAGED_METADATA;
  const files = meta["files"] as unknown[];
  for (const file of files) {
    if (!isFileEntry(file)) return DAMAGED_METADATA;
    const size = sizeOf(join(folder, file.name));
    if (size === null) return { reason: `its ${file.name} file is missing`, damaged: false };
    if (size !== file.bytes) {
      return { reason: `its ${file.name} file is incomplete`, damaged: false };
    }
  }
  if (isLegacy(meta)) return null;

  const listed = files as BackupFile[];
  for (const { name, sha256 } of listed) {
    const path = join(folder, name);
    let digest: string;
    try {
      digest = fresh ? sha256Of(path) : cachedDigest(path);
    } catch {
      return { reason: `its ${name} file cannot be read`, damaged: true };
    }
    if (digest !== sha256) {
      return {
        reason: `its ${name} file does not match its recorded checksum`,
        damaged: true,
      };
    }
  }
  // A log that is nobody's would be played into the database when it opens.
  for (const name of copiedFiles(basename(dbPath))) {
    if (exists(join(folder, name)) && !listed.some((file) => file.name === name)) {
      return { reason: `it holds an unlisted ${name} file`, damaged: true };
    }
  }
  return null;
}

function isFileEntry(file: unknown): file is { name: string; bytes: unknown; sha256?: string } {
  if (!isJsonObject(file) || !isPlainName(file["name"])) return false;
  const { sha256 } = file;
  return sha256 === undefined || (typeof sha256 === "string" && /^[0-9a-f]{64}$/.test(sha256));
}

/** The recovery screen asks for the list again and again; unchanged files are read once. */
export function cachedDigest(path: string): string {
  const state = stateOf(path);
  const digest = digestByState.get(state) ?? sha256Of(path);
  remember(state, digest);
  return digest;
}

/** Reads a file bit by bit, so that judging it afterwards holds nobody up. */
export async function digestAhead(path: string): Promise<void> {
  const state = stateOf(path);
  if (digestByState.has(state)) return;
  const hash = createHash("sha256");
  for await (const block of createReadStream(path, { highWaterMark: 1024 * 1024 })) {
    hash.update(block as Buffer);
  }
  remember(state, hash.digest("hex"));
}

function stateOf(path: string): string {
  const { size, mtimeMs, ctimeMs, ino } = statSync(path);
  return JSON.stringify([path, size, mtimeMs, ctimeMs, ino]);
}

function remember(state: string, digest: string): void {
  if (digestByState.size > CACHED_DIGESTS) digestByState.clear();
  digestByState.set(state, digest);
}
