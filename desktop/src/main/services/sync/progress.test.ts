/*
 * Pins down the numbers and texts that a run shows while it goes, and how the last download is
 * read back from the log. The expectations join up: a past download, or its absence, sets the pace
 * of the bar and the wording of the labels. The functions take elapsed times and sizes as
 * arguments, so no clock, file or network is needed.
 */
import { expect, test } from "vitest";
import {
  fractionWithinPhase,
  overallFraction,
  prepareFraction,
  prepareLabel,
  roughDuration,
  transferFraction,
  transferLabel,
} from "./progress.ts";
import { lastDownload } from "./pull-log.ts";

test("the bar creeps while Creator prepares an export, and never claims to be there", () => {
  const last = { downloadMs: 40_000, dsBytes: 3_565_158 };
  expect(prepareFraction(40_000, last)).toBeCloseTo(0.765);
  // Without a last download 120 s are assumed: half of that gives 0.9 × 0.5 = 0.45, times the
  // preparing share of 0.85.
  expect(prepareFraction(60_000, null)).toBeCloseTo(0.3825);
  // Far beyond the expected time the curve flattens at 0.97, and 0.97 × 0.85 = 0.8245.
  expect(prepareFraction(1e9, last)).toBeCloseTo(0.8245);
  expect(transferFraction(10, 10)).toBeLessThan(1);
  expect(transferFraction(10)).toBe(0.85);
});

test("a download tells what to expect of it", () => {
  const last = { downloadMs: 40_000, dsBytes: 3_565_158 };
  const labels: [string, string][] = [
    [
      prepareLabel(0, null),
      "Creator is preparing the export · 0:00 · the first sync of a big app can take a few minutes",
    ],
    [
      prepareLabel(59_900, last),
      "Creator is preparing the export · 0:59 · took about 40 s last time",
    ],
    [
      prepareLabel(70_000, last),
      "Creator is preparing the export · 1:10 · slower than last time (about 40 s)",
    ],
    [transferLabel({ receivedBytes: 1_048_576 }, last), "Downloading 1.0 MB of about 3.4 MB"],
    [
      transferLabel({ receivedBytes: 1_048_576, totalBytes: 2_097_152 }, last),
      "Downloading 1.0 MB / 2.0 MB",
    ],
    [transferLabel({ receivedBytes: 0 }, null), "Downloading 0.0 MB"],
    [roughDuration(750_000), "about 13 min"],
  ];
  // "Slower" starts above 1.5 times the last download, here 60 s, so 59.9 s still gets the usual
  // wording.
  for (const [label, expected] of labels) expect(label).toBe(expected);
});

test("what the pipeline reports fills the phase's own share of the bar", () => {
  const run = { phase: "parsing", progress: { fraction: 0.5, label: "" } } as const;
  // Parsing spans the first 0.3 of the pipeline, so 0.15 is half of it: the middle of 0–0.3 for an
  // import, of 0.85–0.89 for a full sync.
  const halfParsed = fractionWithinPhase("parsing", 0.15);
  expect(overallFraction({ ...run, mode: "ds-import" }, halfParsed)).toBeCloseTo(0.15);
  expect(overallFraction({ ...run, mode: "full" }, halfParsed)).toBeCloseTo(0.87);
  expect(overallFraction({ ...run, mode: "full" }, null)).toBe(0.5);
});

test("the last download is found among imports and damaged lines", () => {
  const log = [
    { mode: "full", durationMs: 9000, downloadMs: 7000, dsBytes: 5 },
    { mode: "full", durationMs: 0 },
    { mode: "ds-import", durationMs: 100 },
  ].map((line) => JSON.stringify(line));
  // Read from the end, the cut-off line, the import and the run of zero duration are passed over;
  // then downloadMs wins over durationMs.
  expect(lastDownload([...log, `{"mode":"full","dur`, ""].join("\n"))).toEqual({
    downloadMs: 7000,
    dsBytes: 5,
  });
  expect(lastDownload("")).toBeNull();
});
