/*
 * Fills one sidebar section with links to fixed places. Each row is tied to a command name, which
 * gives it both its shortcut hint and its click, so a row and its key binding lead to the same
 * place. Home is there at all times its command exists, while the other two rows also need a
 * workspace.
 */
import { Code, House, Search } from "lucide-react";
import type { ReactNode } from "react";
import { Kbd } from "../../kit/button.tsx";
import { commandNamed, runCommand } from "../../navigation/commands.ts";
import { useNavigation } from "../../navigation/navigation.ts";
import { useShortcutOf } from "../../navigation/shortcuts.ts";
import { SidebarRow } from "../sidebar-row.tsx";
import type { SidebarSection } from "../views.ts";

export const placesSection: SidebarSection = { id: "places", order: 10, View: Places };

function Places({ workspaceId }: { workspaceId: string | null }) {
  const home = useNavigation(({ route }) => route.name === "home");
  return (
    <div className="sidebar-section">
      <PlaceRow command="ui.openHome" icon={<House size={15} aria-hidden />} active={home}>
        Home
      </PlaceRow>
      {workspaceId !== null && (
        <>
          <PlaceRow command="ui.openExplorer" icon={<Code size={15} aria-hidden />}>
            App Explorer
          </PlaceRow>
          <PlaceRow command="ui.searchMirror" icon={<Search size={15} aria-hidden />}>
            Search all code
          </PlaceRow>
        </>
      )}
    </div>
  );
}

interface PlaceRowProps {
  command: string;
  icon: ReactNode;
  active?: boolean;
  children: ReactNode;
}

/**
 * The shortcut hook runs ahead of the early return because React needs the same hooks in the same
 * order on each render. A command name that isn't found yields no row, not a dead button.
 */
function PlaceRow({ command, icon, active = false, children }: PlaceRowProps) {
  const shortcut = useShortcutOf(command);
  if (!commandNamed(command)) return null;
  return (
    <SidebarRow
      icon={icon}
      active={active}
      trailing={shortcut && <Kbd>{shortcut}</Kbd>}
      onClick={() => runCommand(command)}
    >
      {children}
    </SidebarRow>
  );
}
