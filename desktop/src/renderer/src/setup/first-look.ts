/** Opens a new workspace on code worth reading, so that nobody's first view is an empty one. */
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import type { PlanGraph } from "@torvel/contracts/mirror/component-graphs";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { ComponentRef } from "../creator/kinds.ts";
import { useExplorerPlace } from "../navigation/explorer-place.ts";
import { useNavigation } from "../navigation/navigation.ts";
import { focusOpenedComponent } from "../palette/focus-opened.ts";
import { rpcInvoke, rpcInvokeOrNull } from "../rpc/client.ts";
import { useAppState } from "../state/app-state.ts";

/** How many functions are weighed: enough to find a good one, few enough to wait for. */
const MOST_WEIGHED = 120;

/** Makes the workspace the active one and shows it in the code layout. */
export async function openWorkspace(workspace: Workspace): Promise<void> {
  const state = await rpcInvoke("workspaces.setActive", { workspaceId: workspace.id });
  // The same state also comes as an event; taken now, its change of workspace closes no new file.
  useAppState.setState({ state });
  const file = await functionToRead(workspace.id);
  useExplorerPlace.setState({ mode: "browse" });
  useNavigation.getState().navigate({ name: "explorer" });
  if (!file) return;
  useNavigation.getState().openFile(file);
  focusOpenedComponent();
}

async function functionToRead(workspaceId: string): Promise<ComponentRef | null> {
  const tree = (await rpcInvokeOrNull("mirror.tree", { workspaceId })) ?? [];
  const functions = functionsOf(tree).slice(0, MOST_WEIGHED);
  if (functions.length === 0) return null;
  const qnames = functions.map(({ id }) => id);
  const graph = await rpcInvokeOrNull("mirror.planGraph", { workspaceId, qnames, maxNeighbors: 0 });
  const best = graph ? mostConnected(qnames, graph.totals) : undefined;
  return (functions.find(({ id }) => id === best) ?? functions[0])?.ref ?? null;
}

function functionsOf(nodes: readonly TreeNode[]): TreeNode[] {
  return nodes.flatMap((node) =>
    node.kind === "function"
      ? [node]
      : node.kind === "group"
        ? functionsOf(node.children ?? [])
        : [],
  );
}

/** The function that both calls others and is called shows most of what the reader can do. */
export function mostConnected(
  qnames: readonly string[],
  totals: PlanGraph["totals"],
): string | undefined {
  const weight = (qname: string) => {
    const { in: callers, out: callees } = totals[qname] ?? { in: 0, out: 0 };
    return Math.min(callers, callees) * 100 + callers + callees;
  };
  return [...qnames].sort((a, b) => weight(b) - weight(a))[0];
}
