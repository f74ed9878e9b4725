/** Times the reading of a large export: 3,000 functions, 12,000 fields and 800 workflows in 24 MB. */
import { parseDs } from "@torvel/creator-core/ds/parse-document";
import { writeDs } from "@torvel/creator-core/ds/write-document";
import { scanSecrets } from "@torvel/creator-core/secrets/scan-secrets";
import { largeApplication } from "./large-application.ts";

const ROUNDS = 5;

/**
 * Shows the first round beside the best, since the first includes what the engine still has to
 * compile. The result is that of the last round, so `run` must give the same each time.
 */
function time<T>(label: string, run: () => T): T {
  const durations: number[] = [];
  // The assertion holds as long as ROUNDS is above zero, because the loop assigns the result.
  let result!: T;
  for (let round = 0; round < ROUNDS; round += 1) {
    const started = performance.now();
    result = run();
    durations.push(performance.now() - started);
  }
  const [first = 0] = durations;
  const best = Math.min(...durations);
  console.log(`${label.padEnd(28)} first ${first.toFixed(0)} ms, best ${best.toFixed(0)} ms`);
  return result;
}

const model = largeApplication();
const text = time("write the export", () => writeDs(model));
const { stats, diagnostics } = time("read the export", () => parseDs(text, { strict: true }));
// Goes through the functions' code alone; the workflows' scripts aren't part of this time.
time("look for secrets in scripts", () => model.functions.map(({ code }) => scanSecrets(code)));
console.log(
  `${(stats.bytes / 1e6).toFixed(1)} MB, ${stats.lines} lines, ${stats.functions} functions, ` +
    `${stats.fields} fields, ${stats.workflows} workflows, ${diagnostics.length} problems`,
);
