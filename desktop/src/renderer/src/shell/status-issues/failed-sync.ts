/*
 * Reports a failed sync or import of the current workspace as one issue. Only a live source can be
 * synced again, so an import gets no action.
 */
import type { IssueSource } from "../status-issue.ts";

export const failedSync: IssueSource = {
  id: "failed-sync",
  order: 20,
  issues: ({ sync, workspace }) => {
    if (sync?.phase !== "failed" || !workspace) return [];
    const live = workspace.source.kind === "live";
    return [
      {
        id: `sync-failed-${sync.id}`,
        testId: "sync-failed",
        text: live ? "The last sync failed" : "The last import failed",
        guidance: "The mirror still holds the application as it was before.",
        dismissible: true,
        ...(sync.error && { detail: sync.error.message }),
        ...(live && {
          action: { kind: "sync", label: "Sync again", testId: "sync-again", arg: workspace.id },
        }),
      },
    ];
  },
};
