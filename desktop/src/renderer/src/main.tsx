/** Starts the interface on the page, once its bridge is there. */
import { createRoot } from "react-dom/client";
import "./styles/base.css";
import { installCommands } from "./navigation/command-folder.ts";
import { installHistory } from "./navigation/history.ts";
import { installLayoutPrefs } from "./navigation/layout-prefs.ts";
import { installRecentComponents } from "./palette/recent.ts";
import { installAppearanceSync } from "./shell/appearance.ts";
import { installCloseGate } from "./shell/close-gate.ts";
import { RootErrorBoundary } from "./shell/crash-screen.tsx";
import { ShellRoot } from "./shell/root.tsx";
import { installDbRecovery } from "./state/db-recovery.ts";
import { initWorkspaceStatus } from "./state/workspace-status.ts";

const root = document.getElementById("root");
if (!root) throw new Error("The page has no root element");
installCommands();
installLayoutPrefs();
installHistory();
installRecentComponents();
installAppearanceSync();
initWorkspaceStatus();
installCloseGate();
installDbRecovery();
createRoot(root).render(
  <RootErrorBoundary>
    <ShellRoot />
  </RootErrorBoundary>,
);
// By then the first content shows; the first code to be opened should not wait for its editor.
setTimeout(() => void import("./editor/component-editor.tsx"), 500);
