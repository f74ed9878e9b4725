/** Full syncs of live applications: Creator's export comes down and goes through the pipeline. */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import type { VerifyRequest, VerifyResult } from "@torvel/creator-core/pipeline/pull-records";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { downloadExport } from "./export-download.ts";
import type { RunPipeline } from "./pull-run.ts";
import type { Rereads } from "./rereads.ts";
import { type ActiveRun, copyOf, type RunLifeCycle } from "./run-life-cycle.ts";
import type { WorkspaceQueues } from "./workspace-queues.ts";

interface StartOptions {
  reason: string;
  quiet?: boolean;
  /** Components to check against the export; such a run is nobody else's. */
  verify?: VerifyRequest[];
}

export type FullSync = ReturnType<typeof createFullSync>;

export function createFullSync(
  ctx: ServiceContext,
  runs: RunLifeCycle,
  {
    queues,
    rereads,
    runPipeline,
  }: { queues: WorkspaceQueues; rereads: Rereads; runPipeline: RunPipeline },
) {
  /** The run that later starts join. */
  const fullByWorkspace = new Map<string, ActiveRun>();

  // Joins the workspace's running full sync, or begins one and registers it. No await stands
  // between the lookup and the registration, so two starts in a row can't both begin an ordinary
  // run.
  function startFull(
    workspaceId: string,
    { reason, quiet = false, verify }: StartOptions,
  ): ActiveRun {
    const { displayName, source } = ctx.services.get("workspaces").require(workspaceId);
    // Checked before a run is begun, so a refusal leaves no run behind. Here and in
    // startBackground it is thrown at once; from start and verifyFull it comes as a rejected
    // promise.
    if (source.kind === "ds-file") {
      throw new TorvelError(
        "invalid_params",
        "This workspace was imported from a .ds file — import a newer export or connect it live to sync",
      );
    }
    const title = `Syncing ${displayName}`;
    const running = fullByWorkspace.get(workspaceId);
    // An aborted run stays in the map until its promise settles, and joining it would hand the
    // caller a cancelled result.
    if (running && !running.controller.signal.aborted && !verify) {
      if (!quiet) runs.promote(running, title);
      return running;
    }
    const entry = runs.begin({ workspaceId, mode: "full", reason, title, quiet });
    // Must be set before executeFull begins, because the pipeline reads it from the entry.
    entry.verify = verify;
    if (!verify) fullByWorkspace.set(workspaceId, entry);
    entry.done = (quiet ? inSyncContext(() => executeFull(entry)) : executeFull(entry)).finally(
      () => {
        // A newer run may have taken the place of an aborted one. If A is aborted and B starts,
        // A's end finds B here and must leave it.
        if (fullByWorkspace.get(workspaceId) === entry) fullByWorkspace.delete(workspaceId);
      },
    );
    return entry;
  }

  function inSyncContext<T>(work: () => Promise<T>): Promise<T> {
    const zoho = ctx.services.find("zoho");
    return zoho ? zoho.withRequestContext({ priority: "sync", purpose: "sync" }, work) : work();
  }

  async function executeFull(entry: ActiveRun): Promise<SyncRun> {
    const { id, workspaceId } = entry.run;
    const path = join(ctx.paths.tmp, `${id}.ds`);
    try {
      // An object around the promise: the next export may download while this one is parsed.
      const { pulled } = await queues.enqueueExport(workspaceId, async () => {
        await downloadExport(ctx, runs, { entry, path, rereads });
        const work = () => runPipeline(entry, { dsPath: path, snapshotFrom: path, origin: "pull" });
        return { pulled: queues.enqueue(workspaceId, work) };
      });
      // The await matters: without it the finally block would delete the export while the pipeline
      // still needs it.
      return await pulled;
    } catch (error) {
      // runPipeline turns its own failures into the run's end, so what arrives here comes from the
      // download or the queues.
      return runs.failBeforePull(entry, error);
    } finally {
      await rm(path, { force: true }).catch(() => {});
    }
  }

  async function start(workspaceId: string, { reason = "user" } = {}): Promise<SyncRun> {
    return startFull(workspaceId, { reason }).done;
  }

  /** Answers the run as it is now. */
  function startBackground(workspaceId: string, { reason = "user" } = {}): SyncRun {
    return copyOf(startFull(workspaceId, { reason }).run);
  }

  async function verifyFull(
    workspaceId: string,
    verify: VerifyRequest[],
  ): Promise<{ run: SyncRun; verification: VerifyResult[] }> {
    const entry = startFull(workspaceId, { reason: "verify", quiet: true, verify });
    const run = await entry.done;
    // The list is also empty when the run ended before the pipeline gave a result, so look at the
    // run's phase before reading it as a match.
    return { run, verification: entry.verification ?? [] };
  }

  return { startFull, start, startBackground, verifyFull };
}
