/*
 * Commands that fold, open and widen the window's columns. They read the stores at the moment they
 * run and turn the present value around, so running one twice restores the first state.
 */
import type { Command } from "../commands.ts";
import { layoutNow, useLayoutPrefs } from "../layout-prefs.ts";
import { useNavigation } from "../navigation.ts";

const inEditorLayout = () => layoutNow() === "editor";

export const layoutCommands: Command[] = [
  {
    id: "ui.toggleSidebar",
    order: 200,
    title: "Toggle sidebar",
    group: "View",
    keys: ["Mod+B"],
    run: () => {
      const { sidebarOpen, explorerOpen, change } = useLayoutPrefs.getState();
      // Only the column of the layout on show is turned; the other layout keeps its own.
      change(inEditorLayout() ? { explorerOpen: !explorerOpen } : { sidebarOpen: !sidebarOpen });
    },
  },
  {
    id: "ui.toggleRightPanel",
    order: 201,
    title: "Toggle right panel",
    group: "View",
    keys: ["Mod+Alt+B"],
    // An open file is enough, so that a folded panel can be opened again.
    enabled: () => !inEditorLayout() && useNavigation.getState().right.files.length > 0,
    run: () => {
      const { right, setRightOpen } = useNavigation.getState();
      setRightOpen(!right.open);
    },
  },
  {
    id: "ui.maximizeRightPanel",
    order: 202,
    title: "Maximize right panel",
    group: "View",
    keys: ["Mod+Shift+Enter"],
    enabled: () => !inEditorLayout() && useNavigation.getState().right.open,
    run: () => {
      const { rightMaximized, change } = useLayoutPrefs.getState();
      change({ rightMaximized: !rightMaximized });
    },
  },
];
