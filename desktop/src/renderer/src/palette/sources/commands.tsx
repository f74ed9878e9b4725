/*
 * Turns the registered commands into palette rows. Each time the rows are computed, the command
 * list is read anew, reduced to what may be offered now, scored against the typed words and mapped
 * to rows with their shortcuts. In the mode for components it offers nothing.
 */
import { Command as CommandIcon } from "lucide-react";
import { wordsOf } from "../../explorer/tree-model.ts";
import { commandNamed, listCommands, runCommand, type Command } from "../../navigation/commands.ts";
import { shortcutOf } from "../../navigation/shortcuts.ts";
import { useAppState } from "../../state/app-state.ts";
import { titleScore } from "../ranking.ts";
import type { PaletteRow, PaletteSource } from "../row.ts";

/** The palette lists what else can be done, not itself. */
const OWN = new Set(["palette.toggle", "ui.quickOpen"]);
/** Offered under "Suggested" already, while nothing is typed. */
const SUGGESTED = new Set(["ui.openExplorer"]);

export const commandSource: PaletteSource = {
  id: "commands",
  order: 90,
  useRows({ mode, text }) {
    // Read before the early return, because hooks have to run in the same order on every render.
    const shortcuts = useAppState(({ settings }) => settings?.shortcuts);
    if (mode === "components") return { rows: [] };
    const words = wordsOf(text);
    const listed = ({ id }: Command) =>
      !OWN.has(id) && !(mode === "all" && text === "" && SUGGESTED.has(id));
    const fitting = listCommands()
      .filter((command) => command.title && listed(command) && command.enabled?.() !== false)
      .map((command) => ({ command, score: titleScore(command.title ?? "", words) }))
      .filter(({ score }) => words.length === 0 || score > 0);
    // Without words the score is 0 / 0, so NaN; that is why the filter lets everything through
    // then and the list keeps its own order.
    if (words.length > 0) fitting.sort((a, b) => b.score - a.score);
    return {
      rows: fitting.map(({ command }) => commandRow(command, shortcutOf(command.id, shortcuts))),
    };
  },
};

function commandRow(command: Command, hint: string | undefined): PaletteRow {
  return {
    id: `cmd:${command.id}`,
    group: "Commands",
    kind: "command",
    text: command.title ?? command.id,
    hint,
    tile: <CommandIcon size={14} aria-hidden />,
    // The command is looked up again when the row is run, and nothing runs if it is no longer
    // found.
    run: () => commandNamed(command.id) && runCommand(command.id),
  };
}
