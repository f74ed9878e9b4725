/*
 * Offers a few likely next steps while the palette is in its general mode, has no text and a
 * workspace is active. The row for references depends on the file open on the right; the one for
 * the explorer is there whenever suggestions are shown.
 */
import { Code, Network } from "lucide-react";
import type { ReactNode } from "react";
import { displayNameOf } from "../../creator/kinds.ts";
import { findReferences } from "../../explorer/component-menu.tsx";
import { runCommand } from "../../navigation/commands.ts";
import { useNavigation } from "../../navigation/navigation.ts";
import { useShortcutOf } from "../../navigation/shortcuts.ts";
import type { PaletteRow, PaletteSource } from "../row.ts";

/** What one is likely to want next, offered before anything is typed. */
export const suggestionSource: PaletteSource = {
  id: "suggestions",
  order: 20,
  useRows({ mode, text }, workspaceId) {
    // A closed right side counts as no file, even if it still holds a reference.
    const file = useNavigation(({ right }) => (right.open ? right.fileRef : null));
    const explorerKeys = useShortcutOf("ui.openExplorer");
    if (mode !== "all" || text !== "" || workspaceId === null) return { rows: [] };
    const rows: PaletteRow[] = [];
    if (file) {
      const title = `Find references to ${displayNameOf(file)}`;
      rows.push(
        suggestion("find-file-references", title, <Network size={14} aria-hidden />, () =>
          findReferences(file),
        ),
      );
    }
    // The hint is added here because the shared helper sets none; it follows the shortcut that is
    // currently assigned.
    rows.push({
      ...suggestion("open-explorer", "Open App Explorer", <Code size={14} aria-hidden />, () =>
        runCommand("ui.openExplorer"),
      ),
      hint: explorerKeys,
    });
    return { rows };
  },
};

/**
 * The "s:" prefix keeps these ids apart from those of the other sources.
 */
function suggestion(id: string, text: string, tile: ReactNode, run: () => void): PaletteRow {
  return { id: `s:${id}`, group: "Suggested", kind: "suggestion", text, tile, run };
}
