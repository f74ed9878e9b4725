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
    run: (args) => {
      useExplorerPlace.getState().showSearch(textArgument(args, "query"));
      useNavigation.getState().navigate({ name: "explorer" });
    },
  },
];
