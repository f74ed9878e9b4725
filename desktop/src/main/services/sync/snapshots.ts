/** Compressed copies of the exports that changed a mirror, named after the time of their pull. */
import { createReadStream, createWriteStream } from "node:fs";
import { copyFile, chmod, mkdir, readdir, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { createGzip } from "node:zlib";
import { tempNameFor } from "@torvel/creator-core/files/atomic-write";

const PRIVATE_FILE_MODE = 0o600;
/** Other exports in the folder are somebody's own. */
const SNAPSHOT_NAME = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-(\d{3}Z)\.ds\.gz$/;

export async function saveSnapshot(
  dotTorvel: string,
  { from, at, keep }: { from: string; at: string; keep: number },
): Promise<void> {
  const folder = join(dotTorvel, "snapshots");
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, nameAfter((await snapshots(dotTorvel))[0], at));
  const temp = tempNameFor(path);
  try {
    if (from.toLowerCase().endsWith(".gz")) {
      await copyFile(from, temp);
      await chmod(temp, PRIVATE_FILE_MODE);
    } else {
      const target = createWriteStream(temp, { mode: PRIVATE_FILE_MODE });
      await pipeline(createReadStream(from), createGzip({ level: 6 }), target);
    }
    await rename(temp, path);
  } catch (error) {
    await rm(temp, { force: true });
    throw error;
  }
  for (const old of (await snapshots(dotTorvel)).slice(Math.max(1, keep))) {
    await rm(old, { force: true });
  }
}

/** Names ascend even when the clock was set back: the last one must be the newest export. */
function nameAfter(newest: string | undefined, at: string): string {
  const name = `${at.replaceAll(/[:.]/g, "-")}.ds.gz`;
  if (newest === undefined || basename(newest) < name) return name;
  const last = basename(newest).replace(SNAPSHOT_NAME, "$1:$2:$3.$4");
  return nameAfter(undefined, new Date(Date.parse(last) + 1).toISOString());
}

/** Newest first. */
export async function snapshots(dotTorvel: string): Promise<string[]> {
  const folder = join(dotTorvel, "snapshots");
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => SNAPSHOT_NAME.test(name))
    .sort()
    .toReversed()
    .map((name) => join(folder, name));
}
