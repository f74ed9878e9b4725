/** The callers or callees of a component, and theirs, as rows. */
import type { CallGraph } from "@torvel/contracts/mirror/component-graphs";
import type { ComponentKind } from "../creator/kinds.ts";

export type CallDirection = "callers" | "callees";

export interface CallTreeRow {
  qname: string;
  label: string;
  kind: ComponentKind;
  /** 1 for the direct neighbours. */
  depth: number;
  line: number | undefined;
  /** It stands further up already, with its own neighbours. */
  repeat: boolean;
}

/**
 * Edges of other kinds are left out of the tree.
 */
const CALLING_EDGES: ReadonlySet<string> = new Set(["calls", "triggers", "report_action"]);
const KIND_ORDER: readonly ComponentKind[] = [
  "function",
  "workflow",
  "action",
  "schedule",
  "batch",
  "page",
  "page_snippet",
  "report",
  "approval",
  "blueprint",
];

/**
 * Goes depth first, so the rows below a component are its own neighbours. If A calls B and C, and
 * B calls C, the callees of A are B at depth 1, C at depth 2, then C at depth 1 as a repeat. A
 * `maxDepth` of 1 gives the direct neighbours only.
 */
export function flattenCallTree(
  graph: Pick<CallGraph, "root" | "nodes" | "edges">,
  direction: CallDirection,
  maxDepth: number,
): CallTreeRow[] {
  const neighbours = neighboursOf(graph, direction);
  // The root has no row but counts as listed, so a call back to it is a repeat and is not
  // followed.
  const listed = new Set([graph.root]);
  const rows: CallTreeRow[] = [];
  const walk = (qname: string, depth: number) => {
    if (depth > maxDepth) return;
    for (const neighbour of neighbours.get(qname) ?? []) {
      const repeat = listed.has(neighbour.qname);
      rows.push({ ...neighbour, depth, repeat });
      if (repeat) continue;
      // Must happen before going down: in a cycle, the walk would otherwise meet the same
      // component again and follow it until `maxDepth`.
      listed.add(neighbour.qname);
      walk(neighbour.qname, depth + 1);
    }
  };
  walk(graph.root, 1);
  return rows;
}

type Neighbour = Omit<CallTreeRow, "depth" | "repeat">;

function neighboursOf(
  { nodes, edges }: Pick<CallGraph, "nodes" | "edges">,
  direction: CallDirection,
): Map<string, Neighbour[]> {
  const nodeByQname = new Map(nodes.map((node) => [node.qname, node]));
  const found = new Map<string, Map<string, Neighbour>>();
  for (const { from, to, kind, line } of edges) {
    if (!CALLING_EDGES.has(kind)) continue;
    // An edge from X to Y files X under Y for callers, and Y under X for callees.
    const [centre, qname] = direction === "callers" ? [to, from] : [from, to];
    const around = found.get(centre) ?? new Map<string, Neighbour>();
    found.set(centre, around);
    // The first edge between two components wins, and with it its line; further calls add no row.
    if (around.has(qname)) continue;
    const node = nodeByQname.get(qname);
    // An edge may name a component that is not among the nodes. Its label is then the name without
    // its prefix, `fn:Orders.sync` becoming `Orders.sync`, and it counts as a function.
    const label = node?.label ?? qname.replace(/^[a-z]+:/, "");
    around.set(qname, { qname, label, kind: node?.kind ?? "function", line });
  }
  return new Map(
    Array.from(found, ([centre, around]) => [centre, [...around.values()].sort(byKindAndLabel)]),
  );
}

function byKindAndLabel(a: Neighbour, b: Neighbour): number {
  return rankOf(a.kind) - rankOf(b.kind) || a.label.localeCompare(b.label);
}

function rankOf(kind: ComponentKind): number {
  const rank = KIND_ORDER.indexOf(kind);
  // `indexOf` gives -1 for a kind that is not listed, which would sort it first; the length of the
  // list puts it last.
  return rank < 0 ? KIND_ORDER.length : rank;
}
