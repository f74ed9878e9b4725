/*
 * Decides whether the side pane has something to show, and draws the pane that belongs to a tab.
 * The layout asks `useRightPane` first and then renders `RightPane` with the tab it got;
 * `FilePane` skips that question and fixes the tab to `file`.
 */
import { PanelErrorBoundary } from "../kit/panel-error.tsx";
import { fileKey, useNavigation, type RightTab } from "../navigation/navigation.ts";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import { PANES, type Pane } from "./views.ts";

function paneOf(tab: RightTab): Pane | undefined {
  return PANES.find((pane) => pane.id === tab);
}

/** The pane beside the centre: it is shown only when its tab has something to show. */
export function useRightPane(): { shown: boolean; tab: RightTab } {
  const { open, tab, fileRef } = useNavigation(({ right }) => right);
  // The `file` tab also needs a file: open, but with `fileRef` null, it counts as not shown. Other
  // tabs need only a pane in the list.
  const shown = open && paneOf(tab) !== undefined && (tab !== "file" || fileRef !== null);
  return { shown, tab };
}

export function RightPane({ tab }: { tab: RightTab }) {
  const fileRef = useNavigation(({ right }) => right.fileRef);
  const workspaceId = useActiveWorkspaceId();
  const pane = paneOf(tab);
  if (!pane || !workspaceId) return null;
  // Part of the reset key, so that the key changes with the file as well as with the workspace and
  // the tab.
  const file = fileRef ? fileKey(fileRef) : "";
  return (
    <PanelErrorBoundary name={`${pane.label} pane`} resetKey={`${workspaceId}:${tab}:${file}`}>
      <pane.View workspaceId={workspaceId} fileRef={fileRef} />
    </PanelErrorBoundary>
  );
}

/** The middle of the editor layout. */
export function FilePane() {
  return <RightPane tab="file" />;
}
