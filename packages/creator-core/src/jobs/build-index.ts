/** Writes a few refreshed components into the index, and commits the files that hold them. */
import { hash } from "node:crypto";
import { join } from "node:path";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import { changedUnder, commitPaths, initRepo } from "../history/repository.ts";
import { getMeta, type IndexDatabase, openIndexForWrite } from "../index/schema.ts";
import { readKnownFiles } from "../index/known-files.ts";
import { writeIndex } from "../index/writer.ts";
import { buildPlan } from "../mirror/plan.ts";
import { readText } from "../pipeline/mirror-write.ts";
import { mirrorHistoryDrifted, recordMirrorTree } from "../pipeline/pull.ts";
import { codedError } from "./coded-error.ts";
import type { CoreDeps } from "./core-deps.ts";
import type { BuildIndexInput } from "./job-records.ts";

/**
 * Refreshes the index first and touches the history afterwards. A stale index makes runBuildIndex
 * throw, so in that case no repository is set up and nothing is committed.
 */
export async function runBuildIndexJob(
  input: BuildIndexInput,
  deps: CoreDeps,
): Promise<IndexStats> {
  const { git, indexDbPath } = input;
  if (!git) return runBuildIndex(input, deps);
  const { repoDir, message } = git;
  // Asked before the index and the history change, so that the answer describes the state the job
  // found. If true, other changes under mirror join the commit.
  const drifted = await mirrorHistoryDrifted(repoDir, indexDbPath);
  const stats = runBuildIndex(input, deps);
  await initRepo(repoDir);
  const paths = [...git.paths, ...(drifted ? await changedUnder(repoDir, "mirror") : [])];
  if (paths.length > 0) await commitPaths(repoDir, paths, message);
  // Runs after the commit, and also when there was nothing to commit, so that the recorded state
  // includes what this job added.
  await recordMirrorTree(repoDir, indexDbPath);
  return stats;
}

export function runBuildIndex(input: BuildIndexInput, deps: CoreDeps): IndexStats {
  const { model, changed, placeholderKey, git } = input;
  const { db, fresh } = openIndexForWrite(input.indexDbPath);
  try {
    // A first pull that was cut off leaves tables without rows.
    const isEmpty = fresh || getMeta(db, "indexedAt") === undefined;
    // A list of names can't fill an empty index, as the rest of the application would be missing
    // from it. With "all" the model is taken as complete, so an empty index is fine.
    if (isEmpty && changed !== "all") {
      const message = "The index is missing or outdated; run a full sync to rebuild it";
      throw codedError(message, "index_stale");
    }
    const known = changed === "all" ? undefined : readKnownFiles(db);
    const now = new Date().toISOString();
    // A stored version outlives the refresh even if deps reports another; deps is asked when none
    // is stored.
    const storedVersion = getMeta(db, "parserVersion");
    const { stats } = writeIndex(db, {
      model,
      files: deps.renderMirrorFiles(model, known),
      plan: buildPlan(model, known),
      changed,
      deps,
      placeholderKey,
      now,
      meta: {
        parserVersion: typeof storedVersion === "string" ? storedVersion : deps.parserVersion(),
      },
    });
    // Must follow writeIndex, because it corrects the file rows that are in place by then.
    if (git) recordWritten(db, git.repoDir, git.paths, now);
    db.pragma("wal_checkpoint(PASSIVE)");
    return stats;
  } finally {
    db.close();
  }
}

/**
 * Records files as the caller wrote them, so that the next pull doesn't take them for somebody else's
 * edits.
 */
export function recordWritten(
  db: IndexDatabase,
  repoDir: string,
  paths: readonly string[],
  now: string,
): void {
  const find = db.prepare("SELECT qname, sha1 FROM files WHERE path = ?");
  const setHash = db.prepare("UPDATE files SET sha1 = ? WHERE path = ?");
  const touch = db.prepare("UPDATE components SET changed_at = ?, raw_hash = NULL WHERE qname = ?");
  const record = db.transaction(() => {
    for (const path of paths) {
      // A path without a row is skipped, as is a file whose text comes back null; an empty file
      // still counts. Equal hashes leave the component's changed_at alone.
      const row = find.get(path) as { qname: string | null; sha1: string } | undefined;
      const text = row && readText(join(repoDir, path));
      if (text == null) continue;
      const sha1 = hash("sha1", text);
      if (!row || row.sha1 === sha1) continue;
      setHash.run(sha1, path);
      // Clearing raw_hash leaves no stored hash for a later comparison to match. A file that
      // belongs to no component gets its new sha1 and nothing more.
      if (row.qname !== null) touch.run(now, row.qname);
    }
  });
  try {
    // Takes the write lock at the start instead of at the first update. A failure rolls back the
    // whole batch, so either all rows change or none.
    record.immediate();
  } catch {
    // The rows stay as they were: at worst the next pull writes these files once more.
  }
}
