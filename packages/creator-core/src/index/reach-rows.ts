/** Which components something starts, stored for all who ask: worked out anew after each write. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { AppModel } from "../model/app-model.ts";
import { byCodeUnits } from "./ordering.ts";
import {
  computeReachability,
  type EntryPoint,
  type EntryPoints,
  FORWARD_EDGE_KINDS,
  type GraphEdge,
  LIVENESS_RULES_VERSION,
} from "./reachability.ts";
import { getMeta, INDEX_WRITER_VERSION, type IndexDatabase, setMeta } from "./schema.ts";

/**
 * Limits the stored names, not the count: with 250 distinct gaps `gapCount` is 250 while `gaps`
 * holds the first 200.
 */
const GAP_CAP = 200;

export interface ReachSummary {
  writerVersion: number;
  rulesVersion: number;
  uiSource: EntryPoints["uiSource"];
  /** Enabled entry points by their kind. */
  roots: Record<string, number>;
  /** Functions. */
  reachable: number;
  unreachable: number;
  /**
   * Roots that are switched off. They are left out of `roots` above and start no walk.
   */
  disabledRoots: number;
  /** Components whose code couldn't be read for references; `gaps` names the first of them. */
  gapCount: number;
  gaps: string[];
}

interface ReachComponent {
  qname: string;
  kind: ComponentKind;
  parent: string | null;
}

/** A row of `EDGES_SQL`. Take them one by one: there may be hundreds of thousands. */
type StoredEdge = [src: string, dst: string, kind: string];

const COMPONENTS_SQL = `SELECT qname, kind, parent_qname AS parent FROM components
  WHERE deleted_at IS NULL`;
/**
 * Rows are read raw, as arrays, so the column order here must match `StoredEdge`. The kinds stand
 * in the SQL text itself, so none may contain a quote.
 */
const EDGES_SQL = `SELECT src_qname, dst_qname, kind FROM edges
  WHERE kind IN (${FORWARD_EDGE_KINDS.map((kind) => `'${kind}'`).join(", ")})`;

/** What runs without anybody opening it. */
export const CODE_ROOTS: Partial<Record<ComponentKind, string>> = {
  workflow: "workflow",
  schedule: "schedule",
  approval: "process",
  blueprint: "process",
  batch: "process",
};

/** The edges between whole components: what a snippet does counts as its page's, a field's as its form's. */
export function readReachEdges(
  db: IndexDatabase,
  components = db.prepare(COMPONENTS_SQL).all() as ReachComponent[],
): GraphEdge[] {
  return projectReachEdges(
    components,
    db.prepare(EDGES_SQL).raw().iterate() as Iterable<StoredEdge>,
  );
}

/**
 * Turns stored edges into distinct edges between nodes, sorted by source, target and kind. Each
 * edge is packed into one number, so that a set drops duplicates and a numeric sort gives the
 * final order. The iterable is used up before the return, so no read of the table is still open
 * when the caller goes on to write.
 */
export function projectReachEdges(
  components: readonly ReachComponent[],
  edges: Iterable<StoredEdge>,
): GraphEdge[] {
  // Fields are no nodes, so an edge that leads to a field finds no position and drops out below.
  const nodes = components
    .filter(({ kind }) => kind !== "field")
    .map(({ qname }) => qname)
    .sort(byCodeUnits);
  const positions = new Map(nodes.map((qname, i) => [qname, i]));
  /** For each component the node that it acts as. */
  const sources = new Map<string, number | undefined>();
  // A snippet keeps its own position as a target, but what leaves it leaves from its page. A field
  // whose parent is null or isn't a node maps to undefined, and its edges are dropped.
  for (const { qname, kind, parent } of components) {
    const isPart = kind === "page_snippet" || kind === "field";
    sources.set(qname, positions.get(isPart && parent !== null ? parent : qname));
  }
  // Edges as numbers: there are hundreds of thousands, and as such they sort in no time.
  const kinds = FORWARD_EDGE_KINDS.toSorted(byCodeUnits) as string[];
  const keys = new Set<number>();
  for (const [src, dst, kind] of edges) {
    const from = sources.get(src);
    const to = positions.get(dst);
    if (from === undefined || to === undefined) continue;
    // With 3 nodes and 11 kinds, an edge from node 1 to node 2 of kind 4 becomes (1 * 3 + 2) * 11
    // + 4 = 59. The kind must be one of `FORWARD_EDGE_KINDS`: for another, `indexOf` gives -1 and
    // the key would be that of a different edge.
    keys.add((from * nodes.length + to) * kinds.length + kinds.indexOf(kind));
  }
  // A typed array sorts by value, where a plain array would compare the numbers as text. Unpacking
  // 59: 59 / 11 gives 5, remainder 4 for the kind; 5 / 3 gives source 1, remainder 2 for the
  // target.
  return Array.from(Float64Array.from(keys).sort(), (key) => {
    const ends = Math.floor(key / kinds.length);
    return {
      src: nodes[Math.floor(ends / nodes.length)]!,
      dst: nodes[ends % nodes.length]!,
      kind: kinds[key % kinds.length]!,
    };
  });
}

