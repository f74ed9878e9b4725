/** What a run tells its user while it goes: phases, their share of the bar, and expectations. */
import type { SyncPhase, SyncRun } from "@torvel/contracts/sync/sync-run";

export const MAX_FACTS = 24;

export const PHASE_LABEL: Record<SyncPhase, string> = {
  queued: "Waiting…",
  "checking-session": "Checking the Zoho session",
  downloading: "Downloading the app export",
  parsing: "Parsing",
  "writing-mirror": "Writing the mirror",
  indexing: "Indexing",
  committing: "Saving history",
  done: "Done",
  failed: "Sync failed",
  cancelled: "Cancelled",
};

type Bands = Partial<Record<SyncPhase, readonly [start: number, end: number]>>;

/** The share of the whole bar that each phase fills. A download takes longer than all the rest. */
export const BANDS: Bands = {
  "checking-session": [0, 0.02],
  downloading: [0.02, 0.85],
  parsing: [0.85, 0.89],
  "writing-mirror": [0.89, 0.91],
  indexing: [0.91, 0.98],
  committing: [0.98, 1],
};

export const IMPORT_BANDS: Bands = {
  parsing: [0, 0.3],
  "writing-mirror": [0.3, 0.4],
  indexing: [0.4, 0.9],
  committing: [0.9, 1],
};

const TERMINAL: readonly SyncPhase[] = ["done", "failed", "cancelled"];

export function isTerminal({ phase }: Pick<SyncRun, "phase">): boolean {
  return TERMINAL.includes(phase);
}

function bandOf({ mode, phase }: Pick<SyncRun, "mode" | "phase">) {
  return (mode === "ds-import" ? IMPORT_BANDS : BANDS)[phase] ?? null;
}

/** Where the bar stands when the phase begins; null while that can't be told. */
export function startOfPhase(run: Pick<SyncRun, "mode" | "phase">): number | null {
  return run.phase === "done" ? 1 : (bandOf(run)?.[0] ?? null);
}

/** `within` is how far the phase itself has come. */
export function overallFraction(
  run: Pick<SyncRun, "mode" | "phase" | "progress">,
  within: number | null,
): number | null {
  const band = bandOf(run);
  if (!band || within === null) return run.progress.fraction;
  const [start, end] = band;
  return start + (end - start) * Math.min(1, Math.max(0, within));
}

/** The pipeline's own fraction spans all of its phases; this is the share of the one under way. */
export function fractionWithinPhase(phase: SyncPhase, pipelineFraction: number): number {
  if (phase === "parsing") return pipelineFraction / 0.3;
  if (phase === "writing-mirror") return (pipelineFraction - 0.3) / 0.12;
  return (pipelineFraction - 0.42) / 0.55;
}

/** The workspace's last download, which tells what to expect of the next. */
export interface LastDownload {
  downloadMs: number;
  dsBytes: number | null;
}

/** Share of a download during which Creator prepares the export and sends nothing. */
const PREPARE_SHARE = 0.85;
/** However long it takes, the bar never claims to be there. */
const CAP = 0.97;
const USUAL_PREPARE_MS = 120_000;

export function prepareFraction(elapsedMs: number, last: LastDownload | null): number {
  const expected = last && last.downloadMs > 0 ? last.downloadMs : USUAL_PREPARE_MS;
  const t = Math.max(0, elapsedMs) / expected;
  const fraction = t <= 1 ? 0.9 * t : 0.9 + (CAP - 0.9) * (1 - Math.exp(-2 * (t - 1)));
  return PREPARE_SHARE * Math.min(CAP, fraction);
}

export function transferFraction(receivedBytes: number, totalBytes?: number | null): number {
  if (!totalBytes || totalBytes <= 0) return PREPARE_SHARE;
  return PREPARE_SHARE + (1 - PREPARE_SHARE) * Math.min(CAP, receivedBytes / totalBytes);
}

export function prepareLabel(elapsedMs: number, last: LastDownload | null): string {
  return `Creator is preparing the export · ${clock(elapsedMs)} · ${expectation(elapsedMs, last)}`;
}

function expectation(elapsedMs: number, last: LastDownload | null): string {
  if (!last) return "the first sync of a big app can take a few minutes";
  const lastTime = roughDuration(last.downloadMs);
  return elapsedMs > 1.5 * last.downloadMs
    ? `slower than last time (${lastTime})`
    : `took ${lastTime} last time`;
}

export function transferLabel(
  received: { receivedBytes: number; totalBytes?: number },
  last: LastDownload | null,
): string {
  const { receivedBytes, totalBytes } = received;
  const soFar = `Downloading ${megabytes(receivedBytes)}`;
  if (totalBytes) return `${soFar} / ${megabytes(totalBytes)}`;
  return last?.dsBytes ? `${soFar} of about ${megabytes(last.dsBytes)}` : soFar;
}

/** As on a stopwatch. */
export function clock(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

export function roughDuration(ms: number): string {
  return ms < 60_000
    ? `about ${Math.max(5, Math.round(ms / 5000) * 5)} s`
    : `about ${Math.round(ms / 60_000)} min`;
}

export function megabytes(bytes: number): string {
  return `${(bytes / 1_048_576).toFixed(1)} MB`;
}

export function syncedLabel(changes: number): string {
  if (changes === 0) return "Up to date";
  return `Synced — ${changes.toLocaleString("en-US")} ${changes === 1 ? "change" : "changes"}`;
}
