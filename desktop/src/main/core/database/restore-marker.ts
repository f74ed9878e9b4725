/**
 * The file that makes a restore survive a crash: it says what is to be swapped in, and how far the
 * swap has come. While it lies there, the restore is pending.
 */
import { lstatSync, readFileSync, renameSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { isJsonObject } from "@torvel/contracts/json-object";
import { atomicWriteFileSync, fsyncDirSync } from "@torvel/creator-core/files/atomic-write";
import { backupsFolderOf, type FileDigest, isPlainName, stampOf } from "./database-files.ts";

export const STAGING_PREFIX = ".restore-";

export interface PendingRestoreMarker {
  backupId: string;
  stagingDir: string;
  /** The backup of the live files; empty when there were none. */
  safetyBackupId: string;
  at: string;
  /** The database to swap in, checked and compacted. */
  image?: FileDigest & { name: string };
  /** `moved`: the live files have been put aside. */
  phase?: "staged" | "moved";
  /** The live files as they were before the swap; null for one that wasn't there. */
  originals?: { db: FileDigest | null; wal: FileDigest | null };
}

export type InspectedMarker =
  | { state: "absent" | "unreadable" | "unparseable" | "untrusted" }
  | { state: "valid"; marker: PendingRestoreMarker };

export function inspectMarker(dbPath: string): InspectedMarker {
  const path = markerPathOf(dbPath);
  if (!isPresent(path)) return { state: "absent" };
  let text: string;
  try {
    text = readFileSync(path, "utf8");
  } catch {
    return { state: "unreadable" };
  }
  let marker: unknown;
  try {
    marker = JSON.parse(text);
  } catch {
    return { state: "unparseable" };
  }
  return isMarker(marker, dbPath) ? { state: "valid", marker } : { state: "untrusted" };
}

export function writeMarker(dbPath: string, marker: PendingRestoreMarker): void {
  atomicWriteFileSync(markerPathOf(dbPath), JSON.stringify(marker), { mode: 0o600 });
}

/** Ends the pending restore; false when the marker can't be got out of the way. */
export function retireMarker(dbPath: string, outcome: "applied" | "failed"): boolean {
  const path = markerPathOf(dbPath);
  try {
    renameSync(path, `${path}.${outcome}`);
  } catch {
    return !isPresent(path);
  }
  fsyncDirSync(dirname(path));
  return !isPresent(path);
}

/** Ids come from files and from the window, and become part of paths. */
export function isBackupId(id: string): boolean {
  return /^[A-Za-z0-9][\w.-]{0,80}$/.test(id) && !id.includes("..");
}

/** Where the swap puts the live files. */
export function asideFolderOf(dbPath: string, marker: PendingRestoreMarker): string {
  const backupsFolder = backupsFolderOf(dbPath);
  if (marker.safetyBackupId !== "") return join(backupsFolder, marker.safetyBackupId, "replaced");
  const at = Date.parse(marker.at);
  return join(backupsFolder, `replaced-${stampOf(new Date(Number.isNaN(at) ? 0 : at))}`);
}

function markerPathOf(dbPath: string): string {
  return `${dbPath}.restore-pending.json`;
}

/** Whatever can't be looked at counts as present: it may be a marker. */
function isPresent(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  } catch {
    return true;
  }
}

function isMarker(value: unknown, dbPath: string): value is PendingRestoreMarker {
  if (!isJsonObject(value)) return false;
  const { backupId, stagingDir, safetyBackupId, at, image, phase } = value;
  return (
    typeof backupId === "string" &&
    typeof at === "string" &&
    typeof safetyBackupId === "string" &&
    (safetyBackupId === "" || isBackupId(safetyBackupId)) &&
    typeof stagingDir === "string" &&
    dirname(stagingDir) === backupsFolderOf(dbPath) &&
    basename(stagingDir).startsWith(STAGING_PREFIX) &&
    (phase === undefined || phase === "staged" || phase === "moved") &&
    (image === undefined || (isJsonObject(image) && isPlainName(image["name"]) && isDigest(image)))
  );
}

export function isDigest(value: unknown): value is FileDigest {
  if (!isJsonObject(value)) return false;
  const { bytes, sha256 } = value;
  return typeof bytes === "number" && typeof sha256 === "string" && sha256 !== "";
}
