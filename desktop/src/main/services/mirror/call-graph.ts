/*
 * Walks the index's edges breadth-first from one component, so that near neighbours are drawn
 * before far ones. Each level reads the edges of the current frontier, adds components not seen
 * before as nodes and makes them the next frontier. The seen set ends cycles, and a node limit
 * bounds the result and marks it as truncated. Without an index the graph holds just the
 * normalised root name, with no nodes.
 */
import type { CallGraph } from "@torvel/contracts/mirror/component-graphs";
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import { parseQname } from "@torvel/creator-core/components/qualified-names";
import { titleOf } from "./component-search.ts";
import { type IndexHandle, normalizeQname, ownName } from "./index-handle.ts";

export type CallDirection = "callers" | "callees" | "both";

const MAX_NODES = 60;
const MAX_DEPTH = 3;

interface CallEdge {
  from: string;
  to: string;
  kind: string;
  line: number | null;
}

/** Who calls a component and what it calls, level by level. Takes a function's bare name, too. */
export function callGraph(
  handle: IndexHandle | null,
  name: string,
  direction: CallDirection = "both",
  depth = 1,
): CallGraph {
  // The index gives the name as it is stored; an unknown name is still used as root and gets a
  // node.
  const root = handle?.row(normalizeQname(name))?.qname ?? normalizeQname(name);
  const graph: CallGraph = { root, nodes: [], edges: [], truncated: false };
  if (!handle) return graph;
  const edges = `SELECT src_qname AS "from", dst_qname AS "to", kind, line FROM edges
    WHERE kind IN ('calls', 'triggers') AND`;
  // The fixed order makes the cut at the node limit come out the same for the same index.
  const leaving = handle.stmt(`${edges} src_qname = ? ORDER BY dst_qname, line`);
  const entering = handle.stmt(`${edges} dst_qname = ? ORDER BY src_qname, line`);

  graph.nodes.push(nodeOf(handle, root));
  const seen = new Set([root]);
  const drawn = new Set<string>();
  let frontier = [root];
  for (let level = Math.min(Math.max(depth, 1), MAX_DEPTH); level > 0; level--) {
    const next: string[] = [];
    for (const qname of frontier) {
      const found = [
        ...(direction === "callers" ? [] : leaving.all(qname)),
        ...(direction === "callees" ? [] : entering.all(qname)),
      ] as CallEdge[];
      for (const { from, to, kind, line } of found) {
        const other = from === qname ? to : from;
        if (!seen.has(other)) {
          // The loop goes on after the limit, because later edges may join two components that are
          // already drawn.
          if (graph.nodes.length === MAX_NODES) {
            graph.truncated = true;
            continue;
          }
          seen.add(other);
          graph.nodes.push(nodeOf(handle, other));
          next.push(other);
        }
        // One edge is drawn for each ordered pair, with the kind and line met first. The same edge
        // turns up again when its other end is expanded; A to B and B to A stay two edges.
        const key = `${from}\n${to}`;
        if (drawn.has(key)) continue;
        drawn.add(key);
        graph.edges.push({ from, to, kind, ...(line && { line }) });
      }
    }
    frontier = next;
  }
  return graph;
}

/** A called function may not exist. */
function nodeOf(
  handle: IndexHandle,
  qname: string,
): { qname: string; kind: ComponentKind; label: string } {
  const row = handle.row(qname);
  if (row) return { qname, kind: row.kind, label: titleOf(row) };
  return { qname, kind: parseQname(qname)?.kind ?? "function", label: ownName(qname) };
}
