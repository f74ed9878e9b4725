/**
 * The one way in which the main process reads a workspace's code index. A handle never writes; it is
 * closed before the index is written anew, so what it remembers never outlives its index.
 */
import type { Statement } from "better-sqlite3";
import type { ComponentKind, ComponentRef } from "@torvel/contracts/creator/component-ref";
import type { FormField } from "@torvel/contracts/mirror/component-detail";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import {
  parseQname,
  PREFIX_TO_KIND,
  qnameOf,
} from "@torvel/creator-core/components/qualified-names";
import type { LintSchema } from "@torvel/creator-core/deluge/lint/diagnostic";
import type { AppIndex, LiveFacts } from "@torvel/creator-core/index/facts";
import type { ReachSummary } from "@torvel/creator-core/index/reach-rows";
import type { EntryPoints } from "@torvel/creator-core/index/reachability";
import { getMeta, type IndexDatabase, openIndexForRead } from "@torvel/creator-core/index/schema";
import type { DsHeader } from "@torvel/creator-core/model/app-model";

/** What the index's writer says of its last write and of the application as a whole. */
export interface IndexFacts {
  schemaVersion: number;
  writerVersion: number;
  parserVersion: string;
  dsSha256: string | null;
  indexedAt: string;
  header: DsHeader;
  stats: IndexStats;
  lastDelta: { at: string; changed: string[] };
  lintSchema: LintSchema;
  liveFacts: LiveFacts;
  appIndex: AppIndex;
  entryPoints: EntryPoints;
  reach: ReachSummary;
}

export interface IndexedComponent {
  id: number;
  qname: string;
  kind: ComponentKind;
  name: string;
  namespace: string | null;
  parentQname: string | null;
  displayName: string | null;
  path: string | null;
  signature: string | null;
  returnType: string | null;
  paramsJson: string | null;
  dataType: string | null;
  attrsJson: string | null;
  loc: number | null;
  tokensEst: number | null;
  contentHash: string | null;
  /** Joined with commas; `flagsOf` reads them. */
  flags: string | null;
  changedAt: string | null;
}

const COLUMNS = `id, qname, kind, name, namespace, parent_qname AS parentQname,
  display_name AS displayName, path, signature, return_type AS returnType,
  params_json AS paramsJson, data_type AS dataType, attrs_json AS attrsJson, loc,
  tokens_est AS tokensEst, content_hash AS contentHash, flags, changed_at AS changedAt`;

export interface ReachRow {
  qname: string;
  kind: ComponentKind;
  name: string;
  namespace: string | null;
  parent: string | null;
  flags: string[];
  contentHash: string | null;
  firstSeen: string | null;
  changedAt: string | null;
  /** Why it is an entry point; null when it is none. */
  root: string | null;
  rootEnabled: boolean | null;
  reachable: boolean;
  depth: number | null;
  via: string | null;
  viaKind: string | null;
  rootQname: string | null;
  callers: number;
  liveCallers: number;
  hiddenNav: boolean;
}

export class IndexHandle {
  readonly db: IndexDatabase;
  private readonly statements = new Map<string, Statement>();
  private readonly facts = new Map<string, unknown>();

  /** Fails for a file that is no database or a damaged one. */
  constructor(path: string) {
    this.db = openIndexForRead(path);
    try {
      this.meta("schemaVersion");
    } catch (error) {
      this.close();
      throw error;
    }
  }

  close(): void {
    try {
      this.db.close();
    } catch {
      // It goes with the process.
    }
  }

  get isOpen(): boolean {
    return this.db.open;
  }

  stmt(sql: string): Statement {
    let statement = this.statements.get(sql);
    if (!statement) this.statements.set(sql, (statement = this.db.prepare(sql)));
    return statement;
  }

  meta<Key extends keyof IndexFacts>(key: Key): IndexFacts[Key] | null {
    if (!this.facts.has(key)) this.facts.set(key, getMeta(this.db, key) ?? null);
    return this.facts.get(key) as IndexFacts[Key] | null;
  }

  /** Of names that differ in letter case only, the exact one comes first. */
  row(qname: string): IndexedComponent | null {
    const exact = this.stmt(
      `SELECT ${COLUMNS} FROM components WHERE qname = ? AND deleted_at IS NULL`,
    );
    const alike = this.stmt(
      `SELECT ${COLUMNS} FROM components WHERE qname_lc = ? AND deleted_at IS NULL LIMIT 1`,
    );
    const row = exact.get(qname) ?? alike.get(qname.toLowerCase());
    return (row as IndexedComponent | undefined) ?? null;
  }

