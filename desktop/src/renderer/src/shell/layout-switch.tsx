/*
 * Shows two buttons for the home and code layouts and moves to a route of the chosen one. The
 * layout is not set directly: `useLayout` tells the current one, and a switch navigates to what
 * `routeOfLayout` answers. The mouse switches on click, the keyboard on release of the key, by way
 * of the `armed` ref.
 */
import { Code, MessagesSquare, type LucideIcon } from "lucide-react";
import { useRef, type KeyboardEvent } from "react";
import { Tooltip } from "../kit/overlays.tsx";
import { useHistoryStack } from "../navigation/history.ts";
import { useLayout } from "../navigation/layout-prefs.ts";
import { useNavigation } from "../navigation/navigation.ts";
import { layoutOfRoute, type Layout, type Route } from "../navigation/routes.ts";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import "./layout-switch.css";

const LAYOUTS: readonly { id: Layout; label: string; icon: LucideIcon }[] = [
  { id: "agent", label: "Home layout", icon: MessagesSquare },
  { id: "editor", label: "Code layout", icon: Code },
];

/** Where the other layout was left. */
function routeOfLayout(layout: Layout): Route {
  // This layout is entered by a fixed route, so the history is not searched for it.
  if (layout === "editor") return { name: "explorer" };
  const { entries, at } = useHistoryStack.getState();
  // Searches backwards from the current entry: with `at` 2 it looks at entries 2, 1 and 0. Entries
  // ahead of the current one do not count.
  const left = entries.slice(0, at + 1).findLast(({ route }) => layoutOfRoute(route) === "agent");
  // Home serves when no entry so far belongs to the agent layout.
  return left?.route ?? { name: "home" };
}

export function LayoutSwitch() {
  const current = useLayout();
  const workspaceId = useActiveWorkspaceId();
  // A held key must switch once: it arms the button, and its release over the same button switches.
  const armed = useRef<Layout | null>(null);
  const switchTo = (layout: Layout) => {
    // Pressing the button of the current layout must not navigate, or it could put an older route
    // in place of the present one.
    if (layout !== current) useNavigation.getState().navigate(routeOfLayout(layout));
  };
  const onKey = (event: KeyboardEvent, layout: Layout) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    // Keeps Enter and Space from also clicking the button, which would switch on its own.
    event.preventDefault();
    if (event.type === "keydown") {
      // A repeat does not arm: a key already held down when the focus arrives here has to be
      // pressed anew.
      if (!event.repeat) armed.current = layout;
    } else if (armed.current === layout) {
      // Each switch by key needs a press of its own. Losing the focus disarms the button too.
      armed.current = null;
      switchTo(layout);
    }
  };
  // Comes after the hooks, which must run whether or not there is a workspace.
  if (workspaceId === null) return null;
  return (
    <div
      className="layout-switch"
      role="group"
      aria-label="Layout"
      data-value={current}
      data-testid="layout-switch"
    >
      <span className="layout-switch-indicator" data-testid="layout-indicator" aria-hidden />
      {LAYOUTS.map(({ id, label, icon: Icon }) => (
        <Tooltip key={id} content={label}>
          <button
            type="button"
            aria-label={label}
            aria-pressed={current === id}
            onClick={() => switchTo(id)}
            onKeyDown={(event) => onKey(event, id)}
            onKeyUp={(event) => onKey(event, id)}
            onBlur={() => void (armed.current = null)}
          >
            <Icon size={14} aria-hidden />
          </button>
        </Tooltip>
      ))}
    </div>
  );
}
