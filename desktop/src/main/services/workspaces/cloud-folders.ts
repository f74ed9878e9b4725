/** Recognises folders that a cloud drive's client copies to other computers. */
import { homedir } from "node:os";
import { absoluteUserPath } from "./user-paths.ts";

export type CloudProvider = "icloud" | "dropbox" | "onedrive" | "google-drive";

export const CLOUD_LABEL: Record<CloudProvider, string> = {
  icloud: "iCloud Drive",
  dropbox: "Dropbox",
  onedrive: "OneDrive",
  "google-drive": "Google Drive",
};

/** macOS keeps the drives of all providers in one folder, each named after its provider. */
const CLOUD_STORAGE_NAMES: [string, CloudProvider][] = [
  ["icloud", "icloud"],
  ["dropbox", "dropbox"],
  ["onedrive", "onedrive"],
  ["googledrive", "google-drive"],
];

/** Names that the providers' clients give their folders, wherever these lie. */
const FOLDER_NAMES: [RegExp, CloudProvider][] = [
  [/^dropbox(?: \(.+\))?$/, "dropbox"],
  [/^onedrive(?: - .+)?$/, "onedrive"],
  [/^(?:google|my) drive$/, "google-drive"],
];

export function cloudSyncedProvider(path: string): CloudProvider | null {
  const folders = segmentsOf(absoluteUserPath(path));
  const home = segmentsOf(homedir());
  const inHome = home.every((name, at) => folders[at] === name) ? folders.slice(home.length) : [];

  if (inHome[0] === "library" && inHome[1] === "mobile documents") return "icloud";
  if (inHome[0] === "library" && inHome[1] === "cloudstorage") {
    const drive = inHome[2] ?? "";
    const known = CLOUD_STORAGE_NAMES.find(([prefix]) => drive.startsWith(prefix));
    if (known) return known[1];
  }
  for (const [pattern, provider] of FOLDER_NAMES) {
    if (folders.some((name) => pattern.test(name))) return provider;
  }
  return folders[0] === "volumes" && folders[1]?.startsWith("googledrive") ? "google-drive" : null;
}

function segmentsOf(path: string): string[] {
  return path
    .toLowerCase()
    .split(/[\\/]/)
    .filter((name) => name !== "");
}
