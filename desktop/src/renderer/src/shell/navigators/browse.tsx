/*
 * Describes the navigator that shows the explorer sidebar, chosen when the explorer's mode equals
 * its id.
 */
import { ListTree } from "lucide-react";
import { EditorSidebar } from "../../explorer/explorer-sidebar.tsx";
import type { Navigator } from "../views.ts";

export const browseNavigator: Navigator = {
  id: "browse",
  order: 10,
  label: "Browse",
  icon: ListTree,
  command: "ui.openExplorer",
  View: EditorSidebar,
};