  rowFor(ref: ComponentRef): IndexedComponent | null {
    return this.row(ref.kind === "function" ? normalizeQname(ref.name) : qnameOf(ref));
  }

  /** In the order of the application. */
  children(parentQname: string, kind?: ComponentKind): IndexedComponent[] {
    const sql = `SELECT ${COLUMNS} FROM components
      WHERE parent_qname = ? AND deleted_at IS NULL ${kind ? "AND kind = ?" : ""} ORDER BY ord`;
    return this.stmt(sql).all(parentQname, ...(kind ? [kind] : [])) as IndexedComponent[];
  }

  /** The component's mirror files within the workspace folder, sorted. */
  files(qname: string): string[] {
    const files = this.stmt("SELECT path FROM files WHERE qname = ? ORDER BY path").all(qname);
    return (files as { path: string }[]).map(({ path }) => path);
  }

  /** Fields are not told apart: they live and die with their form. */
  reachRows(): ReachRow[] {
    const rows = this.stmt(
      `SELECT c.qname, c.kind, c.name, c.namespace, c.parent_qname AS parent, c.flags,
         c.content_hash AS contentHash, c.first_seen AS firstSeen, c.changed_at AS changedAt,
         r.root, r.root_enabled AS rootEnabled, coalesce(r.reachable, 0) AS reachable, r.depth,
         r.via, r.via_kind AS viaKind, r.root_qname AS rootQname, coalesce(r.callers, 0) AS callers,
         coalesce(r.live_callers, 0) AS liveCallers, coalesce(r.hidden_nav, 0) AS hiddenNav
       FROM components c LEFT JOIN reach r ON r.qname = c.qname
       WHERE c.deleted_at IS NULL AND c.kind <> 'field' ORDER BY c.qname`,
    ).all() as (Omit<ReachRow, "flags" | "rootEnabled" | "reachable" | "hiddenNav"> & {
      flags: string | null;
      rootEnabled: number | null;
      reachable: number;
      hiddenNav: number;
    })[];
    return rows.map((row) => ({
      ...row,
      flags: flagsOf(row),
      rootEnabled: row.rootEnabled === null ? null : row.rootEnabled === 1,
      reachable: row.reachable === 1,
      hiddenNav: row.hiddenNav === 1,
    }));
  }
}

/** A text without a known prefix is the name of a function. */
export function normalizeQname(text: string): string {
  const colon = text.indexOf(":");
  return colon > 0 && PREFIX_TO_KIND.has(text.slice(0, colon)) ? text : `fn:${text}`;
}

/** What follows the prefix. */
export function ownName(qname: string): string {
  return qname.slice(qname.indexOf(":") + 1);
}

export function flagsOf({ flags }: { flags: string | null }): string[] {
  return flags ? flags.split(",") : [];
}

/** Their names stand alone, yet people know them by their form. */
const BOUND_TO_FORM: ReadonlySet<ComponentKind> = new Set([
  "workflow",
  "action",
  "schedule",
  "report",
  "approval",
  "blueprint",
  "batch",
]);

export function refOf(row: Pick<IndexedComponent, "qname" | "kind" | "parentQname">): ComponentRef {
  const ref = parseQname(row.qname) ?? { kind: row.kind, name: ownName(row.qname) };
  if (ref.parent !== undefined || row.parentQname === null || !BOUND_TO_FORM.has(row.kind)) {
    return ref;
  }
  return { ...ref, parent: ownName(row.parentQname) };
}

/** What the kinds say of themselves in `attrs_json`; each kind has a few of these. */
export interface ComponentAttributes {
  type?: string;
  path?: string;
  form?: string | null;
  lookup?: { form: string };
  fields?: FormField[];
  fieldCount?: number;
  reportKind?: string;
  recordEvent?: string;
  executionType?: string;
  events?: { event: string; field?: string; actions: string[] }[];
  start?: string;
  frequency?: string;
  timeZone?: string;
  status?: string | null;
}

export function attributesOf({
  attrsJson,
}: Pick<IndexedComponent, "attrsJson">): ComponentAttributes {
  return attrsJson === null ? {} : (JSON.parse(attrsJson) as ComponentAttributes);
}
