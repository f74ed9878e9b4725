/** Keeps the copies out of the workspace's git history, whatever the user's own rules say. */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import { isMissing, makeDirs } from "./exclusive-write.ts";

/** Holds a folder of copies for each workspace id; below the workspace's folder. */
export const RECOVERY_ROOT = ".torvel/edits/recovery";

export async function ignoreCopies(root: string): Promise<void> {
  const recoveryRoot = join(root, RECOVERY_ROOT);
  await makeDirs(recoveryRoot);
  await appendUnless(hasIgnoreLine, join(root, ".gitignore"), `${RECOVERY_ROOT}/`);
  await appendUnless(endsWithStar, join(recoveryRoot, ".gitignore"), "*");
}

async function appendUnless(
  isIgnored: (text: string) => boolean,
  path: string,
  line: string,
): Promise<void> {
  const text = await readFile(path, "utf8").catch((error: unknown) => {
    if (isMissing(error)) return "";
    throw error;
  });
  if (isIgnored(text)) return;
  const separator = text === "" || text.endsWith("\n") ? "" : "\n";
  await atomicWriteFile(path, `${text}${separator}${line}\n`);
}

/** The last rule for the folder wins, as it does in git. */
export function hasIgnoreLine(text: string): boolean {
  const rule = rulesOf(text).findLast((line) => /^!?\/?\.torvel\/edits\/recovery\/?$/.test(line));
  return rule !== undefined && !rule.startsWith("!");
}

export function endsWithStar(text: string): boolean {
  return rulesOf(text).at(-1) === "*";
}

/** Blanks at the end don't count, unless a backslash stands before them. */
function rulesOf(text: string): string[] {
  return text
    .split(/\r?\n/)
    .map((line) => line.replace(/(?<!\\) +$/, ""))
    .filter((line) => line !== "" && !line.startsWith("#"));
}
