/*
 * Works out where Torvel keeps its data on disk and makes the private folders among these places.
 * The paths follow from the user-data folder and a few options, and the same call that returns
 * them has already made the folders.
 */
import { mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { devEnvFileIn } from "./dev-environment-file.ts";

export interface AppPaths {
  userData: string;
  appDb: string;
  logs: string;
  tmp: string;
  attachments: string;
  workspacesRoot: string;
  businessesRoot: string;
  devEnvFile: string | null;
}

export interface PathOptions {
  e2e?: boolean;
  /** Null or absent: the usual place. */
  workspacesRoot?: string | null;
  /** Null: this run has none. */
  devEnvFile?: string | null;
}

/** Makes the folders inside the user-data folder; the workspaces are their owner's to make. */
export function resolvePaths(userData: string, options: PathOptions = {}): AppPaths {
  const tmp = join(userData, "tmp");
  const workspacesRoot =
    options.workspacesRoot ??
    (options.e2e ? join(userData, "workspaces") : join(homedir(), "Torvel", "apps"));
  // The businesses folder sits beside the workspaces: ~/Torvel/apps gives ~/Torvel/businesses. For
  // `devEnvFile`, undefined means look in the home folder, while null is kept as null.
  const paths: AppPaths = {
    userData,
    appDb: join(userData, "torvel.db"),
    logs: join(userData, "logs"),
    tmp,
    attachments: join(tmp, "attachments"),
    workspacesRoot,
    businessesRoot: join(dirname(workspacesRoot), "businesses"),
    devEnvFile: options.devEnvFile === undefined ? devEnvFileIn(homedir()) : options.devEnvFile,
  };
  // With `recursive`, a folder that exists is no error, but it also keeps the mode it had.
  for (const folder of [paths.userData, paths.logs, paths.tmp, paths.attachments]) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }
  return paths;
}
