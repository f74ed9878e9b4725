/*
 * Checks the parameters of the calls that manage workspaces and types what they answer. The merged
 * vocabulary in rpc-param-schemas.ts spreads the record in, so its keys are the method names
 * themselves. An update carries a patch whose schema and type have a single source. Both creating
 * and updating lean on shared schemas for the app and the features folder.
 */
import * as v from "valibot";
import type { AppState } from "../../app-state.ts";
import { creatorAppRefParam } from "../../creator/app-ref.ts";
import type { Workspace } from "../../workspaces/workspace-record.ts";
import { id, noParams } from "../shared/building-blocks.ts";
import { featuresFolderParam } from "../shared/features-folder.ts";
import { workspaceSourceParam } from "../shared/workspace-source.ts";

/**
 * The constant's name doubles as the key in the shorthand `{ workspaceId }`, so renaming it would
 * rename the parameter that callers send.
 */
const workspaceId = id;

/** What a user may change of a workspace; a field left out stays as it is. */
const workspacePatchParam = v.object({
  displayName: v.optional(v.pipe(v.string(), v.regex(/\S/, "must not be blank"))),
  transport: v.optional(v.picklist(["electron", "extension"])),
  environmentsEnabled: v.optional(v.boolean()),
  featuresFolder: v.optional(featuresFolderParam),
  app: v.optional(creatorAppRefParam),
});
export type WorkspacePatch = v.InferOutput<typeof workspacePatchParam>;

/**
 * Removal has no default for `deleteFiles`: the caller must decide. In `setContextFolder`, `path`
 * may be null but not left out. An empty patch passes, and keys that the patch schema doesn't name
 * are dropped from it.
 */
export const workspacesParams = {
  "workspaces.checkFolder": v.object({ path: v.string() }),
  "workspaces.connectLive": v.object({ workspaceId, accountId: id }),
  "workspaces.create": v.object({ source: workspaceSourceParam }),
  "workspaces.get": v.object({ workspaceId }),
  "workspaces.list": noParams,
  "workspaces.remove": v.object({ workspaceId, deleteFiles: v.boolean() }),
  "workspaces.revealFolder": v.object({ workspaceId }),
  "workspaces.setActive": v.object({ workspaceId }),
  "workspaces.setContextFolder": v.object({ workspaceId, path: v.nullable(v.string()) }),
  "workspaces.update": v.object({ workspaceId, patch: workspacePatchParam }),
};

export interface FolderCheck {
  /** The service that syncs the folder to a cloud drive. */
  cloudProvider: string | null;
  exists: boolean;
  writable: boolean;
}

/** What each method answers; one that is not named here answers `unknown`. */
export interface WorkspacesResults {
  "workspaces.checkFolder": FolderCheck;
  "workspaces.connectLive": Workspace;
  "workspaces.create": Workspace;
  "workspaces.get": Workspace;
  "workspaces.list": Workspace[];
  "workspaces.remove": void;
  "workspaces.revealFolder": void;
  "workspaces.setActive": AppState;
  "workspaces.setContextFolder": Workspace;
  "workspaces.update": Workspace;
}
