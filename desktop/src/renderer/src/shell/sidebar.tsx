/*
 * Stacks the left column: the workspace header, a scrolling body and a footer that stays outside
 * the scroll area. The body is built from the `SIDEBAR_SECTIONS` list, in the order that list has,
 * and each section gets the active workspace id as its only prop. The id may be null, so a section
 * has to cope with having no workspace.
 */
import { Kbd } from "../kit/button.tsx";
import { ScrollArea } from "../kit/layout.tsx";
import { Settings } from "lucide-react";
import { runCommand } from "../navigation/commands.ts";
import { useNavigation } from "../navigation/navigation.ts";
import { useShortcutOf } from "../navigation/shortcuts.ts";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import { SidebarRow } from "./sidebar-row.tsx";
import { SIDEBAR_SECTIONS } from "./views.ts";
import { WorkspaceHeader } from "./workspace-header.tsx";
import "./sidebar.css";

export function Sidebar() {
  const workspaceId = useActiveWorkspaceId();
  return (
    <nav className="sidebar" aria-label="Sidebar" data-testid="sidebar">
      <WorkspaceHeader />
      <ScrollArea className="sidebar-body">
        {SIDEBAR_SECTIONS.map(({ id, View }) => (
          <View key={id} workspaceId={workspaceId} />
        ))}
      </ScrollArea>
      <SidebarFooter />
    </nav>
  );
}

/**
 * The settings row runs the same command that its shortcut hint is looked up for, so both names
 * must change together.
 */
export function SidebarFooter() {
  const active = useNavigation(({ route }) => route.name === "settings");
  const shortcut = useShortcutOf("ui.openSettings");
  return (
    <footer className="sidebar-footer">
      <SidebarRow
        icon={<Settings size={15} aria-hidden />}
        trailing={shortcut && <Kbd>{shortcut}</Kbd>}
        active={active}
        testId="nav-settings"
        onClick={() => runCommand("ui.openSettings")}
      >
        Settings
      </SidebarRow>
    </footer>
  );
}
