/** How wide the window's columns are and which of them are folded. Kept in the window's storage. */
import { create } from "zustand";
import { activeWorkspaceIdNow, useActiveWorkspaceId } from "../state/app-state.ts";
import { RIGHT_TABS, useNavigation, type RightTab } from "./navigation.ts";
import { layoutOfRoute, type Layout, type Route } from "./routes.ts";

/** Columns in pixels: least, most, and to begin with. */
export const COLUMN_WIDTHS = {
  sidebarWidth: [200, 400, 240],
  rightWidth: [360, 1000, 560],
  explorerWidth: [220, 520, 300],
  agentWidth: [320, 720, 400],
} as const satisfies Record<string, readonly [number, number, number]>;

export type Column = keyof typeof COLUMN_WIDTHS;

const PRESETS = ["build", "explore"] as const;
const RESTORED_TABS: readonly RightTab[] = RIGHT_TABS.filter((tab) => tab !== "file");

export interface LayoutPrefs extends Record<Column, number> {
  sidebarOpen: boolean;
  rightOpen: boolean;
  explorerOpen: boolean;
  agentOpen: boolean;
  rightTab: RightTab;
  preset: (typeof PRESETS)[number];
  layout: Layout;
}

export function clampColumn(column: Column, width: unknown): number {
  const [least, most, usual] = COLUMN_WIDTHS[column];
  if (typeof width !== "number" || !Number.isFinite(width)) return usual;
  return Math.min(Math.max(Math.round(width), least), most);
}

export function normalizeLayoutPrefs(stored: unknown): LayoutPrefs {
  const held = (typeof stored === "object" && stored !== null ? stored : {}) as Record<
    string,
    unknown
  >;
  const flag = (name: string, usual: boolean) =>
    typeof held[name] === "boolean" ? held[name] : usual;
  // An earlier name of the same tab.
  const tab = held["rightTab"] === "deploy" ? "activity" : held["rightTab"];
  const preset = PRESETS.find((each) => each === held["preset"]) ?? "build";
  const layout = held["layout"];
  return {
    sidebarWidth: clampColumn("sidebarWidth", held["sidebarWidth"]),
    rightWidth: clampColumn("rightWidth", held["rightWidth"]),
    explorerWidth: clampColumn("explorerWidth", held["explorerWidth"]),
    agentWidth: clampColumn("agentWidth", held["agentWidth"]),
    sidebarOpen: flag("sidebarOpen", true),
    rightOpen: flag("rightOpen", false),
    explorerOpen: flag("explorerOpen", true),
    agentOpen: flag("agentOpen", true),
    rightTab: RESTORED_TABS.find((each) => each === tab) ?? "creator",
    preset,
    layout:
      layout === "editor" || layout === "agent"
        ? layout
        : preset === "explore"
          ? "editor"
          : "agent",
  };
}

const STORAGE_KEY = "torvel.layout";

function read(): LayoutPrefs {
  try {
    return normalizeLayoutPrefs(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "null"));
  } catch {
    return normalizeLayoutPrefs(null);
  }
}

interface LayoutStore extends LayoutPrefs {
  /** The right-hand pane takes the centre's place too. */
  rightMaximized: boolean;
  change: (prefs: Partial<LayoutPrefs & { rightMaximized: boolean }>) => void;
}

export const useLayoutPrefs = create<LayoutStore>((set) => ({
  ...read(),
  rightMaximized: false,
  // Every navigation tells the layout it has: only another one is news.
  change: (prefs) => set((held) => (isPartOf(prefs, held) ? held : prefs)),
}));

/** Without an application there is no code to lay out. */
function shownLayout(route: Route, workspaceId: string | null): Layout {
  return workspaceId ? layoutOfRoute(route) : "agent";
}

/** The layout that the window shows. */
export function useLayout(): Layout {
  return shownLayout(
    useNavigation(({ route }) => route),
    useActiveWorkspaceId(),
  );
}

export function layoutNow(): Layout {
  return shownLayout(useNavigation.getState().route, activeWorkspaceIdNow());
}

function isPartOf(part: object, whole: object): boolean {
  return Object.entries(part).every(([name, value]) => Reflect.get(whole, name) === value);
}

/** Opens the window as it was left, and remembers every change. Answers its uninstall function. */
export function installLayoutPrefs(): () => void {
  const { layout, rightTab, rightOpen } = useLayoutPrefs.getState();
  useNavigation.setState(({ right }) => ({
    right: { ...right, tab: rightTab, open: rightOpen },
    ...(layout === "editor" && { route: { name: "explorer" } }),
  }));
  const ends = [
    useNavigation.subscribe(({ route, right }) => {
      // Settings and the like are visits: they don't change how the window opens next.
      const lasting = route.name === "settings" ? {} : { layout: layoutOfRoute(route) };
      useLayoutPrefs.getState().change({ ...lasting, rightTab: right.tab, rightOpen: right.open });
    }),
    useLayoutPrefs.subscribe((prefs) => {
      const { rightMaximized: _now, change: _operation, ...kept } = prefs;
      try {
        localStorage.setItem(STORAGE_KEY, JSON.stringify(kept));
      } catch {
        // Without storage the window forgets its layout, and works on.
      }
    }),
  ];
  return () => ends.forEach((end) => end());
}
