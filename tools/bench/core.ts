/** Times what the main process does at every start, for every call, and to keep the database safe. */
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { scanSecrets } from "@torvel/creator-core/secrets/scan-secrets";
import { openDatabase } from "../../desktop/src/main/core/database/app-database.ts";
import { backupHealthyDb, listBackups } from "../../desktop/src/main/core/database/backups.ts";
import { openAppDatabase } from "../../desktop/src/main/core/database/open-app-database.ts";
import { restoreFromBackup } from "../../desktop/src/main/core/database/restore-staging.ts";
import { createLogger } from "../../desktop/src/main/core/logger.ts";
import { createRpcRouter } from "../../desktop/src/main/core/rpc-router.ts";
import { scrub } from "../../desktop/src/main/core/secret-scrubber.ts";
import { startLagMonitor } from "../../desktop/src/main/services/app/lag-monitor.ts";
import { findKnownValues } from "../../desktop/src/main/services/secrets/known-values.ts";
import { redactText } from "../../desktop/src/main/services/secrets/redaction.ts";

/**
 * Rows of 10,000 bytes are inserted a hundred times per megabyte: 100 × 100 = 10,000 rows make
 * about 100 MB.
 */
const DATABASE_MB = 100;
const DAY_MS = 24 * 60 * 60_000;

/**
 * Times under a millisecond get four decimals, because the averages of single calls would
 * otherwise be rounded to 0; longer ones are shown in whole milliseconds.
 */
function print(what: string, ms: number): void {
  console.log(`${what.padEnd(52)} ${ms.toFixed(ms < 1 ? 4 : 0).padStart(8)} ms`);
}

/**
 * Measures one run without a warm-up, so the cost of a cold start is part of the number. The
 * result is handed on because later steps work with the database and the backup list that earlier
 * ones return.
 */
async function time<T>(what: string, run: () => T | Promise<T>): Promise<T> {
  const started = performance.now();
  const result = await run();
  print(what, performance.now() - started);
  return result;
}

/**
 * Runs a tenth of the calls first, untimed, so that the average isn't raised by code that the
 * engine hasn't compiled yet: for 20,000 calls that is 2,000. The await around a call is part of
 * the time, also where `run` returns no promise.
 */
async function each(what: string, times: number, run: (index: number) => unknown): Promise<void> {
  for (let index = 0; index < times / 10; index++) await run(index);
  const started = performance.now();
  for (let index = 0; index < times; index++) await run(index);
  print(what, (performance.now() - started) / times);
}

const log = createLogger("bench", "info", () => {});
const folder = mkdtempSync(join(tmpdir(), "torvel-bench-"));
try {
  const dbPath = join(folder, "torvel.db");
  const filled = openDatabase(dbPath);
  filled.raw.exec("CREATE TABLE filling (x)");
  // SQLite commits an insert on its own when no transaction is open, which would make 10,000
  // commits of the filling.
  filled.tx(() => {
    const insert = filled.raw.prepare("INSERT INTO filling VALUES (randomblob(10000))");
    for (let row = 0; row < DATABASE_MB * 100; row++) insert.run();
  });
  // Closed before the size is read and before the same file is opened again as the application
  // does it.
  filled.close();
  console.log(`Database of ${(statSync(dbPath).size / 1e6).toFixed(0)} MB`);

  const database = await time("open at the start, with its quick check", () =>
    openAppDatabase(dbPath, log),
  );
  // Puts backups of one, two and three days ago in place, so that the healthy backup and the list
  // below have older ones to deal with.
  for (let day = 1; day <= 3; day++) {
    const now = new Date(Date.now() - day * DAY_MS);
    await backupHealthyDb(database, log, { now, minIntervalMs: 0 });
  }
  // Started right before the backup and stopped right after it, so that the longest lag belongs to
  // the backup and not to the steps around it.
  const lag = startLagMonitor();
  await time("healthy backup", () => backupHealthyDb(database, log));
  print("  of that, the longest time that nothing else ran", lag.stop().maxMs);
  const [newest] = await time("list of the backups, once they were read", () =>
    listBackups(dbPath),
  );
  await time("stage a restore", () => restoreFromBackup(database, newest?.id ?? "", log));
  // The restore is staged while the database is open, but the swap is measured at the next
  // opening, so this connection has to end first.
  database.close();
  const restored = await time("start that swaps it in", () => openAppDatabase(dbPath, log));
  restored.close();
} finally {
  // Also runs when a step throws, since the folder holds the filled database and its backups. The
  // error still ends the script, so the measurements below don't run then.
  rmSync(folder, { recursive: true, force: true });
}

const rpc = createRpcRouter(log);
rpc.handle("tasks.list", () => []);
await each("one call through the router", 20_000, () => rpc.dispatch("tasks.list", undefined, 1));
const data = { workspaceId: "ws_1", components: 482, path: "/home/ada/Torvel/apps/shop", ms: 1234 };
await each("one log line with data", 20_000, () => log.info("sync run finished", data));

const code =
  'response = invokeurl [ url: "https://www.zohoapis.com/x?y=1" type: GET ]; // read it\n';
/**
 * `repeat` drops the fraction of its count: the line has 85 characters, so 11,764 copies make
 * 999,940 characters.
 */
const megabyte = code.repeat(1e6 / code.length);
/**
 * The index at the front keeps the values distinct; index 2 gives `2secret15838value`. None of
 * them occurs in the text, so the search has to go through all of it without a match.
 */
const values = Array.from({ length: 100 }, (_, index) => `${index}secret${index * 7919}value`);
await time("scrub 1 MB", () => scrub(megabyte));
await time("redact 1 MB with 100 known secrets", () => {
  findKnownValues(megabyte, values);
  return redactText(megabyte, scanSecrets(megabyte), () => "TORVEL_SECRET_00000000");
});
