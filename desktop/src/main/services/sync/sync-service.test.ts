/*
 * Drives the sync service in a test context whose Creator client answers as each test decides, and
 * checks what is left behind: stored runs, events, tasks, mirror files, snapshots and workspace
 * marks. Most tests go through the registered service. One wires the parts of a full sync by hand
 * to get at the re-reads between them, and the last two need only the life cycle or the store.
 */
import {
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { gunzipSync, gzipSync } from "node:zlib";
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import { parseFunctionText } from "@torvel/creator-core/apply/function-records";
import { emptyModel } from "@torvel/creator-core/model/app-model";
import { headCommit } from "@torvel/creator-core/history/repository";
import { writeDs } from "@torvel/creator-core/ds/write-document";
import { expect, test, vi } from "vitest";
import { getInternal } from "../../core/service-internals.ts";
import { registerAll } from "../../core/service-life.ts";
import { createTestContext, type TestContext } from "../../core/test-context.ts";
import { appServiceModule } from "../app/app-module.ts";
import { mirrorServiceModule } from "../mirror/mirror-module.ts";
import { secretsServiceModule } from "../secrets/secrets-module.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import { workspacesServiceModule } from "../workspaces/workspaces-module.ts";
import type { ExportOptions, SessionCheck } from "../zoho/zoho-client.ts";
import { createFullSync } from "./full-sync.ts";
import { createPipelineRunner } from "./pull-run.ts";
import { createRereads } from "./rereads.ts";
import { createRunLifeCycle } from "./run-life-cycle.ts";
import { createRunStore, RUNS_KEPT } from "./run-store.ts";
import { syncServiceModule } from "./sync-module.ts";
import { createWorkspaceQueues } from "./workspace-queues.ts";

const LIVE = {
  kind: "live",
  accountId: "acc_1",
  app: { dc: "eu", owner: "acme", app: "desk" },
} as const;

/** An export with one function of this body. */
function exportWith(body: string): string {
  // The body is all that differs between two exports, so going from `info 1;` to `info 2;` counts
  // as one modified function, `fn:Stock.Count`.
  const definition = parseFunctionText(`void Stock.Count()\n{\n\t${body}\n}`, new Set());
  return writeDs({
    ...emptyModel(),
    header: { displayName: "Desk" },
    functions: definition ? [definition] : [],
  });
}

/** A Creator whose answers the test decides. */
function application() {
  const ctx = createTestContext();
  registerAll(ctx, [
    settingsServiceModule,
    appServiceModule,
    secretsServiceModule,
    workspacesServiceModule,
    syncServiceModule,
    mirrorServiceModule,
  ]);
  // Read anew at each call, so a test can change the session or the next export between two runs
  // of the same application.
  const creator = {
    session: { state: "connected" } as SessionCheck,
    exportDs: vi.fn(async (_options: ExportOptions) => exportWith("info 1;")),
  };
  // Provided by hand, since no module in the list above brings a Creator client.
  ctx.services.provide("zoho", {
    accounts: () => [],
    clientFor: async () => ({
      transport: "electron",
      checkSession: async () => creator.session,
      exportDs: (options) => creator.exportDs(options),
    }),
    withRequestContext: (_context, work) => work(),
  });
  return {
    ctx,
    creator,
    sync: ctx.services.get("sync"),
    workspaces: ctx.services.get("workspaces"),
  };
}

/**
 * An empty list after a run shows that its download was cleared away.
 */
const temporaryExports = (ctx: TestContext) =>
  readdirSync(ctx.paths.tmp).filter((name) => name.endsWith(".ds"));

test("a live application comes down once for all who ask, and again only what changed", async () => {
  const { ctx, creator, sync, workspaces } = application();
  const { id, rootPath } = await workspaces.create(LIVE);
  const seen = new Set<string>();
  ctx.bus.on("sync.progress", ({ phase }) => void seen.add(phase));

  // Both are called before either is awaited, so the second finds the first still under way and
  // gets the same run.
  const [first, joined] = await Promise.all([sync.start(id), sync.start(id)]);
  expect(joined.id).toBe(first.id);
  expect(first).toMatchObject({
    phase: "done",
    result: { unchanged: false, counts: { added: 1 } },
  });
  expect([...seen]).toContain("downloading");
  expect(workspaces.get(id)).toMatchObject({
    lastSync: { runId: first.id },
    stats: { functions: 1 },
  });
  expect(temporaryExports(ctx)).toEqual([]);
  const folder = join(rootPath, ".torvel", "snapshots");
  const snapshots = () => readdirSync(folder);
  expect(snapshots()).toHaveLength(1);

  // The export is the same as before: the run ends well but makes no commit.
  const again = await sync.start(id);
  expect(again.result).toMatchObject({ unchanged: true });
  expect(again.result).not.toHaveProperty("gitCommit");
  expect(again.progress.label).toBe("Up to date");
  ctx.services.get("settings").update({ zoho: { keepDsSnapshots: 1 } });
  creator.exportDs.mockResolvedValue(exportWith("info 2;"));
  // A clock that was ahead named the first one.
  renameSync(join(folder, snapshots()[0]!), join(folder, "2999-12-31T23-59-59-999Z.ds.gz"));
  // Doesn't fit the pattern of snapshot names, so pruning must pass it by although only one
  // snapshot is kept.
  writeFileSync(join(folder, "mine.ds.gz"), "");
  const third = await sync.start(id);
  expect(third.result).toMatchObject({ modified: ["fn:Stock.Count"] });
  expect(third.progress.label).toBe("Synced — 1 change");
  // Today's name would sort before the one from 2999, so the new snapshot takes that time plus one
  // millisecond: 23:59:59.999 becomes midnight of the year 3000. It is then the newest, and
  // keeping one removes the other.
  expect(snapshots()).toEqual(["3000-01-01T00-00-00-000Z.ds.gz", "mine.ds.gz"]);
  const file = join(folder, snapshots()[0]!);
  expect(gunzipSync(readFileSync(file)).toString()).toContain("info 2;");
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test("what goes wrong on the way to Creator ends the run, and the next one works", async () => {
  const { ctx, creator, sync, workspaces } = application();
  const { id } = await workspaces.create(LIVE);
  // Both are answers to the session check; the bad export further down gets past it and fails in
  // parsing.
  const failures: [SessionCheck, string][] = [
    [{ state: "login_required" }, "zoho_login_required"],
    [{ state: "error", message: "No route" }, "zoho_request_failed"],
  ];
  for (const [session, code] of failures) {
    creator.session = session;
    expect(await sync.start(id)).toMatchObject({ phase: "failed", error: { code } });
  }
  creator.session = { state: "connected" };
  // Holds for one call only. The start at the end gets the usual export again and succeeds.
  creator.exportDs.mockResolvedValueOnce("this is no export");
  expect(await sync.start(id)).toMatchObject({ phase: "failed", error: { code: "parse_failed" } });
  // The run failed before it wrote to the mirror and the mark was off beforehand, so it stays off.
  expect(workspaces.stored(id).needsFullStage).toBe(false);
  expect(workspaces.get(id)?.lastSync).toBeNull();
  expect(temporaryExports(ctx)).toEqual([]);
  expect((await sync.start(id)).phase).toBe("done");
  expect(ctx.tasks.list()).toEqual([]);
});

test("a run that can't be stored doesn't begin", async () => {
  const { ctx, sync, workspaces } = application();
  const { id } = await workspaces.create(LIVE);
  // Makes each insert fail, as a full database would.
  ctx.db.raw.exec(
    "CREATE TRIGGER full BEFORE INSERT ON sync_runs BEGIN SELECT RAISE(ABORT, 'full'); END",
  );
  // The run is saved before it is listed as active or gets a task, so the error reaches the caller
  // at once and leaves neither behind.
  expect(() => sync.startBackground(id)).toThrow("full");
  expect([sync.status(id), ctx.tasks.list()]).toEqual([null, []]);
});

test("a download can be cancelled from its task, and another starts at once", async () => {
  const { ctx, creator, sync, workspaces } = application();
  const { id } = await workspaces.create(LIVE);
  // A download that never ends by itself: only the abort signal settles it. It rejects with a
  // plain error, and the run still counts as cancelled because its controller was aborted.
  creator.exportDs.mockImplementationOnce(
    ({ signal }) =>
      new Promise((_resolve, reject) => {
        signal.addEventListener("abort", () => reject(new Error("stopped")));
      }),
  );
  const running = sync.startBackground(id);
  expect(sync.status(id)?.id).toBe(running.id);
  // Waits until the export has been asked for, so that the cancel meets a download and not a run
  // still on its way there.
  await expect.poll(() => creator.exportDs).toHaveBeenCalled();
  // Goes the long way round: the task's signal calls `requestCancel`, which aborts the run's
  // controller.
  ctx.tasks.cancel(ctx.tasks.list()[0]?.id ?? "");
  // Not joined to the cancelled run, though nobody waited for that one to end.
  const next = await sync.start(id);
  expect(next.phase).toBe("done");
  expect(sync.history(id).map(({ phase }) => phase)).toEqual(["done", "cancelled"]);
  expect(() => sync.cancel(running.id)).toThrow("That sync is not running");
});

test("a quiet run leaves a trace only when it found changes", async () => {
  const { ctx, creator, sync, workspaces } = application();
  const { id } = await workspaces.create(LIVE);
  const announced: SyncRun[] = [];
  ctx.bus.on("sync.progress", (run) => void announced.push(run));
  await sync.verifyFull(id, []);
  // Earlier phases are held back while a run is quiet; only its end is announced.
  expect(announced.map(({ phase }) => phase)).toEqual(["done"]);
  await sync.verifyFull(id, []);
  creator.session = { state: "login_required" };
  await sync.verifyFull(id, []);
  // Three runs, one stored. The second found nothing new and the third failed without a result,
  // and a quiet run is kept only when its result says that something changed.
  expect(sync.history(id)).toHaveLength(1);
});

test("an export doesn't undo what was read from Creator after it was asked for", async () => {
  const { ctx, creator, workspaces } = application();
  const { id, rootPath } = await workspaces.create(LIVE);
  // All parts share the same `runs`, `queues` and `rereads`, so the test can slip in a re-read
  // that the full sync knows about.
  const runs = createRunLifeCycle(ctx, createRunStore(ctx.db));
  const queues = createWorkspaceQueues();
  const rereads = createRereads(ctx, runs, queues);
  const runPipeline = createPipelineRunner(ctx, runs, rereads);
  const { start } = createFullSync(ctx, runs, { queues, rereads, runPipeline });
  await start(id);

  const count = { kind: "function", name: "Stock.Count" } as const;
  const file = join(rootPath, "mirror/functions/Stock/Count.deluge");
  // Plays the part of a re-read by writing `info 2;` straight into the mirror file.
  const refresh = async () => {
    writeFileSync(file, readFileSync(file, "utf8").replace(/info \d;/, "info 2;"));
  };
  // What the export holds, and what the mirror must hold afterwards. `info 1;` is the state from
  // before the re-read and must not come back; `info 3;` is newer than both and is taken.
  const cases = { "info 1;": "info 2;", "info 3;": "info 3;" };
  for (const [exported, expected] of Object.entries(cases)) {
    creator.exportDs.mockImplementationOnce(async () => {
      // Runs inside the export call, and so after the request went out and before its answer
      // arrives.
      await rereads.reread(id, [count], refresh, () => [count]);
      return exportWith(exported);
    });
    expect((await start(id)).phase).toBe("done");
    expect(readFileSync(file, "utf8"), exported).toContain(expected);
  }
  // No re-read falls within this request, so the export counts as the newer one and even `info 1;`
  // replaces what is there.
  creator.exportDs.mockResolvedValueOnce(exportWith("info 1;"));
  await start(id);
  expect(readFileSync(file, "utf8"), "read before the export was asked for").toContain("info 1;");
});

test("packed exports are imported, kept as they are, and read only when picked", async () => {
  const { ctx, sync } = application();
  const path = join(ctx.paths.userData, "Desk.ds.gz");
  // Level 1, while snapshots are packed at level 6: equal bytes further down mean that the file
  // was copied and not packed again.
  const packed = gzipSync(exportWith("info 1;"), { level: 1 });
  writeFileSync(path, packed);
  const source = { kind: "ds-file", path } as const;
  // The path hasn't been granted yet; the same call succeeds once it has.
  await expect(ctx.rpc.call("workspaces.create", { source })).rejects.toMatchObject({
    code: "forbidden_sender",
  });
  ctx.pathGrants.grant(path);
  const workspace = await ctx.rpc.call("workspaces.create", { source });
  expect(workspace).toMatchObject({
    app: { owner: "unconfirmed", app: "Desk" },
    stats: { functions: 1 },
  });
  const folder = join(workspace.rootPath, ".torvel", "snapshots");
  expect(readFileSync(join(folder, readdirSync(folder)[0] ?? ""))).toEqual(packed);
  await expect(sync.start(workspace.id)).rejects.toThrow(/imported from a .ds file/);

  // Cut short, the file can't be unpacked. That ends in a failed run, whereas a file of the wrong
  // kind, below, is refused with an error.
  writeFileSync(path, packed.subarray(0, 40));
  expect((await sync.importDsFile(workspace.id, path, "x")).phase).toBe("failed");
  expect(temporaryExports(ctx)).toEqual([]);
  const name = join(ctx.paths.userData, "notes.txt");
  writeFileSync(name, "");
  await expect(sync.importDsFile(workspace.id, name, "x")).rejects.toThrow(/Only Creator .ds/);
});

test("a start ends the runs that the last session left open, and sweeps up after them", async () => {
  const { ctx, sync, workspaces } = application();
  const { id } = await workspaces.create(LIVE);
  const open = {
    id: "sync_0123456789ab",
    workspaceId: id,
    mode: "full",
    phase: "parsing",
  } as SyncRun;
  // Saved straight to the store in a phase that isn't final, which is how a run looks when the
  // program quits in the middle of it.
  createRunStore(ctx.db).save({ ...open, startedAt: "2026-01-01T00:00:00.000Z", facts: [] });
  const stale = join(ctx.paths.tmp, "sync_0123456789ab.ds");
  const foreign = join(ctx.paths.tmp, "notes.ds");
  const ofNow = join(ctx.paths.tmp, "sync_ba9876543210.ds");
  for (const file of [stale, foreign, ofNow]) writeFileSync(file, "");
  // Sets both files back to 1970. Only the one that is old and also named like a run may go:
  // `notes.ds` has age alone, and `sync_ba9876543210.ds` has the name alone.
  for (const file of [stale, foreign]) utimesSync(file, 1, 1);
  await syncServiceModule.start?.(ctx);
  expect(sync.latest(id)).toMatchObject({
    phase: "failed",
    error: { code: "interrupted", message: "Torvel quit while this sync was running" },
  });
  expect([stale, foreign, ofNow].map((file) => existsSync(file))).toEqual([false, true, true]);
});

test("a lost index comes back from the last export, and the mirror stays as it is", async () => {
  const { ctx, creator, sync, workspaces } = application();
  const { id } = await workspaces.create(LIVE);
  const pulled = await sync.start(id);
  const { dotTorvel, indexDb, root } = workspaces.paths(id);
  // The index has to be closed before its files are deleted.
  getInternal(ctx, "mirror")?.close(id);
  for (const name of readdirSync(dotTorvel)) {
    // Matching by prefix also takes files that the database keeps beside the index under a longer
    // name.
    if (name.startsWith(basename(indexDb))) rmSync(join(dotTorvel, name));
  }
  // Creator has moved on, so a rebuild from the last export can be told from a fresh download.
  creator.exportDs.mockResolvedValue(exportWith("info 2;"));
  await syncServiceModule.ready?.(ctx);
  expect(ctx.services.get("mirror").stats(id)).toMatchObject({ functions: 1 });
  expect(sync.history(id)[0]).toMatchObject({ mode: "ds-import", phase: "done" });
  // The rebuild is a run in the history, but the workspace's last sync is still the pull, and no
  // commit was added.
  expect(workspaces.get(id)?.lastSync?.runId).toBe(pulled.id);
  expect(await headCommit(root)).toBe(pulled.result?.gitCommit);
  // What was saved since that export is fetched at once.
  await expect.poll(() => sync.history(id)[0]?.result?.modified).toEqual(["fn:Stock.Count"]);
});

test("a first import that a quit cut off goes on at the next start", async () => {
  const { ctx, workspaces } = application();
  const path = join(ctx.paths.userData, "Desk.ds");
  writeFileSync(path, exportWith("info 1;"));
  const { id } = await workspaces.create({ kind: "ds-file", path });
  // Creating the workspace has already finished the import; taking these two away puts it back to
  // where a quit would have left it.
  await workspaces.save({ ...workspaces.stored(id), lastSync: null, stats: null });
  await syncServiceModule.ready?.(ctx);
  expect(workspaces.get(id)?.lastSync).not.toBeNull();
});

test("a thousand messages of the pipeline are one event, and each new phase and fact is another", () => {
  const { ctx } = application();
  const runs = createRunLifeCycle(ctx, createRunStore(ctx.db));
  const entry = runs.begin({ workspaceId: "a", mode: "full", reason: "user", title: "Syncing" });
  // `begin` has just sent an event. A clock one second ahead lets the first line past the gap of
  // 100 ms, and as it then stands still, the other 999 lines are held back.
  vi.useFakeTimers({ now: Date.now() + 1000 });
  try {
    const labels: string[] = [];
    ctx.bus.on("sync.progress", ({ progress }) => void labels.push(progress.label));
    for (let n = 0; n < 1000; n++) runs.onPipelineProgress(entry, 0.1, `line ${n}`);
    for (const label of ["phase:indexing", "fact:7 forms"]) {
      runs.onPipelineProgress(entry, 0.5, label);
    }
    // A phase and a fact are sent regardless of the gap. The fact doesn't touch the progress, so
    // its event repeats the label `Indexing`.
    expect(labels).toEqual(["line 0", "Indexing", "Indexing"]);
  } finally {
    vi.useRealTimers();
  }
});

test("each workspace keeps its newest runs", () => {
  const { ctx } = application();
  const store = createRunStore(ctx.db);
  const run = { mode: "full", phase: "done", startedAt: "2026-01-01" } as SyncRun;
  store.save({ ...run, id: "other", workspaceId: "b" });
  // One run too many, 101 in all, each with the same start. Only the order of storing can tell
  // them apart, so `run 0` is the one to go.
  for (let n = 0; n <= RUNS_KEPT; n++) store.save({ ...run, id: `run ${n}`, workspaceId: "a" });
  store.prune("a");
  // The limit lies well above the number kept, so the count comes from pruning and not from the
  // query.
  const kept = store.history("a", 1000);
  expect(kept).toHaveLength(RUNS_KEPT);
  expect([kept[0]?.id, kept.at(-1)?.id]).toEqual([`run ${RUNS_KEPT}`, "run 1"]);
  // Stored before all the others, yet it stays, because pruning looks at one workspace alone.
  expect(store.history("b")).toHaveLength(1);
});
