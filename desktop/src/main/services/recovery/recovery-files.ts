/**
 * The files in a workspace's folder of recovery copies. Each copy is a file of its own that is never
 * rewritten, `<digest of the key>.<number>.json`. Beside them, a key's floor tells up to which
 * revision its text was saved or discarded: older copies must not come back.
 */
import { hash } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { checkRecord } from "@torvel/contracts/check-record";
import { mapOf } from "@torvel/contracts/map-of";
import type { RecoveryItem } from "@torvel/contracts/rpc/areas/recovery";
import { recoveryHowSchema } from "@torvel/contracts/rpc/shared/recovery-how";
import * as v from "valibot";
import { isMissing } from "./exclusive-write.ts";

const text = v.string();

const generationSchema = v.object({
  v: v.literal(1),
  key: text,
  scope: v.picklist(["edits", "feature"]),
  featureId: v.exactOptional(text),
  target: text,
  label: text,
  how: recoveryHowSchema,
  revision: v.number(),
  /** Of the saved text that the edit started from. */
  baseHash: text,
  at: text,
  /** Of the editor that made the copy. */
  session: v.exactOptional(text),
  seq: v.exactOptional(v.pipe(v.number(), v.finite())),
  /** The encrypted text, in which known secrets are replaced. */
  sealed: text,
});
export type RecoveryGeneration = v.InferOutput<typeof generationSchema>;

const bySlot = mapOf(v.pipe(v.number(), v.finite()));
const floorSchema = v.object({
  v: v.literal(1),
  key: text,
  /** By session: the highest revision that is done with. */
  sessions: bySlot,
  /** By session: when that was, in milliseconds. */
  times: v.optional(bySlot, {}),
  at: text,
});
export type RecoveryFloor = v.InferOutput<typeof floorSchema>;

export interface GenerationName {
  name: string;
  digest: string;
  seq: number;
}

/** What is found in the place of a copy. */
export type ReadGeneration = GenerationName &
  ({ state: "copy"; copy: RecoveryGeneration } | { state: "damaged" | "unreadable" });

const GENERATION_NAME = /^([0-9a-f]{64})\.(\d{1,15})\.json$/;

export function digestOf(key: string): string {
  return hash("sha256", key);
}

/** Ids that could lead out of the folder, or are too long for a name, get a digest instead. */
export function folderNameOf(workspaceId: string): string {
  return /^[A-Za-z0-9][A-Za-z0-9_-]{0,127}$/.test(workspaceId)
    ? workspaceId
    : `h-${hash("sha256", workspaceId).slice(0, 32)}`;
}

export function parseGenerationName(name: string): GenerationName | null {
  const [, digest, seq] = GENERATION_NAME.exec(name) ?? [];
  return digest === undefined ? null : { name, digest, seq: Number(seq) };
}

/** All copies by the digest of their key, each list newest first. */
export async function listGenerations(folder: string): Promise<Map<string, GenerationName[]>> {
  const names = await readdir(folder).catch((error: unknown) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const generations = names.flatMap((name) => parseGenerationName(name) ?? []);
  return Map.groupBy(
    generations.sort((a, b) => b.seq - a.seq),
    ({ digest }) => digest,
  );
}

export async function readGeneration(
  folder: string,
  generation: GenerationName,
): Promise<ReadGeneration> {
  let json: string;
  try {
    json = await readFile(join(folder, generation.name), "utf8");
  } catch (error) {
    return { ...generation, state: isMissing(error) ? "damaged" : "unreadable" };
  }
  const copy = parseAs(generationSchema, json);
  return copy && digestOf(copy.key) === generation.digest
    ? { ...generation, state: "copy", copy }
    : { ...generation, state: "damaged" };
}

export function floorPath(folder: string, digest: string): string {
  return join(folder, `${digest}.floor`);
}

/** Null when there is one that can't be understood: nobody knows then which copies are done with. */
export async function readFloor(
  folder: string,
  { key, digest }: { key: string; digest: string },
): Promise<RecoveryFloor | null> {
  try {
    return parseAs(floorSchema, await readFile(floorPath(folder, digest), "utf8"));
  } catch (error) {
    if (!isMissing(error)) return null;
    return { v: 1, key, sessions: {}, times: {}, at: "" };
  }
}

/** Copies of editors that gave no session have one in common. */
export function slotOf({ session }: { session?: string }): string {
  return session ?? "";
}

export function isCovered(
  { sessions }: RecoveryFloor,
  copy: { session?: string; revision: number },
): boolean {
  const slot = slotOf(copy);
  return Object.hasOwn(sessions, slot) && copy.revision <= sessions[slot]!;
}

export function itemOf({ v: _v, sealed: _sealed, ...item }: RecoveryGeneration): RecoveryItem {
  return item;
}

export function asFile(record: object): string {
  return `${JSON.stringify(record)}\n`;
}

function parseAs<S extends v.GenericSchema>(schema: S, json: string): v.InferOutput<S> | null {
  try {
    const checked = checkRecord(schema, JSON.parse(json));
    return checked.ok ? checked.value : null;
  } catch {
    return null;
  }
}
