/**
 * From an export on disk to a mirror that everybody can read: the worker's pipeline, and what must
 * follow it in the main process. It runs on the workspace's pipeline queue.
 */
import type { SyncResult, SyncRun } from "@torvel/contracts/sync/sync-run";
import type { LastSync, StoredWorkspace } from "@torvel/contracts/workspaces/workspace-record";
import { headCommit } from "@torvel/creator-core/history/repository";
import type { JobRecords } from "@torvel/creator-core/jobs/job-records";
import { finishMirrorWrite } from "@torvel/creator-core/pipeline/mirror-write";
import type { PullPipelineResult } from "@torvel/creator-core/pipeline/pull-records";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { getInternal } from "../../core/service-internals.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { MAX_FACTS, syncedLabel } from "./progress.ts";
import { appendPullLog } from "./pull-log.ts";
import type { Rereads } from "./rereads.ts";
import type { ActiveRun, RunLifeCycle } from "./run-life-cycle.ts";
import { saveSnapshot } from "./snapshots.ts";

/** Longer pulls of a visible run are announced when they end. */
const WORTH_A_NOTICE_MS = 20_000;

/**
 * A live sync names the same file twice. It belongs to the caller, who may remove it once the run
 * has ended.
 */
export interface PulledExport {
  /** The export as plain text. */
  dsPath: string;
  /** The file to keep as a snapshot; it may be compressed. */
  snapshotFrom: string;
  /** Stands in the commit's message, and tells a first import from a later one. */
  origin: string;
}

export type RunPipeline = (entry: ActiveRun, pulled: PulledExport) => Promise<SyncRun>;

