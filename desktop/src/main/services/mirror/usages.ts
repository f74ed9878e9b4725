/*
 * Finds the components whose edges point at a form or at one field, and turns each edge into a hit
 * with its mode, line and a snippet. The names are first brought to the index's spelling, then one
 * query reads the edges of the wanted kinds, and repeated rows are dropped. Snippets come from the
 * source line, or from a fixed text for lookups and reports.
 */
import type { UsageHit } from "@torvel/contracts/mirror/search-results";
import { createLineReader } from "./code-search.ts";
import { type IndexedComponent, type IndexHandle, refOf } from "./index-handle.ts";

export type UsageMode = "read" | "write" | "any";

/**
 * Also decides what counts as use: edges of a kind not listed here are never queried.
 */
const USAGE_OF_EDGE: Readonly<Record<string, UsageHit["mode"]>> = {
  reads_form: "read",
  reads_field: "read",
  lookup_to: "read",
  report_of: "read",
  inserts_form: "insert",
  updates_form: "update",
  deletes_form: "delete",
  writes_field: "write",
};

interface UsageEdge extends Pick<IndexedComponent, "qname" | "kind" | "parentQname"> {
  edge: string;
  line: number | null;
  path: string | null;
}

/** Everything that uses a form, or one of its fields. Names match in any letter case. */
export function whoUses(
  handle: IndexHandle,
  form: string,
  field?: string,
  mode: UsageMode = "any",
): UsageHit[] {
  const formName = handle.row(`form:${form}`)?.name ?? form;
  const fieldQname = `field:${formName}.${field}`;
  // A name without a row is used as given.
  const target = field ? (handle.row(fieldQname)?.qname ?? fieldQname) : `form:${formName}`;
  // "write" takes whatever isn't a read: insert, update, delete and field writes.
  const kinds = Object.keys(USAGE_OF_EDGE).filter(
    (edge) => mode === "any" || (USAGE_OF_EDGE[edge] === "read") === (mode === "read"),
  );
  const edges = handle
    .stmt(
      `SELECT qname, components.kind, parent_qname AS parentQname, edges.kind AS edge, line,
         edges.path
       FROM edges JOIN components ON qname = src_qname AND deleted_at IS NULL
       WHERE dst_qname = ? AND edges.kind IN (${kinds.map(() => "?").join()})
       ORDER BY src_qname, line`,
    )
    .all(target, ...kinds) as UsageEdge[];

  const lineOf = createLineReader(handle);
  const snippetOf = ({ edge, path, line }: UsageEdge) => {
    if (edge === "lookup_to") return `lookup → ${formName}`;
    if (edge === "report_of") return `report of ${formName}`;
    return path !== null && line !== null ? lineOf(path, line) : "";
  };
  const seen = new Set<string>();
  return edges.flatMap((usage) => {
    const { qname, edge, line } = usage;
    // Two kinds on one line stay two hits; a missing line counts as 0.
    const key = `${qname}\n${edge}\n${line ?? 0}`;
    if (seen.has(key)) return [];
    seen.add(key);
    const hit: UsageHit = {
      qname,
      ref: refOf(usage),
      line: line ?? 0,
      mode: USAGE_OF_EDGE[edge] ?? "read",
      snippet: snippetOf(usage),
    };
    return [hit];
  });
}
