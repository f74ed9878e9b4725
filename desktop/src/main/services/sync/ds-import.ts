/** Imports of `.ds` exports: files that the user chose, texts from other services, snapshots. */
import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { createGunzip } from "node:zlib";
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import type { RunPipeline } from "./pull-run.ts";
import { type ActiveRun, copyOf, type RunLifeCycle } from "./run-life-cycle.ts";
import type { WorkspaceQueues } from "./workspace-queues.ts";

/**
 * Holds for the chosen file as it lies on disk and again for the text unpacked from it. A file of
 * exactly this size passes.
 */
export const MAX_DS_BYTES = 300 * 1024 * 1024;

/** Exports hold connector passwords in the clear. */
const PRIVATE_FILE_MODE = 0o600;

/**
 * What one import needs to know. Reason and title have defaults in startImport; the other optional
 * fields count as off when left out.
 */
interface ImportRequest {
  path: string;
  /** Stands in the commit's message. */
  origin: string;
  reason?: string;
  title?: string;
  preserveMirror?: boolean;
  /** The file was made for this import only. */
  deleteAfter?: boolean;
}

export type Imports = ReturnType<typeof createImports>;

export function createImports(
  ctx: ServiceContext,
  runs: RunLifeCycle,
  { queues, runPipeline }: { queues: WorkspaceQueues; runPipeline: RunPipeline },
) {
  // Returns as soon as the run has begun. The work waits its turn in the workspace's queue, and
  // `done` settles with the finished run.
  function startImport(workspaceId: string, request: ImportRequest): ActiveRun {
    const { displayName } = ctx.services.get("workspaces").require(workspaceId);
    const { reason = "import", title = `Importing ${displayName}` } = request;
    const entry = runs.begin({ workspaceId, mode: "ds-import", reason, title });
    entry.preserveMirror = request.preserveMirror;
    entry.done = queues.enqueue(workspaceId, () => executeImport(entry, request));
    return entry;
  }

  async function executeImport(
    entry: ActiveRun,
    { path, origin, deleteAfter = false }: ImportRequest,
  ): Promise<SyncRun> {
    const { id } = entry.run;
    // The run's id names the unpacked file, so two runs never share one. Null means that the file
    // is read where it lies.
    const unpacked = path.toLowerCase().endsWith(".gz") ? join(ctx.paths.tmp, `${id}.ds`) : null;
    try {
      if (unpacked) await unpack(path, unpacked, entry.controller.signal);
    } catch (error) {
      // A broken or cancelled unpacking can leave half a file behind. The source goes too, but
      // only if it was made for this import.
      await removeAll(unpacked, deleteAfter ? path : null);
      return runs.failBeforePull(entry, error);
    }
    // The pipeline reads the unpacked text, while the snapshot is taken from the file as it was
    // given, packed or not.
    const run = await runPipeline(entry, { dsPath: unpacked ?? path, snapshotFrom: path, origin });
    await removeAll(unpacked, deleteAfter ? path : null);
    return run;
  }

  async function importDs(workspaceId: string, dsText: string, origin: string): Promise<SyncRun> {
    // The random name keeps waiting imports from overwriting each other's text before their turn
    // comes.
    const path = join(ctx.paths.tmp, `import-${randomUUID()}.ds`);
    await writeFile(path, dsText, { mode: PRIVATE_FILE_MODE });
    return startImport(workspaceId, { path, origin, deleteAfter: true }).done;
  }

  async function importDsFile(workspaceId: string, path: string, origin: string): Promise<SyncRun> {
    // Checked before the run begins, so a bad path rejects the call and leaves no failed run
    // behind.
    await validateDsPath(path);
    // A caller's `ds-file` becomes `ds-file-initial` here; importDsBackground starts its import
    // directly and keeps the plain `ds-file`. Other origins pass unchanged.
    const firstOrigin = origin === "ds-file" ? "ds-file-initial" : origin;
    return startImport(workspaceId, { path, origin: firstOrigin }).done;
  }

  /** An import that a quit cut off would leave the workspace empty for good. */
  async function resumeFirstImport(workspaceId: string): Promise<void> {
    const { source, lastSync } = ctx.services.get("workspaces").require(workspaceId);
    // Goes on only if the workspace comes from a file, has no sync yet and still knows the path.
    if (source.kind !== "ds-file" || lastSync || !source.path) return;
    await importDsFile(workspaceId, source.path, "ds-file");
  }

  /** Answers the run as it begins. */
  async function importDsBackground(workspaceId: string, path: string): Promise<SyncRun> {
    await validateDsPath(path);
    const entry = startImport(workspaceId, { path, origin: "ds-file", reason: "user" });
    // Nobody awaits this chain, so it needs its own catch. The path is kept once the run is done;
    // a failed or cancelled import leaves the old one.
    entry.done
      .then((run) => (run.phase === "done" ? rememberPath(workspaceId, path) : undefined))
      .catch((error: unknown) => {
        ctx.log.warn("path of the export not kept", { workspaceId, message: messageOf(error) });
      });
    return copyOf(entry.run);
  }

  async function rememberPath(workspaceId: string, path: string): Promise<void> {
    const workspaces = ctx.services.get("workspaces");
    // Read anew, because the import may have taken a while and the workspace may have changed
    // meanwhile.
    const workspace = workspaces.stored(workspaceId);
    // The same path again writes nothing, so `importedAt` keeps the time at which the path was
    // first stored.
    if (workspace.source.kind !== "ds-file" || workspace.source.path === path) return;
    const source = { kind: "ds-file" as const, path, importedAt: new Date().toISOString() };
    await workspaces.save({ ...workspace, source });
  }

  return { startImport, importDs, importDsFile, importDsBackground, resumeFirstImport };
}

/**
 * Throws on the first rule that fails: a regular file, the right ending, the size. A failing stat,
 * for lack of rights for example, counts as no file.
 */
export async function validateDsPath(path: string): Promise<void> {
  const file = await stat(path).catch(() => null);
  if (!file?.isFile())
    throw new TorvelError("invalid_params", "Choose an existing .ds export file");
  // `app.ds` and `APP.DS.GZ` pass, `app.ds.zip` does not.
  if (!/\.ds(?:\.gz)?$/i.test(path)) {
    throw new TorvelError("invalid_params", "Only Creator .ds exports can be imported");
  }
  if (file.size > MAX_DS_BYTES) throw tooLarge();
}

/** A small packed file may hold any amount of text, so the text itself is counted. */
async function unpack(from: string, to: string, signal: AbortSignal): Promise<void> {
  let bytes = 0;
  const counted = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      // The chunk that crosses the limit is not passed on. The error ends the whole pipeline, so
      // no more than the limit reaches the disk.
      bytes += chunk.length;
      if (bytes > MAX_DS_BYTES) done(tooLarge());
      else done(null, chunk);
    },
  });
  // The mode takes effect only when the file is created.
  const target = createWriteStream(to, { mode: PRIVATE_FILE_MODE });
  await pipeline(createReadStream(from), createGunzip(), counted, target, { signal });
}

/**
 * The text names the limit by hand, so it must change together with MAX_DS_BYTES.
 */
function tooLarge(): TorvelError {
  return new TorvelError("invalid_params", "This .ds file is larger than 300 MB");
}

/**
 * Failures are swallowed, and a missing file is none, so cleaning up can't change how the run
 * ends.
 */
async function removeAll(...paths: (string | null)[]): Promise<void> {
  for (const path of paths) if (path !== null) await rm(path, { force: true }).catch(() => {});
}
