import { FileCode } from "lucide-react";
import { ActionButton } from "../kit/button.tsx";
import { EmptyState } from "../kit/messages.tsx";
import { PanelErrorBoundary } from "../kit/panel-error.tsx";
import { commandNamed, runCommand } from "../navigation/commands.ts";
import { fileKey, useNavigation, type RightTab } from "../navigation/navigation.ts";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import { PANES, type Pane } from "./views.ts";

function paneOf(tab: RightTab): Pane | undefined {
  return PANES.find((pane) => pane.id === tab);
}

/** The pane beside the centre: it is shown only when its tab has something to show. */
export function useRightPane(): { shown: boolean; tab: RightTab } {
  const { open, tab, fileRef } = useNavigation(({ right }) => right);
  const shown = open && paneOf(tab) !== undefined && (tab !== "file" || fileRef !== null);
  return { shown, tab };
}

export function RightPane({ tab }: { tab: RightTab }) {
  const fileRef = useNavigation(({ right }) => right.fileRef);
  const workspaceId = useActiveWorkspaceId();
  const pane = paneOf(tab);
  if (!pane || !workspaceId) return null;
  const file = fileRef ? fileKey(fileRef) : "";
  return (
    <PanelErrorBoundary name={`${pane.label} pane`} resetKey={`${workspaceId}:${tab}:${file}`}>
      <pane.View workspaceId={workspaceId} fileRef={fileRef} />
    </PanelErrorBoundary>
  );
}

/** The middle of the editor layout. */
export function FilePane() {
  const fileRef = useNavigation(({ right }) => right.fileRef);
  if (fileRef) return <RightPane tab="file" />;
  const quickOpen = commandNamed("ui.quickOpen");
  return (
    <EmptyState
      title="No file is open"
      body="Pick a component on the left to read it here."
      action={
        quickOpen && (
          <ActionButton
            icon={<FileCode size={14} aria-hidden />}
            kbd="Mod+P"
            onClick={() => runCommand("ui.quickOpen")}
          >
            Open component
          </ActionButton>
        )
      }
      testId="no-file"
    />
  );
}
