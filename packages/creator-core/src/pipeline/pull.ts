/**
 * From an export to a searchable mirror: parse it, lay it out as files, index it and commit it.
 *
 * Nothing is written before the export has been read without error. Then the effects follow in a
 * fixed order: mirror folder, index, `model.json`, commit. Whatever cuts the run off, the next one
 * finds out from them where to go on.
 */
import { existsSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import { atomicWriteFileSync } from "../files/atomic-write.ts";
import { changedUnder, commitPaths, initRepo, treeOidAtHead } from "../history/repository.ts";
import { counted } from "../index/facts.ts";
import {
  discardIndex,
  getMeta,
  INDEX_WRITER_VERSION,
  type IndexDatabase,
  isDamaged,
  openIndexForRead,
  openIndexForWrite,
  setMeta,
} from "../index/schema.ts";
import { keyFingerprint, writeIndex } from "../index/writer.ts";
import { codedError } from "../jobs/coded-error.ts";
import type { CoreDeps } from "../jobs/core-deps.ts";
import type { JobContext } from "../jobs/job-context.ts";
import type { AppModel } from "../model/app-model.ts";
import { adoptNewerMirror, changedAtOfFiles, markAdopted } from "./adopt-mirror.ts";
import { pullCommitMessage } from "./commit-message.ts";
import { keepRefreshed } from "./keep-refreshed.ts";
import { writeMirrorTree } from "./mirror-write.ts";
import { MODEL_JSON, type PullPipelineInput, type PullPipelineResult } from "./pull-records.ts";
import {
  type ExportBytes,
  firstMessages,
  parseExport,
  readExport,
  summarizeDiagnostics,
} from "./read-export.ts";
import { verifyModel } from "./verify-model.ts";

export { deltaSummary, pullCommitMessage } from "./commit-message.ts";

/** Larger applications are read from the index only. */
export const SMALL_MODEL_MAX_BYTES = 4 * 1024 * 1024;

/**
 * Counts the whole text, prefix included: the prefix takes 30 characters, which leaves 170 for
 * git's own message.
 */
const MAX_MESSAGE_LENGTH = 200;

/**
 * The fixed locale keeps the labels alike on every machine: 12345 reads `12,345`.
 */
const figures = new Intl.NumberFormat("en-US");

/** The pull with its history. */
export async function runPullPipelineJob(
  input: PullPipelineInput,
  context: JobContext,
  deps: CoreDeps,
): Promise<PullPipelineResult> {
  const { git, indexDbPath } = input;
  // Without a history there is nothing to compare or commit.
  if (!git) return runPullPipeline(input, context, deps);
  const { repoDir } = git;
  // Somebody moved the history: what it holds is no longer what the index knows.
  const drifted = await mirrorHistoryDrifted(repoDir, indexDbPath);
  // A null hash equals no export's hash, so after a drift the pull does the whole work and writes
  // Creator's state over what the other commit brought.
  const result = runPullPipeline(drifted ? { ...input, prevSha256: null } : input, context, deps);
  // Mirror and index are already written at this point. An error here means that the commit
  // failed, not the pull.
  try {
    await initRepo(repoDir);
    // Normally the run's own changes are enough. After a cut-off run or a foreign commit, files
    // may differ from the last commit though this run didn't touch them, so they are looked up;
    // the set drops those found twice.
    const others = git.stageAll || drifted ? await changedUnder(repoDir, "mirror") : [];
    const paths = [...new Set([...result.changedPaths, ...others])];
    if (paths.length > 0) {
      context.progress(0.98, "phase:committing");
      const message = pullCommitMessage({ ...git, at: new Date(), delta: result });
      await commitPaths(repoDir, paths, message);
    }
  } catch (error) {
    const { message } = error as Error;
    const text = `Saving mirror history failed: ${message}`;
    throw codedError(text.slice(0, MAX_MESSAGE_LENGTH), "git_failed");
  }
  // Done even when nothing was committed: after a foreign commit that left the files as Creator
  // has them, the index must learn the new state, or each later run would count as drifted.
  await recordMirrorTree(repoDir, indexDbPath);
  return result;
}

/** Whether the mirror's last commit is not the one that the index was left with. */
export async function mirrorHistoryDrifted(repoDir: string, indexDbPath: string): Promise<boolean> {
  // Without an index the pull can't take the shortcut anyway, so there is no need to ask git.
  if (!existsSync(indexDbPath)) return false;
  let recorded: unknown;
  try {
    const db = openIndexForRead(indexDbPath);
    try {
      recorded = getMeta(db, "mirrorTreeOid");
    } finally {
      db.close();
    }
  } catch (error) {
    // A damaged index is no reason to fail here: `runPullPipeline` discards it and writes a new
    // one.
    if (isDamaged(error)) return false;
    throw error;
  }
  // An index with no recorded tree, such as one whose first commit is still to come, doesn't count
  // as drifted.
  return typeof recorded === "string" && recorded !== (await treeOidAtHead(repoDir, "mirror"));
}

/**
 * Has to run after the commit, since it notes the tree at the head. The id is that of the `mirror`
 * folder's tree, so commits that touch only other folders don't look like a drift.
 */
export async function recordMirrorTree(repoDir: string, indexDbPath: string): Promise<void> {
  const oid = await treeOidAtHead(repoDir, "mirror");
  const { db } = openIndexForWrite(indexDbPath);
  try {
    setMeta(db, "mirrorTreeOid", oid);
  } finally {
    db.close();
  }
}

/** The pull without its history. It blocks its thread until the index is written. */
export function runPullPipeline(
  input: PullPipelineInput,
  context: JobContext,
  deps: CoreDeps,
): PullPipelineResult {
  // Lives outside the attempts. If the first one writes files and then fails on the index, the
  // second finds these files equal and reports none; the set still has them for the commit.
  const written = new Set<string>();
  try {
    return pull(input, context, deps, written);
  } catch (error) {
    if (!isDamaged(error)) throw error;
    // The index is derived data: better written anew than in the way of this and every later pull.
    discardIndex(input.indexDbPath);
    // One more attempt only: if this fails too, its error goes to the caller.
    return pull(input, context, deps, written);
  }
}

/**
 * One attempt. It ends early for an equal export; otherwise it parses, verifies, writes the
 * mirror, then the index from the same files, then the model file. The order matters for a run
 * that is cut off: the index takes on the new hash after the mirror is written, so an unfinished
 * mirror isn't taken for a current one.
 */
function pull(
  input: PullPipelineInput,
  context: JobContext,
  deps: CoreDeps,
  /** Gathers the changed paths, also over a second attempt. */
  written: Set<string>,
): PullPipelineResult {
  const { indexDbPath, placeholderKey } = input;
  // Bound because it is handed on and called as a plain function, without its context.
  const progress = context.progress.bind(context);
  // Comes before the index is opened, so an export that can't be read leaves the index untouched.
  const source = readExport(input);
  const { dsSha256, dsBytes } = source;
  const { db, fresh } = openIndexForWrite(indexDbPath);
  try {
    const stored = readStoredState(db);
    // The index can be built upon only if this writer version wrote it with the same placeholder
    // key. Otherwise both the shortcut and the incremental write are off.
    const isCurrent =
      !fresh &&
      stored.writerVersion === INDEX_WRITER_VERSION &&
      stored.placeholderKey === keyFingerprint(placeholderKey);
    // The hash must match twice, with what the caller remembers and with what the index holds. A
    // newer parser may read the same export differently, and a mirror folder that is gone has to
    // be written again, so both of these also prevent the shortcut.
    const isUnchanged =
      isCurrent &&
      input.prevSha256 === dsSha256 &&
      stored.dsSha256 === dsSha256 &&
      stored.parserVersion === deps.parserVersion() &&
      existsSync(input.mirrorDir);
    const unchanged = isUnchanged && stored.stats ? unchangedResult(source, stored) : null;
    // Requests to verify need the parsed model, so with them the run goes on as far as the parse.
    if (unchanged && !input.verify?.length) {
      progress(1, "No changes since the last sync");
      return unchanged;
    }

    progress(0.02, "phase:parsing");
    progress(0.03, `Parsing ${(dsBytes / 1_048_576).toFixed(1)} MB`);
    const parsed = parseExport(source, input, deps);
    const { model, parserVersion } = parsed;
    model.app = input.app;
    const diagnostics = summarizeDiagnostics(parsed.diagnostics);
    progress(0.25, `fact:${foundFact(model)}`);
    // Answered before `keepRefreshed` changes the model, so the outcomes speak of the export
    // itself, not of components read meanwhile.
    const verification = input.verify?.length
      ? { verification: verifyModel(input.verify, model, deps) }
      : {};
    // The export was parsed just for the requests. Nothing is written, but the parse's diagnostics
    // replace the empty ones.
    if (unchanged) return { ...unchanged, diagnostics, ...verification };
    // Has to precede the mirror, as both the files and the index are made from this model.
    if (input.keep) keepRefreshed(model, input.keep, deps.canonicalHash);

    progress(0.3, "phase:writing-mirror");
    const mirror = updateMirror(db, model, input, { deps, progress });
    for (const path of mirror.changedPaths) written.add(path);
    const changedPaths = [...written].sort();
    const edits = mirror.externalEdits.length;
    if (edits > 0) diagnostics.messages.push(`external edits overwritten: ${edits}`);

    // Indexing takes the share from 0.42 to 0.92: half done shows as 0.67.
    progress(0.42, "phase:indexing");
    const generatedOn = model.header.generatedOn ?? null;
    // Incremental only if the parser is also the same as last time. `changedPaths` narrows the
    // work to the files this run wrote; it is left out when the mirror may hold other changes,
    // which are then found among all files.
    const index = writeIndex(db, {
      model,
      files: mirror.files,
      changed: "all",
      incremental: isCurrent && stored.parserVersion === parserVersion,
      // After a run that was cut off, the mirror may have changed without this run's doing.
      ...(!input.git?.stageAll && !input.preserveMirror && { changedPaths }),
      deps,
      placeholderKey,
      now: new Date().toISOString(),
      meta: { parserVersion, dsSha256, dsBytes, generatedOn },
      onProgress: (fraction, label) => progress(0.42 + 0.5 * (fraction ?? 0), label),
    });
    markAdopted(db, mirror.changedAtByPath);
    // The fact about restored files isn't among these; `updateMirror` has already reported it, and
    // it is added to the result below.
    for (const fact of index.facts) progress(0.95, `fact:${fact}`);
    diagnostics.warnings += index.warnings.length;
    diagnostics.messages.push(...firstMessages(index.warnings));

    writeModelFile(join(dirname(indexDbPath), MODEL_JSON), model, dsBytes);
    // Moves the write-ahead log into the database file and empties the log.
    db.pragma("wal_checkpoint(TRUNCATE)");
    progress(1, "Indexed");
    const { added, removed, modified, stats, incremental, rowsWritten } = index;
    return {
      unchanged: false,
      dsSha256,
      dsBytes,
      ...(generatedOn !== null && { generatedOn }),
      added,
      removed,
      modified,
      changedPaths,
      stats,
      facts: edits > 0 ? [...index.facts, restoredFact(edits)] : index.facts,
      diagnostics,
      index: { incremental, rowsWritten },
      ...verification,
    };
  } finally {
    // Also runs on an error, so the database is closed before `runPullPipeline` discards a damaged
    // index.
    db.close();
  }
}

/**
 * The caller must have checked that `stats` is there; the `!` below relies on it.
 */
function unchangedResult(
  { dsSha256, dsBytes }: ExportBytes,
  { generatedOn, stats }: ReturnType<typeof readStoredState>,
): PullPipelineResult {
  return {
    unchanged: true,
    dsSha256,
    dsBytes,
    ...(generatedOn && { generatedOn }),
    added: [],
    removed: [],
    modified: [],
    changedPaths: [],
    stats: stats!,
    facts: [],
    diagnostics: { errors: 0, warnings: 0, messages: [] },
  };
}

/**
 * Functions without a namespace count as functions but don't add a namespace.
 */
function foundFact({ functions, forms }: AppModel): string {
  const namespaces = new Set(functions.map(({ namespace }) => namespace).filter(Boolean));
  return (
    `Found ${counted(functions.length, "function")} in ` +
    `${counted(namespaces.size, "namespace")} and ${counted(forms.length, "form")}`
  );
}

function restoredFact(edits: number): string {
  const files = edits === 1 ? "1 mirror file" : `${edits} mirror files`;
  return `${files} edited outside Torvel ${edits === 1 ? "was" : "were"} restored from Creator`;
}

/**
 * On a new index the values may be absent, which the callers allow for. The casts check nothing at
 * run time.
 */
function readStoredState(db: IndexDatabase) {
  return {
    dsSha256: getMeta(db, "dsSha256"),
    parserVersion: getMeta(db, "parserVersion"),
    writerVersion: getMeta(db, "writerVersion"),
    placeholderKey: getMeta(db, "placeholderKey"),
    generatedOn: getMeta(db, "generatedOn") as string | null | undefined,
    stats: getMeta(db, "stats") as IndexStats | null | undefined,
  };
}

/** Writes the model into the mirror folder, or takes from there what is newer than the model. */
function updateMirror(
  db: IndexDatabase,
  model: AppModel,
  { mirrorDir, preserveMirror }: PullPipelineInput,
  { deps, progress }: { deps: CoreDeps; progress: JobContext["progress"] },
) {
  // The hashes of the files as the index last knew them, read before anything is written. They let
  // the mirror writer tell a file edited by somebody else from one that is merely out of date.
  const recorded = new Map(
    db.prepare("SELECT path, sha1 FROM files").raw().all() as [string, string][],
  );
  // With `preserveMirror` the files come from the folder and nothing is written there, so the
  // summary below is empty.
  const adopted = preserveMirror ? adoptNewerMirror(mirrorDir, model, deps, recorded) : null;
  const changedAtByPath = changedAtOfFiles(db, adopted?.kept ?? []);
  const files = adopted?.files ?? deps.renderMirrorFiles(model);
  const summary = adopted
    ? { written: 0, deleted: 0, changedPaths: [], externalEdits: [] }
    : writeMirrorTree(mirrorDir, files, recorded, (done, total) => {
        // Writing takes the share from 0.3 to 0.4: 1,500 of 3,000 files show as 0.35.
        const part = `${figures.format(done)} / ${figures.format(total)}`;
        progress(0.3 + (0.1 * done) / total, `Writing files ${part}`);
      });
  const { written, deleted, externalEdits } = summary;
  progress(0.4, `Wrote ${figures.format(written)} files, removed ${figures.format(deleted)}`);
  const edits = externalEdits.length;
  if (edits > 0) {
    const those = edits === 1 ? "1 mirror file was" : `${edits} mirror files were`;
    const advice = "restored from Creator (edit drafts in a feature instead)";
    progress(0.4, `fact:${those} edited outside Torvel — ${advice}`);
  }
  return { files, changedAtByPath, ...summary };
}

/**
 * The limit applies to the export's size, not to that of the JSON. Above it the file is removed,
 * since one left from a smaller export would no longer fit the index; `force` accepts that there
 * is none.
 */
function writeModelFile(path: string, model: AppModel, dsBytes: number): void {
  if (dsBytes <= SMALL_MODEL_MAX_BYTES) atomicWriteFileSync(path, JSON.stringify(model));
  else rmSync(path, { force: true });
}
