/** Back and forward over places: a route, the file open beside it, and what the navigator shows. */
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { create } from "zustand";
import { activeWorkspaceIdNow, useAppState } from "../state/app-state.ts";
import { useExplorerPlace, type ExplorerMode } from "./explorer-place.ts";
import { fileKey, useNavigation } from "./navigation.ts";
import type { Route } from "./routes.ts";

/**
 * One place as it was when recorded. Restoring does not read the workspace; it only helps to tell
 * places apart.
 */
export interface HistoryEntry {
  workspaceId: string | null;
  route: Route;
  fileRef: ComponentRef | null;
  explorer: { mode: ExplorerMode; refsTarget: ComponentRef | null };
}

const MOST_ENTRIES = 100;

/**
 * Entries run from oldest to newest, and `at` is the index of the place on show, or -1 while there
 * are none.
 */
interface HistoryStack {
  entries: readonly HistoryEntry[];
  at: number;
  record: (entry: HistoryEntry) => void;
  /** Forgets everything but this place. */
  restart: (entry: HistoryEntry) => void;
  /** -1 goes back, 1 forward; nothing happens at either end. */
  go: (step: -1 | 1) => void;
}

export const useHistoryStack = create<HistoryStack>((set, get) => ({
  entries: [],
  at: -1,
  record(entry) {
    const { entries, at } = get();
    const current = entries[at];
    // A repeated place must not be added, and it must not cut off what lies ahead either.
    if (current && historyEntryKey(current) === historyEntryKey(entry)) return;
    // With A, B, C and `at` on B, recording D gives A, B, D. A 101st entry pushes out the oldest.
    const kept = [...entries.slice(0, at + 1), entry].slice(-MOST_ENTRIES);
    set({ entries: kept, at: kept.length - 1 });
  },
  restart: (entry) => set({ entries: [entry], at: 0 }),
  go(step) {
    const { entries, at } = get();
    const entry = entries[at + step];
    if (!entry) return;
    // Moved by hand, because nothing is recorded while an entry is being restored.
    set({ at: at + step });
    restoreHistoryEntry(entry);
  },
}));

export const canGoBack = ({ at }: HistoryStack) => at > 0;
export const canGoForward = ({ at, entries }: HistoryStack) => at < entries.length - 1;

/** Two entries with the same key are the same place. */
export function historyEntryKey({ workspaceId, route, fileRef, explorer }: HistoryEntry): string {
  return [
    workspaceId ?? "",
    routePart(route),
    fileRef ? fileKey(fileRef) : "",
    explorer.mode,
    explorer.refsTarget ? fileKey(explorer.refsTarget) : "",
  ].join("|");
}

/**
 * Screens of the same kind differ by what they show, so another thread of a feature is a place of
 * its own.
 */
function routePart(route: Route): string {
  if (route.name === "feature") return `feature:${route.featureId}:${route.threadId ?? ""}`;
  if (route.name === "chat") return `chat:${route.threadId}`;
  return route.name === "settings" ? `settings:${route.section ?? ""}` : route.name;
}

/**
 * True while an entry is put back. The stores call their subscribers during the change itself, so
 * this flag is enough to keep those changes out of the history.
 */
let restoring = false;

/**
 * Puts the route back first, then the file, then the navigator, through the same stores that the
 * history listens to.
 */
export function restoreHistoryEntry({ route, fileRef, explorer }: HistoryEntry): void {
  restoring = true;
  try {
    const navigation = useNavigation.getState();
    navigation.navigate(route);
    if (fileRef) navigation.openFile(fileRef);
    else if (navigation.right.fileRef) {
      navigation.clearFile();
      // Read afresh, since `navigation` still holds the state from before the file was cleared.
      const { right } = useNavigation.getState();
      // The file tab would have nothing to show, so the creator tab takes its place.
      if (right.tab === "file") useNavigation.setState({ right: { ...right, tab: "creator" } });
    }
    if (route.name === "explorer") {
      const { mode, refsTarget } = explorer;
      // Set directly rather than through the show functions, which would also ask for the focus. A
      // null target leaves the present one standing.
      useExplorerPlace.setState({ mode, ...(refsTarget && { refsTarget }) });
    }
  } finally {
    // Even after an error, or nothing would be recorded from then on.
    restoring = false;
  }
}

const EXPLORER_LABEL: Record<ExplorerMode, string> = {
  browse: "Browse",
  refs: "References",
  search: "Search",
};
/**
 * The explorer is left out because its label depends on the navigator's mode.
 */
const ROUTE_LABEL: Record<Exclude<Route["name"], "explorer">, string> = {
  feature: "the feature",
  chat: "the chat",
  home: "Home",
  settings: "Settings",
  "scheduled-runs": "Scheduled runs",
};

/** What "Back to …" names; null when there is nothing behind. */
export function backLabel({ entries, at }: Pick<HistoryStack, "entries" | "at">): string | null {
  // At the first entry this looks up index -1, which gives undefined.
  const behind = entries[at - 1];
  if (!behind) return null;
  const { route, explorer } = behind;
  return route.name === "explorer" ? EXPLORER_LABEL[explorer.mode] : ROUTE_LABEL[route.name];
}

function currentPlace(): HistoryEntry {
  const { route, right } = useNavigation.getState();
  const { mode, refsTarget } = useExplorerPlace.getState();
  return {
    workspaceId: activeWorkspaceIdNow(),
    route,
    fileRef: right.fileRef,
    explorer: { mode, refsTarget },
  };
}

/**
 * Mouse events number the back button 3 and the forward button 4.
 */
const SIDE_BUTTONS = new Map<number, -1 | 1>([
  [3, -1],
  [4, 1],
]);

/** Records where the window goes. Answers the function that ends it. */
export function installHistory(): () => void {
  const { record, restart, go } = useHistoryStack.getState();
  const take = () => {
    if (!restoring) record(currentPlace());
  };
  // The opening place must be on the stack before the first move, or there would be nothing to go
  // back to.
  take();

  const sideButton = (event: MouseEvent) => {
    const step = SIDE_BUTTONS.get(event.button);
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    // Both halves of the click are held back, but only the release moves; otherwise one click
    // would go two steps.
    if (event.type === "mouseup") go(step);
  };
  const ends = [
    useNavigation.subscribe((now, before) => {
      // Compares by reference, which may let an equal place through; record then drops it by its
      // key.
      if (now.route !== before.route || now.right.fileRef !== before.right.fileRef) take();
    }),
    useExplorerPlace.subscribe((now, before) => {
      if (now.mode !== before.mode || now.refsTarget !== before.refsTarget) take();
    }),
    useAppState.subscribe((now, before) => {
      // The first state names the workspace that the window opened on.
      if (!now.state || now.state.activeWorkspaceId === before.state?.activeWorkspaceId) return;
      // Closing files and clearing the target can record places of their own. The restart comes
      // last and leaves just the final one.
      useNavigation.getState().closeAllFiles();
      useExplorerPlace.setState({ refsTarget: null });
      restart(currentPlace());
    }),
  ];
  // Listens in the capture phase, ahead of the handlers on the page's elements. Removal has to
  // name the same phase.
  window.addEventListener("mousedown", sideButton, true);
  window.addEventListener("mouseup", sideButton, true);
  return () => {
    ends.forEach((end) => end());
    window.removeEventListener("mousedown", sideButton, true);
    window.removeEventListener("mouseup", sideButton, true);
  };
}
