/**
 * The surroundings of the components that a plan touches: who calls them, whose records they change,
 * what hangs on them. A page stands for its snippets.
 */
import type {
  PlanGraph,
  PlanGraphEdge,
  PlanGraphNode,
  PlanGraphNodeAttributes,
} from "@torvel/contracts/mirror/component-graphs";
import type { PlanGraphInput } from "@torvel/contracts/rpc/areas/mirror";
import { definedOnly } from "@torvel/creator-core/ds/records";
import { byCodeUnits } from "@torvel/creator-core/index/ordering";
import { titleOf } from "./component-search.ts";
import {
  attributesOf,
  flagsOf,
  type IndexedComponent,
  type IndexHandle,
  normalizeQname,
  ownName,
} from "./index-handle.ts";

/**
 * Used when the caller sets no limit. It caps neighbors alone; seeds and context come on top of
 * it.
 */
const DEFAULT_NEIGHBORS = 40;

/** The lower, the closer two components belong together. */
const EDGE_RANK: Readonly<Record<string, number>> = {
  calls: 0,
  triggers: 0,
  inserts_form: 1,
  updates_form: 1,
  deletes_form: 1,
  writes_field: 1,
  uses_connection: 2,
  lookup_to: 3,
  report_of: 3,
  report_action: 3,
  page_embeds_report: 3,
  opens: 3,
  reads_form: 4,
  reads_field: 4,
};

/**
 * Also the order of roles in the node list, which sorts by position in this array.
 */
const ROLES: readonly PlanGraphNode["role"][] = ["seed", "context", "neighbor"];

/**
 * The edges around the seeds are read first, because neighbors, totals and the cut all follow from
 * them. A second read then finds the edges among the components that are shown. Without a handle
 * the result is an empty graph with `indexed` false, and not even the requested names are listed
 * as missing.
 */
export function planGraph(
  handle: IndexHandle | null,
  input: Omit<PlanGraphInput, "workspaceId">,
  syncedAt?: string,
): PlanGraph {
  const graph: PlanGraph = {
    indexed: handle !== null,
    ...(syncedAt !== undefined && { syncedAt }),
    nodes: [],
    edges: [],
    missing: [],
    totals: {},
    truncated: false,
    omitted: 0,
  };
  if (!handle) return graph;

  const { seeds, missing } = findSeeds(handle, input.qnames);
  const context = findContext(handle, seeds, input.contextQnames ?? []);
  const isNamed = (qname: string) => seeds.has(qname) || context.has(qname);
  const around = new EdgeReader(handle, isNamed);
  const edges = around.edgesOf([...seeds.values()]);

  // Code may name components that don't exist.
  const candidates = rankCandidates(edges, seeds, isNamed).flatMap((qname) => {
    const row = handle.row(qname);
    // Only an exact match counts: nodes are joined to edges by qname, so a row under another
    // spelling would be a node that its own edge doesn't reach.
    return row?.qname === qname ? [row] : [];
  });
  const live = new Set(candidates.map(({ qname }) => qname));
  for (const seed of seeds.keys()) {
    // Counted over all live candidates, before the cut below, so the totals still tell of
    // neighbors that are left out.
    graph.totals[seed] = countOthers(edges, seed, (qname) => isNamed(qname) || live.has(qname));
  }
  // A negative limit becomes 0, since `slice` would otherwise count it from the end and keep most
  // of the list.
  const neighbors = candidates.slice(0, Math.max(0, input.maxNeighbors ?? DEFAULT_NEIGHBORS));
  const shown = new Map([
    ...seeds,
    ...context,
    ...neighbors.map((row) => [row.qname, row] as const),
  ]);
  // The seeds' edges are known already, so only context and neighbors are read here.
  const closing = around.edgesOf([...shown.values()].filter(({ qname }) => !seeds.has(qname)));
  // An edge met by both reads has the same key; the later entry, from the seeds' read, replaces
  // the other, and their counts are not added up.
  const all = new Map([...closing, ...edges]);

  const roleOf = (qname: string) =>
    seeds.has(qname) ? "seed" : context.has(qname) ? "context" : "neighbor";
  graph.missing = missing;
  // With 55 candidates and the default limit, 40 are shown, 15 are omitted and `truncated` is
  // true.
  graph.omitted = candidates.length - neighbors.length;
  graph.truncated = graph.omitted > 0;
  graph.nodes = [...shown.values()]
    .map((row) => nodeOf(row, roleOf(row.qname)))
    .sort((a, b) => ROLES.indexOf(a.role) - ROLES.indexOf(b.role) || byCodeUnits(a.qname, b.qname));
  graph.edges = [...all.values()]
    .filter(({ from, to }) => shown.has(from) && shown.has(to))
    .sort(
      (a, b) =>
        byCodeUnits(a.from, b.from) || byCodeUnits(a.to, b.to) || byCodeUnits(a.kind, b.kind),
    );
  return graph;
}

