/*
 * Lays out the main window: title bar and notices on top, the columns of the current layout below,
 * and the palette and import dialog beside them in the tree. `useLayout` chooses between the two
 * sets of columns. Both sets take their open states and widths from `useLayoutPrefs`, and each
 * splitter names the width it stands for.
 */
import { PanelErrorBoundary } from "../kit/panel-error.tsx";
import { useExplorerPlace } from "../navigation/explorer-place.ts";
import { useLayout, useLayoutPrefs } from "../navigation/layout-prefs.ts";
import { PaletteHost } from "../palette/palette-host.tsx";
import { ImportDialog } from "../setup/import-dialog.tsx";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import { CenterPane } from "./center-pane.tsx";
import { DamageNotice } from "./recovery-screen.tsx";
import { ShellNotice } from "./reload-notice.tsx";
import { FilePane, RightPane, useRightPane } from "./right-pane.tsx";
import { Sidebar } from "./sidebar.tsx";
import { Splitter } from "./splitter.tsx";
import { TitleBar } from "./title-bar.tsx";
import { NAVIGATORS } from "./views.ts";
import "./main-layout.css";

export function MainLayout() {
  // A change of layout unmounts one set of columns and mounts the other, so state held inside them
  // is lost; the parts around them stay mounted.
  const layout = useLayout();
  return (
    <div className="shell" data-layout={layout}>
      <TitleBar />
      <ShellNotice />
      <DamageNotice />
      <div className="shell-columns">
        {layout === "editor" ? <EditorColumns /> : <AgentColumns />}
      </div>
      <PaletteHost />
      <ImportDialog />
    </div>
  );
}

/** Navigator, then the code. */
function EditorColumns() {
  const { explorerOpen, explorerWidth } = useLayoutPrefs();
  const mode = useExplorerPlace((place) => place.mode);
  // Without a workspace the navigator and its splitter are left out, and the middle stays.
  const workspaceId = useActiveWorkspaceId();
  // A mode that no navigator has as its id falls back to the first in the list. The result is
  // undefined only if the list is empty, which the check below covers.
  const navigator = NAVIGATORS.find(({ id }) => id === mode) ?? NAVIGATORS[0];
  return (
    <>
      {explorerOpen && navigator && workspaceId && (
        <>
          <div className="shell-side" style={{ width: explorerWidth }}>
            <PanelErrorBoundary name="navigator" resetKey={`${workspaceId}:${mode}`}>
              <navigator.View workspaceId={workspaceId} />
            </PanelErrorBoundary>
          </div>
          <Splitter column="explorerWidth" side="left" label="Width of the navigator" />
        </>
      )}
      <main className="shell-work">
        <FilePane />
      </main>
    </>
  );
}

/** Sidebar, the route's screen, and the pane beside it. */
function AgentColumns() {
  const { sidebarOpen, sidebarWidth, rightWidth, rightMaximized } = useLayoutPrefs();
  // Asked once here, because the centre, the splitter and the pane all depend on the answer.
  const pane = useRightPane();
  // The preference counts only while the pane is shown. If it counted alone, a closed pane would
  // still hide the centre, and nothing would stand in its place.
  const maximized = pane.shown && rightMaximized;
  // A maximized pane removes the centre and its own splitter, but not the sidebar.
  // `data-maximized` is left off when false, since `false || undefined` gives undefined.
  return (
    <>
      {sidebarOpen && (
        <>
          <div className="shell-side" style={{ width: sidebarWidth }}>
            <Sidebar />
          </div>
          <Splitter column="sidebarWidth" side="left" label="Width of the sidebar" />
        </>
      )}
      {!maximized && (
        <main className="shell-work">
          <CenterPane />
        </main>
      )}
      {pane.shown && (
        <>
          {!maximized && (
            <Splitter column="rightWidth" side="right" label="Width of the right panel" />
          )}
          <aside
            className="shell-right"
            data-maximized={maximized || undefined}
            style={{ width: rightWidth }}
          >
            <RightPane tab={pane.tab} />
          </aside>
        </>
      )}
    </>
  );
}
