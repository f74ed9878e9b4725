/*
 * Draws the window's top bar as cells whose widths follow the columns beneath them. The layout
 * preferences, the kind of layout and the right pane's state decide which cells show and how wide
 * they are. In the editor layout the left cell carries the navigator tabs and the file tabs take
 * the rest; otherwise a title stands between the left and right cells. Buttons mostly run named
 * commands, so they share their behaviour and shortcuts with the keyboard.
 */
import { ChevronDown, ChevronLeft, ChevronRight, PanelLeft } from "lucide-react";
import { IconButton } from "../kit/icon-button.tsx";
import { moveAmongTabs } from "../kit/tab-keys.ts";
import { Menu, Tooltip, type MenuEntry } from "../kit/overlays.tsx";
import { commandNamed, runCommand } from "../navigation/commands.ts";
import { useExplorerPlace } from "../navigation/explorer-place.ts";
import { canGoBack, canGoForward, useHistoryStack } from "../navigation/history.ts";
import { useLayout, useLayoutPrefs } from "../navigation/layout-prefs.ts";
import { useNavigation } from "../navigation/navigation.ts";
import type { RouteName } from "../navigation/routes.ts";
import { shortcutOf, useShortcutOf } from "../navigation/shortcuts.ts";
import { SETTINGS_SECTIONS } from "../settings/section.ts";
import { useAppState } from "../state/app-state.ts";
import { useWorkspaceStatus } from "../state/workspace-status.ts";
import { FileTabStrip } from "./file-tabs.tsx";
import { LayoutSwitch } from "./layout-switch.tsx";
import { useRightPane } from "./right-pane.tsx";
import { StatusControl } from "./status-control.tsx";
import { NAVIGATORS } from "./views.ts";
import "./title-bar.css";

/**
 * A full record over `RouteName`, so a new route won't compile until it has a title.
 */
const ROUTE_TITLE: Record<RouteName, string> = {
  home: "Home",
  feature: "Feature",
  chat: "Chat",
  settings: "Settings",
  "scheduled-runs": "Scheduled runs",
  explorer: "App Explorer",
};

export function useRouteTitle(): string {
  return useNavigation(({ route }) => ROUTE_TITLE[route.name]);
}

/** Each cell stands over its column, so that a pane's tabs are its upper edge. */
export function TitleBar() {
  const layout = useLayout();
  const { sidebarOpen, explorerOpen, sidebarWidth, explorerWidth, rightWidth, rightMaximized } =
    useLayoutPrefs();
  const title = useRouteTitle();
  const pane = useRightPane();
  const editor = layout === "editor";
  // True only outside the editor layout, where the right cell stands over the pane and takes its
  // width.
  const overPane = !editor && pane.shown;
  // A maximized pane takes the place of the title, and its cell loses the fixed width. The stored
  // preference has no effect while the pane is hidden or the editor layout is on.
  const maximized = overPane && rightMaximized;
  // The left column is the explorer in the editor layout and the sidebar otherwise, each with its
  // own open flag and width. One toggle command serves both.
  const open = editor ? explorerOpen : sidebarOpen;
  // An open column of 240 makes the left cell 241 pixels wide. When it is folded no width is set,
  // so the cell no longer follows the column.
  const width = editor ? explorerWidth : sidebarWidth;
  return (
    <header className="title-bar">
      <div className="title-bar-left" style={{ width: open ? width + 1 : undefined }}>
        <FoldButton open={open} />
        <HistoryButtons />
        {editor && open && <NavigatorTabs />}
      </div>
      {!editor && !maximized && <h1 className="title-bar-title cut">{title}</h1>}
      <div
        className="title-bar-right"
        data-over={maximized || editor ? "work" : overPane ? "pane" : undefined}
        style={{ width: overPane && !maximized ? rightWidth : undefined }}
      >
        {(editor || pane.shown) && <FileTabStrip inFront={editor || pane.tab === "file"} />}
        <div className="title-bar-controls">
          <DemoPill />
          <LayoutSwitch />
          <StatusControl />
        </div>
      </div>
    </header>
  );
}

