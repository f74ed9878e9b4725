import { environmentsUnanswered } from "@torvel/contracts/workspaces/workspace-record";
import type { ServiceContext } from "../../core/service-context.ts";
import type { WorkspaceRecords } from "./workspace-records.ts";

/**
 * Asks Creator whether an application has environments. Only a yes counts: to take "unknown" for a
 * no would let changes go straight to the application's users.
 */
export async function detectEnvironments(
  { services }: Pick<ServiceContext, "services">,
  { store, save }: WorkspaceRecords,
  workspaceId: string,
): Promise<void> {
  const unanswered = () => {
    const workspace = store.get(workspaceId);
    return workspace && environmentsUnanswered(workspace) ? workspace : null;
  };
  const mcp = services.find("mcp");
  if (!mcp || !unanswered()) return;
  const signal = await mcp.environmentSignal(workspaceId).catch(() => "unknown");
  // The user may have answered meanwhile.
  const workspace = unanswered();
  if (signal !== "yes" || !workspace) return;
  await save({
    ...workspace,
    environmentsSource: "zoho",
    environmentsEnabled: true,
    environment: "development",
  });
}
