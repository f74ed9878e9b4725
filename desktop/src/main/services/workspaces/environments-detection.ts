/**
 * Asks Creator whether an application has environments. Only a yes counts: to take "unknown" for a
 * no would let changes go straight to the application's users.
 */
import type { EventTopics } from "@torvel/contracts/event-topics";
import { environmentsUnanswered } from "@torvel/contracts/workspaces/workspace-record";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import type { WorkspaceRecords } from "./workspace-records.ts";

export function createEnvironmentsDetection(
  { services, log }: Pick<ServiceContext, "services" | "log">,
  { store, save }: WorkspaceRecords,
) {
  /** Workspaces, each with the connection through which it was asked about. */
  const asked = new Set<string>();

  function unanswered(workspaceId: string) {
    const workspace = store.get(workspaceId);
    return workspace && environmentsUnanswered(workspace) ? workspace : null;
  }

  async function ask(workspaceId: string): Promise<void> {
    const mcp = services.find("mcp");
    if (!mcp || !unanswered(workspaceId)) return;
    const signal = await mcp.environmentSignal(workspaceId).catch(() => "unknown");
    // The user may have answered meanwhile.
    const workspace = unanswered(workspaceId);
    if (signal !== "yes" || !workspace) return;
    await save({
      ...workspace,
      environmentsSource: "zoho",
      environmentsEnabled: true,
      environment: "development",
    });
  }

  function detect(workspaceId: string): void {
    ask(workspaceId).catch((error: unknown) => {
      log.warn("environments not detected", { workspaceId, message: messageOf(error) });
    });
  }

  /** A new connection may know the answer that the last one didn't. */
  function onMcpStatus(statuses: EventTopics["mcp.status"]): void {
    for (const { accountId, state, connectedAt = "" } of statuses) {
      if (state !== "connected") continue;
      for (const workspace of store.all()) {
        const { id, source } = workspace;
        if (source.kind !== "live" || source.accountId !== accountId) continue;
        const question = `${id}|${connectedAt}`;
        if (!environmentsUnanswered(workspace) || asked.has(question)) continue;
        asked.add(question);
        detect(id);
      }
    }
  }

  return { detect, onMcpStatus };
}
