/** The components that were opened last, for each workspace, newest first. */
import { create } from "zustand";
import type { ComponentRef } from "../creator/kinds.ts";
import { fileKey, useNavigation } from "../navigation/navigation.ts";
import { activeWorkspaceIdNow } from "../state/app-state.ts";

export interface RecentComponent {
  ref: ComponentRef;
  /** ISO-8601. */
  at: string;
}

type RecentByWorkspace = Record<string, readonly RecentComponent[]>;

const STORAGE_KEY = "torvel.recent";
const MOST_KEPT = 30;

/**
 * Runs once, when the store is created; a missing entry, broken JSON or a storage that throws
 * gives an empty record.
 */
function read(): RecentByWorkspace {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "{}");
    // The truthiness test is needed because the type of null is "object" too.
    return stored && typeof stored === "object" ? (stored as RecentByWorkspace) : {};
  } catch {
    return {};
  }
}

const useRecentStore = create<{ byWorkspace: RecentByWorkspace }>(() => ({ byWorkspace: read() }));
/**
 * One shared array, so that the selector answers the same reference each time; a new empty array
 * would look like a change to the store's readers.
 */
const NONE: readonly RecentComponent[] = [];

export function useRecentComponents(workspaceId: string | null): readonly RecentComponent[] {
  return useRecentStore(({ byWorkspace }) => (workspaceId && byWorkspace[workspaceId]) || NONE);
}

function remember(workspaceId: string, ref: ComponentRef): void {
  const { byWorkspace } = useRecentStore.getState();
  // Taking out the earlier entry moves a reopened component to the front instead of listing it
  // twice.
  const others = (byWorkspace[workspaceId] ?? []).filter(
    (recent) => fileKey(recent.ref) !== fileKey(ref),
  );
  // Cut after the new entry is put in front, so with 30 others the oldest one drops out.
  const recent = [{ ref, at: new Date().toISOString() }, ...others].slice(0, MOST_KEPT);
  const next = { ...byWorkspace, [workspaceId]: recent };
  useRecentStore.setState({ byWorkspace: next });
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(next));
  } catch {
    // Without storage the list lives as long as the window.
  }
}

/** Remembers each component that is shown. Once per window; answers the function that ends it. */
export function installRecentComponents(): () => void {
  return useNavigation.subscribe(({ right }, before) => {
    const workspaceId = activeWorkspaceIdNow();
    // The listener runs on every change of the navigation store; comparing the references by
    // identity skips changes that leave the shown file alone.
    if (workspaceId && right.fileRef && right.fileRef !== before.right.fileRef) {
      remember(workspaceId, right.fileRef);
    }
  });
}
