/** What the index held before a write. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { IndexDatabase } from "./schema.ts";

export interface StoredComponent {
  /**
   * Also the rowid of its entry in `names_fts`, if it has one.
   */
  id: number;
  qname: string;
  kind: ComponentKind;
  name: string;
  namespace: string | null;
  parentQname: string | null;
  path: string | null;
  rawHash: string | null;
  contentHash: string | null;
  firstSeen: string | null;
  changedAt: string | null;
  /** Set for a component that is gone. */
  deletedAt: string | null;
  /**
   * Tombstones are inserted without `ord`, `ds_line` and `fp`, so these are null for what is gone.
   */
  ord: number | null;
  dsLine: number | null;
  fp: string | null;
  flags: string;
}

export interface StoredFile {
  /**
   * Also the rowid of the file's text in `code_fts`, by which that text is deleted.
   */
  id: number;
  path: string;
  /**
   * Null for a file that belongs to no component.
   */
  qname: string | null;
  sha1: string | null;
}

/**
 * Tombstones are included, so callers must look at `deletedAt`. The map is a copy in memory: it
 * still shows the old state after rows are deleted.
 */
export function readStoredComponents(db: IndexDatabase): Map<string, StoredComponent> {
  const rows = db
    .prepare(
      `SELECT id, qname, kind, name, namespace, parent_qname AS parentQname, path,
         raw_hash AS rawHash, content_hash AS contentHash, first_seen AS firstSeen,
         changed_at AS changedAt, deleted_at AS deletedAt, ord, ds_line AS dsLine, fp, flags
       FROM components`,
    )
    .all() as StoredComponent[];
  return new Map(rows.map((row) => [row.qname, row]));
}

export function readStoredFiles(db: IndexDatabase): Map<string, StoredFile> {
  const rows = db.prepare("SELECT id, path, qname, sha1 FROM files").all() as StoredFile[];
  return new Map(rows.map((row) => [row.path, row]));
}
