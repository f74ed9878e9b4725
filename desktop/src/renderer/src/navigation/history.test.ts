/*
 * Runs the real stores together with the installed history and checks that moving about is
 * recorded and restored. Each test begins from fresh navigation and an empty stack, and takes the
 * subscriptions away when it ends.
 */
import type { AppState } from "@torvel/contracts/app-state";
import { expect, onTestFinished, test } from "vitest";
import { useAppState } from "../state/app-state.ts";
import { useExplorerPlace } from "./explorer-place.ts";
import { backLabel, installHistory, useHistoryStack } from "./history.ts";
import { useNavigation } from "./navigation.ts";

const file = (name: string) => ({ kind: "function", name }) as const;
/**
 * These functions outlast the reset in begin, since the initial state holds the same ones.
 */
const { navigate, openFile } = useNavigation.getState();
const { go } = useHistoryStack.getState();

function begin(): void {
  useNavigation.setState(useNavigation.getInitialState());
  useHistoryStack.setState(useHistoryStack.getInitialState());
  // Installed after the resets, because installing records the present place as the first entry.
  onTestFinished(installHistory());
}

test("back and forward restore the route, the file and the navigator", () => {
  begin();
  navigate({ name: "explorer" });
  openFile(file("a"));
  openFile(file("b"));
  useExplorerPlace.getState().showReferences(file("a"));
  navigate({ name: "settings" });
  expect(backLabel(useHistoryStack.getState())).toBe("References");
  // The first step back returns to the references, the second to file b with the tree.
  go(-1);
  go(-1);
  expect(useExplorerPlace.getState().mode).toBe("browse");
  go(-1);
  expect(useNavigation.getState().right.fileRef).toEqual(file("a"));
  go(-1);
  expect(useNavigation.getState().right.fileRef).toBeNull();
  go(1);
  expect(useNavigation.getState().right.fileRef).toEqual(file("a"));
  // Going somewhere from here forgets what was ahead.
  navigate({ name: "home" });
  // The start, the explorer and file a stay, and home is added: four.
  expect(useHistoryStack.getState().entries).toHaveLength(4);
});

test("another workspace begins a history of its own", () => {
  begin();
  openFile(file("a"));
  useExplorerPlace.getState().showReferences(file("a"));
  // A new workspace id in the application's state is all that sets off the restart.
  useAppState.setState({ state: { activeWorkspaceId: "ws_2" } as AppState });
  expect(useNavigation.getState().right.files).toEqual([]);
  expect(useExplorerPlace.getState().refsTarget).toBeNull();
  expect(useHistoryStack.getState().entries.map(({ workspaceId }) => workspaceId)).toEqual([
    "ws_2",
  ]);
});
