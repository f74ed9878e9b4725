/**
 * A workspace's folder: where everything lies in it, and the file that tells whose folder it is.
 * It is a git repository that holds the mirror and the features; the rest is derived or local.
 */
import { constants } from "node:fs";
import { chmod, mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { AppRef } from "@torvel/contracts/creator/app-ref";
import { isJsonObject } from "@torvel/contracts/json-object";
import type { FeaturesFolder } from "@torvel/contracts/rpc/shared/features-folder";
import type { Workspace, WorkspaceSource } from "@torvel/contracts/workspaces/workspace-record";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import { initRepo } from "@torvel/creator-core/history/repository";
import { absoluteUserPath } from "./user-paths.ts";

export const PRIVATE_DIR_MODE = 0o700;

export const GITIGNORE = `# Torvel workspace — derived and local state (the mirror and features are tracked)
.torvel/index.sqlite*
.torvel/snapshots/
.torvel/tmp/
.torvel/edits/recovery/
.torvel/model.json
.torvel/workspace.json
.torvel/pull-log.jsonl
.torvel/github/
.DS_Store
`;

export interface WorkspacePaths {
  root: string;
  mirror: string;
  features: string;
  dotTorvel: string;
  indexDb: string;
}

export function workspacePaths(root: string, featuresFolder: FeaturesFolder): WorkspacePaths {
  return {
    root,
    mirror: join(root, "mirror"),
    features:
      featuresFolder.mode === "linked"
        ? absoluteUserPath(featuresFolder.path)
        : join(root, "features"),
    dotTorvel: join(root, ".torvel"),
    indexDb: join(root, ".torvel", "index.sqlite"),
  };
}

export function folderNameFor({ dc, owner, app }: AppRef): string {
  return [dc, owner, app].map(safeFolderPart).join("__");
}

function safeFolderPart(text: string): string {
  return text.replace(/[^A-Za-z0-9._-]+/g, "_").replace(/^\.+/, "_") || "_";
}

/** Makes what is missing of the folder and its repository: a user may have deleted it. */
export async function ensureFolder({
  rootPath,
  featuresFolder,
}: Pick<Workspace, "rootPath" | "featuresFolder">): Promise<void> {
  await ensureLayout(rootPath, featuresFolder.mode === "inside");
  await initRepo(rootPath);
}

/** Makes what is missing, and leaves the user's own lines of `.gitignore` alone. */
export async function ensureLayout(root: string, featuresInside: boolean): Promise<void> {
  await makePrivate(root);
  await mkdir(join(root, "mirror"), { recursive: true });
  await makePrivate(join(root, ".torvel"));
  await mkdir(join(root, ".torvel", "snapshots"), { recursive: true, mode: PRIVATE_DIR_MODE });
  await mkdir(join(root, ".torvel", "tmp"), { recursive: true });
  if (featuresInside) await mkdir(join(root, "features"), { recursive: true });
  await ensureIgnored(join(root, ".gitignore"));
}

async function makePrivate(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true, mode: PRIVATE_DIR_MODE });
  // It may have been there with another mode, on a disk that knows none.
  await chmod(folder, PRIVATE_DIR_MODE).catch(() => {});
}

async function ensureIgnored(path: string): Promise<void> {
  // Git reads no `.gitignore` through a link either, and what it leads to may be private.
  const flag = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0);
  const current = await readFile(path, { encoding: "utf8", flag }).catch(
    (error: NodeJS.ErrnoException) => {
      if (error.code === "ENOENT" || error.code === "ELOOP") return "";
      throw error;
    },
  );
  if (current === "") return atomicWriteFile(path, GITIGNORE);
  const present = new Set(current.split(/\r?\n/));
  const missing = GITIGNORE.split("\n").filter(
    (line) => line !== "" && !line.startsWith("#") && !present.has(line),
  );
  if (missing.length === 0) return;
  const separator = current.endsWith("\n") ? "" : "\n";
  await atomicWriteFile(path, `${current}${separator}${missing.join("\n")}\n`);
}

/**
 * Tells a folder's workspace without the database. The path of an export and the account stay out:
 * the folder may be copied to others.
 */
export function workspaceJson(workspace: Workspace, parserVersion: string | null): string {
  const { id, app, displayName, source, lastSync } = workspace;
  const record = {
    id,
    app: { dc: app.dc, owner: app.owner, app: app.app },
    displayName,
    source: withoutPrivateParts(source),
    environment: workspace.environment,
    environmentsEnabled: workspace.environmentsEnabled,
    environmentsSource: workspace.environmentsSource,
    parserVersion,
    lastPull: lastSync && {
      at: lastSync.at,
      dsSha256: lastSync.dsSha256,
      generatedOn: lastSync.generatedOn ?? null,
    },
  };
  return `${JSON.stringify(record, null, 2)}\n`;
}

function withoutPrivateParts(source: WorkspaceSource): object {
  return source.kind === "ds-file"
    ? { kind: source.kind, importedAt: source.importedAt }
    : { kind: source.kind };
}

export function identityFile(root: string): string {
  return join(root, ".torvel", "workspace.json");
}

/** Null for a folder that names no workspace. */
export async function readWorkspaceJson(root: string): Promise<Record<string, unknown> | null> {
  try {
    const record: unknown = JSON.parse(await readFile(identityFile(root), "utf8"));
    return isJsonObject(record) ? record : null;
  } catch {
    return null;
  }
}
