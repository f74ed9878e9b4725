/** The way back from a damaged database: the copies that can take its place at the next start. */
import type { BackupSummary, DbRecoveryStatus } from "@torvel/contracts/database-recovery";
import { useState } from "react";
import { ActionButton, Button } from "../kit/button.tsx";
import { useBusyAction, useTransientValue } from "../kit/hooks.ts";
import { Logomark } from "../kit/logomark.tsx";
import { Callout, DisplayHeading, NoticeBanner } from "../kit/messages.tsx";
import { rpcInvoke } from "../rpc/client.ts";
import { useDbRecoveryState } from "../state/db-recovery.ts";
import "./recovery-screen.css";

/**
 * The Record type asks for a label for each kind, so a new kind does not compile without one.
 */
const KIND_LABEL: Record<BackupSummary["kind"], string> = {
  healthy: "Daily backup",
  "pre-restore": "Before an earlier restore",
  corrupt: "The damaged database",
};

/**
 * Built once for the module rather than at each render. No time zone is given, so dates appear in
 * the computer's own.
 */
const dateAndTime = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeStyle: "short" });
/**
 * One decimal at most: 2,000,000 bytes show as "2" and 1,260,000 as "1.3", counting a megabyte as
 * a million bytes.
 */
const megabytes = new Intl.NumberFormat("en-US", { maximumFractionDigits: 1 });

/** Damage that shows while the window is in use must not take the user's work out of sight. */
export function DamageNotice() {
  // Reduced to a boolean, so the notice renders again when damage appears or goes, not at each new
  // status.
  const damaged = useDbRecoveryState(({ status }) => status !== null);
  // The button below sets `screen` to "asked", which makes the root show the recovery screen with
  // a way back.
  if (!damaged) return null;
  return (
    <NoticeBanner
      tone="danger"
      testId="damage-notice"
      action={
        <ActionButton
          size="sm"
          onClick={() => useDbRecoveryState.setState({ screen: "asked" })}
          testId="damage-notice-restore"
        >
          Restore a backup…
        </ActionButton>
      }
    >
      <strong>Torvel’s database is damaged.</strong> Changes are no longer saved.
    </NoticeBanner>
  );
}

export interface RecoveryScreenProps {
  status: DbRecoveryStatus;
  /** Absent when there is nothing to go back to. */
  onBack?: (() => void) | undefined;
}

/**
 * Has two stages: the list of backups, then, once one is staged, the request to start again.
 * `toSorted` copies the list, so the status keeps its own order, and it is stable: corrupt c,
 * healthy h, pre-restore p become h, p, c. Only the first row can have the primary button, and not
 * if it is corrupt.
 */
export function RecoveryScreen({ status, onBack }: RecoveryScreenProps) {
  // Nothing here sets this back to false: after a successful restore the list stays away as long
  // as the screen is mounted.
  const [staged, setStaged] = useState(false);
  // `busy` is the id given to `run`: a backup's id or "details". It marks the one row that is
  // loading, while any value but null disables the restore, copy and back buttons alike, so that
  // no second action starts from them meanwhile.
  const { busy, error, run } = useBusyAction();
  const [copied, setCopied] = useTransientValue<true>();
  // Sound copies first; the damaged one is there for whoever can mend it.
  const backups = status.backups.toSorted(
    (a, b) => Number(a.kind === "corrupt") - Number(b.kind === "corrupt"),
  );

  // Serves each row; the backup's own id doubles as the name of the running action.
  const restore = ({ id }: BackupSummary) =>
    run(id, async () => {
      // A refusal throws here, so `staged` stays false: the reason appears in the callout, and the
      // list remains for another try.
      await rpcInvoke("app.dbRecovery.restoreFromBackup", { backupId: id });
      setStaged(true);
    });
  // Shares `run` with the restore, so it reports its failure in the same callout.
  const copyDetails = () =>
    run("details", async () => {
      // The text must arrive before the clipboard can take it, and "Copied" waits for both.
      const { text } = await rpcInvoke("app.dbRecovery.copyDiagnostics");
      await navigator.clipboard.writeText(text);
      setCopied(true);
    });

  // With no backups the empty list is followed by a sentence that says so; that sentence is held
  // back once a restore is staged.
  return (
    <main className="recovery" data-testid="recovery-screen">
      <Logomark size={28} />
      <DisplayHeading as="h1" text="Torvel’s database is damaged" />
      <p className="recovery-body">
        Your applications in Creator and their copies on this computer are untouched. Torvel has
        kept the damaged database and saves nothing until a backup takes its place.
      </p>
      {error !== null && <Callout tone="danger">{error}</Callout>}
      {staged ? (
        <Callout tone="success" title="The backup is ready" testId="recovery-staged">
          Close Torvel and open it again. It then starts with the restored database.
        </Callout>
      ) : (
        <ul className="recovery-backups" aria-label="Backups">
          {backups.map((backup, place) => (
            <li key={backup.id} className="recovery-backup">
              <div>
                <p>{dateAndTime.format(new Date(backup.createdAt))}</p>
                <p className="recovery-kind numbers">
                  {KIND_LABEL[backup.kind]} · {megabytes.format(backup.bytes / 1_000_000)} MB
                </p>
              </div>
              <ActionButton
                variant={place === 0 && backup.kind !== "corrupt" ? "primary" : "secondary"}
                loading={busy === backup.id}
                disabled={busy !== null}
                onClick={() => void restore(backup)}
                testId={`restore-${backup.id}`}
              >
                {busy === backup.id ? "Checking the backup…" : "Restore"}
              </ActionButton>
            </li>
          ))}
        </ul>
      )}
      {backups.length === 0 && !staged && (
        <p className="recovery-body">There is no backup that could take its place.</p>
      )}
      <div className="recovery-actions">
        <Button onClick={() => void copyDetails()} disabled={busy !== null}>
          {copied ? "Copied" : "Copy details"}
        </Button>
        {onBack && (
          <Button variant="ghost" onClick={onBack} disabled={busy !== null} testId="recovery-back">
            Back
          </Button>
        )}
      </div>
    </main>
  );
}