type Rows = Map<string, IndexedComponent>;

function findSeeds(
  handle: IndexHandle,
  names: readonly string[],
): { seeds: Rows; missing: string[] } {
  const seeds: Rows = new Map();
  const missing = new Set<string>();
  for (const name of names) {
    const row = handle.row(normalizeQname(name));
    // Keyed by the name in the index, so two spellings of one component give one seed. A missing
    // name is reported just as the caller wrote it, once.
    if (row) seeds.set(row.qname, row);
    else missing.add(name);
  }
  return { seeds, missing: [...missing] };
}

/** What the caller named, and the forms and pages that all these belong to. */
function findContext(handle: IndexHandle, seeds: Rows, names: readonly string[]): Rows {
  const context: Rows = new Map();
  // Returns the row even when it is a seed and so isn't added, which lets the loop below still go
  // on to a field's form.
  const add = (qname: string | null) => {
    const row = qname === null ? null : handle.row(qname);
    if (row && !seeds.has(row.qname)) context.set(row.qname, row);
    return row;
  };
  for (const name of names) {
    const qname = normalizeQname(name);
    const row = add(qname);
    // For a planned `field:Orders.Total` the part before the first dot gives `form:Orders`, which
    // is added if the index has it.
    if (row?.kind === "field") add(row.parentQname);
    // A field that the plan is going to make.
    else if (!row && qname.startsWith("field:")) add(`form:${ownName(qname).split(".", 1)[0]}`);
  }
  for (const { parentQname } of seeds.values()) add(parentQname);
  return context;
}

/** Merged over everything between the same two components. */
type Edges = Map<string, PlanGraphEdge>;

/**
 * Reads edges from the index and lifts those of snippets to their pages. One reader serves both
 * reads of a graph, so a snippet's page is looked up once.
 */
class EdgeReader {
  private readonly handle: IndexHandle;
  private readonly isNamed: (qname: string) => boolean;
  private readonly pageBySnippet = new Map<string, string>();

  constructor(handle: IndexHandle, isNamed: (qname: string) => boolean) {
    this.handle = handle;
    this.isNamed = isNamed;
  }

  /** All edges out of the components and into them. */
  edgesOf(rows: readonly IndexedComponent[]): Edges {
    // `min(line)` skips nulls, so the line is null only when no edge of the group has one.
    const select = `SELECT src_qname AS "from", dst_qname AS "to", kind, min(line) AS line,
      count(*) AS count FROM edges`;
    const leaving = this.handle.stmt(`${select} WHERE src_qname = ? GROUP BY dst_qname, kind`);
    const entering = this.handle.stmt(`${select} WHERE dst_qname = ? GROUP BY src_qname, kind`);
    /** By its ends in the index: an edge between two of the components is met twice. */
    const stored = new Map<string, StoredEdge>();
    const keep = (edges: unknown[]) => {
      // Both queries give the same group for an edge between two of the rows, so overwriting is
      // right where adding would count it twice.
      for (const edge of edges as StoredEdge[]) stored.set(keyOf(edge), edge);
    };
    for (const { qname, kind } of rows) {
      keep(leaving.all(qname));
      keep(entering.all(qname));
      // A page's code use is stored under its snippets, so their outgoing edges are read as well.
      if (kind !== "page") continue;
      for (const snippet of this.handle.children(qname, "page_snippet")) {
        keep(leaving.all(snippet.qname));
      }
    }
    const merged: Edges = new Map();
    for (const edge of stored.values()) this.merge(merged, edge);
    return merged;
  }

  private merge(merged: Edges, { from, to, kind, line, count }: StoredEdge): void {
    const edge = { from: this.ownerOf(from), to: this.ownerOf(to), kind };
    const isFieldUse = kind === "reads_field" || kind === "writes_field";
    // Two snippets of one page that refer to each other end up as one component, and that edge is
    // dropped. Use of a field is kept only if the field is a seed or context, so that fields don't
    // crowd out other neighbors.
    if (edge.from === edge.to || (isFieldUse && !this.isNamed(edge.to))) return;
    const key = keyOf(edge);
    const known = merged.get(key);
    const lines = [line, known?.line].filter((value) => value != null);
    merged.set(key, {
      ...edge,
      ...(lines.length > 0 && { line: Math.min(...lines) }),
      count: count + (known?.count ?? 0),
    });
  }

