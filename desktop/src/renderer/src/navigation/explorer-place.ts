/**
 * What the navigator of the editor layout shows: the tree, the references of a component, or the
 * search. It belongs to the window's place, so that going back restores it.
 */
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { create } from "zustand";

export type ExplorerMode = "browse" | "refs" | "search";

interface ExplorerPlace {
  mode: ExplorerMode;
  refsTarget: ComponentRef | null;
  /** A search that was asked for from elsewhere; each request is a new record. */
  searchRequest: { query: string } | null;
  showBrowse: () => void;
  /** Without a target the last one stays. */
  showReferences: (target?: ComponentRef) => void;
  showSearch: (query?: string) => void;
}

export const useExplorerPlace = create<ExplorerPlace>((set) => ({
  mode: "browse",
  refsTarget: null,
  searchRequest: null,
  showBrowse: () => set({ mode: "browse" }),
  showReferences: (target) => set({ mode: "refs", ...(target && { refsTarget: target }) }),
  showSearch: (query) =>
    set({ mode: "search", ...(query !== undefined && { searchRequest: { query } }) }),
}));
