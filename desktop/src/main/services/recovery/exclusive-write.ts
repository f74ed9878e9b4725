/**
 * How every file of the recovery folders is written: private, on disk before it has its name, and
 * never in place of another unless that is asked for.
 */
import { link, mkdir, open, rename, rm, stat } from "node:fs/promises";
import { resolve, sep } from "node:path";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";

const PRIVATE_FOLDER = 0o700;
const PRIVATE_FILE = 0o600;

/** File systems that know no hard links answer with one of these. */
const NO_LINKS: readonly unknown[] = [
  "EPERM",
  "ENOTSUP",
  "EOPNOTSUPP",
  "ENOSYS",
  "EXDEV",
  "EMLINK",
];

export interface WriteOptions {
  /** `new` fails when the name is taken. */
  mode?: "replace" | "new";
  linkFile?: typeof link;
}

export async function writeAtomic(
  path: string,
  data: string,
  { mode = "replace", linkFile = link }: WriteOptions = {},
): Promise<void> {
  const take = async (temp: string, target: string) => {
    try {
      await linkFile(temp, target);
    } catch (error) {
      if (!NO_LINKS.includes(codeOf(error))) throw error;
      await createExclusively(target, data);
    }
    await rm(temp, { force: true });
  };
  await atomicWriteFile(path, data, {
    mkdir: false,
    mode: PRIVATE_FILE,
    rename: mode === "new" ? take : rename,
  });
}

/** False when the name is taken. */
export async function writeIfFree(path: string, data: string): Promise<boolean> {
  try {
    await writeAtomic(path, data, { mode: "new" });
    return true;
  } catch (error) {
    if (isTaken(error)) return false;
    throw error;
  }
}

export async function createExclusively(path: string, data: string): Promise<void> {
  const file = await open(path, "wx", PRIVATE_FILE);
  try {
    await file.writeFile(data);
    await file.sync();
    await file.close();
  } catch (error) {
    await file.close().catch(() => {});
    await rm(path, { force: true }).catch(() => {});
    throw error;
  }
}

/**
 * Makes a folder below the workspace's `.torvel`, but never that one: where it is gone, the workspace
 * is being deleted, and a late copy must not bring its folder back.
 */
export async function makeDirs(folder: string): Promise<void> {
  const parts = resolve(folder).split(sep);
  const own = parts.lastIndexOf(".torvel");
  if (own < 0) {
    await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER });
    return;
  }
  await stat(parts.slice(0, own + 1).join(sep));
  for (let length = own + 2; length <= parts.length; length++) {
    await mkdir(parts.slice(0, length).join(sep), { mode: PRIVATE_FOLDER }).catch(
      (error: unknown) => {
        if (codeOf(error) !== "EEXIST") throw error;
      },
    );
  }
}

/** False when another process keeps it from being deleted just now. */
export async function removeFile(path: string): Promise<boolean> {
  try {
    await rm(path, { force: true });
    return true;
  } catch (error) {
    if (isContended(error)) return false;
    throw error;
  }
}

export function isMissing(error: unknown): boolean {
  return codeOf(error) === "ENOENT";
}

/** On Windows, another process has the file open. */
export function isContended(error: unknown): boolean {
  return (
    process.platform === "win32" && ["EPERM", "EBUSY", "EACCES"].includes(String(codeOf(error)))
  );
}

function isTaken(error: unknown): boolean {
  return codeOf(error) === "EEXIST" || isContended(error);
}

function codeOf(error: unknown): unknown {
  return (error as NodeJS.ErrnoException | null)?.code;
}
