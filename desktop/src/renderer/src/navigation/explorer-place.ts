/**
 * What the navigator of the editor layout shows: the tree, the references of a component, or the
 * search. It belongs to the window's place, so that going back restores it.
 */
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { useEffect, useEffectEvent } from "react";
import { create } from "zustand";

export type ExplorerMode = "browse" | "refs" | "search";

interface ExplorerPlace {
  mode: ExplorerMode;
  refsTarget: ComponentRef | null;
  /** A search that was asked for from elsewhere; each request is a new record. */
  searchRequest: { query: string } | null;
  /** Somebody was sent here: the navigator takes the focus once. */
  focusRequested: boolean;
  showBrowse: () => void;
  /** Without a target the last one stays. */
  showReferences: (target?: ComponentRef) => void;
  showSearch: (query?: string) => void;
}

export const useExplorerPlace = create<ExplorerPlace>((set) => ({
  mode: "browse",
  refsTarget: null,
  searchRequest: null,
  focusRequested: false,
  showBrowse: () => set({ mode: "browse", focusRequested: true }),
  showReferences: (target) =>
    set({ mode: "refs", focusRequested: true, ...(target && { refsTarget: target }) }),
  showSearch: (query) =>
    set({
      mode: "search",
      focusRequested: true,
      ...(query !== undefined && { searchRequest: { query } }),
    }),
}));

/** The shown navigator says here what takes the focus when somebody is sent to it. */
export function useRequestedFocus(focus: () => void): void {
  const requested = useExplorerPlace((place) => place.focusRequested);
  const take = useEffectEvent(focus);
  useEffect(() => {
    if (!requested) return;
    useExplorerPlace.setState({ focusRequested: false });
    take();
  }, [requested]);
}