export function writeReach(
  db: IndexDatabase,
  deps: { collectEntryPoints(model: AppModel): EntryPoints },
  { model, gaps }: { model?: AppModel; gaps: readonly string[] },
): ReachSummary {
  // Within an open transaction this one becomes a part of it.
  return db.transaction(() => {
    // Must come before the entry points are read below. Without a model, those stored by an
    // earlier write stay in force.
    if (model) setMeta(db, "entryPoints", deps.collectEntryPoints(model));
    const components = db.prepare(COMPONENTS_SQL).all() as ReachComponent[];
    const inactive = new Set(
      db
        .prepare(
          "SELECT qname FROM components WHERE deleted_at IS NULL AND flags LIKE '%inactive%'",
        )
        .pluck()
        .all() as string[],
    );
    const nodes = components
      .filter(({ kind }) => kind !== "field")
      .sort((a, b) => byCodeUnits(a.qname, b.qname));
    const entryPoints =
      (getMeta(db, "entryPoints") as EntryPoints | null | undefined) ?? assumedEntryPoints(nodes);

    const roots = new Map<string, { kind: string; enabled: boolean }>();
    for (const { qname, kind } of nodes) {
      const root = CODE_ROOTS[kind];
      if (root !== undefined) roots.set(qname, { kind: root, enabled: !inactive.has(qname) });
    }
    const live = new Set(nodes.map(({ qname }) => qname));
    // The first root found for a component decides its kind and whether it is enabled. Code roots
    // are already in the map, so they win; then navigation goes before permission, and permission
    // before assumed roots.
    for (const kind of ["navigation", "permission", "assumed_ui"]) {
      for (const root of entryPoints.roots) {
        if (root.kind !== kind || !live.has(root.qname) || roots.has(root.qname)) continue;
        roots.set(root.qname, { kind, enabled: root.enabled });
      }
    }

    // A disabled root doesn't start the walk, yet it can still be reached from an enabled one.
    const reach = computeReachability({
      nodes: live,
      edges: readReachEdges(db, components),
      roots: [...roots].filter(([, { enabled }]) => enabled).map(([qname]) => qname),
    });

    // The table is rebuilt as a whole. The transaction keeps the old rows if a later step throws.
    db.exec("DELETE FROM reach");
    const insert = db.prepare("INSERT INTO reach VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");
    const hidden = new Set(entryPoints.hidden);
    const functions = { reachable: 0, unreachable: 0 };
    for (const { qname, kind } of nodes) {
      // `live` was built from these same nodes, so each has an entry.
      const node = reach.get(qname)!;
      const root = roots.get(qname);
      // The values go in by position and must follow the table's column order. The third is null
      // for a component that is no root and 0 for a disabled root. A root's depth of 0 survives
      // `??`, which replaces only null and undefined.
      insert.run(
        qname,
        root?.kind ?? null,
        root ? Number(root.enabled) : null,
        Number(node.reachable),
        node.depth ?? null,
        node.via ?? null,
        node.viaKind ?? null,
        node.root ?? null,
        node.callers,
        node.liveCallers,
        Number(hidden.has(qname)),
      );
      if (kind === "function") functions[node.reachable ? "reachable" : "unreachable"]++;
    }

    const enabledKinds = [...roots.values()].filter(({ enabled }) => enabled).map((r) => r.kind);
    const counts: Record<string, number> = {};
    // Sorting first fixes the order in which the keys are added, so equal roots give equal
    // summaries.
    for (const kind of enabledKinds.sort(byCodeUnits)) counts[kind] = (counts[kind] ?? 0) + 1;
    const gapNames = [...new Set(gaps)].sort(byCodeUnits);
    const summary: ReachSummary = {
      writerVersion: INDEX_WRITER_VERSION,
      rulesVersion: LIVENESS_RULES_VERSION,
      uiSource: entryPoints.uiSource,
      roots: counts,
      ...functions,
      disabledRoots: roots.size - enabledKinds.length,
      gapCount: gapNames.length,
      gaps: gapNames.slice(0, GAP_CAP),
    };
    setMeta(db, "reach", summary);
    return summary;
  })();
}

/** Nothing is known of menus: people may open every form, report and page. */
function assumedEntryPoints(nodes: readonly ReachComponent[]): EntryPoints {
  const roots = nodes
    .filter(({ kind }) => kind === "form" || kind === "report" || kind === "page")
    .map(({ qname }): EntryPoint => ({ qname, kind: "assumed_ui", enabled: true }));
  return { version: 1, uiSource: "assumed", roots, hidden: [] };
}
