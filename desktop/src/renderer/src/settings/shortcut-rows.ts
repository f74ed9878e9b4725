/** What the keyboard settings list: each command that has keys, with those it answers to now. */
import { COMMAND_GROUPS, type Command, type CommandGroup } from "../navigation/commands.ts";

export interface ShortcutRow {
  command: string;
  label: string;
  group: CommandGroup;
  defaultKeys: string;
  /** Empty when the user took them away. */
  keys: string;
  /** The user gave it other keys than it comes with. */
  overridden: boolean;
}

export function shortcutRows(
  defaults: readonly { command: string; keys: string }[],
  overrides: Readonly<Record<string, string>>,
  commandNamed: (id: string) => Pick<Command, "title" | "group"> | undefined,
): ShortcutRow[] {
  const rows = new Map<string, ShortcutRow>();
  for (const { command, keys: defaultKeys } of defaults) {
    if (rows.has(command)) continue;
    const { title, group } = commandNamed(command) ?? {};
    const keys =
      (Object.hasOwn(overrides, command) ? overrides[command] : undefined) ?? defaultKeys;
    rows.set(command, {
      command,
      label: title ?? labelFromId(command),
      group: title && group ? group : "General",
      defaultKeys,
      keys,
      overridden: keys !== defaultKeys,
    });
  }
  return [...rows.values()].sort(
    (a, b) => COMMAND_GROUPS.indexOf(a.group) - COMMAND_GROUPS.indexOf(b.group),
  );
}

/** "ui.closeFile" reads "Close file". */
function labelFromId(command: string): string {
  const words = command
    .replace(/^.*\./, "")
    .replaceAll(/([a-z])([A-Z])/g, "$1 $2")
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
