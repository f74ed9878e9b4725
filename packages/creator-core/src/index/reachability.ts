/** Which components something starts, and over which way: a walk of the graph from its entry points. */
import { byCodeUnits } from "./ordering.ts";

export { collectEntryPoints, type EntryPoint, type EntryPoints } from "./entry-points.ts";

/** The rules by which a component counts as alive. Goes up when they change. */
export const LIVENESS_RULES_VERSION = 1;

/** One component starts, opens or uses the other as a whole. */
export const FORWARD_EDGE_KINDS = [
  "triggers",
  "calls",
  "opens",
  "page_embeds_report",
  "report_of",
  "report_action",
  "lookup_to",
  "reads_form",
  "inserts_form",
  "updates_form",
  "deletes_form",
] as const;

export interface GraphEdge {
  src: string;
  dst: string;
  kind: string;
}

export interface ReachNode {
  reachable: boolean;
  /** Steps from the nearest root. */
  depth?: number;
  /** The component one step nearer to the root, and the kind of that step. */
  via?: string;
  viaKind?: string;
  root?: string;
  /** Distinct components that lead here. */
  callers: number;
  liveCallers: number;
}

export interface ReachabilityInput {
  nodes: Iterable<string>;
  edges: Iterable<GraphEdge>;
  roots: Iterable<string>;
  /** The kinds of edge to follow. */
  kinds?: readonly string[];
}

/** Every node by its qualified name, in order. Equal graphs give equal ways. */
export function computeReachability({
  nodes,
  edges,
  roots,
  kinds = FORWARD_EDGE_KINDS,
}: ReachabilityInput): Map<string, ReachNode> {
  const sortedRoots = [...new Set(roots)].sort(byCodeUnits);
  const reach = new Map<string, ReachNode>();
  for (const qname of [...new Set([...nodes, ...sortedRoots])].sort(byCodeUnits)) {
    reach.set(qname, { reachable: false, callers: 0, liveCallers: 0 });
  }

  const followed = new Set(kinds);
  const targets = new Map<string, GraphEdge[]>();
  const callers = new Map<string, Set<string>>();
  for (const edge of edges) {
    const { src, dst, kind } = edge;
    if (!followed.has(kind) || src === dst || !reach.has(src) || !reach.has(dst)) continue;
    const leaving = targets.get(src);
    if (leaving) leaving.push(edge);
    else targets.set(src, [edge]);
    const entering = callers.get(dst);
    if (entering) entering.add(src);
    else callers.set(dst, new Set([src]));
  }

  for (const root of sortedRoots) {
    Object.assign(reach.get(root)!, { reachable: true, depth: 0, root });
  }
  const queue = [...sortedRoots];
  // The list grows while it is walked.
  for (const qname of queue) {
    const { depth = 0, root = qname } = reach.get(qname)!;
    const leaving = targets.get(qname) ?? [];
    leaving.sort((a, b) => byCodeUnits(a.dst, b.dst) || byCodeUnits(a.kind, b.kind));
    for (const { dst, kind } of leaving) {
      const node = reach.get(dst)!;
      if (node.reachable) continue;
      Object.assign(node, { reachable: true, depth: depth + 1, via: qname, viaKind: kind, root });
      queue.push(dst);
    }
  }

  for (const [qname, sources] of callers) {
    const node = reach.get(qname)!;
    node.callers = sources.size;
    for (const source of sources) if (reach.get(source)!.reachable) node.liveCallers++;
  }
  return reach;
}

export interface ComponentLink {
  kind: "form" | "report" | "page";
  linkName: string;
  /** Of its first occurrence, counted from 1. */
  line: number;
}

const LINK = /#(form|report|view|page):(\w+)/gi;

/** The places that a script or a page's markup leads to, such as `#Report:All_Orders`. */
export function extractComponentLinks(code: string): ComponentLink[] {
  const links = new Map<string, ComponentLink>();
  let line = 1;
  let counted = 0;
  for (const { index, 1: word = "", 2: linkName = "" } of code.matchAll(LINK)) {
    line += code.slice(counted, index).match(/\r\n?|\n/g)?.length ?? 0;
    counted = index;
    const lower = word.toLowerCase();
    const kind = lower === "form" || lower === "page" ? lower : "report";
    const key = `${kind}:${linkName}`;
    if (!links.has(key)) links.set(key, { kind, linkName, line });
  }
  return [...links.values()];
}
