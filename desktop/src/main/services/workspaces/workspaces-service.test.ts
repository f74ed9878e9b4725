import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import { beforeEach, expect, test, vi } from "vitest";
import { openDatabase } from "../../core/database/app-database.ts";
import { registerAll } from "../../core/service-life.ts";
import { createTestContext, type TestContext } from "../../core/test-context.ts";
import { appServiceModule } from "../app/app-module.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import type { SyncService } from "../sync/sync-service.ts";
import { createWorkspaceStore, WORKSPACE_MIGRATIONS } from "./workspace-store.ts";
import { workspacesServiceModule } from "./workspaces-module.ts";
import type { WorkspacesService } from "./workspaces-service.ts";

/**
 * These parts make the folder name eu__acme__desk, which the tests below look for on disk.
 */
const APP = { dc: "eu", owner: "acme", app: "desk" } as const;
const LIVE = { kind: "live", accountId: "acc_1", app: APP } as const;

let ctx: TestContext;
let workspaces: WorkspacesService;
/** How the next import ends. */
let importEnd: Partial<SyncRun>;

beforeEach(() => {
  ctx = createTestContext();
  registerAll(ctx, [settingsServiceModule, appServiceModule, workspacesServiceModule]);
  workspaces = ctx.services.get("workspaces");
  importEnd = { phase: "done" };
  const sync: Partial<SyncService> = {
    validateDsPath: async () => {},
    importDsFile: async () => importEnd as SyncRun,
    cancelWorkspace: async () => {},
    purgeWorkspace: () => {},
  };
  ctx.services.provide("sync", sync as SyncService);
});

test("workspaces whose environments nobody settled are asked again after the update", () => {
  const db = openDatabase(":memory:");
  // Stops at the first version, so that rows can be inserted as they were before
  // environments_source existed.
  db.migrate("workspaces", WORKSPACE_MIGRATIONS.slice(0, 1));
  const insert = db.raw.prepare(
    `INSERT INTO workspaces (id, dc, owner, app, display_name, source_kind, source_json, environment,
       environments_enabled, features_folder_json, root_path, created_at)
     VALUES (:id, 'eu', 'o', 'a', 'A', :kind, '{}', :environment, :enabled, '{}', :id, '2026')`,
  );
  insert.run({ id: "live-off", kind: "live", environment: "live", enabled: 0 });
  insert.run({ id: "live-on", kind: "live", environment: "development", enabled: 1 });
  insert.run({ id: "file", kind: "ds-file", environment: "live", enabled: 0 });
  db.migrate("workspaces", WORKSPACE_MIGRATIONS);
  const answers = createWorkspaceStore(db)
    .all()
    .map((w) => [w.id, w.environmentsEnabled, w.environment, w.environmentsSource, w.pushOnSave]);
  // All three rows have the same created_at, so they come back ordered by id. The file row keeps
  // its values because both updates touch only live workspaces; live-off is switched on but stays
  // "unknown", while live-on counts as the user's answer.
  expect(answers).toEqual([
    ["file", false, "live", "unknown", undefined],
    ["live-off", true, "development", "unknown", undefined],
    ["live-on", true, "development", "user", undefined],
  ]);
  db.close();
});

test("an application has one live workspace, and a removed one gives its folder to the next", async () => {
  const announced = vi.fn();
  ctx.bus.on("workspaces.changed", announced);
  // Both calls start before either has finished, and still they must end in one workspace and one
  // announcement.
  const [first, twin] = await Promise.all([workspaces.create(LIVE), workspaces.create(LIVE)]);
  expect(twin).toEqual(first);
  expect(first).not.toHaveProperty("needsFullStage");
  expect(announced).toHaveBeenCalledTimes(1);
  const rebound = await workspaces.create({ ...LIVE, accountId: "acc_2" });
  // Another account for the same application rebinds the existing workspace: the id and the folder
  // stay, and only the source changes.
  expect(rebound).toEqual({ ...first, source: { kind: "live", accountId: "acc_2" } });

  await workspaces.remove(first.id, false);
  // The write succeeds only if the removal left the folder in place, and it makes that folder one
  // with the user's own work in it.
  writeFileSync(join(first.rootPath, "features", "note.md"), "mine");
  // The owner differs only in letter case, yet this must not take over the folder that acme left
  // behind.
  const next = await workspaces.create({ ...LIVE, app: { ...APP, owner: "ACME" } });
  expect(next.rootPath).not.toBe(first.rootPath);
  await workspaces.remove(next.id, true);
  expect(existsSync(next.rootPath)).toBe(false);
  const heir = await workspaces.create(LIVE);
  // With both records gone, the first application gets its old folder back.
  expect(heir.rootPath).toBe(first.rootPath);
  // The mirror it took over may hold what no commit holds.
  expect(workspaces.stored(heir.id).needsFullStage).toBe(true);
});

