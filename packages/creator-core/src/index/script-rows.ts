/** The rows that come from reading scripts: what refers to what, and what the linter finds. */
import type { CodeEdge, CodeReader } from "./code-reader.ts";
import { type ComponentParts, pathOfUnit } from "./component-parts.ts";
import { FORWARD_EDGE_KINDS } from "./reachability.ts";
import type { IndexDatabase } from "./schema.ts";

const MAX_MESSAGE_LENGTH = 500;

/**
 * Only inserts. Neither table has a unique key, so rows of an earlier write must be deleted first
 * or they would stand twice.
 */
export function writeScriptRows(
  db: IndexDatabase,
  components: readonly ComponentParts[],
  reader: CodeReader,
  onProgress: (done: number, total: number) => void,
): void {
  const insertEdge = db.prepare("INSERT INTO edges VALUES (?, ?, ?, ?, ?, ?)");
  const insertLint = db.prepare("INSERT INTO lints VALUES (?, ?, ?, ?, ?, ?, ?)");
  const total = components.reduce((count, { units }) => count + units.length, 0);
  let done = 0;
  for (const component of components) {
    const { qname, kind } = component.row;
    const seen = new Set<string>();
    const add = ({ dst, kind: edge, line, argCount }: CodeEdge, from: string | null) => {
      // Within a component, the same target, kind and line count once, even if two units or the
      // model give them. The first one's argument count and path stay.
      const key = `${dst}\n${edge}\n${line}`;
      if (seen.has(key)) return;
      seen.add(key);
      insertEdge.run(qname, dst, edge, line, argCount, from);
    };
    for (const unit of component.units) {
      const from = pathOfUnit(unit, component);
      for (const edge of reader.edgesOf(unit, kind)) add(edge, from);
      for (const finding of reader.findingsIn(unit)) {
        const { line, column, ruleId, severity, message } = finding;
        // Only the `message` column is cut; the JSON beside it keeps the finding whole.
        const cut = message.slice(0, MAX_MESSAGE_LENGTH);
        insertLint.run(qname, line, column, ruleId, severity, cut, JSON.stringify(finding));
      }
      // With 450 units this reports at 200 and 400, and not at the end.
      if (++done % 200 === 0) onProgress(done, total);
    }
    for (const edge of component.edges) {
      const found = reader.modelEdge(edge);
      if (found) add(found, component.path);
    }
  }
}

export function deleteScriptRows(db: IndexDatabase, qnames: Iterable<string>): void {
  const deleteEdges = db.prepare("DELETE FROM edges WHERE src_qname = ?");
  const deleteLints = db.prepare("DELETE FROM lints WHERE qname = ?");
  for (const qname of qnames) {
    deleteEdges.run(qname);
    deleteLints.run(qname);
  }
}

/** Where the components lead, as one text to compare. */
export function waysFrom(db: IndexDatabase, qnames: Iterable<string>): string {
  const ways = db
    .prepare(
      `SELECT DISTINCT dst_qname || ' ' || kind FROM edges
       WHERE src_qname = ? AND kind IN (SELECT value FROM json_each(?)) ORDER BY 1`,
    )
    .pluck();
  const kinds = JSON.stringify(FORWARD_EDGE_KINDS);
  // A name without edges still gives an empty entry. Two texts are comparable only when made for
  // the same names in the same order.
  return Array.from(qnames, (qname) => ways.all(qname, kinds).join("\n")).join("\n\n");
}
