/** A workspace: one Creator application that Torvel works on, with its own folder. */
import type { AppRef } from "../creator/app-ref.ts";
import type { ShipTarget } from "../creator/environments.ts";
import type { IndexStats } from "../mirror/index-stats.ts";
import type { FeaturesFolder } from "../rpc/shared/features-folder.ts";

export type WorkspaceSource =
  | { kind: "live"; accountId: string }
  /** `path` is empty when a project file made the workspace without an export. */
  | { kind: "ds-file"; path: string; importedAt: string }
  | { kind: "demo" };

/** Hidden signed-in views, the paired browser extension, or the demo's Creator in memory. */
export type Transport = "electron" | "extension" | "fixture";

export interface LastSync {
  /** ISO-8601, UTC. */
  at: string;
  runId: string;
  /** Of the export that was pulled, in lower-case hexadecimal. */
  dsSha256: string;
  /** The time stamp that Creator wrote into the export. */
  generatedOn?: string;
}

export interface Workspace {
  /** `ws_` and 12 hexadecimal digits. */
  id: string;
  app: AppRef;
  displayName: string;
  source: WorkspaceSource;
  /** Null for a workspace that lives from export files. */
  transport: Transport | null;
  /** Where changes go by default. */
  environment: ShipTarget;
  environmentsEnabled: boolean;
  /** Who settled whether the application has environments. */
  environmentsSource: "unknown" | "user" | "zoho";
  featuresFolder: FeaturesFolder;
  /** Absolute, and unique among workspaces. */
  rootPath: string;
  createdAt: string;
  /** The last successful pull. */
  lastSync: LastSync | null;
  stats: IndexStats | null;
  /** A project folder of the user's, linked as context. */
  contextFolder: string | null;
  /** The user's choice; absent while none was made. */
  pushOnSave?: boolean;
}

/** The whole record. The additions are bookkeeping and never leave the main process. */
export interface StoredWorkspace extends Workspace {
  /** Nobody gave the display name, so each pull keeps it current. */
  displayNameAuto: boolean;
  /** The mirror folder may hold files that its last commit does not. */
  needsFullStage: boolean;
}

/** Stands for the owner of an export file that nobody has named yet. */
export const PROVISIONAL_OWNER = "unconfirmed";

/** Until somebody says whether a live application has environments, its changes stay guided. */
export function environmentsUnanswered(
  workspace: Pick<Workspace, "source" | "environmentsSource">,
): boolean {
  return workspace.source.kind === "live" && workspace.environmentsSource === "unknown";
}

/** Owners and link names mean the same in any letter case. */
export function sameApp(a: AppRef, b: AppRef): boolean {
  return (
    a.dc === b.dc &&
    a.owner.toLowerCase() === b.owner.toLowerCase() &&
    a.app.toLowerCase() === b.app.toLowerCase()
  );
}