  private ownerOf(qname: string): string {
    if (!qname.startsWith("snippet:")) return qname;
    let page = this.pageBySnippet.get(qname);
    if (page === undefined) {
      // A snippet without a row or a parent stands for itself.
      page = this.handle.row(qname)?.parentQname ?? qname;
      this.pageBySnippet.set(qname, page);
    }
    return page;
  }
}

interface StoredEdge {
  from: string;
  to: string;
  kind: string;
  line: number | null;
  count: number;
}

/**
 * Used for stored and for merged edges alike; the kind is part of it, so two components can have
 * several edges between them.
 */
function keyOf({ from, to, kind }: Pick<StoredEdge, "from" | "to" | "kind">): string {
  return `${from}\n${to}\n${kind}`;
}

/** Those that touch more of the seeds come first, then those that are closer to them. */
function rankCandidates(edges: Edges, seeds: Rows, isNamed: (qname: string) => boolean): string[] {
  const candidates = new Map<string, { touched: Set<string>; rank: number }>();
  for (const { from, to, kind } of edges.values()) {
    // When both ends are seeds, `other` is a seed too and the next line skips it.
    const [seed, other] = seeds.has(from) ? [from, to] : [to, from];
    if (isNamed(other)) continue;
    const candidate = candidates.get(other) ?? { touched: new Set(), rank: Infinity };
    candidate.touched.add(seed);
    // A kind without a rank counts as 4, like the loosest ones listed.
    candidate.rank = Math.min(candidate.rank, EDGE_RANK[kind] ?? 4);
    candidates.set(other, candidate);
  }
  // A component that reads two seeds (touched 2, rank 4) comes before one that calls a single seed
  // (touched 1, rank 0). Names settle the rest, so the cut is the same each time.
  return [...candidates]
    .sort(
      ([a, one], [b, other]) =>
        other.touched.size - one.touched.size ||
        one.rank - other.rank ||
        byCodeUnits(a.toLowerCase(), b.toLowerCase()),
    )
    .map(([qname]) => qname);
}

function countOthers(
  edges: Edges,
  seed: string,
  isPresent: (qname: string) => boolean,
): { in: number; out: number } {
  // Sets, because one component may have edges of several kinds to the seed and still counts once
  // per direction. One that both calls the seed and is called by it counts in `in` and in `out`.
  const sources = new Set<string>();
  const targets = new Set<string>();
  for (const { from, to } of edges.values()) {
    if (to === seed && isPresent(from)) sources.add(from);
    if (from === seed && isPresent(to)) targets.add(to);
  }
  return { in: sources.size, out: targets.size };
}

function nodeOf(row: IndexedComponent, role: PlanGraphNode["role"]): PlanGraphNode {
  const { qname, kind, displayName, parentQname } = row;
  const attrs = nodeAttributes(row);
  const flags = flagsOf(row);
  // Optional keys are left out when empty instead of being set to undefined.
  return {
    qname,
    kind,
    label: kind === "field" ? ownName(qname) : titleOf(row),
    ...(displayName && { displayName }),
    ...(parentQname && { parentQname }),
    role,
    ...(Object.keys(attrs).length > 0 && { attrs }),
    ...(flags.length > 0 && { flags }),
  };
}

function nodeAttributes(row: IndexedComponent): PlanGraphNodeAttributes {
  const attrs = attributesOf(row);
  // An empty form name is treated like a missing one.
  const form = attrs.form || undefined;
  switch (row.kind) {
    case "workflow": {
      // A workflow may have several events; the node shows the first alone.
      const [first] = attrs.events ?? [];
      const { recordEvent } = attrs;
      return definedOnly({ form, recordEvent, event: first?.event, eventField: first?.field });
    }
    case "schedule": {
      const { start, frequency, timeZone } = attrs;
      const active = !flagsOf(row).includes("inactive");
      return definedOnly({ form, start, frequency, timeZone, active });
    }
    case "report":
      return definedOnly({ form, reportType: attrs.reportKind });
    case "action":
      return definedOnly({ form, executionType: attrs.executionType });
    case "field":
      return definedOnly({ form, fieldType: attrs.type, lookupForm: attrs.lookup?.form });
    case "form":
      return definedOnly({ fieldCount: attrs.fieldCount });
    case "function":
      return definedOnly({
        signature: row.signature ?? undefined,
        returnType: row.returnType ?? undefined,
      });
    default:
      return {};
  }
}
