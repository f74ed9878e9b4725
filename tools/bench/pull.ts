/**
 * Pulls a large application in a real worker, edits it and pulls again: how long each stage takes.
 * In brackets stands the processor's time, which other programs' work disturbs less.
 * `--heap 400` limits the worker's memory; `--keep` leaves the workspace for a look.
 */
import { statSync } from "node:fs";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { createWorkerPool } from "../../desktop/src/main/core/worker-pool.ts";
import { writeDs } from "../../packages/creator-core/src/ds/write-document.ts";
import type { AppModel } from "../../packages/creator-core/src/model/app-model.ts";
import type {
  PullPipelineInput,
  PullPipelineResult,
} from "../../packages/creator-core/src/pipeline/pull-records.ts";
import { largeApplication } from "./large-application.ts";

/**
 * `parseArgs` refuses options that it doesn't know. The measurement's name has already been taken
 * out of the arguments by the script that starts this one.
 */
const { values: options } = parseArgs({
  options: { heap: { type: "string" }, keep: { type: "boolean" } },
});

const root = await mkdtemp(join(tmpdir(), "torvel-bench-"));
/**
 * The limit applies to the worker's old generation, not to this thread, which holds the model and
 * writes the export.
 */
const pool = createWorkerPool({
  workerPath: join(import.meta.dirname, "../../desktop/src/main/worker/worker.ts"),
  resourceLimits: { maxOldGenerationSizeMb: Number(options.heap ?? 2048) },
});
/**
 * Carries the export's hash from one pull to the next; null marks the first.
 */
let sha256: string | null = null;

/**
 * Pulls into the same mirror, index and repository each time, so a pull's work depends on those
 * before it and the order of the calls below matters.
 */
async function pull(title: string, model: AppModel): Promise<void> {
  const dsPath = join(root, "application.ds");
  // The export is written before the clock starts, so the times contain only the worker's run.
  await writeFile(dsPath, writeDs(model));
  const input: PullPipelineInput = {
    source: { dsPath },
    app: { dc: "eu", owner: "bench", app: "large" },
    workspaceId: "ws_bench",
    mirrorDir: join(root, "mirror"),
    indexDbPath: join(root, ".torvel", "index.sqlite"),
    prevSha256: sha256,
    strict: true,
    placeholderKey: "5e".repeat(32),
    git: { repoDir: root, mode: "full", stageAll: false },
  };
  const stages: [stage: string, ms: number, cpuMs: number][] = [];
  const started = { at: performance.now(), cpuMs: cpuMs() };
  let stage = { name: "start", ...started };
  // Ends the running stage and begins the next at the same instant, so no time falls between them.
  // Called 120 ms and 500 ms after the start, it records stages of 120 ms and 380 ms.
  const next = (name: string) => {
    const now = { at: performance.now(), cpuMs: cpuMs() };
    stages.push([stage.name, now.at - stage.at, now.cpuMs - stage.cpuMs]);
    stage = { name, ...now };
  };
  const result = await pool.run<PullPipelineResult>("pullPipeline", input, {
    onProgress(_, label) {
      // The stages are recognised by the text of the progress messages. If such a text changes,
      // nothing fails: the time is then counted in the stage before.
      if (label.startsWith("phase:")) next(label.slice("phase:".length));
      if (label.startsWith("Wrote")) next("files to index");
      if (label === "Indexed") next("after the index");
    },
  });
  // Closes the last stage. The nameless one that it opens is never listed, but its start is the
  // end of the pull, from which the total is taken.
  next("");
  sha256 = result.dsSha256;
  const size = `${(statSync(dsPath).size / 1_048_576).toFixed(1)} MB`;
  const time = (ms: number, cpu: number) => `${ms.toFixed(0).padStart(6)} ms (${cpu.toFixed(0)})`;
  const total = time(stage.at - started.at, stage.cpuMs - started.cpuMs);
  console.log(`\n${title} (${size}): ${total}`);
  for (const [name, ms, cpu] of stages) {
    // Stages under 5 ms are left out, so the lines shown can add up to less than the total.
    if (ms >= 5) console.log(`  ${name.padEnd(16)} ${time(ms, cpu)}`);
  }
  const { added, removed, modified, changedPaths, index } = result;
  const rows = index ? `${index.rowsWritten} rows, ${index.incremental ? "some" : "all"}` : "none";
  console.log(
    `  ${changedPaths.length} files · +${added.length} −${removed.length} ~${modified.length} · ${rows}`,
  );
}

/**
 * Counts all threads of the process, because the work is done in the worker. It can therefore
 * exceed the time on the clock when threads run side by side.
 */
function cpuMs(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

/** So that the first pull isn't charged with loading the worker. */
await pool.run("hashBatch", { units: [] });
const model = largeApplication();
await pull("First pull", model);
await pull("Same export", model);
// Changes functions 100 to 104 in the model itself, so the edits stay for the pulls that follow.
// Only the first `Map();` of a function is replaced, which adds one line to each.
for (const fn of model.functions.slice(100, 105)) {
  fn.code = fn.code.replace("Map();", 'Map();\n\tinfo "edited";');
}
await pull("Five edited functions", model);
const [first] = model.functions;
if (first) {
  const name = "Newly_Written";
  // The name stands in the qualified name, the signature and the code, and all three have to
  // change together for the copy to count as a function of its own.
  const rename = (text: string) => text.replaceAll(first.name, name);
  model.functions.push({
    ...first,
    name,
    qname: rename(first.qname),
    signature: rename(first.signature),
    code: rename(first.code),
  });
}
await pull("One new function", model);
/**
 * Field 4 isn't mandatory in the generated model, so this really changes something.
 */
const field = model.forms[10]?.fields[4];
if (field) field.mandatory = true;
await pull("One changed field", model);
model.header.generatedOn = "10-Oct-2026 08:00:00";
await pull("Only another time stamp", model);

// The worker has to be done with the folder before it can be removed.
await pool.close();
if (options.keep) console.log(`\nThe workspace is in ${root}`);
else await rm(root, { recursive: true, force: true });
