/**
 * The runs under way: each goes through its phases here, and is stored, announced and shown as a
 * task meanwhile. A quiet run shows nothing until it ends.
 */
import { randomUUID } from "node:crypto";
import type { SyncPhase, SyncProgress, SyncRun } from "@torvel/contracts/sync/sync-run";
import type { VerifyRequest, VerifyResult } from "@torvel/creator-core/pipeline/pull-records";
import { messageOf, toErrorShape } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import type { TaskHandle } from "../../core/task-registry.ts";
import {
  fractionWithinPhase,
  isTerminal,
  MAX_FACTS,
  overallFraction,
  PHASE_LABEL,
  startOfPhase,
} from "./progress.ts";
import type { RunStore } from "./run-store.ts";

const PROGRESS_EMIT_MS = 100;

export interface ActiveRun {
  readonly run: SyncRun;
  /** Its signal stops the download and the worker's job. */
  readonly controller: AbortController;
  /** The run as it ended; never fails. Whoever starts the work sets it. */
  done: Promise<SyncRun>;
  /** Why it was started: `user`, `import`, `auto`, or a caller's own words. */
  readonly reason: string;
  readonly startedMs: number;
  quiet: boolean;
  task: TaskHandle | null;
  /** The mirror folder may differ from what it was. */
  wroteFiles: boolean;
  lastEmitMs: number;
  /** Of its request for an export, among all requests and re-reads. */
  requestSeq?: number;
  downloadMs?: number;
  /** Write the index anew and leave the mirror as it is. */
  preserveMirror?: boolean;
  verify?: VerifyRequest[];
  verification?: VerifyResult[];
}

export interface NewRun {
  workspaceId: string;
  mode: SyncRun["mode"];
  reason: string;
  /** Of the task that shows it. */
  title: string;
  quiet?: boolean;
}

export type RunLifeCycle = ReturnType<typeof createRunLifeCycle>;

