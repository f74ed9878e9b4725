/*
 * Commands that move the window between its places: back and forward through the history, the main
 * screens, and closing the open file. Each reads the stores when it runs, so it acts on the place
 * shown at that moment.
 */
import { hasWorkspace } from "../../state/app-state.ts";
import { textArgument, type Command } from "../commands.ts";
import { useExplorerPlace } from "../explorer-place.ts";
import { canGoBack, canGoForward, useHistoryStack } from "../history.ts";
import { useNavigation } from "../navigation.ts";

export const placeCommands: Command[] = [
  {
    id: "ui.back",
    order: 100,
    title: "Go back",
    group: "Go to",
    keys: ["Mod+["],
    // This only tells whether the command is on offer; go itself does nothing at either end of the
    // history.
    enabled: () => canGoBack(useHistoryStack.getState()),
    run: () => useHistoryStack.getState().go(-1),
  },
  {
    id: "ui.forward",
    order: 101,
    title: "Go forward",
    group: "Go to",
    keys: ["Mod+]"],
    enabled: () => canGoForward(useHistoryStack.getState()),
    run: () => useHistoryStack.getState().go(1),
  },
  {
    id: "ui.openHome",
    order: 110,
    title: "Home",
    group: "Go to",
    run: () => useNavigation.getState().navigate({ name: "home" }),
  },
  {
    id: "ui.openExplorer",
    order: 111,
    title: "App Explorer",
    group: "Go to",
    keys: ["Mod+E"],
    enabled: hasWorkspace,
    run: () => {
      // The explorer keeps its last mode, so without this it could open on old references or an
      // old search.
      useExplorerPlace.getState().showBrowse();
      useNavigation.getState().navigate({ name: "explorer" });
    },
  },
  {
    id: "ui.openSettings",
    order: 190,
    title: "Settings",
    group: "Application",
    keys: ["Mod+,"],
    run: (args) => {
      const section = textArgument(args, "section");
      // Without a section the route gets no such field at all, rather than an undefined one.
      useNavigation.getState().navigate({ name: "settings", ...(section && { section }) });
    },
  },
  {
    id: "ui.closeFile",
    order: 320,
    title: "Close file",
    group: "Code",
    keys: ["Mod+W"],
    enabled: () => useNavigation.getState().right.fileRef !== null,
    run: () => {
      const { right, closeFile } = useNavigation.getState();
      // runCommand does not ask enabled, so the file may be missing here.
      if (right.fileRef) closeFile(right.fileRef);
    },
  },
];
