/*
 * Runs the recovery module against a test context, once for damage and once for the sweep at the
 * start. The first test opens a real database file, makes a query fail as a corrupt one would, and
 * then follows the event, the status, the diagnostics and the restore in the order a user would
 * meet them. The second plants old temporary files and looks at which of them survive `start`.
 */
import { existsSync, mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { openAppDatabase } from "../../core/database/open-app-database.ts";
import { createLogger } from "../../core/logger.ts";
import { createTestContext } from "../../core/test-context.ts";
import { createFakePlatform } from "../../platform/fake.ts";
import { dbRecoveryServiceModule } from "./db-recovery-module.ts";

test("the window hears of damage, sees the backups and stages a restore", async () => {
  // This first context only lends its paths; the one under test is built over the database opened
  // from them.
  const { paths } = createTestContext();
  const db = openAppDatabase(
    paths.appDb,
    createLogger("test", "error", () => {}),
  );
  const ctx = createTestContext({ db, paths, platform: createFakePlatform() });
  dbRecoveryServiceModule.register(ctx);
  const heard = vi.fn();
  ctx.bus.on("app.dbHealth", heard);
  db.kvSet("a", 1);

  // The code marks the error as corruption. An SQL function that throws it brings it up through an
  // ordinary query, with no need to damage the file.
  const failure = Object.assign(new Error("disk image is malformed"), { code: "SQLITE_CORRUPT" });
  db.raw.function("fail", () => {
    throw failure;
  });
  expect(() => db.raw.prepare("SELECT fail()").get()).toThrow(failure);
  expect(heard).toHaveBeenCalledWith({ state: "recovering", error: "disk image is malformed" });

  const status = await ctx.rpc.call("app.dbRecovery.status", undefined);
  expect(status).toMatchObject({ state: "recovering", backups: [{ kind: "corrupt" }] });
  const { text } = await ctx.rpc.call("app.dbRecovery.copyDiagnostics", undefined);
  expect(text).toContain("Error: disk image is malformed");
  const backupId = status.backups[0]?.id ?? "";
  expect(await ctx.rpc.call("app.dbRecovery.restoreFromBackup", { backupId })).toMatchObject({
    restartRequired: true,
    restoredBackupId: backupId,
  });
});

test("the start sweeps up after interrupted writes, in workspaces too", async () => {
  const ctx = createTestContext();
  const root = join(ctx.paths.workspacesRoot, "app");
  ctx.services.provide(
    "workspaces" as never,
    {
      // The workspace that throws comes first, so the sweep has to get past it to reach "w1".
      list: () => [{ id: "gone" }, { id: "w1" }],
      paths(id: string) {
        if (id === "gone") throw new Error("No such workspace");
        return { features: join(root, "features"), dotTorvel: join(root, ".torvel") };
      },
    } as never,
  );
  const put = (path: string) => {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, "");
    // Both times are set to 1970, so the files look long abandoned.
    utimesSync(path, 0, 0);
    return path;
  };
  const stray = [
    put(join(ctx.paths.userData, "test-secrets.key.0a0a0a0a0a0a.torvel-tmp")),
    put(join(ctx.paths.attachments, "x.0a0a0a0a0a0a.torvel-tmp")),
    put(join(root, "features/one/draft/code/f.dg.0a0a0a0a0a0a.torvel-tmp")),
    put(join(root, ".torvel/model.json.0a0a0a0a0a0a.torvel-tmp")),
  ];
  // It has the same ending but lies in the logs folder, which the sweep leaves alone.
  const kept = put(join(ctx.paths.logs, "log.0a0a0a0a0a0a.torvel-tmp"));
  await dbRecoveryServiceModule.start?.(ctx);
  expect(stray.filter((path) => existsSync(path))).toEqual([]);
  expect(existsSync(kept)).toBe(true);
});
