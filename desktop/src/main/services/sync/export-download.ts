/*
 * Fetches an application's export from Creator into a file and keeps the run's phase and progress
 * up to date on the way. The session is checked before anything is asked for, and cancelling is
 * looked for between the steps as well as through the signal. While Creator prepares the export, a
 * timer estimates progress from the last download; the first bytes received end it and real
 * figures take over.
 */
import { stat, writeFile } from "node:fs/promises";
import { TorvelError } from "../../core/torvel-error.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ExportProgress, ZohoClient } from "../zoho/zoho-client.ts";
import {
  type LastDownload,
  megabytes,
  prepareFraction,
  prepareLabel,
  transferFraction,
  transferLabel,
} from "./progress.ts";
import { readLastDownload } from "./pull-log.ts";
import { stopIfCancelled } from "./pull-run.ts";
import type { Rereads } from "./rereads.ts";
import type { ActiveRun, RunLifeCycle } from "./run-life-cycle.ts";

/** Has Creator make the application's export, and stores it at `path`, for this user's eyes only. */
export async function downloadExport(
  ctx: ServiceContext,
  runs: RunLifeCycle,
  { entry, path, rereads }: { entry: ActiveRun; path: string; rereads: Rereads },
): Promise<void> {
  stopIfCancelled(entry);
  runs.setPhase(entry, "checking-session");
  const { workspaceId } = entry.run;
  const client = await ctx.services.get("zoho").clientFor(workspaceId);
  await requireSession(client);
  // Taken after the session check, so `downloadMs` covers preparation and transfer alone.
  const startedMs = Date.now();
  const last = await readLastDownload(ctx.services.get("workspaces").paths(workspaceId).dotTorvel);

  runs.setPhase(entry, "downloading", prepareLabel(0, last));
  const progress = showProgress(entry, runs, { last, startedMs });
  try {
    // Exports hold passwords in the clear: the file is private before there is anything in it.
    await writeFile(path, "", { mode: 0o600 });
    rereads.exportAsked(entry);
    await fetchExport(client, { entry, path, onProgress: progress.received });
  } finally {
    // Also needed when the export fails before its first byte, or the clock would go on reporting
    // progress for a run that has ended.
    progress.stop();
  }
  entry.downloadMs = Date.now() - startedMs;
  // A cancel may have come in just as the file was finished.
  stopIfCancelled(entry);
  runs.setProgress(entry, 1, `Downloaded ${megabytes((await stat(path)).size)}`);
}

async function requireSession(client: ZohoClient): Promise<void> {
  // Login trouble and other errors get different codes. States not named here let the download go
  // on.
  const { state, message } = await client.checkSession();
  if (state === "login_required" || state === "disconnected") {
    throw new TorvelError(
      "zoho_login_required",
      "Sign in to Zoho in the Creator tab to sync this app",
    );
  }
  if (state === "error") {
    throw new TorvelError("zoho_request_failed", message || "Zoho could not be reached");
  }
}

async function fetchExport(
  client: ZohoClient,
  {
    entry,
    path,
    onProgress,
  }: { entry: ActiveRun; path: string; onProgress(received: ExportProgress): void },
): Promise<void> {
  const options = { signal: entry.controller.signal, onProgress };
  // A client that can write to the file itself is preferred, as the other way holds the whole text
  // in memory.
  if (client.exportDsToFile) {
    await client.exportDsToFile(path, options);
    return;
  }
  const text = await client.exportDs(options);
  stopIfCancelled(entry);
  // The file exists already, so writing replaces its content and keeps the private mode it was
  // created with.
  await writeFile(path, text);
}

/** Creator prepares an export for minutes without a word, so a clock runs until the first byte. */
function showProgress(
  entry: ActiveRun,
  runs: RunLifeCycle,
  { last, startedMs }: { last: LastDownload | null; startedMs: number },
) {
  // Shared by the clock and the transfer, so the bar never moves back. If the clock has reached
  // 0.3 and the first bytes amount to 0.2, it stays at 0.3.
  let highest = 0;
  const timer = setInterval(() => {
    const elapsedMs = Date.now() - startedMs;
    highest = Math.max(highest, prepareFraction(elapsedMs, last));
    runs.setProgress(entry, highest, prepareLabel(elapsedMs, last));
  }, 1000);
  // The timer alone must not keep the process running.
  timer.unref();

  return {
    received({ receivedBytes, totalBytes }: ExportProgress): void {
      clearInterval(timer);
      // Without a total, the size of the last download stands in for the fraction. The total
      // reported below is left out then, since that size is a guess.
      highest = Math.max(highest, transferFraction(receivedBytes, totalBytes ?? last?.dsBytes));
      runs.setProgress(entry, highest, transferLabel({ receivedBytes, totalBytes }, last), {
        done: receivedBytes,
        ...(totalBytes !== undefined && { total: totalBytes }),
      });
    },
    stop: () => clearInterval(timer),
  };
}
