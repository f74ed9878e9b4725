import { hash } from "node:crypto";
import type { ComponentHistoryEntry } from "@torvel/contracts/mirror/component-detail";
import { canonicalHash } from "@torvel/creator-core/hashes/canonical-code";
import { logPath, readFileAt } from "@torvel/creator-core/history/repository";

const MAX_COMMITS = 30;

/** The states of a mirror file, newest first. Equal hashes mean equal code, as in the index. */
export async function historyOf(root: string, path: string): Promise<ComponentHistoryEntry[]> {
  const entries: ComponentHistoryEntry[] = [];
  for (const { oid, at, message } of await logPath(root, path, MAX_COMMITS)) {
    const text = await readFileAt(root, oid, path);
    if (text === null) continue;
    entries.push({ commit: oid, at, message, contentHash: hashOf(path, text.replace(/\n$/, "")) });
  }
  return entries;
}

function hashOf(path: string, text: string): string {
  if (path.endsWith(".deluge")) {
    try {
      return canonicalHash(text);
    } catch {
      // A broken script is told by its exact text.
    }
  }
  return hash("sha1", text);
}
