/*
 * Commands that send people to the explorer to look through code. Each sets what the navigator
 * shows and then navigates there; a search takes its optional query from the arguments.
 */
import { hasWorkspace } from "../../state/app-state.ts";
import { textArgument, type Command } from "../commands.ts";
import { useExplorerPlace } from "../explorer-place.ts";
import { useNavigation } from "../navigation.ts";

export const codeCommands: Command[] = [
  {
    id: "ui.searchMirror",
    order: 112,
    title: "Search all code",
    group: "Go to",
    keys: ["Mod+Shift+F"],
    enabled: hasWorkspace,
    run: (args) => {
      useExplorerPlace.getState().showSearch(textArgument(args, "query"));
      useNavigation.getState().navigate({ name: "explorer" });
    },
  },
  {
    id: "ui.findReferences",
    order: 310,
    title: "Find references",
    group: "Code",
    keys: ["Shift+F12"],
    enabled: () => useNavigation.getState().right.fileRef !== null,
    run: () => {
      const { right, navigate } = useNavigation.getState();
      // Asked again because runCommand calls run without looking at enabled; with no file open
      // there is nothing to search for.
      if (!right.fileRef) return;
      useExplorerPlace.getState().showReferences(right.fileRef);
      navigate({ name: "explorer" });
    },
  },
];
