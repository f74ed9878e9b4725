/*
 * Loads the modules of the commands folder eagerly, so that their commands are registered once
 * installCommands returns.
 */
import { gather } from "../gather.ts";
import { registerCommand, type Command } from "./commands.ts";

/** Registers the commands that always exist. */
export function installCommands(): void {
  const files = import.meta.glob("./commands/*.ts", { eager: true });
  for (const command of gather<Command>(files)) registerCommand(command);
}