export function createPipelineRunner(
  ctx: ServiceContext,
  runs: RunLifeCycle,
  rereads: Rereads,
): RunPipeline {
  const { services } = ctx;

  /** Never fails: a failure is the run's end. */
  return async function runPipeline(entry, pulled) {
    const { workspaceId } = entry.run;
    // Taken before pull raises the flag, so that a failed run can report what the flag was
    // beforehand.
    let wasNeedsFullStage = false;
    try {
      const before = services.get("workspaces").stored(workspaceId);
      wasNeedsFullStage = before.needsFullStage;
      // Awaited here so that a rejection reaches the catch below instead of the caller.
      return await pull(entry, pulled, before);
    } catch (error) {
      // Comes before the run is failed, so the mirror has been seen to by the time the run's end
      // is known.
      leaveMirrorWhole(ctx, workspaceId);
      return runs.fail(entry, error, wasNeedsFullStage);
    }
  };

  // The order carries the meaning: the flag goes up before the worker starts, the record is saved
  // after the worker has succeeded, and the run is done last.
  async function pull(
    entry: ActiveRun,
    pulled: PulledExport,
    before: StoredWorkspace,
  ): Promise<SyncRun> {
    const { run } = entry;
    const workspaces = services.get("workspaces");
    const { root, dotTorvel } = workspaces.paths(run.workspaceId);
    await workspaces.ensureFolder(run.workspaceId);
    // A run cancelled while it waited in the queue stops here, before the flag and the mirror are
    // touched.
    stopIfCancelled(entry);
    // Stays up until recordPull clears it. A pull that finds it set compares with no earlier hash
    // and stages everything.
    if (!entry.preserveMirror) workspaces.markNeedsFullStage(run.workspaceId, true);

    runs.setPhase(entry, "parsing");
    // The commit is made in the worker, so it is detected by comparing the head before and after.
    // An equal head means no commit, and gitCommit becomes null.
    const headBefore = await headCommit(root);
    const result = await runJob(entry, pulled, before);
    // Earlier facts come first and duplicates go: 20 facts and 10 new ones, 2 of them known, make
    // 28, of which the first 24 stay.
    run.facts = [...new Set([...run.facts, ...result.facts])].slice(0, MAX_FACTS);
    entry.verification = result.verification;
    // Progress reports from the worker may have moved the run to this phase already.
    if (run.phase !== "committing") runs.setPhase(entry, "committing");

    const at = new Date().toISOString();
    const head = await headCommit(root);
    const gitCommit = head === headBefore ? null : head;
    // A rebuild reads from a snapshot that is already kept, and an unchanged export would add
    // nothing new. Failing to save one costs a warning, not the run.
    if (!result.unchanged && !isReindex(entry)) {
      const keep = services.get("settings").get().zoho.keepDsSnapshots;
      await saveSnapshot(dotTorvel, { from: pulled.snapshotFrom, at, keep }).catch(
        (error: unknown) => {
          ctx.log.warn("could not save the DS snapshot", { message: messageOf(error) });
        },
      );
    }
    const workspace = await recordPull(entry, pulled, { result, at });
    // The record is saved by now, so a failed drift check or log line is just logged and the pull
    // still counts.
    const driftedFeatureIds = await recheckDrift(run.workspaceId, result);
    await appendPullLog(dotTorvel, logLine(entry, { result, at, gitCommit })).catch(
      (error: unknown) => ctx.log.debug("pull not logged", { message: messageOf(error) }),
    );

    run.result = syncResult(result, { gitCommit, driftedFeatureIds });
    run.phase = "done";
    run.progress = { fraction: 1, label: syncedLabel(changesOf(result).length) };
    const tookMs = Date.now() - entry.startedMs;
    if (!entry.quiet && tookMs > WORTH_A_NOTICE_MS && entry.reason !== "import") {
      runs.notify({
        title: `${workspace.displayName} synced`,
        body: run.progress.label,
        workspaceId: workspace.id,
      });
    }
    return runs.finish(entry);
  }

  async function runJob(
    entry: ActiveRun,
    { dsPath, origin }: PulledExport,
    { id, app, lastSync, needsFullStage }: StoredWorkspace,
  ): Promise<PullPipelineResult> {
    const { root, mirror, indexDb } = services.get("workspaces").paths(id);
    // Asked here, on the pipeline queue that re-reads also go through, and not when the download
    // ends, so that re-reads made in between are included. The call also drops reads older than
    // the request. Without a requestSeq there is nothing to compare them with.
    const keep = entry.requestSeq === undefined ? null : rereads.keptSince(id, entry.requestSeq);
    if (keep) ctx.log.info("components re-read during the download are kept", { workspaceId: id });
    // A null prevSha256 leaves the pipeline no earlier export to compare with. With preserveMirror
    // the git part is left out altogether, so such a run asks for no commit.
    const input: JobRecords["pullPipeline"]["input"] = {
      source: { dsPath },
      app,
      workspaceId: id,
      mirrorDir: mirror,
      indexDbPath: indexDb,
      prevSha256: needsFullStage ? null : (lastSync?.dsSha256 ?? null),
      strict: true,
      placeholderKey: await services.get("secrets").indexPlaceholderKey(),
      ...(entry.preserveMirror
        ? { preserveMirror: true }
        : {
            git: {
              repoDir: root,
              mode: entry.run.mode === "ds-import" ? "ds-import" : "full",
              origin,
              stageAll: needsFullStage,
            },
          }),
      ...(entry.verify && { verify: entry.verify }),
      ...(keep && { keep }),
    };
    return ctx.workers.run<PullPipelineResult>("pullPipeline", input, {
      signal: entry.controller.signal,
      onProgress: (fraction, label) => runs.onPipelineProgress(entry, fraction, label),
    });
  }

  /** Has the new index opened, and tells the workspace's record of the pull. */
  async function recordPull(
    entry: ActiveRun,
    { origin }: PulledExport,
    { result, at }: { result: PullPipelineResult; at: string },
  ): Promise<StoredWorkspace> {
    const { run } = entry;
    const workspaces = services.get("workspaces");
    // Reopening comes before the header is read, so that the header is that of the new index.
    // Without a mirror service the worker's own stats are used.
    const stats = (await services.find("mirror")?.reopen(run.workspaceId)) ?? result.stats;
    const header = getInternal(ctx, "mirror")?.header(run.workspaceId);

    // Fetched again after the long pipeline, because the record may have changed since the run
    // began.
    const workspace = workspaces.stored(run.workspaceId);
    // A rebuild brings no newer data, so the time and hash of the last real sync stay, unless
    // there is none yet.
    if (!isReindex(entry) || !workspace.lastSync) {
      workspace.lastSync = lastSyncOf(run, result, at);
    }
    // A run that preserves the mirror didn't raise the flag and must not clear one left by an
    // earlier run.
    if (!entry.preserveMirror) workspace.needsFullStage = false;
    const { source } = workspace;
    const isLaterImport = run.mode === "ds-import" && origin !== "ds-file-initial";
    if (source.kind === "ds-file" && isLaterImport && !isReindex(entry)) {
      workspace.source = { ...source, importedAt: at };
    }
    // Follows lastSync and not this run's time, so a rebuild doesn't make old data look fresh.
    workspace.stats = { ...stats, syncedAt: workspace.lastSync.at };
    if (workspace.displayNameAuto && header?.displayName) {
      workspace.displayName = header.displayName;
    }
    await workspaces.save(workspace);
    return workspace;
  }

  async function recheckDrift(workspaceId: string, result: PullPipelineResult): Promise<string[]> {
    const changed = changesOf(result);
    const features = services.find("features");
    // No changes or no features service means no drift, and no event is sent.
    if (changed.length === 0 || !features) return [];
    const drifted = await features.recheckDrift(workspaceId, changed).catch((error: unknown) => {
      ctx.log.debug("drift not checked", { workspaceId, message: messageOf(error) });
      return [];
    });
    if (drifted.length > 0) ctx.bus.emit("features.changed", { workspaceId });
    return drifted;
  }
}

