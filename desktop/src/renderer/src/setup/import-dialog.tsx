/*
 * Puts the file import into a dialog whose open state lives in a store, so code elsewhere can open
 * it. A finished import opens its workspace, or only offers it in a toast if the dialog was closed
 * meanwhile.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { create } from "zustand";
import { Dialog } from "../kit/overlays.tsx";
import { toast } from "../kit/toasts.ts";
import { DsImport } from "./ds-import.tsx";
import { openWorkspace } from "./first-look.ts";

/** The import of another application, for a window that is set up. */
export const useImportDialog = create<{ open: boolean }>(() => ({ open: false }));

export function ImportDialog() {
  const open = useImportDialog((dialog) => dialog.open);
  const setOpen = (next: boolean) => useImportDialog.setState({ open: next });
  return (
    <Dialog open={open} onOpenChange={setOpen} title="Import a .ds file" testId="import-dialog">
      <DsImport
        onWorkspace={async (workspace) => {
          // Whoever closed the dialog meanwhile is at something else.
          if (!useImportDialog.getState().open) return tellReady(workspace);
          // Closing comes last: if opening the workspace fails, the rejection reaches `DsImport`,
          // which shows it in the dialog that is still open.
          await openWorkspace(workspace);
          setOpen(false);
        }}
      />
    </Dialog>
  );
}

function tellReady(workspace: Workspace): void {
  toast.success(`${workspace.displayName} is imported`, {
    action: { label: "Open", onClick: () => void openWorkspace(workspace) },
  });
}
