import type { GrepHit } from "@torvel/contracts/mirror/search-results";
import { type CodeQuery, searchCode, snippetOf } from "@torvel/creator-core/index/code-search";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import type { IndexHandle } from "./index-handle.ts";

/** Nobody notices so short a pause. Nearly every search is done by then. */
const OWN_THREAD_MS = 40;

/** A search that takes longer starts again on a worker thread, where it may take its time. */
export async function grep(
  { workers }: Pick<ServiceContext, "workers">,
  handle: IndexHandle,
  query: CodeQuery,
): Promise<GrepHit[]> {
  const { hits, isCutOff } = searchHere(handle, query);
  if (!isCutOff) return hits;
  return workers.run<GrepHit[]>("searchCode", { indexDbPath: handle.db.name, query });
}

function searchHere(handle: IndexHandle, query: CodeQuery) {
  try {
    return searchCode(handle.db, query, OWN_THREAD_MS);
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    throw new TorvelError("invalid_params", "That is not a valid regular expression");
  }
}

/** Reads single lines of mirror files; each file's text is split once. */
export function createLineReader(handle: IndexHandle): (path: string, line: number) => string {
  const linesByPath = new Map<string, string[]>();
  const bodyOf = handle.stmt(
    "SELECT body FROM code_fts WHERE rowid = (SELECT id FROM files WHERE path = ?)",
  );
  return (path, line) => {
    let lines = linesByPath.get(path);
    if (!lines) {
      const row = bodyOf.get(path) as { body: string } | undefined;
      linesByPath.set(path, (lines = row?.body.split("\n") ?? []));
    }
    return snippetOf(lines[line - 1] ?? "", 0);
  };
}