/** A worker that was stopped while it put the new files in place leaves the rest to us. */
export function leaveMirrorWhole({ services, log }: ServiceContext, workspaceId: string): void {
  // Errors are logged and not thrown: in runPipeline a throw here would skip runs.fail and leave
  // the run without an end.
  try {
    finishMirrorWrite(services.get("workspaces").paths(workspaceId).mirror);
  } catch (error) {
    log.warn("mirror left half-written", { workspaceId, message: messageOf(error) });
  }
}

export function stopIfCancelled({ controller }: ActiveRun): void {
  if (controller.signal.aborted) throw new TorvelError("cancelled", "Sync cancelled");
}

/**
 * Not the same as preserveMirror: a rebuild after a parser upgrade still writes the mirror, one
 * for a new index writer doesn't.
 */
function isReindex({ reason }: ActiveRun): boolean {
  return reason === "rebuild";
}

function changesOf({ added, removed, modified }: PullPipelineResult): string[] {
  return [...added, ...removed, ...modified];
}

function lastSyncOf(run: SyncRun, result: PullPipelineResult, at: string): LastSync {
  const { dsSha256, generatedOn } = result;
  return { at, runId: run.id, dsSha256, ...(generatedOn !== undefined && { generatedOn }) };
}

function syncResult(
  { unchanged, added, removed, modified, dsBytes }: PullPipelineResult,
  { gitCommit, driftedFeatureIds }: { gitCommit: string | null; driftedFeatureIds: string[] },
): SyncResult {
  // Without a commit the field is absent here, whereas the log line holds null.
  return {
    unchanged,
    added,
    removed,
    modified,
    dsBytes,
    ...(gitCommit !== null && { gitCommit }),
    driftedFeatureIds,
    counts: { added: added.length, removed: removed.length, modified: modified.length },
  };
}

function logLine(
  { run, reason, startedMs, downloadMs }: ActiveRun,
  { result, at, gitCommit }: { result: PullPipelineResult; at: string; gitCommit: string | null },
) {
  // The duration is measured as the line is made, so it includes the drift check and the download.
  return {
    at,
    runId: run.id,
    mode: run.mode,
    reason,
    unchanged: result.unchanged,
    added: result.added.length,
    removed: result.removed.length,
    modified: result.modified.length,
    dsBytes: result.dsBytes,
    commit: gitCommit,
    durationMs: Date.now() - startedMs,
    ...(downloadMs !== undefined && { downloadMs }),
  };
}
