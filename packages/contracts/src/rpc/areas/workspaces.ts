import type { Workspace } from "../../workspaces/workspace-record.ts";
import { unsettledParams } from "../shared/building-blocks.ts";

export const workspacesParams = {
  "workspaces.checkFolder": unsettledParams,
  "workspaces.connectLive": unsettledParams,
  "workspaces.create": unsettledParams,
  "workspaces.get": unsettledParams,
  "workspaces.list": unsettledParams,
  "workspaces.remove": unsettledParams,
  "workspaces.revealFolder": unsettledParams,
  "workspaces.setActive": unsettledParams,
  "workspaces.setContextFolder": unsettledParams,
  "workspaces.update": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface WorkspacesResults {
  "workspaces.list": Workspace[];
}
