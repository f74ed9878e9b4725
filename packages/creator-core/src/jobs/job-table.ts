/** The heavy work that runs on worker threads, by name. One line a job. */
import type { JobName } from "@torvel/contracts/job-messages";
import { runSearchCodeJob } from "../index/code-search.ts";
import { readKnownFiles } from "../index/known-files.ts";
import { openIndexForRead } from "../index/schema.ts";
import { runPullPipelineJob } from "../pipeline/pull.ts";
import { runBuildIndexJob } from "./build-index.ts";
import { type CoreDeps, defaultCoreDeps } from "./core-deps.ts";
import type { JobContext } from "./job-context.ts";
import type { JobRecords } from "./job-records.ts";

export type { JobContext };

/** May fail with an error that carries a `code`. */
export type JobHandler = (input: unknown, context: JobContext) => unknown;

/**
 * Ties each handler to its entry in JobRecords: a job added there without a handler here, or with
 * the wrong result, doesn't compile.
 */
type TypedHandlers = {
  [Name in keyof JobRecords]: (
    input: JobRecords[Name]["input"],
    context: JobContext,
  ) => JobRecords[Name]["result"] | Promise<JobRecords[Name]["result"]>;
};

/** The jobs over one bundle of core functions. */
export function createJobs(deps: CoreDeps): TypedHandlers {
  return {
    pullPipeline: (input, context) => runPullPipelineJob(input, context, deps),
    // Parsing is strict unless the caller passes false.
    parseDs: ({ text, app, strict = true }) => deps.parseDs(text, { ...(app && { app }), strict }),
    // Without an index the file names follow from the given model alone. With one, the connection
    // is closed even if rendering throws.
    renderMirror({ model, indexDbPath }) {
      if (indexDbPath === undefined) return deps.renderMirrorFiles(model);
      const db = openIndexForRead(indexDbPath);
      try {
        return deps.renderMirrorFiles(model, readKnownFiles(db));
      } finally {
        db.close();
      }
    },
    buildIndex: (input) => runBuildIndexJob(input, deps),
    lintBatch: ({ units, schema }) =>
      units.map(({ qname, code, context }) => {
        // A script that makes the linter throw gets an empty list, so the batch still returns one
        // entry per unit, in order.
        try {
          const options = { context, ...(schema && { schema }) };
          return { qname, diagnostics: deps.lintDeluge(code, options) };
        } catch {
          return { qname, diagnostics: [] };
        }
      }),
    // Nothing is caught here, so one unit that throws fails the whole batch.
    scanSecrets: ({ units }) =>
      units.map(({ qname, code }) => ({ qname, findings: deps.scanSecrets(code) })),
    searchCode: runSearchCodeJob,
    // If two units share a key, the later one's hash wins.
    hashBatch: ({ units }) =>
      Object.fromEntries(units.map(({ key, code }) => [key, deps.canonicalHash(code)])),
  };
}

/**
 * The cast drops the input types, so a caller must pair name and input correctly itself. Partial
 * makes it allow for a job name without a handler.
 */
export const JOB_HANDLERS = createJobs(defaultCoreDeps) as Partial<Record<JobName, JobHandler>>;
