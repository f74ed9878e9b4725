/** The workspace's log of pulls, one JSON line each. It tells how long the next download may take. */
import { constants } from "node:fs";
import { appendFile, mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isJsonObject } from "@torvel/contracts/json-object";
import type { LastDownload } from "./progress.ts";

export interface PullLogLine {
  at: string;
  runId: string;
  mode: "full" | "ds-import" | "targeted";
  reason: string;
  unchanged: boolean;
  added: number;
  removed: number;
  modified: number;
  dsBytes: number;
  commit: string | null;
  durationMs: number;
  /** Only of runs that downloaded. */
  downloadMs?: number;
}

const { O_APPEND, O_CREAT, O_WRONLY, O_NOFOLLOW } = constants;
/** Through a link, the lines would end up in a file elsewhere. */
const APPEND = O_APPEND | O_CREAT | O_WRONLY | O_NOFOLLOW;

export async function appendPullLog(dotTorvel: string, line: PullLogLine): Promise<void> {
  await mkdir(dotTorvel, { recursive: true });
  // JSON escapes line breaks inside strings, so an entry can't spill over into a second line.
  await appendFile(pullLogFile(dotTorvel), `${JSON.stringify(line)}\n`, { flag: APPEND });
}

export async function readLastDownload(dotTorvel: string): Promise<LastDownload | null> {
  // A log that is missing or can't be read counts as empty, which gives null.
  return lastDownload(await readFile(pullLogFile(dotTorvel), "utf8").catch(() => ""));
}

export function lastDownload(log: string): LastDownload | null {
  // Newest first, so the search ends at the latest full sync with a usable time.
  for (const line of log.split("\n").toReversed()) {
    const entry = parsed(line);
    if (entry?.["mode"] !== "full") continue;
    // Lines without a download time fall back to the duration of the whole run, which overstates
    // the download but still gives an estimate. If neither is above zero, an older line is tried.
    const downloadMs = [entry["downloadMs"], entry["durationMs"]].find(isAboveZero);
    if (downloadMs === undefined) continue;
    return { downloadMs, dsBytes: isAboveZero(entry["dsBytes"]) ? entry["dsBytes"] : null };
  }
  return null;
}

function pullLogFile(dotTorvel: string): string {
  return join(dotTorvel, "pull-log.jsonl");
}

function parsed(line: string): Record<string, unknown> | null {
  try {
    const entry: unknown = JSON.parse(line);
    return isJsonObject(entry) ? entry : null;
  } catch {
    // A line cut off in the middle of a write is skipped like one of another mode, and doesn't
    // spoil the rest of the log.
    return null;
  }
}

function isAboveZero(value: unknown): value is number {
  return typeof value === "number" && value > 0;
}
