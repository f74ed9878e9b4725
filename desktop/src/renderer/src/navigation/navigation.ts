/**
 * The window's place: the route in its centre, the component files that are open, the right-hand
 * pane, and the overlays that hold the keyboard. Screens change it only through its operations.
 */
import { qnameOf, type ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { create } from "zustand";
import type { NewTarget, Route } from "./routes.ts";

/** The tabs of the right-hand pane. Which of them exist is told by the folder `shell/panes`. */
export const RIGHT_TABS = ["file", "creator", "plan", "changes", "activity"] as const;
export type RightTab = (typeof RIGHT_TABS)[number];

export interface RightPane {
  open: boolean;
  tab: RightTab;
  /** The open files, in the order of their tabs. */
  files: readonly ComponentRef[];
  fileRef: ComponentRef | null;
}

/** Asks the shown file to bring a line into view; each request is a new record. */
export interface LineRequest {
  fileKey: string;
  /** Counted from 1. */
  line: number;
  /** The file of the mirror that the line stands in: some components have several. */
  path?: string;
}

export interface ComposeRequest {
  mode: "ask" | "plan" | "build";
  target: NewTarget | { threadId: string };
  text?: string;
}

interface Navigation {
  route: Route;
  right: RightPane;
  lineRequest: LineRequest | null;
  paletteOpen: boolean;
  shortcutSheetOpen: boolean;
  /** How many overlays are open; above 0 every shortcut stands still. */
  overlays: number;
  /** The feature whose changes the right-hand pane is asked to show. */
  changesOf: { featureId: string } | null;
  composeRequest: ComposeRequest | null;

  navigate: (route: Route) => void;
  openRight: (tab: RightTab, file?: ComponentRef, line?: number, path?: string) => void;
  openFile: (file: ComponentRef, line?: number, path?: string) => void;
  setRightOpen: (open: boolean) => void;
  closeFile: (file: ComponentRef) => void;
  closeAllFiles: () => void;
  /** Shows no file, and leaves the tabs as they are. */
  clearFile: () => void;
  /** `index` is clamped to the tabs there are. */
  moveFile: (file: ComponentRef, index: number) => void;
  setPaletteOpen: (open: boolean) => void;
  setShortcutSheetOpen: (open: boolean) => void;
  pushOverlay: () => void;
  popOverlay: () => void;
  focusChanges: (featureId: string) => void;
  compose: (request: ComposeRequest) => void;
}

/** The key by which tabs, history and edit marks know a component. */
export function fileKey(ref: ComponentRef): string {
  return `${ref.kind}:${ref.parent ?? ""}:${ref.name}`;
}

/** Not everybody who names a workflow knows its form; its name alone tells which one it is. */
const sameFile = (a: ComponentRef, b: ComponentRef) => qnameOf(a) === qnameOf(b);

export const useNavigation = create<Navigation>((set, get) => ({
  route: { name: "home" },
  right: { open: false, tab: "creator", files: [], fileRef: null },
  lineRequest: null,
  paletteOpen: false,
  shortcutSheetOpen: false,
  overlays: 0,
  changesOf: null,
  composeRequest: null,

  navigate: (route) => set({ route }),

  openRight(tab, file, line, path) {
    const { right } = get();
    if (!file) return set({ right: { ...right, open: true, tab } });
    const known = right.files.find((open) => sameFile(open, file));
    const fileRef = known ?? file;
    const lineRequest = { fileKey: fileKey(fileRef), line: line ?? 1, ...(path && { path }) };
    set({
      right: { open: true, tab, files: known ? right.files : [...right.files, file], fileRef },
      ...(line !== undefined && { lineRequest }),
    });
  },

  openFile: (file, line, path) => get().openRight("file", file, line, path),

  setRightOpen: (open) => set(({ right }) => ({ right: { ...right, open } })),

  closeFile(file) {
    const { right } = get();
    const at = right.files.findIndex((open) => sameFile(open, file));
    if (at < 0) return;
    const files = right.files.toSpliced(at, 1);
    const shown = right.fileRef !== null && sameFile(right.fileRef, file);
    // The neighbour takes the closed tab's place, as in every editor.
    const fileRef = shown ? (files[at] ?? files[at - 1] ?? null) : right.fileRef;
    set({ right: { ...right, files, fileRef } });
  },

  closeAllFiles: () => set(({ right }) => ({ right: { ...right, files: [], fileRef: null } })),

  clearFile: () => set(({ right }) => ({ right: { ...right, fileRef: null } })),

  moveFile(file, index) {
    const { right } = get();
    const at = right.files.findIndex((open) => sameFile(open, file));
    const moved = right.files[at];
    if (!moved) return;
    const others = right.files.toSpliced(at, 1);
    const to = Math.min(Math.max(index, 0), others.length);
    if (to !== at) set({ right: { ...right, files: others.toSpliced(to, 0, moved) } });
  },

  setPaletteOpen: (paletteOpen) => set({ paletteOpen }),
  setShortcutSheetOpen: (shortcutSheetOpen) => set({ shortcutSheetOpen }),
  pushOverlay: () => set(({ overlays }) => ({ overlays: overlays + 1 })),
  popOverlay: () => set(({ overlays }) => ({ overlays: Math.max(0, overlays - 1) })),

  focusChanges(featureId) {
    set({ changesOf: { featureId } });
    get().openRight("changes");
  },
  compose: (composeRequest) => set({ composeRequest }),
}));