test("an import that fails leaves no workspace, and takes nothing that was there before", async () => {
  const source = { kind: "ds-file", path: "/x/Desk.ds", app: APP } as const;
  const left = await workspaces.create(source);
  await workspaces.remove(left.id, false);
  writeFileSync(join(left.rootPath, "features", "note.md"), "mine");
  // Read before the failing imports, to show afterwards that the folder's identity file wasn't
  // rewritten.
  const identity = readFileSync(join(left.rootPath, ".torvel", "workspace.json"), "utf8");

  importEnd = { phase: "failed", error: { code: "parse_failed", message: "Not an export" } };
  const other = { ...source, app: { ...APP, app: "other" } };
  // The first source meets the folder left by the removed workspace, the second has none yet.
  // After both fail, only the old folder may remain, so one named eu__acme__other must be gone
  // again.
  for (const failing of [source, other]) {
    await expect(workspaces.create(failing)).rejects.toMatchObject({
      code: "invalid_params",
      message: "Not an export",
      data: { code: "parse_failed" },
    });
  }
  expect(workspaces.list()).toEqual([]);
  expect(readdirSync(ctx.paths.workspacesRoot)).toEqual(["eu__acme__desk"]);
  expect(readFileSync(join(left.rootPath, "features", "note.md"), "utf8")).toBe("mine");
  expect(readFileSync(join(left.rootPath, ".torvel", "workspace.json"), "utf8")).toBe(identity);
});

test("a removal that fails half-way leaves the workspace whole", async () => {
  const { id, rootPath } = await workspaces.create(LIVE);
  // The trigger makes the DELETE fail at a point where the folder has already been moved aside,
  // which forces the path that puts it back.
  ctx.db.raw.exec(
    "CREATE TRIGGER keep BEFORE DELETE ON workspaces BEGIN SELECT RAISE(ABORT, 'no'); END",
  );
  await expect(workspaces.remove(id, true)).rejects.toThrow(/did not accept the change \(no\)/);
  // The exact listing also shows that no folder with a .deleting- name stays behind.
  expect(readdirSync(ctx.paths.workspacesRoot)).toEqual(["eu__acme__desk"]);
  expect(workspaces.get(id)).not.toBeNull();

  ctx.db.raw.exec("DROP TRIGGER keep");
  // With the trigger gone, the identity file now names another workspace, so this time the refusal
  // comes before the folder is moved.
  writeFileSync(join(rootPath, ".torvel", "workspace.json"), `{"id":"ws_other"}`);
  await expect(workspaces.remove(id, true)).rejects.toThrow(/does not belong to this workspace/);
  expect(existsSync(rootPath)).toBe(true);
});

test("removing the active workspace opens another", async () => {
  const first = await workspaces.create(LIVE);
  const second = await workspaces.create({ ...LIVE, app: { ...APP, app: "two" } });
  workspaces.setActive(second.id);
  await workspaces.remove(second.id, true);
  // One workspace is left, so it must be the one that becomes active.
  expect(workspaces.active()?.id).toBe(first.id);
});

