/** Times the explorer's tree and the searches, over the sample application and over a large one. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ACME_MODEL, ACME_OPS_APP } from "@torvel/creator-core/demo/sample-application";
import { writeDs } from "@torvel/creator-core/ds/write-document";
import { type CodeQuery, searchCode } from "@torvel/creator-core/index/code-search";
import { defaultCoreDeps } from "@torvel/creator-core/jobs/core-deps";
import type { AppModel } from "@torvel/creator-core/model/app-model";
import { runPullPipelineJob } from "@torvel/creator-core/pipeline/pull";
import { search } from "../../desktop/src/main/services/mirror/component-search.ts";
import { buildTree } from "../../desktop/src/main/services/mirror/component-tree.ts";
import { IndexHandle } from "../../desktop/src/main/services/mirror/index-handle.ts";
import { largeApplication } from "./large-application.ts";

/**
 * From a single letter, which matches a lot, to a text that should match nothing, because the two
 * can cost very different amounts.
 */
const NAMES = ["o", "order", "order stat", "check_order", "nothing of this name"];
/**
 * Plain texts and regular expressions are both measured. `String.raw` keeps the backslashes for
 * the expression.
 */
const CODE: CodeQuery[] = [
  { pattern: "thisapp.Audit.Log" },
  { pattern: "nightly run" },
  { pattern: "zq" },
  { pattern: String.raw`ifnull\(\w+\.Total`, regex: true },
  { pattern: String.raw`\d{4,}`, regex: true },
];

// Each application gets a folder and an index of its own, so the searches in one never meet the
// other's components.
for (const [title, model] of Object.entries({ sample: ACME_MODEL, large: largeApplication() })) {
  const root = mkdtempSync(join(tmpdir(), "torvel-bench-"));
  const handle = await pull(root, model);
  console.log(`${title}: ${model.functions.length} functions`);
  await time("tree", () => buildTree(handle));
  // Returns the number of hits instead of the hits, because `time` prints a count only for a
  // number. The tree above therefore shows none.
  for (const query of NAMES) await time(`name "${query}"`, () => search(handle, query).length);
  for (const query of CODE) {
    const find = () => searchCode(handle.db, query, 5000).hits.length;
    await time(`code ${query.regex ? `/${query.pattern}/` : `"${query.pattern}"`}`, find);
  }
  // The index file lies in the folder that is removed next, and Windows doesn't delete files that
  // are open.
  handle.close();
  rmSync(root, { recursive: true });
}

/**
 * Builds the index by a full pull in this process, without the worker pool. The export is passed
 * as text, so no file is needed for it, and there is no earlier hash because the folder is new.
 * The handle is opened only once the job has finished.
 */
async function pull(root: string, model: AppModel): Promise<IndexHandle> {
  const indexDbPath = join(root, ".torvel", "index.sqlite");
  await runPullPipelineJob(
    {
      source: { text: writeDs(model) },
      app: ACME_OPS_APP,
      workspaceId: "ws_1",
      mirrorDir: join(root, "mirror"),
      indexDbPath,
      prevSha256: null,
      strict: false,
      placeholderKey: "5e".repeat(32),
    },
    { progress: () => {} },
    defaultCoreDeps,
  );
  return new IndexHandle(indexDbPath);
}

/** The first run pays for what later ones find ready, as the user's first search does. */
async function time(label: string, run: () => unknown): Promise<void> {
  // Five rounds with the same query: the first is shown as it was, and the minimum stands for the
  // repeated search. The count comes from the last round.
  const durations: number[] = [];
  let result: unknown;
  for (let round = 0; round < 5; round++) {
    const started = performance.now();
    result = await run();
    durations.push(performance.now() - started);
  }
  const [first = 0] = durations;
  const count = typeof result === "number" ? `, ${result} found` : "";
  console.log(
    `  ${label.padEnd(34)} first ${first.toFixed(1)} ms, best ${Math.min(...durations).toFixed(1)} ms${count}`,
  );
}
