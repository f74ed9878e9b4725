/*
 * Draws a run's progress as a status line of spinner and label, a count where the total is known,
 * and a bar.
 */
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import { Spinner } from "../kit/progress.tsx";

/** What the bar shows while nobody knows how far it is. */
const UNKNOWN_PERCENT = 30;

export function SyncProgressStrip({ run }: { run: Pick<SyncRun, "progress"> }) {
  const { label, fraction, done = 0, total } = run.progress;
  // Only null counts as unknown: a fraction of 0 gives an empty bar, and 0.456 gives 46%.
  const percent = fraction === null ? UNKNOWN_PERCENT : Math.round(fraction * 100);
  return (
    <div className="explorer-sync" role="status" data-testid="sync-progress">
      <p>
        <Spinner size={13} />
        <span className="cut">{label || "Syncing…"}</span>
        {total !== undefined && (
          <span className="numbers">
            {done} / {total}
          </span>
        )}
      </p>
      <i style={{ width: `${percent}%` }} />
    </div>
  );
}
