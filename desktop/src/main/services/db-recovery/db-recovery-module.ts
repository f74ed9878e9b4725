/** Looks after the database itself. The one service that also starts while it is damaged. */
import { databaseFileOf, onDbHealthChange } from "../../core/database/app-database.ts";
import { backupHealthyDb, digestBackups } from "../../core/database/backups.ts";
import { dbDiagnostics, dbRecoveryStatus } from "../../core/database/recovery-status.ts";
import { restoreFromBackup } from "../../core/database/restore-staging.ts";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceModule } from "../../core/service-module.ts";
import { cleanupStrayTemps } from "../../core/stray-temps.ts";

/** The start has enough to do. */
const BACKUP_DELAY_MS = 30_000;

/**
 * Shared by `ready`, which sets it, and `stop`, which clears it.
 */
let backupTimer: NodeJS.Timeout | undefined;

export const dbRecoveryServiceModule: ServiceModule = {
  name: "db-recovery",

  register({ db, bus, rpc, log, version, platform }) {
    // Health is read when the change is announced, and only its state and error go out to
    // listeners.
    onDbHealthChange(db, () => {
      const { state, error } = db.health;
      bus.emit("app.dbHealth", { state, error });
    });
    rpc.handle("app.dbRecovery.status", async () => {
      // Every window asks when it opens, while there is much else to do.
      await digestBackups(databaseFileOf(db));
      return dbRecoveryStatus(db);
    });
    rpc.handle("app.dbRecovery.copyDiagnostics", () => ({
      text: dbDiagnostics(db, { version, ...platform.versions }),
    }));
    rpc.handle("app.dbRecovery.restoreFromBackup", ({ backupId }) =>
      restoreFromBackup(db, backupId, log.child("db-recovery")),
    );
  },

  async start(ctx) {
    // Leftover files do no harm to a start, so a failed sweep is logged and the start goes on.
    try {
      await cleanupStrayTemps(ctx);
    } catch (error) {
      ctx.log.warn("temp cleanup failed", { message: messageOf(error) });
    }
  },

  ready({ db, flags, log }) {
    // A database that is already damaged gets no timed backup. The state is looked at here, not
    // again in this code when the timer fires.
    if (flags.e2e || db.health.state !== "ok") return;
    // Without `unref` the waiting timer would keep the process alive for up to 30 seconds.
    backupTimer = setTimeout(
      () => void backupHealthyDb(db, log.child("db-recovery")),
      BACKUP_DELAY_MS,
    ).unref();
  },

  stop() {
    // Clearing is harmless when `ready` returned early and no timer was set.
    clearTimeout(backupTimer);
  },
};
