/**
 * Everything the window can do, by name: menus, shortcuts, the palette and the main process run commands
 * from here. The folder `commands` holds those that always exist; a screen adds its own while it is
 * shown.
 */
import type { KeyDefault } from "./chords.ts";

/** The headings under which the palette and the keyboard settings list commands, in this order. */
export const COMMAND_GROUPS = ["General", "Go to", "View", "Code", "Application"] as const;
export type CommandGroup = (typeof COMMAND_GROUPS)[number];

export interface Command {
  /** Such as `ui.openSettings`. */
  id: string;
  order: number;
  /** What people read; a command without a title is only run by others. */
  title?: string;
  group?: CommandGroup;
  /** Its default shortcuts; the first one is shown beside its buttons. */
  keys?: readonly (string | Omit<KeyDefault, "command">)[];
  enabled?: () => boolean;
  run: (args?: unknown) => unknown;
}

const commands = new Map<string, Command>();

/** Answers the function that takes the command away again. */
export function registerCommand(command: Command): () => void {
  const before = commands.get(command.id);
  commands.set(command.id, command);
  return () => {
    if (commands.get(command.id) !== command) return;
    if (before) commands.set(command.id, before);
    else commands.delete(command.id);
  };
}

export function commandNamed(id: string): Command | undefined {
  return commands.get(id);
}

export function listCommands(): Command[] {
  return [...commands.values()].sort((a, b) => a.order - b.order);
}

/** A missing command does nothing. */
export function runCommand(id: string, args?: unknown): void {
  commands.get(id)?.run(args);
}

export function defaultKeys(): KeyDefault[] {
  return listCommands().flatMap(({ id, keys = [] }) =>
    keys.map((each) => ({ command: id, ...(typeof each === "string" ? { keys: each } : each) })),
  );
}

/** One field of a command's arguments, when it is text. */
export function textArgument(args: unknown, name: string): string | undefined {
  const value = typeof args === "object" && args !== null ? Reflect.get(args, name) : undefined;
  return typeof value === "string" ? value : undefined;
}