export function createRunLifeCycle(ctx: ServiceContext, store: RunStore) {
  /** By run id. */
  const active = new Map<string, ActiveRun>();

  function begin({ workspaceId, mode, reason, title, quiet = false }: NewRun): ActiveRun {
    const startedMs = Date.now();
    const run: SyncRun = {
      id: `sync_${randomUUID().replaceAll("-", "").slice(0, 12)}`,
      workspaceId,
      mode,
      phase: "queued",
      progress: { fraction: 0, label: PHASE_LABEL.queued },
      startedAt: new Date(startedMs).toISOString(),
      facts: [],
    };
    const entry: ActiveRun = {
      run,
      controller: new AbortController(),
      done: Promise.resolve(run),
      reason,
      startedMs,
      quiet,
      task: null,
      wroteFiles: false,
      lastEmitMs: 0,
    };
    // Before anybody sees it: a run that can't be stored doesn't begin.
    if (!quiet) store.save(run);
    active.set(run.id, entry);
    if (!quiet) show(entry, title);
    return entry;
  }

  function show(entry: ActiveRun, title: string): void {
    const { id, mode, workspaceId } = entry.run;
    const kind = mode === "ds-import" ? "import" : "sync";
    entry.task = ctx.tasks.start({ kind, title, workspaceId, cancellable: true });
    entry.task.signal.addEventListener("abort", () => void requestCancel(id), { once: true });
    emit(entry, { force: true });
  }

  /** Somebody waits for it now. */
  function promote(entry: ActiveRun, title: string): void {
    if (!entry.quiet || isTerminal(entry.run)) return;
    store.save(entry.run);
    entry.quiet = false;
    show(entry, title);
  }

  function setPhase(entry: ActiveRun, phase: SyncPhase, label = PHASE_LABEL[phase]): void {
    const { run } = entry;
    run.phase = phase;
    run.progress = { fraction: startOfPhase(run), label };
    if (phase === "writing-mirror" && !entry.preserveMirror) entry.wroteFiles = true;
    if (!entry.quiet && !isTerminal(run)) store.save(run);
    emit(entry, { force: true });
  }

  /** `within` is how far the phase has come; null keeps the bar where it is. */
  function setProgress(
    entry: ActiveRun,
    within: number | null,
    label: string,
    bytes: Pick<SyncProgress, "done" | "total"> = {},
  ): void {
    entry.run.progress = { fraction: overallFraction(entry.run, within), label, ...bytes };
    emit(entry);
  }

  function addFact(entry: ActiveRun, fact: string): void {
    const { facts } = entry.run;
    if (!facts.includes(fact) && facts.length < MAX_FACTS) facts.push(fact);
    emit(entry, { force: true });
  }

  /** Reads the pipeline's own words: some of its labels name a phase or carry a fact. */
  function onPipelineProgress(entry: ActiveRun, fraction: number | null, label: string): void {
    const { run } = entry;
    if (isTerminal(run)) return;
    if (label.startsWith("phase:")) {
      const phase = label.slice("phase:".length) as SyncPhase;
      if (run.phase !== phase) setPhase(entry, phase);
    } else if (label.startsWith("fact:")) {
      addFact(entry, label.slice("fact:".length));
    } else {
      const within = fraction === null ? null : fractionWithinPhase(run.phase, fraction);
      setProgress(entry, within, label);
    }
  }

  function emit(entry: ActiveRun, { force = false } = {}): void {
    const { run } = entry;
    if (entry.quiet && !isTerminal(run)) return;
    const now = Date.now();
    if (!force && now - entry.lastEmitMs < PROGRESS_EMIT_MS) return;
    entry.lastEmitMs = now;
    ctx.bus.emit("sync.progress", copyOf(run));
    entry.task?.update(run.progress);
  }

  function finish(entry: ActiveRun): SyncRun {
    const { run } = entry;
    run.endedAt = new Date().toISOString();
    if (!entry.quiet || run.result?.unchanged === false) keep(run);
    emit(entry, { force: true });
    entry.task?.finish();
    entry.task = null;
    active.delete(run.id);
    return copyOf(run);
  }

  /** A run ends even when the database takes nothing. */
  function keep(run: SyncRun): void {
    try {
      store.save(run);
      store.prune(run.workspaceId);
    } catch (error) {
      ctx.log.warn("sync run not stored", { runId: run.id, message: messageOf(error) });
    }
  }

  /** `wasNeedsFullStage` is the workspace's mark from before the run. */
  function fail(entry: ActiveRun, error: unknown, wasNeedsFullStage: boolean): SyncRun {
    const { run } = entry;
    const code = codeOf(error);
    const cancelled = code === "cancelled" || entry.controller.signal.aborted;
    run.phase = cancelled ? "cancelled" : "failed";
    run.error = cancelled
      ? { code: "cancelled", message: "Sync cancelled" }
      : { code, message: toErrorShape(error).message };
    run.progress = { fraction: run.progress.fraction, label: PHASE_LABEL[run.phase] };
    if (run.mode !== "targeted") {
      markNeedsFullStage(run.workspaceId, entry.wroteFiles || wasNeedsFullStage);
    }
    // Whoever started it by hand is looking at it.
    if (!cancelled && !entry.quiet && !["user", "import"].includes(entry.reason)) {
      notify({ title: "Sync failed", body: run.error.message, workspaceId: run.workspaceId });
    }
    ctx.log.warn("sync failed", { runId: run.id, code: run.error.code });
    return finish(entry);
  }

  /** For a run that never came to its pipeline, so that the mark stays as it is. */
  function failBeforePull(entry: ActiveRun, error: unknown): SyncRun {
    let mark = false;
    try {
      mark = ctx.services.get("workspaces").stored(entry.run.workspaceId).needsFullStage;
    } catch {
      // The workspace is gone, and its mark with it.
    }
    return fail(entry, error, mark);
  }

  function markNeedsFullStage(workspaceId: string, on: boolean): void {
    try {
      ctx.services.get("workspaces").markNeedsFullStage(workspaceId, on);
    } catch (error) {
      ctx.log.debug("full stage not marked", { workspaceId, message: messageOf(error) });
    }
  }

  function notify(notice: { title: string; body: string; workspaceId: string }): void {
    ctx.services.find("app")?.notify({ kind: "sync-done", ...notice });
  }

  /** False when there is nothing to stop: a commit under way is not cut off. */
  function requestCancel(runId: string): boolean {
    const entry = active.get(runId);
    if (!entry || entry.run.phase === "committing") return false;
    entry.controller.abort();
    return true;
  }

  return {
    active,
    begin,
    promote,
    setPhase,
    setProgress,
    onPipelineProgress,
    finish,
    fail,
    failBeforePull,
    notify,
    requestCancel,
  };
}

export function copyOf(run: SyncRun): SyncRun {
  return { ...run, facts: [...run.facts], progress: { ...run.progress } };
}

function codeOf(error: unknown): string {
  const { code } = Object(error) as { code?: unknown };
  return typeof code === "string" ? code : toErrorShape(error).code;
}
