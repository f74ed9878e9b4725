/*
 * Shows the workspace's condition as one short label in a button, with a popover of details behind
 * it. Facts from several stores go through `reachState` and `statusState` to a single state, which
 * `statusLabel` turns into the words and tone of the trigger. The popover reads the same facts, so
 * both agree: issues first, then the workspace, then running tasks. The popover's `close` is
 * handed down to the issue rows, because some actions lead away from it.
 */
import type { BackgroundTask } from "@torvel/contracts/background-task";
import { CircleAlert, CloudOff, Info, Settings, TriangleAlert, X } from "lucide-react";
import { useEffect, useRef, useState, type ReactNode } from "react";
import { ActionButton, Button } from "../kit/button.tsx";
import { useBusyAction } from "../kit/hooks.ts";
import { IconButton } from "../kit/icon-button.tsx";
import { DetailRow } from "../kit/layout.tsx";
import { Popover } from "../kit/overlays.tsx";
import { ProgressBar, Spinner } from "../kit/progress.tsx";
import { runCommand } from "../navigation/commands.ts";
import { rpcInvokeOrNull } from "../rpc/client.ts";
import { useAppState } from "../state/app-state.ts";
import { useRunningSync, useWorkspaceStatus } from "../state/workspace-status.ts";
import { syncedLabel } from "../text/ages.ts";
import { useClock } from "./clock.ts";
import { dismissIssue, runIssueAction, useStatusIssues, type StatusIssue } from "./status-issue.ts";
import {
  reachState,
  statusLabel,
  statusState,
  UPDATE_READY,
  type Reach,
  type StatusState,
  type StatusTone,
} from "./status-state.ts";
import "./status-control.css";

/** One line that sums the workspace up, and behind it the details with a way out of each. */
export function StatusControl() {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  // Target for the focus when the popover opens. It is out of the Tab order with a `tabIndex` of
  // -1, but script can still focus it.
  const heading = useRef<HTMLHeadingElement>(null);
  // A tick each 30 seconds is enough here, as it only ages the sync label; the running tasks keep
  // a faster clock of their own.
  const now = useClock(30_000);
  const demoMode = useAppState(({ state }) => state?.demoMode ?? false);
  const { workspace, stats } = useWorkspaceStatus();
  const sync = useRunningSync();
  const issues = useStatusIssues();
  const offline = useOffline();

  const reach = reachState(workspace, { demoMode, offline, zoho: null });
  // The time in the stats wins, and the workspace's last sync serves while there are no stats or
  // they carry no time. With neither, `syncedLabel` gets undefined.
  const freshness = syncedLabel(stats?.syncedAt ?? workspace?.lastSync?.at, now);
  // Only the number of issues matters for choosing the state; their ids matter below, where an
  // update that is ready is worded apart from real problems.
  const state = statusState({ reach, syncing: sync !== null, issues: issues.length, freshness });
  const { label, tone } = statusLabel(
    state,
    issues.map(({ id }) => id),
    sync?.progress.fraction ?? null,
    freshness.label,
  );

  // Moves the focus to the hidden heading, so that a screen reader starts at the top of the
  // details. It depends on `open` alone: were it to run on each render, the clock's ticks would
  // pull the focus away from whatever the user had reached.
  useEffect(() => {
    if (open) heading.current?.focus();
  }, [open]);

  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="bottom"
      align="end"
      width={380}
      className="status-popover"
      testId="status-popover"
      trigger={
        <button
          type="button"
          className="status-trigger"
          aria-label={`Status: ${label}. Show details`}
          data-status={state}
          data-tone={tone === "quiet" ? undefined : tone}
          data-testid="status-trigger"
        >
          <StatusSign state={state} tone={tone} />
          <span className="cut numbers">{label}</span>
        </button>
      }
    >
      <div data-testid="status-details">
        <h2 ref={heading} tabIndex={-1} className="unseen" data-testid="status-heading">
          Status
        </h2>
        {issues.length > 0 && (
          <Section title="Issues" right={issues.length} testId="status-issues">
            {issues.map((issue) => (
              <IssueRow key={issue.id} issue={issue} close={close} />
            ))}
          </Section>
        )}
        {workspace && (
          <Section title={workspace.displayName}>
            <dl className="status-facts">
              <DetailRow label="Mirror">{freshness.label}</DetailRow>
              <DetailRow label="Connection">{REACH_TEXT[reach]}</DetailRow>
              {stats && (
                <DetailRow label="Holds">
                  <span className="numbers">
                    {stats.functions} functions · {stats.forms} forms · {stats.reports} reports
                  </span>
                </DetailRow>
              )}
            </dl>
          </Section>
        )}
        <RunningTasks />
        <footer className="status-footer">
          <ActionButton
            size="sm"
            variant="ghost"
            icon={<Settings size={14} aria-hidden />}
            testId="status-settings"
            onClick={() => {
              // Closes first, so that the popover doesn't stay open over the settings it leads to.
              close();
              runCommand("ui.openSettings");
            }}
          >
            Settings
          </ActionButton>
        </footer>
      </div>
    </Popover>
  );
}

/**
 * Typed as a full record over `Reach`, so a new way of reaching the service fails to compile until
 * it has a text here.
 */
const REACH_TEXT: Record<Reach, string> = {
  none: "No application",
  local: "Offline demo; nothing reaches Zoho",
  "ds-file": "From an export file",
  offline: "This computer is offline",
  "sign-in": "Signed out of Zoho",
  bridge: "Waiting for Chrome",
  connecting: "Connecting…",
  error: "Zoho can’t be reached",
  ok: "Connected",
};