function FoldButton({ open }: { open: boolean }) {
  const shortcut = useShortcutOf("ui.toggleSidebar");
  return (
    <IconButton
      label={open ? "Hide sidebar" : "Show sidebar"}
      shortcut={shortcut}
      icon={<PanelLeft size={16} aria-hidden />}
      testId="toggle-sidebar"
      onClick={() => runCommand("ui.toggleSidebar")}
    />
  );
}

/**
 * The buttons are disabled by the state of the history stack but go through commands to move, so a
 * click does the same as the shortcut.
 */
export function HistoryButtons() {
  const back = useHistoryStack(canGoBack);
  const forward = useHistoryStack(canGoForward);
  const backShortcut = useShortcutOf("ui.back");
  const forwardShortcut = useShortcutOf("ui.forward");
  return (
    <>
      <IconButton
        label="Back"
        shortcut={backShortcut}
        icon={<ChevronLeft size={17} aria-hidden />}
        testId="nav-back"
        disabled={!back}
        onClick={() => runCommand("ui.back")}
      />
      <IconButton
        label="Forward"
        shortcut={forwardShortcut}
        icon={<ChevronRight size={17} aria-hidden />}
        testId="nav-forward"
        disabled={!forward}
        onClick={() => runCommand("ui.forward")}
      />
    </>
  );
}

/** What the left column of the editor layout shows. */
function NavigatorTabs() {
  const mode = useExplorerPlace((place) => place.mode);
  // Read once for the whole list, because a hook can't be called inside the `map` callback; the
  // plain function `shortcutOf` takes the overrides as an argument instead.
  const overrides = useAppState(({ settings }) => settings?.shortcuts);
  // Only the selected tab is in the Tab order, so Tab enters the list at one place and
  // `moveAmongTabs` handles the keys within it. A click sets the mode in the store directly, while
  // `command` serves only to look up the shortcut in the tooltip.
  return (
    <div
      className="title-bar-navigators"
      role="tablist"
      aria-label="Navigator"
      tabIndex={-1}
      onKeyDown={moveAmongTabs}
    >
      {NAVIGATORS.map(({ id, label, icon: Icon, command }) => (
        <Tooltip key={id} content={label} shortcut={command && shortcutOf(command, overrides)}>
          <button
            type="button"
            role="tab"
            className="title-bar-navigator"
            aria-label={label}
            aria-selected={mode === id}
            tabIndex={mode === id ? 0 : -1}
            data-testid={`navigator-${id}`}
            onClick={() => useExplorerPlace.setState({ mode: id })}
          >
            <Icon size={15} aria-hidden />
          </button>
        </Tooltip>
      ))}
    </div>
  );
}

/** Says that this is the demo, where nothing reaches Zoho. */
export function DemoPill() {
  const demo = useAppState(({ state }) => state?.demoMode ?? false);
  // The fixed name fills the tooltip while no workspace is loaded.
  const name = useWorkspaceStatus(({ workspace }) => workspace?.displayName ?? "Dure Voz");
  // Stands after the hooks, which have to run on each render whether or not this is the demo.
  if (!demo) return null;

  // Filled only with entries that can work in this window: the reset needs its command to be
  // registered, and connecting needs the "zoho" settings section to exist.
  const items: MenuEntry[] = [];
  if (commandNamed("demo.reset")) {
    items.push({
      id: "reset",
      label: "Reset demo",
      testId: "demo-reset",
      onSelect: () => runCommand("demo.reset"),
    });
  }
  if (SETTINGS_SECTIONS.some(({ id }) => id === "zoho")) {
    items.push({
      id: "connect",
      label: "Connect your app",
      testId: "demo-connect",
      onSelect: () => runCommand("ui.openSettings", { section: "zoho" }),
    });
  }
  const content = `Demo app · ${name} (offline, nothing reaches Zoho)`;
  // With no entries the pill is a plain label, so there is no button that would open an empty
  // menu. The tooltip is the same in both forms.
  if (items.length === 0) {
    return (
      <Tooltip content={content}>
        <span className="demo-pill" data-testid="demo-pill">
          Demo
        </span>
      </Tooltip>
    );
  }
  const pill = (
    <button type="button" className="demo-pill" data-testid="demo-pill">
      Demo
      <ChevronDown size={12} aria-hidden />
    </button>
  );
  return (
    <Tooltip content={content}>
      <span className="demo-pill-holder">
        <Menu trigger={pill} items={items} align="end" />
      </span>
    </Tooltip>
  );
}
