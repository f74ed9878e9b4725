/*
 * Renders the whole shell over a fake bridge that reports a damaged database, then asks twice for
 * a restore. The first request is refused and the reason must appear on the page; the second
 * succeeds and the page must ask for a restart.
 */
import type { DbRecoveryStatus } from "@torvel/contracts/database-recovery";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { failure, installFakeBridge } from "../rpc/fake-bridge.ts";
import { installDbRecovery, useDbRecoveryState } from "../state/db-recovery.ts";
import { ShellRoot } from "./root.tsx";

declare global {
  var IS_REACT_ACT_ENVIRONMENT: boolean;
}
// React warns about updates wrapped in `act` unless the environment declares its support.
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

/**
 * The corrupt copy is both listed first and newer, so the healthy one can lead only if the screen
 * puts it there.
 */
const damaged: DbRecoveryStatus = {
  state: "recovering",
  dbPath: "/t/torvel.db",
  backupsDir: "/t/torvel-db-backups",
  readOnly: true,
  error: "torn",
  backups: [
    { id: "c", kind: "corrupt", createdAt: "2026-12-02T08:00:00.000Z", bytes: 1 },
    { id: "h", kind: "healthy", createdAt: "2026-12-01T08:00:00.000Z", bytes: 2_000_000 },
  ],
  pendingRestore: null,
};

test("a damaged database takes the window over, and a sound backup is offered first", async () => {
  // The fake reads this at each call, so setting it to null lets the next restore through.
  let refusal: string | null = "That backup is damaged too and cannot be restored";
  const bridge = installFakeBridge({
    "app.dbRecovery.status": damaged,
    "app.dbRecovery.restoreFromBackup": ({ backupId }: { backupId: string }) => {
      if (refusal) throw failure(refusal, "conflict");
      return { restartRequired: true, restoredBackupId: backupId, safetyBackupId: "" };
    },
  });
  const page = document.createElement("div");
  const root = createRoot(page);
  // The recovery store outlives the test, so it is emptied once the page is unmounted.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    useDbRecoveryState.setState({ status: null, screen: null });
  });
  // Awaiting `act` lets the status arrive and the screen render before a button is looked for.
  await act(async () => {
    installDbRecovery();
    root.render(<ShellRoot />);
  });
  // Takes the first match, which is the button of the topmost backup.
  const restore = () =>
    act(async () => page.querySelector<HTMLElement>(".recovery-backup button")?.click());
  await restore();
  expect(page.textContent).toContain(refusal);
  refusal = null;
  await restore();
  expect(page.textContent).toContain("Close Torvel and open it again");
  // "h" shows that the healthy backup stood on top. The refused attempt is recorded too, hence the
  // last call.
  expect(bridge.calls.at(-1)?.params).toEqual({ backupId: "h" });
});