/**
 * Follows the browser's own view of the network. `navigator.onLine` being false means there is no
 * network, but true only means that some network is there, not that a given server answers.
 */
function useOffline(): boolean {
  // Read in an initialiser, so the first render already has the right value without waiting for an
  // event.
  const [offline, setOffline] = useState(() => !navigator.onLine);
  useEffect(() => {
    // Both events share one handler that reads the flag afresh, so the state can't get out of step
    // with the order in which they arrive. The cleanup needs this same function, or the listeners
    // would stay.
    const update = () => setOffline(!navigator.onLine);
    window.addEventListener("online", update);
    window.addEventListener("offline", update);
    return () => {
      window.removeEventListener("online", update);
      window.removeEventListener("offline", update);
    };
  }, []);
  return offline;
}

/**
 * Picks the sign before the label. The tone matters only for "issues", where "info" means that a
 * ready update is the sole issue; states without an icon of their own fall to the dot, which the
 * stylesheet can tell apart by `data-state`.
 */
function StatusSign({ state, tone }: { state: StatusState; tone: StatusTone }): ReactNode {
  if (state === "syncing") return <Spinner size={12} tone="neutral" />;
  if (state === "offline") return <CloudOff size={13} aria-hidden />;
  if (state === "issues") {
    return tone === "info" ? (
      <Info size={13} aria-hidden />
    ) : (
      <TriangleAlert size={13} aria-hidden />
    );
  }
  return <i className="status-dot" data-state={state} />;
}

interface SectionProps {
  title: string;
  /**
   * Compared with undefined when drawn, so a count of 0 would still show.
   */
  right?: ReactNode;
  testId?: string;
  children: ReactNode;
}

function Section({ title, right, testId, children }: SectionProps) {
  return (
    <section className="status-section" data-testid={testId}>
      <h3 className="status-section-title">
        <span className="cut">{title}</span>
        {right !== undefined && <span className="numbers">{right}</span>}
      </h3>
      {children}
    </section>
  );
}

/**
 * Each row keeps its own open details and busy state, and the list keys rows by issue id, so one
 * issue going away doesn't disturb the others.
 */
function IssueRow({ issue, close }: { issue: StatusIssue; close: () => void }) {
  const [shown, setShown] = useState(false);
  const { busy, run } = useBusyAction();
  const { action, detail, guidance, testId } = issue;
  const explained = Boolean(detail ?? guidance);
  // A ready update gets the info sign and any other id the warning sign, the same split that
  // `statusLabel` makes for the tone of the trigger. The test ids of the parts are built from the
  // issue's own, so they stay distinct between rows.
  return (
    <div className="status-issue" role="status" data-testid={testId}>
      {issue.id === UPDATE_READY ? (
        <Info size={14} aria-hidden data-tone="info" />
      ) : (
        <CircleAlert size={14} aria-hidden data-tone="warning" />
      )}
      <div className="status-issue-text">
        <p data-testid={`${testId}-text`}>{issue.text}</p>
        {explained && (
          <button
            type="button"
            className="status-issue-toggle"
            aria-expanded={shown}
            data-testid={`${testId}-details-toggle`}
            onClick={() => setShown(!shown)}
          >
            Details
          </button>
        )}
        {shown && (
          <div data-testid={`${testId}-details`}>
            {guidance && <p>{guidance}</p>}
            {detail && (
              <p className="code status-issue-detail" data-testid={`${testId}-detail`}>
                {detail}
              </p>
            )}
          </div>
        )}
      </div>
      {action && (
        <ActionButton
          size="sm"
          loading={busy !== null}
          testId={action.testId}
          onClick={() => void run(action.kind, () => runIssueAction(action, close))}
        >
          {action.label}
        </ActionButton>
      )}
      {issue.dismissible && (
        <IconButton
          size="xs"
          label="Dismiss"
          testId={`${testId}-dismiss`}
          icon={<X size={13} aria-hidden />}
          onClick={() => dismissIssue(issue)}
        />
      )}
    </div>
  );
}

/**
 * Renders nothing without tasks, so no empty section with a bare title is left behind.
 */
function RunningTasks() {
  const tasks = useWorkspaceStatus((status) => status.tasks);
  if (tasks.length === 0) return null;
  return (
    <Section title="Running" testId="status-tasks">
      {tasks.map((task) => (
        <TaskRow key={task.id} task={task} />
      ))}
    </Section>
  );
}

function TaskRow({ task }: { task: BackgroundTask }) {
  // This clock is asked for inside the row, so the popover runs a one-second tick only while a
  // task is being shown.
  const now = useClock(1000);
  // A start time ahead of `now`, as when the clock's last tick came before the task began, counts
  // as zero instead of giving a negative time.
  const seconds = Math.max(0, Math.floor((now - Date.parse(task.startedAt)) / 1000));
  // Minutes aren't carried into hours: 65 seconds read "1:05" and 3700 seconds read "61:40".
  const elapsed = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
  // A null `fraction` means that the progress can't be measured, so the row drops the bar and
  // keeps the spinner, label and time.
  const { fraction, label } = task.progress;
  return (
    <div className="status-issue">
      <Spinner />
      <div className="status-issue-text">
        <p>{task.title}</p>
        <p className="status-quiet numbers">
          {label} · {elapsed}
        </p>
        {fraction !== null && <ProgressBar value={fraction} width={240} label={task.title} />}
      </div>
      {task.cancellable && (
        <Button
          size="sm"
          aria-label={`Stop ${task.title}`}
          onClick={() => void rpcInvokeOrNull("tasks.cancel", { taskId: task.id })}
        >
          Stop
        </Button>
      )}
    </div>
  );
}
