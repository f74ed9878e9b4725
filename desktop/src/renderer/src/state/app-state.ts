/** The application's state and settings, as the main process last told them. */
import type { AppState } from "@torvel/contracts/app-state";
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import { create } from "zustand";
import { errorText, rpcInvoke } from "../rpc/client.ts";
import { feed, type Feed } from "../rpc/feed.ts";

interface AppStateStore {
  state: AppState | null;
  settings: Settings | null;
  /** Why the first load failed: the one failure that keeps the window from starting. */
  error: string | null;
  /** Loads and subscribes. Called again, it replaces the earlier subscriptions. */
  init: () => void;
}

let feeds: Feed<string>[] = [];

function stopFeeds(): void {
  for (const each of feeds) each.stop();
  feeds = [];
}

export const useAppState = create<AppStateStore>((set) => ({
  state: null,
  settings: null,
  error: null,
  init() {
    stopFeeds();
    const onError = (error: unknown) => {
      stopFeeds();
      set({ error: errorText(error) });
    };
    set({ error: null });
    feeds = [
      feed({
        key: "app",
        load: () => rpcInvoke("app.getState"),
        topic: { "app.state": (state) => state },
        onValue: (state) => set({ state }),
        onError,
      }),
      feed({
        key: "app",
        load: () => rpcInvoke("settings.get"),
        topic: { "settings.changed": (settings) => settings },
        onValue: (settings) => set({ settings }),
        onError,
      }),
    ];
  },
}));

export function hasWorkspace(): boolean {
  return activeWorkspaceIdNow() !== null;
}

export function activeWorkspaceIdNow(): string | null {
  return useAppState.getState().state?.activeWorkspaceId ?? null;
}

export function useActiveWorkspaceId(): string | null {
  return useAppState(({ state }) => state?.activeWorkspaceId ?? null);
}
