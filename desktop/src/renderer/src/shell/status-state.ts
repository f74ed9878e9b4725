/** What the status control says in one line: plain rules over what the window knows. */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { SyncedLabel } from "../text/ages.ts";

/** How the active workspace reaches Creator. */
export type Reach =
  | "none"
  | "local"
  | "ds-file"
  | "offline"
  | "sign-in"
  | "bridge"
  | "connecting"
  | "error"
  | "ok";

export type ZohoLink = "connected" | "connecting" | "disconnected" | "login_required" | "error";

/**
 * The order of the checks is the rule: the first that fits decides. Sources that work without a
 * connection come before the offline check, so being offline doesn't count against them.
 */
export function reachState(
  workspace: Pick<Workspace, "source" | "transport"> | null,
  { demoMode, offline, zoho }: { demoMode: boolean; offline: boolean; zoho: ZohoLink | null },
): Reach {
  if (!workspace) return "none";
  const { source, transport } = workspace;
  if (demoMode || source.kind === "demo" || transport === "fixture") return "local";
  // With a connected link a file workspace goes on to the checks below, and so can be "offline" or
  // "ok".
  if (source.kind === "ds-file" && zoho !== "connected") return "ds-file";
  if (offline) return "offline";
  // The same lost link needs a different remedy: over the extension Chrome has to come back,
  // otherwise the user has to sign in.
  if (zoho === "disconnected") return transport === "extension" ? "bridge" : "sign-in";
  if (zoho === "login_required") return "sign-in";
  // Both "connected" and null, where the link isn't known, end as "ok".
  return zoho === "connecting" || zoho === "error" ? zoho : "ok";
}

export type StatusState =
  | "none"
  | "sign-in"
  | "offline"
  | "syncing"
  | "issues"
  | "never"
  | "stale"
  | "synced";

export interface StatusFacts {
  reach: Reach;
  syncing: boolean;
  issues: number;
  freshness: SyncedLabel;
}

/** The first that holds: what keeps the workspace from working, then what goes on, then its age. */
export function statusState({ reach, syncing, issues, freshness }: StatusFacts): StatusState {
  // The other troubles, "bridge", "connecting" and "error", don't stop here: the state then comes
  // from syncing, issues and age, as with "ok".
  if (reach === "none" || reach === "sign-in" || reach === "offline") return reach;
  if (syncing) return "syncing";
  if (issues > 0) return "issues";
  if (freshness.never) return "never";
  // The demo's application never changes elsewhere.
  return freshness.stale && reach !== "local" ? "stale" : "synced";
}

export type StatusTone = "warning" | "info" | "quiet";

export interface StatusLine {
  label: string;
  tone: StatusTone;
}

/** The id of the one issue that is good news; it counts apart. */
export const UPDATE_READY = "update-ready";

export function statusLabel(
  state: StatusState,
  issueIds: readonly string[],
  syncFraction: number | null,
  freshness: string,
): StatusLine {
  // No issues give "quiet", a ready update alone gives "info", and one real problem among them is
  // enough for "warning".
  const issueTone = issueIds.length === 0 ? "quiet" : issueIds.some(isProblem) ? "warning" : "info";
  switch (state) {
    case "sign-in":
      return { label: "Sign in to Zoho", tone: "warning" };
    case "offline":
      return { label: "Offline", tone: "warning" };
    case "syncing": {
      const percent = syncFraction === null ? "" : ` ${Math.round(syncFraction * 100)}%`;
      const issues = issueText(issueIds);
      // An empty issue text also drops its separator. A fraction of 0.456 with one problem reads
      // "Syncing 46% · 1 issue".
      return { label: `Syncing${percent}${issues && ` · ${issues}`}`, tone: issueTone };
    }
    case "issues":
      return { label: issueText(issueIds), tone: issueTone };
    case "none":
      return { label: "Not connected", tone: "quiet" };
    // Covers "never", "stale" and "synced", whose wording the caller has already put into
    // `freshness`.
    default:
      return { label: freshness, tone: "quiet" };
  }
}

const isProblem = (id: string) => id !== UPDATE_READY;

function issueText(ids: readonly string[]): string {
  const problems = ids.filter(isProblem).length;
  // Fewer problems than ids means that an update is among them. Three ids with one update give
  // "Update ready · 2", where the number counts the problems only.
  if (problems < ids.length) return problems === 0 ? "Update ready" : `Update ready · ${problems}`;
  if (problems === 0) return "";
  return problems === 1 ? "1 issue" : `${problems} issues`;
}
