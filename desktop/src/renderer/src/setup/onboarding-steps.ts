/** Where the setup goes on after a restart. */
import type { AppState } from "@torvel/contracts/app-state";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { rpcInvokeOrNull } from "../rpc/client.ts";

type StoredStep = AppState["onboarding"]["step"];
export type SetupStep = "connect" | "finished";

/** With a workspace there is nothing left to ask; whatever else was stored begins at the beginning. */
export function normaliseOnboardingStep(stored: StoredStep, hasWorkspace: boolean): SetupStep {
  return hasWorkspace && stored !== "connect" ? "finished" : "connect";
}

/**
 * The workspace that an interrupted setup had already filled. A failed read counts as none, and so does
 * an import that broke off.
 */
export async function workspaceOfSetup(activeId: string | null): Promise<Workspace | null> {
  const found =
    activeId === null
      ? await onlyWorkspace()
      : await rpcInvokeOrNull("workspaces.get", { workspaceId: activeId });
  return found?.lastSync ? found : null;
}

async function onlyWorkspace(): Promise<Workspace | null> {
  const workspaces = await rpcInvokeOrNull("workspaces.list");
  return (workspaces?.length === 1 && workspaces[0]) || null;
}
