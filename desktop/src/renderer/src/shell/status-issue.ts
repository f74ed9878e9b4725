/** What is wrong, or waits for the user: each kind of issue has a file in the folder `status-issues`. */
import type { AppState } from "@torvel/contracts/app-state";
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { useMemo } from "react";
import { create } from "zustand";
import { gather, type Gathered } from "../gather.ts";
import { runCommand } from "../navigation/commands.ts";
import { rpcInvokeOrToast } from "../rpc/client.ts";
import { useAppState } from "../state/app-state.ts";
import { useWorkspaceStatus } from "../state/workspace-status.ts";

export interface StatusIssue {
  id: string;
  testId: string;
  text: string;
  dismissible: boolean;
  /** The reason as the machine words it. */
  detail?: string;
  guidance?: string;
  action?: IssueAction;
}

export interface IssueAction {
  kind: "settings" | "sync" | "unlock-keys";
  label: string;
  testId: string;
  /** A settings section, or the workspace to sync. */
  arg?: string;
}

export interface IssueContext {
  app: AppState;
  workspace: Workspace | null;
  sync: SyncRun | null;
}

export interface IssueSource extends Gathered {
  issues: (context: IssueContext) => StatusIssue[];
}

const SOURCES = gather<IssueSource>(import.meta.glob("./status-issues/*.ts", { eager: true }));

/** Dismissed issues come back when their reason changes. */
const useDismissed = create<{ keys: ReadonlySet<string> }>(() => ({ keys: new Set() }));
const keyOf = ({ id, detail = "" }: StatusIssue) => `${id}|${detail}`;

export function dismissIssue(issue: StatusIssue): void {
  useDismissed.setState(({ keys }) => ({ keys: new Set(keys).add(keyOf(issue)) }));
}

export function useStatusIssues(): StatusIssue[] {
  const app = useAppState(({ state }) => state);
  const workspace = useWorkspaceStatus((status) => status.workspace);
  const sync = useWorkspaceStatus((status) => status.sync);
  const dismissed = useDismissed(({ keys }) => keys);
  return useMemo(() => {
    if (!app) return [];
    return SOURCES.flatMap((source) => source.issues({ app, workspace, sync })).filter(
      (issue) => !dismissed.has(keyOf(issue)),
    );
  }, [app, workspace, sync, dismissed]);
}

/** `close` closes the popover that shows the issue, where the action leads elsewhere. */
export async function runIssueAction(action: IssueAction, close: () => void): Promise<void> {
  switch (action.kind) {
    case "settings":
      close();
      return runCommand("ui.openSettings", { section: action.arg ?? "zoho" });
    case "unlock-keys":
      await rpcInvokeOrToast("app.unlockSavedKeys", undefined, "The saved keys are still locked");
      return undefined;
    case "sync":
      if (!action.arg) return undefined;
      await rpcInvokeOrToast(
        "sync.start",
        { workspaceId: action.arg, mode: "full" },
        "Sync could not start",
      );
      return undefined;
  }
}
