/** What others ask of the workspaces. */
import type { StoredWorkspace, Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { WorkspacePaths } from "./workspace-folder.ts";

export interface WorkspacesService {
  list(): Workspace[];
  get(id: string): Workspace | null;
  /** Fails with `not_found`, as the operations below do. */
  require(id: string): Workspace;
  active(): Workspace | null;
  paths(id: string): WorkspacePaths;
  /** With the bookkeeping. */
  stored(id: string): StoredWorkspace;
  save(workspace: StoredWorkspace): Promise<Workspace>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    workspaces: WorkspacesService;
  }
}
