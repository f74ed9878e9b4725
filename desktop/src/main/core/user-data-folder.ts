/** Where this run keeps its data. */
import { mkdtempSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { isE2E, type Environment } from "./dev-environment-file.ts";

const SWITCH = "--user-data-dir";

export interface UserDataChoice {
  userData: string;
  /** The user named the folder on the command line. */
  bySwitch: boolean;
}

/** An end-to-end run gets a new folder each time. */
export function chooseUserData(options: {
  packaged: boolean;
  environment: Environment;
  /** The command line, without the program. */
  args: readonly string[];
}): UserDataChoice {
  const { args, environment, packaged } = options;
  const named = switchValue(args);
  // A packaged application ignores this variable.
  const explicit = packaged ? undefined : environment["TORVEL_USER_DATA"];
  // The variable wins over the switch for the folder, while bySwitch still tells whether the
  // switch was given.
  if (explicit) return { userData: resolve(explicit), bySwitch: named !== null };
  if (named !== null) return { userData: resolve(named), bySwitch: true };
  if (isE2E(packaged, environment)) {
    // The folder is made right here, so each call leaves a new one behind; call this once in a
    // run.
    return { userData: mkdtempSync(join(tmpdir(), "torvel-e2e-")), bySwitch: false };
  }
  return { userData: defaultFolder(environment), bySwitch: false };
}

function switchValue(args: readonly string[]): string | null {
  const at = args.findIndex((arg) => arg === SWITCH || arg.startsWith(`${SWITCH}=`));
  // Takes both spellings. "--user-data-dir=/x" is cut after 16 characters to "/x"; a bare
  // "--user-data-dir" leaves an empty string, so the next argument counts. Without the switch, at
  // is -1 and args[0] would be picked, which the check below rejects.
  const value = args[at]?.slice(SWITCH.length + 1) || args[at + 1];
  return at >= 0 && value ? value : null;
}

function defaultFolder(environment: Environment): string {
  const home = homedir();
  if (process.platform === "win32") {
    // An empty variable counts as unset here, which ?? would not do.
    return join(environment["APPDATA"] || join(home, "AppData", "Roaming"), "Torvel");
  }
  if (process.platform === "darwin") return join(home, "Library", "Application Support", "Torvel");
  return join(environment["XDG_CONFIG_HOME"] || join(home, ".config"), "Torvel");
}
