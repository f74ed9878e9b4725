/**
 * Git's staging area, the file `.git/index`. Torvel sets the entries of its own files and leaves all
 * others as they are: what a person has staged stays staged.
 */
import { createHash } from "node:crypto";
import type { BigIntStats } from "node:fs";

export interface StagedFile {
  /** The path's bytes, each as one character. */
  path: string;
  /** 0, or which side of a merge conflict the entry is. */
  stage: number;
  /** What stands before the path. */
  head: Buffer;
}

const HEAD_LENGTH = 62;
const EXTENDED = 0x4000;

/** Null for a file in a form that only newer Git versions can write. */
export function parseStagingArea(bytes: Buffer): StagedFile[] | null {
  if (bytes.length < 32 || bytes.toString("latin1", 0, 4) !== "DIRC") return null;
  const version = bytes.readUInt32BE(4);
  if (version < 2 || version > 4) return null;
  const files: StagedFile[] = [];
  let at = 12;
  let previous = "";
  for (let left = bytes.readUInt32BE(8); left > 0; left--) {
    const flags = bytes.readUInt16BE(at + 60);
    const length = HEAD_LENGTH + ((flags & EXTENDED) === 0 ? 0 : 2);
    const head = bytes.subarray(at, at + length);
    let from = at + length;
    let path = "";
    if (version === 4) {
      // The path begins like the one before it, less some characters at the end.
      let byte = bytes[from++]!;
      let cut = byte & 127;
      while ((byte & 128) !== 0) {
        byte = bytes[from++]!;
        cut = ((cut + 1) << 7) | (byte & 127);
      }
      path = previous.slice(0, previous.length - cut);
    }
    const end = bytes.indexOf(0, from);
    path += bytes.toString("latin1", from, end);
    at = version === 4 ? end + 1 : at + ((end - at + 8) & ~7);
    files.push({ path, stage: (flags >> 12) & 3, head });
    previous = path;
  }
  return hasOnlyOptionalParts(bytes, at) ? files : null;
}

/** What follows the entries may be left out when its name begins with a capital letter. */
function hasOnlyOptionalParts(bytes: Buffer, from: number): boolean {
  for (let at = from; at + 8 <= bytes.length - 20; at += 8 + bytes.readUInt32BE(at + 4)) {
    const first = bytes[at]!;
    if (first < 65 || first > 90) return false;
  }
  return true;
}

export function writeStagingArea(files: readonly StagedFile[]): Buffer {
  const sorted = files.toSorted((a, b) =>
    a.path === b.path ? a.stage - b.stage : a.path < b.path ? -1 : 1,
  );
  const header = Buffer.from("DIRC\0\0\0\x02\0\0\0\0", "latin1");
  const isExtended = sorted.some(({ head }) => head.length > HEAD_LENGTH);
  header.writeUInt32BE(isExtended ? 3 : 2, 4);
  header.writeUInt32BE(sorted.length, 8);
  const parts: Buffer[] = [header];
  for (const { path, head } of sorted) {
    const length = head.length + path.length;
    parts.push(head, Buffer.from(path.padEnd(path.length + 8 - (length % 8), "\0"), "latin1"));
  }
  const content = Buffer.concat(parts);
  return Buffer.concat([content, createHash("sha1").update(content).digest()]);
}

export function stagedFile(
  path: string,
  { oid, mode }: { oid: string; mode: number },
  stats: BigIntStats,
): StagedFile {
  const head = Buffer.alloc(HEAD_LENGTH);
  const second = 1_000_000_000n;
  const low = (value: bigint) => Number(value & 0xffffffffn);
  const numbers = [
    low(stats.ctimeNs / second),
    Number(stats.ctimeNs % second),
    low(stats.mtimeNs / second),
    Number(stats.mtimeNs % second),
    low(stats.dev),
    low(stats.ino),
    mode,
    low(stats.uid),
    low(stats.gid),
    low(stats.size),
  ];
  for (const [i, number] of numbers.entries()) head.writeUInt32BE(number, i * 4);
  head.write(oid, 40, "hex");
  head.writeUInt16BE(Math.min(path.length, 0xfff), 60);
  return { path, stage: 0, head };
}

export function stagedOid({ head }: StagedFile): string {
  return head.toString("hex", 40, 60);
}

export function stagedMode({ head }: StagedFile): number {
  return head.readUInt32BE(24);
}

/** Whether a file is certainly the staged one: its times and size are those it had then. */
export function isUntouched({ head }: StagedFile, stats: BigIntStats, stagedAtNs: bigint): boolean {
  const seconds = Number((stats.mtimeNs / 1_000_000_000n) & 0xffffffffn);
  return (
    head.readUInt32BE(8) === seconds &&
    head.readUInt32BE(12) === Number(stats.mtimeNs % 1_000_000_000n) &&
    head.readUInt32BE(36) === Number(stats.size & 0xffffffffn) &&
    // A file written in the same moment as the staging area may have changed after it.
    stats.mtimeNs < stagedAtNs
  );
}