test("an update applies as a whole or not at all", async () => {
  const live = await workspaces.create(LIVE);
  const file = await workspaces.create({ kind: "ds-file", path: "/x/Stock.ds" });
  // Each patch joins a name that would be accepted with a part that is refused, so a name stored
  // too early would show in the list afterwards. The second one differs from the live workspace's
  // application only in the case of the owner, and still counts as the same.
  const refused: [string, Parameters<WorkspacesService["update"]>[1], RegExp][] = [
    [file.id, { displayName: "New", transport: "extension" }, /Connect this workspace live first/],
    [file.id, { displayName: "New", app: { ...APP, owner: "Acme" } }, /Another workspace \(desk\)/],
    [live.id, { displayName: "New", app: APP }, /only be corrected for .ds-file/],
  ];
  const inMirror = join(live.rootPath, "mirror", "own");
  // The folder is really made, so that the refusal is about where it lies and not about its
  // absence.
  mkdirSync(inMirror);
  refused.push([
    live.id,
    { displayName: "New", featuresFolder: { mode: "linked", path: inMirror } },
    /cannot live inside the mirror/,
  ]);
  for (const [id, patch, message] of refused) {
    await expect(workspaces.update(id, patch)).rejects.toThrow(message);
  }
  // Compares with the records as they were created, so a single "New" that got through would fail
  // here.
  expect(workspaces.list()).toEqual([live, file]);

  // The name is trimmed, and turning environments off also moves the workspace to "live" and
  // records the choice as the user's. Linking to the workspace's own root is allowed, unlike a
  // folder inside the mirror.
  const updated = await workspaces.update(live.id, {
    displayName: " Desk ",
    environmentsEnabled: false,
    featuresFolder: { mode: "linked", path: live.rootPath },
  });
  expect(updated).toMatchObject({
    displayName: "Desk",
    environment: "live",
    environmentsSource: "user",
    featuresFolder: { mode: "linked", path: live.rootPath },
  });
});

test("Creator is asked about environments once for each connection, until it says yes", async () => {
  const { id } = await workspaces.create(LIVE);
  let signal = "unknown";
  const environmentSignal = vi.fn(async () => signal);
  ctx.services.provide("mcp", { environmentSignal } as never);
  // Plays the status event of a connection; the time of connecting is what tells one connection
  // from the next.
  const report = (connectedAt: string, state = "connected") =>
    ctx.bus.emit("mcp.status", [{ accountId: "acc_1", state, connectedAt }]);
  report("9:00");
  report("9:00");
  report("9:30", "needs_consent");
  // Of the three reports only the first leads to a question: the second repeats the same
  // connection, and the third isn't connected.
  expect(environmentSignal).toHaveBeenCalledTimes(1);
  expect(workspaces.get(id)?.environmentsSource).toBe("unknown");
  signal = "yes";
  report("10:00");
  // The answer is stored some time after the event, so the test polls for it.
  await expect.poll(() => workspaces.get(id)?.environmentsSource).toBe("zoho");
});

test("a workspace from a file connects live only with a session of its data centre", async () => {
  const { id } = await workspaces.create({ kind: "ds-file", path: "/x/Desk.ds", app: APP });
  let state = "login_required";
  const start = vi.fn(async () => ({}));
  ctx.services.provide("sync", { start } as unknown as SyncService);
  ctx.services.provide("zoho", {
    accounts: () => [
      { id: "us", dc: "us" },
      { id: "eu", dc: "eu" },
    ],
    clientFor: async () => ({ checkSession: async () => ({ state }) }),
  } as never);
  // The workspace belongs to eu, so the us account is refused for its data centre, and the eu
  // account for its missing session. Neither attempt may change the record.
  await expect(workspaces.connectLive(id, "us")).rejects.toThrow(/EU data center.*signs in to US/);
  await expect(workspaces.connectLive(id, "eu")).rejects.toThrow(/Sign in to Zoho/);
  expect(workspaces.get(id)).toMatchObject({ source: { kind: "ds-file" }, transport: null });

  state = "connected";
  // Once connected, the workspace takes the live source, has environments on in development, and
  // starts a sync with its own reason.
  expect(await workspaces.connectLive(id, "eu")).toMatchObject({
    source: { kind: "live", accountId: "eu" },
    environmentsEnabled: true,
    environment: "development",
  });
  expect(start).toHaveBeenCalledWith(id, { reason: "connect-live" });
});
