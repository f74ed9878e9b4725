/*
 * Commands that open the palette, its component list, or one component directly. Whether the
 * palette is open is read from the navigation store, while the palette's store opens and closes
 * it.
 */
import { checkRecord } from "@torvel/contracts/check-record";
import { componentRefParam } from "@torvel/contracts/creator/component-ref";
import { paletteStore } from "../../palette/store.ts";
import type { Command } from "../commands.ts";
import { useNavigation } from "../navigation.ts";

export const paletteCommands: Command[] = [
  {
    id: "palette.toggle",
    order: 10,
    title: "Command palette",
    group: "General",
    keys: ["Mod+K"],
    run: () => {
      const { open, close } = paletteStore.getState();
      if (useNavigation.getState().paletteOpen) close();
      else open();
    },
  },
  {
    id: "ui.quickOpen",
    order: 11,
    title: "Quick open component",
    group: "General",
    keys: ["Mod+P"],
    run: () => paletteStore.getState().open("components"),
  },
  {
    id: "ui.openFile",
    order: 12,
    run: (args) => {
      // Object() turns missing arguments into an empty record, so that taking the fields apart
      // does not throw.
      const { ref, line } = Object(args) as { ref?: unknown; line?: unknown };
      const file = checkRecord(componentRefParam, ref);
      // Without a valid reference people choose the component themselves.
      if (!file.ok) return paletteStore.getState().open("components");
      const at = typeof line === "number" ? line : undefined;
      return useNavigation.getState().openFile(file.value, at);
    },
  },
];
