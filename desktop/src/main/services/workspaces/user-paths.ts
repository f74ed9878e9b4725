/** Paths as users write them. */
import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, join, relative, resolve, sep } from "node:path";

/** Another user's home (`~name`) stays as it is written. The answer need not be absolute. */
export function expandHome(path: string): string {
  if (path === "~") return homedir();
  const inHome = path.startsWith("~/") || (process.platform === "win32" && path.startsWith("~\\"));
  return inHome ? join(homedir(), path.slice(2)) : path;
}

export function absoluteUserPath(path: string): string {
  return resolve(expandHome(path));
}

export async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false;
}

/** By the path alone: links are not followed, letter case counts. */
export function isSameOrInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  // On Windows, the way to another drive is absolute.
  return way === "" || (way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way));
}
