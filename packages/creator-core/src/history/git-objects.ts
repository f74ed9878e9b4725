/** Git objects as bytes, and how they are stored: many in one pack file, a few each in a file. */
import { createHash } from "node:crypto";
import { closeSync, existsSync, fsyncSync, mkdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { crc32, deflateSync } from "node:zlib";
import { atomicWriteFile, fsyncDirSync, openNewFileSync } from "../files/atomic-write.ts";

export type GitObjectType = "commit" | "tree" | "blob";

export interface GitObject {
  oid: string;
  type: GitObjectType;
  body: Buffer;
}

const PACK_TYPE: Readonly<Record<GitObjectType, number>> = { commit: 1, tree: 2, blob: 3 };

/** A few objects are quicker written one by one, and hundreds of tiny packs slow every reader. */
const MAX_LOOSE = 24;
/** For thousands of small texts: with the usual window, making it costs more than packing them. */
const COMPRESSION = { windowBits: 13, memLevel: 6 };

export function gitObject(type: GitObjectType, body: Buffer): GitObject {
  const digest = createHash("sha1").update(`${type} ${body.length}\0`).update(body);
  return { oid: digest.digest("hex"), type, body };
}

export interface TreeEntry {
  /** In octal digits, such as `100644`; `40000` for a folder. */
  mode: string;
  /** The name's bytes, each as one character: names need not be UTF-8. */
  name: string;
  oid: string;
}

export function readTreeEntries(body: Uint8Array): TreeEntry[] {
  const bytes = Buffer.from(body.buffer, body.byteOffset, body.byteLength);
  const entries: TreeEntry[] = [];
  for (let at = 0; at < bytes.length;) {
    const blank = bytes.indexOf(32, at);
    const end = bytes.indexOf(0, blank);
    entries.push({
      mode: bytes.toString("latin1", at, blank),
      name: bytes.toString("latin1", blank + 1, end),
      oid: bytes.toString("hex", end + 1, end + 21),
    });
    at = end + 21;
  }
  return entries;
}

export function treeObject(entries: readonly TreeEntry[]): GitObject {
  // Git sorts a folder as if its name ended with a slash.
  const key = ({ mode, name }: TreeEntry) => (mode === "40000" ? `${name}/` : name);
  const sorted = entries
    .map((entry) => ({ entry, key: key(entry) }))
    .sort((a, b) => (a.key < b.key ? -1 : 1));
  const parts = sorted.flatMap(({ entry: { mode, name, oid } }) => [
    Buffer.from(`${mode} ${name}\0`, "latin1"),
    Buffer.from(oid, "hex"),
  ]);
  return gitObject("tree", Buffer.concat(parts));
}

/** The objects are on disk for good when this is done; nothing refers to them yet. */
export async function storeObjects(gitDir: string, objects: readonly GitObject[]): Promise<void> {
  if (objects.length > MAX_LOOSE) await storePack(join(gitDir, "objects", "pack"), objects);
  else await Promise.all(objects.map((object) => storeLoose(gitDir, object)));
}

async function storeLoose(gitDir: string, { oid, type, body }: GitObject): Promise<void> {
  const path = join(gitDir, "objects", oid.slice(0, 2), oid.slice(2));
  if (existsSync(path)) return;
  const head = Buffer.from(`${type} ${body.length}\0`);
  await atomicWriteFile(path, deflateSync(Buffer.concat([head, body]), COMPRESSION));
}

const BATCH_BYTES = 1_048_576;

async function storePack(folder: string, objects: readonly GitObject[]): Promise<void> {
  mkdirSync(folder, { recursive: true });
  // Git's own name for unfinished packs, so that its clean-up knows them.
  const temp = join(folder, "tmp_pack_torvel");
  const file = openNewFileSync(temp);
  const digest = createHash("sha1");
  const entries: PackEntry[] = [];
  let offset = 0;
  let written = 0;
  const waiting: Buffer[] = [];
  const flush = () => {
    const bytes = Buffer.concat(waiting.splice(0));
    writeFileSync(file, bytes);
    digest.update(bytes);
    written = offset;
  };
  const write = (bytes: Buffer) => {
    waiting.push(bytes);
    offset += bytes.length;
    if (offset - written > BATCH_BYTES) flush();
  };
  let checksum: Buffer;
  try {
    const header = Buffer.from("PACK\0\0\0\x02\0\0\0\0", "latin1");
    header.writeUInt32BE(objects.length, 8);
    write(header);
    for (const { oid, type, body } of objects) {
      const packed = deflateSync(body, COMPRESSION);
      const bytes = Buffer.concat([packHeader(PACK_TYPE[type], body.length), packed]);
      entries.push({ oid, offset, crc: crc32(bytes) });
      write(bytes);
    }
    flush();
    checksum = digest.digest();
    writeFileSync(file, checksum);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  const name = join(folder, `pack-${checksum.toString("hex")}`);
  renameSync(temp, `${name}.pack`);
  // The pack counts from the moment its index is there.
  await atomicWriteFile(`${name}.idx`, packIndex(entries, checksum));
  fsyncDirSync(folder);
}

interface PackEntry {
  oid: string;
  offset: number;
  crc: number;
}

/** The type and the length of an object: four bits of it, then seven a byte. */
function packHeader(type: number, length: number): Buffer {
  const bytes: number[] = [];
  let byte = (type << 4) | (length & 15);
  for (let rest = Math.floor(length / 16); rest > 0; rest = Math.floor(rest / 128)) {
    bytes.push(byte | 128);
    byte = rest & 127;
  }
  return Buffer.from([...bytes, byte]);
}

function packIndex(entries: PackEntry[], packChecksum: Buffer): Buffer {
  entries.sort((a, b) => (a.oid < b.oid ? -1 : 1));
  const fanout = Buffer.alloc(256 * 4);
  let count = 0;
  for (let first = 0; first < 256; first++) {
    while (count < entries.length && parseInt(entries[count]!.oid.slice(0, 2), 16) <= first)
      count++;
    fanout.writeUInt32BE(count, first * 4);
  }
  const crcs = Buffer.alloc(entries.length * 4);
  const offsets = Buffer.alloc(entries.length * 4);
  for (const [i, { crc, offset }] of entries.entries()) {
    crcs.writeUInt32BE(crc, i * 4);
    // Beyond 2 GB an offset takes another form; no application comes near.
    offsets.writeUInt32BE(offset, i * 4);
  }
  const oids = Buffer.from(entries.map(({ oid }) => oid).join(""), "hex");
  const head = Buffer.from("\xfftOc\0\0\0\x02", "latin1");
  const content = Buffer.concat([head, fanout, oids, crcs, offsets, packChecksum]);
  return Buffer.concat([content, createHash("sha1").update(content).digest()]);
}
