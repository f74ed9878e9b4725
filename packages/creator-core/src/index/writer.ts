/**
 * Writes an application's model and mirror files into the code index. One write is one transaction:
 * readers see the state before it or after it.
 *
 * A write covers the whole application or a few components. Of a whole application only what changed
 * is written, and of the scripts only those are read again whose references or findings may differ.
 * The result must be that of writing everything anew.
 */
import type { Statement } from "better-sqlite3";
import { hash } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import { ALL_RULES } from "../deluge/lint/registry.ts";
import type { CoreDeps } from "../jobs/core-deps.ts";
import { type MirrorPlan, planMirror } from "../mirror/plan.ts";
import type { AppModel } from "../model/app-model.ts";
import { type CodeEdge, CodeReader } from "./code-reader.ts";
import {
  appIndexFromDb,
  factsFor,
  type IndexDelta,
  lintSchemaFromDb,
  liveFactsFromDb,
  statsFromDb,
} from "./facts.ts";
import { readLiveComponents } from "./live-components.ts";
import { mapMirrorFiles, primaryPath } from "./mirror-owners.ts";
import {
  type CodeUnit,
  type ComponentRow,
  extractModel,
  type ModelEdge,
  type ModelRows,
} from "./model-rows.ts";
import { NameChanges, type StoredNameChanges } from "./name-changes.ts";
import { byCodeUnits } from "./ordering.ts";
import { CODE_ROOTS, writeReach } from "./reach-rows.ts";
import { FORWARD_EDGE_KINDS } from "./reachability.ts";
import {
  createIndexes,
  emptyIndex,
  getMeta,
  INDEX_SCHEMA_VERSION,
  INDEX_WRITER_VERSION,
  type IndexDatabase,
  setMeta,
} from "./schema.ts";
import { indexPlaceholder, searchableText } from "./searchable-text.ts";
import {
  readStoredComponents,
  readStoredFiles,
  type StoredComponent,
  type StoredFile,
} from "./stored-rows.ts";

export interface WriteIndexInput {
  /** May be a part of the application when `changed` is a list. */
  model: AppModel;
  /** Texts by path within the mirror folder. */
  files: Readonly<Record<string, string>>;
  /** The plan by which the files were named, when it isn't the model's own. */
  plan?: MirrorPlan;
  /** Qualified names. */
  changed: "all" | readonly string[];
  /** With `all`: the index was written by this program with this key, so what is equal may stay. */
  incremental?: boolean;
  /** Workspace paths that the mirror write has just changed, when that is known for certain. */
  changedPaths?: readonly string[];
  deps: Pick<
    CoreDeps,
    | "canonicalHash"
    | "extractRefs"
    | "extractLinks"
    | "lintDeluge"
    | "scanSecrets"
    | "redactSecrets"
    | "collectEntryPoints"
  >;
  placeholderKey: string;
  /** ISO-8601, UTC. */
  now: string;
  meta: {
    parserVersion: string;
    dsSha256?: string;
    dsBytes?: number;
    generatedOn?: string | null;
  };
  onProgress?: (fraction: number | null, label: string) => void;
}

export interface WriteIndexResult extends IndexDelta {
  stats: IndexStats;
  /** Sentences about the application; none after a write of single components. */
  facts: string[];
  warnings: string[];
  rowsWritten: number;
  incremental: boolean;
}

/** How many components that are gone the index remembers. */
export const TOMBSTONE_CAP = 5000;
const MAX_DELTA = 500;
const MAX_CHANGED = 2000;

export function writeIndex(db: IndexDatabase, input: WriteIndexInput): WriteIndexResult {
  const write = new IndexWrite(db, input);
  db.transaction(() => write.run()).immediate();
  return write.result();
}

/** The key itself is a secret; its hash tells whether the rows were written with it. */
export function keyFingerprint(placeholderKey: string): string {
  return hash("sha256", placeholderKey);
}

interface IndexedFile {
  /** Within the workspace folder. */
  path: string;
  qname: string | null;
  text: string;
  sha1: string;
}

/** Everything that the rows of one component are made from. */
interface Component {
  row: ComponentRow;
  units: CodeUnit[];
  edges: ModelEdge[];
  files: IndexedFile[];
  /** Of a page: its scripts live in files of their own. */
  snippetFiles: IndexedFile[];
  path: string | null;
}

class IndexWrite {
  private readonly db: IndexDatabase;
  private readonly input: WriteIndexInput;
  private readonly isWhole: boolean;
  /** Every row is written anew. */
  private readonly isFull: boolean;

  private readonly deleteText: Statement;
  private readonly deleteFileRow: Statement;
  private readonly stored: ReadonlyMap<string, StoredComponent>;
  private readonly storedFiles: Map<string, StoredFile>;
  private readonly extracted: ModelRows;
  private readonly components = new Map<string, Component>();
  private readonly files: IndexedFile[] = [];
  private readonly changes: NameChanges;
  private readonly delta: IndexDelta = { added: [], removed: [], modified: [] };
  private readonly warnings: string[];
  private rowsWritten = 0;
  private stats: IndexStats | null = null;
  /** Whether what leads where may have changed: walking the whole graph takes its time. */
  private graphChanged: boolean;

  constructor(db: IndexDatabase, input: WriteIndexInput) {
    this.db = db;
    this.input = input;
    this.isWhole = input.changed === "all";
    this.isFull = this.isWhole && !input.incremental;
    this.deleteText = db.prepare("DELETE FROM code_fts WHERE rowid = ?");
    this.deleteFileRow = db.prepare("DELETE FROM files WHERE id = ?");
    this.stored = readStoredComponents(db);
    this.storedFiles = readStoredFiles(db);
    this.extracted = extractModel(input.model, {
      canonicalHash: input.deps.canonicalHash,
      extractLinks: input.deps.extractLinks,
      ...(!this.isFull && { known: this.stored }),
    });
    this.warnings = this.extracted.warnings;
    this.graphChanged = this.isFull;
    this.changes = new NameChanges(
      this.isFull ? null : (getMeta(db, "staleNames") as StoredNameChanges | null | undefined),
    );
    this.collect();
  }

  /** Puts together what belongs to each component. */
  private collect(): void {
    const { rows, units, edges } = this.extracted;
    for (const row of rows) {
      const parts = { units: [], edges: [], files: [], snippetFiles: [] };
      this.components.set(row.qname, { row, ...parts, path: null });
    }
    for (const unit of units) this.components.get(unit.qname)?.units.push(unit);
    for (const edge of edges) this.components.get(edge.src)?.edges.push(edge);

    const { files, model, plan = planMirror(model) } = this.input;
    for (const [path, qname] of mapMirrorFiles(Object.keys(files), plan)) {
      const text = files[path]!;
      const file = { path: `mirror/${path}`, qname, text, sha1: hash("sha1", text) };
      this.files.push(file);
      if (qname !== null) this.components.get(qname)?.files.push(file);
    }
    const appFile = files["app.json"] === undefined ? null : "mirror/app.json";
    for (const component of this.components.values()) {
      const { row } = component;
      if (row.kind === "connection" || row.kind === "variable") component.path = appFile;
      else if (row.kind !== "field") {
        component.path = primaryPath(
          row.kind,
          component.files.map(({ path }) => path),
        );
      }
    }
    for (const component of this.components.values()) {
      const { kind, parentQname } = component.row;
      const parent = this.components.get(parentQname ?? "");
      if (kind === "field") component.path = parent?.path ?? null;
      if (kind === "page_snippet") parent?.snippetFiles.push(...component.files);
    }
  }

  run(): void {
    const fingerprints = new Map<string, string>();
    const fingerprintOf = (component: Component): string => {
      const { qname } = component.row;
      const fp = fingerprints.get(qname) ?? this.fingerprint(component);
      fingerprints.set(qname, fp);
      return fp;
    };

    const scope = this.findScope(fingerprintOf);
    const written = this.writeFiles(scope);
    this.noteNameChanges(scope);
    this.deleteRows(scope);
    this.insertComponents(scope, fingerprintOf);
    this.writeTombstones(scope);
    const live = readLiveComponents(this.db);
    const schema = lintSchemaFromDb(this.db, live);
    const gaps = this.readCode(scope, new CodeReader(this.input.deps, schema, live), live);
    written();
    createIndexes(this.db);

    this.input.onProgress?.(0.9, "Computing app facts");
    const { db, isWhole } = this;
    const { meta, now, model, placeholderKey, deps } = this.input;
    this.stats = statsFromDb(db, meta.parserVersion, now);
    setMeta(db, "schemaVersion", INDEX_SCHEMA_VERSION);
    setMeta(db, "parserVersion", meta.parserVersion);
    // After a write of single components the index is no longer that of any export.
    setMeta(db, "dsSha256", isWhole ? meta.dsSha256 : null);
    if (isWhole) {
      setMeta(db, "dsBytes", meta.dsBytes);
      setMeta(db, "generatedOn", meta.generatedOn);
      setMeta(db, "header", model.header);
      if (model.app) setMeta(db, "app", model.app);
    }
    setMeta(db, "placeholderKey", keyFingerprint(placeholderKey));
    setMeta(db, "indexedAt", now);
    setMeta(db, "stats", this.stats);
    setMeta(db, "lastDelta", this.lastDelta());
    setMeta(db, "lintSchema", schema);
    setMeta(db, "staleNames", isWhole || this.changes.isEmpty ? null : this.changes.toStored());
    this.graphChanged ||= !isDeepStrictEqual(gaps, getMeta(db, "refGaps"));
    setMeta(db, "refGaps", gaps);
    if (isWhole) setMeta(db, "writerVersion", INDEX_WRITER_VERSION);
    if (this.graphChanged || this.entryPointsChanged()) {
      writeReach(db, deps, { ...(isWhole && { model }), gaps });
    }
    setMeta(db, "liveFacts", liveFactsFromDb(db, live));
    setMeta(db, "appIndex", appIndexFromDb(db, this.delta, live));
  }

  result(): WriteIndexResult {
    const { db, input, extracted, delta, warnings, rowsWritten, stats, isWhole, isFull } = this;
    return {
      ...delta,
      stats: stats!,
      facts: isWhole ? factsFor(input.model, extracted.rows, db) : [],
      warnings,
      rowsWritten,
      incremental: isWhole && !isFull,
    };
  }

  private entryPointsChanged(): boolean {
    if (!this.isWhole) return false;
    const found = this.input.deps.collectEntryPoints(this.input.model);
    return !isDeepStrictEqual(found, getMeta(this.db, "entryPoints"));
  }

  // What to write

  /** The components whose rows are written anew; some of them are no longer in the model. */
  private findScope(fingerprintOf: (component: Component) => string): Set<string> {
    if (this.isFull) return new Set([...this.components.keys(), ...this.stored.keys()]);
    return this.isWhole ? this.changedScope(fingerprintOf) : this.listedScope();
  }

  private changedScope(fingerprintOf: (component: Component) => string): Set<string> {
    const scope = new Set<string>();
    for (const [qname, component] of this.components) {
      const stored = this.stored.get(qname);
      const isSame =
        stored?.deletedAt === null &&
        stored.fp === fingerprintOf(component) &&
        component.files.every(({ path, sha1 }) => {
          const file = this.storedFiles.get(path);
          return file?.qname === qname && file.sha1 === sha1;
        });
      if (!isSame) scope.add(qname);
    }
    for (const { qname, deletedAt } of this.stored.values()) {
      if (deletedAt === null && !this.components.has(qname)) scope.add(qname);
    }
    return scope;
  }

  /** A listed form brings its stored fields along, so that those it lost go too; likewise a page. */
  private listedScope(): Set<string> {
    const listed = new Set(this.input.changed);
    const scope = new Set(listed);
    for (const { row } of this.components.values()) {
      if (row.parentQname !== null && listed.has(row.parentQname)) scope.add(row.qname);
    }
    for (const { qname, kind, parentQname, deletedAt } of this.stored.values()) {
      const isPart = kind === "field" || kind === "page_snippet";
      if (isPart && deletedAt === null && listed.has(parentQname ?? "")) scope.add(qname);
    }
    return scope;
  }

  private fingerprint({ row, units, edges, files, snippetFiles, path }: Component): string {
    return hash(
      "sha1",
      JSON.stringify([
        row.kind,
        row.name,
        row.namespace,
        row.parentQname,
        row.displayName,
        path,
        row.signature,
        row.returnType,
        row.paramsJson,
        row.dataType,
        row.attrsJson,
        row.loc,
        row.tokensEst,
        row.contentHash,
        row.rawHash,
        flagsText(row, false),
        row.hidden,
        units.map(({ code, context, boundForm, recordParams, linted }) => [
          hash("sha1", code),
          context,
          boundForm,
          recordParams,
          linted,
        ]),
        edges.map(({ dst, kind }) => [dst, kind]),
        files.map((file) => [file.path, file.sha1]),
        snippetFiles.map((file) => [file.path, file.sha1]),
      ]),
    );
  }

  // Files

  /** Scans the files in scope; answers the step that stores them, once the old rows are gone. */
  private writeFiles(scope: ReadonlySet<string>): () => void {
    const placeholderFor = indexPlaceholder(this.input.placeholderKey);
    const pending: { file: IndexedFile; body: string | null; secrets: SecretRow[] }[] = [];
    let unscanned = 0;
    for (const file of this.files) {
      const { path, qname, text, sha1 } = file;
      if (qname === null) {
        if (!this.isWhole) continue;
        const stored = this.isFull ? undefined : this.storedFiles.get(path);
        if (stored?.qname === null && stored.sha1 === sha1) continue;
      } else if (!scope.has(qname)) {
        continue;
      }
      let body: string | null = null;
      let secrets: SecretRow[] = [];
      if (qname !== null && /\.(?:deluge|zml)$/.test(path)) {
        try {
          ({ body, secrets } = searchableText(text, placeholderFor, this.input.deps));
        } catch {
          unscanned++;
        }
        if (secrets.length > 0) this.components.get(qname)?.row.flags.add("has_secrets");
      }
      pending.push({ file, body, secrets });
    }
    if (unscanned > 0) {
      this.warnings.push(
        `${unscanned} mirror files could not be scanned for secrets and are not searchable`,
      );
    }

    return () => {
      const { db } = this;
      const addFile = db.prepare("INSERT INTO files (path, qname, sha1) VALUES (?, ?, ?)");
      const addText = db.prepare(
        "INSERT INTO code_fts (rowid, qname, path, body) VALUES (?, ?, ?, ?)",
      );
      const addSecret = db.prepare(
        "INSERT INTO secrets (qname, line, kind, placeholder, path) VALUES (?, ?, ?, ?, ?)",
      );
      for (const { file, body, secrets } of pending) {
        const { path, qname, sha1 } = file;
        this.deleteFile(path);
        const { lastInsertRowid } = addFile.run(path, qname, sha1);
        if (body !== null) addText.run(lastInsertRowid, qname, path, body);
        for (const { line, kind, placeholder } of secrets) {
          addSecret.run(qname, line, kind, placeholder, path);
        }
      }
    };
  }

  private deleteFile(path: string): void {
    const stored = this.storedFiles.get(path);
    if (!stored) return;
    this.storedFiles.delete(path);
    this.deleteText.run(stored.id);
    this.deleteFileRow.run(stored.id);
  }

  // Components

  /** Notes the names whose change other scripts may feel, while the old rows still stand. */
  private noteNameChanges(scope: ReadonlySet<string>): void {
    if (this.isFull) return;
    const usage = this.db
      .prepare(
        `SELECT coalesce(params_json, '') || '|' || coalesce(return_type, '') || '|' ||
           CASE kind WHEN 'field' THEN data_type || attrs_json ELSE '' END
         FROM components WHERE id = ?`,
      )
      .pluck();
    const note = ({ kind, name, parentQname }: Pick<StoredComponent, NamingColumn>) => {
      if (kind === "field") this.changes.addField((parentQname ?? "").slice("form:".length), name);
      else if (NAMED_IN_CODE.has(kind)) this.changes.addName(name);
    };
    let functions = 0;
    for (const { kind, deletedAt } of this.stored.values()) {
      if (kind === "function" && deletedAt === null) functions++;
    }
    const hadFunctions = functions > 0;
    for (const qname of scope) {
      const stored = this.stored.get(qname);
      const row = this.components.get(qname)?.row;
      const named = row ?? stored;
      if (!named || !NAMED_IN_CODE.has(named.kind)) continue;
      const { kind } = named;
      const before = stored?.deletedAt === null ? usage.get(stored.id) : null;
      if (kind === "function") functions += Number(row !== undefined) - Number(before !== null);
      const after = row
        ? `${row.paramsJson ?? ""}|${row.returnType ?? ""}|${
            kind === "field" ? `${row.dataType}${row.attrsJson}` : ""
          }`
        : null;
      if (before !== after) note(named);
    }
    // Calls of unknown functions are found only in applications that have functions.
    if (hadFunctions !== functions > 0) this.changes.addAll();
    // Of names that differ in letter case only, code means the first, and they may have changed places.
    const folded = new Set<string>();
    for (const { row } of this.components.values()) {
      const key = row.qname.toLowerCase();
      if (folded.has(key)) note(row);
      folded.add(key);
    }
  }

  private deleteRows(scope: ReadonlySet<string>): void {
    const { db } = this;
    if (this.isFull) {
      emptyIndex(db);
      this.storedFiles.clear();
      return;
    }
    const deletes = [
      "DELETE FROM components WHERE qname = ?",
      "DELETE FROM secrets WHERE qname = ?",
    ].map((sql) => db.prepare(sql));
    const deleteName = db.prepare("DELETE FROM names_fts WHERE rowid = ?");
    for (const qname of scope) {
      const stored = this.stored.get(qname);
      if (stored?.deletedAt === null) deleteName.run(stored.id);
      for (const statement of deletes) statement.run(qname);
    }
    const paths = new Set(this.files.map(({ path }) => path));
    for (const { path, qname } of this.storedFiles.values()) {
      const isGone = qname === null ? this.isWhole && !paths.has(path) : scope.has(qname);
      if (isGone) this.deleteFile(path);
    }
  }

  private insertComponents(
    scope: ReadonlySet<string>,
    fingerprintOf: (component: Component) => string,
  ): void {
    const { db } = this;
    const { now, onProgress } = this.input;
    const insert = db.prepare(INSERT_COMPONENT);
    const insertName = db.prepare(
      "INSERT INTO names_fts (rowid, qname, name, display_name, summary) VALUES (?, ?, ?, ?, NULL)",
    );
    const move = db.prepare("UPDATE components SET ord = ?, ds_line = ? WHERE id = ?");
    const changedPaths = this.input.changedPaths && new Set(this.input.changedPaths);
    let nextOrd = 0;
    for (const { ord } of this.stored.values()) nextOrd = Math.max(nextOrd, (ord ?? -1) + 1);

    let done = 0;
    for (const component of this.components.values()) {
      const { row, path } = component;
      const stored = this.stored.get(row.qname);
      const live = stored?.deletedAt === null ? stored : null;
      if (!scope.has(row.qname)) {
        if (this.isWhole && live && (live.ord !== row.ord || live.dsLine !== row.dsLine)) {
          move.run(row.ord, row.dsLine, live.id);
          this.rowsWritten++;
        }
        if (live?.flags.includes("has_secrets")) row.flags.add("has_secrets");
        continue;
      }
      if (!live || CODE_ROOTS[row.kind]) this.graphChanged = true;
      const isSame =
        live !== null &&
        (live.rawHash === row.rawHash ||
          (changedPaths !== undefined && this.isConfirmed(component, live, changedPaths)));
      if (!live) this.delta.added.push(row.qname);
      else if (!isSame) this.delta.modified.push(row.qname);
      const { lastInsertRowid } = insert.run(
        row.qname,
        row.kind,
        row.name,
        row.namespace,
        row.parentQname,
        row.displayName,
        path,
        row.loc ? 1 : null,
        row.loc,
        this.isWhole ? row.dsLine : (row.dsLine ?? live?.dsLine ?? null),
        row.signature,
        row.returnType,
        row.paramsJson,
        row.dataType,
        row.attrsJson,
        row.loc,
        row.tokensEst,
        row.contentHash,
        row.rawHash,
        flagsText(row, true),
        stored?.firstSeen ?? now,
        now,
        null,
        // Part of an application can't tell where its components stand among the others.
        this.isWhole ? row.ord : (live?.ord ?? nextOrd++),
        searchName(row),
        row.qname.toLowerCase(),
        Number(row.hidden),
        isSame ? (live.changedAt ?? now) : now,
        fingerprintOf(component),
      );
      this.rowsWritten++;
      if (!row.hidden) {
        const own = row.kind === "function" ? row.qname.slice("fn:".length) : row.name;
        const names = own === row.name ? own : `${own} ${row.name}`;
        insertName.run(lastInsertRowid, row.qname, names, row.displayName);
      }
      if (++done % 500 === 0) {
        const total = scope.size;
        onProgress?.(0.1 + (0.3 * done) / total, `Indexing components ${done} / ${total}`);
      }
    }
  }

  /** Whether the export only confirms what Torvel itself wrote into the mirror before. */
  private isConfirmed(
    { row, files, snippetFiles }: Component,
    stored: StoredComponent,
    changedPaths: ReadonlySet<string>,
  ): boolean {
    const { kind, contentHash } = row;
    if (kind === "function") return contentHash !== null && stored.contentHash === contentHash;
    if (kind !== "workflow" && kind !== "schedule" && kind !== "page") return false;
    const own = [...files, ...snippetFiles];
    if (own.length === 0) return false;
    const changed = own.filter(({ path }) => changedPaths.has(path));
    if (changed.length === 0) return true;
    return (
      kind !== "page" &&
      changed.every(({ path }) => path.endsWith(".deluge")) &&
      stored.contentHash === contentHash
    );
  }

  private writeTombstones(scope: ReadonlySet<string>): void {
    const { db } = this;
    const { now } = this.input;
    const insert = db.prepare(INSERT_TOMBSTONE);
    const gone = [...this.stored.values()]
      .filter(({ qname }) => scope.has(qname) && !this.components.has(qname))
      // The newest removals first; those of this write need no place among the old ones.
      .sort((a, b) => byCodeUnits(b.deletedAt ?? "", a.deletedAt ?? "") || b.id - a.id);
    let kept = 0;
    for (const stored of gone) {
      const { qname, kind, name, namespace } = stored;
      this.graphChanged = true;
      if (stored.deletedAt === null) this.delta.removed.push(qname);
      else if (++kept > TOMBSTONE_CAP) continue;
      const at = stored.deletedAt ?? now;
      const lower = searchName({ kind, name, namespace });
      insert.run({ ...stored, at, nameLc: lower, qnameLc: qname.toLowerCase() });
      this.rowsWritten++;
    }
    this.delta.removed.sort(
      (a, b) => (this.stored.get(a)?.ord ?? 0) - (this.stored.get(b)?.ord ?? 0),
    );
    if (this.isFull) return;
    db.prepare(
      `DELETE FROM components WHERE deleted_at IS NOT NULL AND id NOT IN (
         SELECT id FROM components WHERE deleted_at IS NOT NULL
         ORDER BY deleted_at DESC, id DESC LIMIT ?)`,
    ).run(TOMBSTONE_CAP);
  }

  // Scripts

  /** Writes edges and findings; answers the components whose references are not all known. */
  private readCode(
    scope: ReadonlySet<string>,
    reader: CodeReader,
    live: Parameters<NameChanges["concerned"]>[0],
  ): string[] {
    const { db } = this;
    const { onProgress } = this.input;
    const reread = this.isFull ? scope : new Set([...scope, ...this.concernedByNames(scope, live)]);
    const ways = this.graphChanged ? null : this.waysFrom(reread);
    if (!this.isFull) {
      const deletes = [
        db.prepare("DELETE FROM edges WHERE src_qname = ?"),
        db.prepare("DELETE FROM lints WHERE qname = ?"),
      ];
      for (const qname of reread) for (const statement of deletes) statement.run(qname);
    }
    const insertEdge = db.prepare("INSERT INTO edges VALUES (?, ?, ?, ?, ?, ?)");
    const insertLint = db.prepare("INSERT INTO lints VALUES (?, ?, ?, ?, ?, ?, ?)");

    const components = [...this.components.values()].filter(({ row }) => reread.has(row.qname));
    const total = components.reduce((count, { units }) => count + units.length, 0);
    let done = 0;
    for (const component of components) {
      const { row, units, edges, files, path } = component;
      const { qname, kind } = row;
      const seen = new Set<string>();
      const add = (edge: CodeEdge, from: string | null) => {
        const key = `${edge.dst}\n${edge.kind}\n${edge.line}`;
        if (seen.has(key)) return;
        seen.add(key);
        insertEdge.run(qname, edge.dst, edge.kind, edge.line, edge.argCount, from);
      };
      for (const unit of units) {
        const from = unitPath(unit, files) ?? path;
        for (const edge of reader.edgesOf(unit, kind)) add(edge, from);
        for (const finding of reader.findingsIn(unit)) {
          const { line, column, ruleId, severity, message } = finding;
          const cut = message.slice(0, 500);
          insertLint.run(qname, line, column, ruleId, severity, cut, JSON.stringify(finding));
        }
        if (++done % 200 === 0) {
          onProgress?.(0.45 + (0.4 * done) / total, `Indexing code ${done} / ${total}`);
        }
      }
      for (const edge of edges) {
        const found = reader.modelEdge(edge);
        if (found) add(found, path);
      }
    }
    this.graphChanged ||= ways !== this.waysFrom(reread);
    if (reader.refsFailed > 0) {
      this.warnings.push(`reference extraction failed on ${reader.refsFailed} code units`);
    }
    if (reader.lintFailed > 0) this.warnings.push(`lint failed on ${reader.lintFailed} code units`);

    const stored = this.isFull ? [] : ((getMeta(db, "refGaps") as string[] | undefined) ?? []);
    const kept = stored.filter((qname) => !reread.has(qname));
    return [...new Set([...kept, ...reader.gaps])].sort(byCodeUnits);
  }

  /** Where the components lead, as one text to compare. */
  private waysFrom(components: ReadonlySet<string>): string {
    const ways = this.db
      .prepare(
        `SELECT DISTINCT dst_qname || ' ' || kind FROM edges
         WHERE src_qname = ? AND kind IN (SELECT value FROM json_each(?)) ORDER BY 1`,
      )
      .pluck();
    const kinds = JSON.stringify(FORWARD_EDGE_KINDS);
    return Array.from(components, (qname) => ways.all(qname, kinds).join("\n")).join("\n\n");
  }

  /** Components out of scope whose scripts mention a name that changed. */
  private concernedByNames(
    scope: ReadonlySet<string>,
    live: Parameters<NameChanges["concerned"]>[0],
  ): string[] {
    if (!this.isWhole || this.changes.isEmpty) return [];
    const concerned = this.changes.concerned(live);
    // Where a name is unknown, the finding may offer a similar one: any new name may be that.
    const guessing = new Set(
      this.db
        .prepare(
          `SELECT DISTINCT qname FROM lints
           WHERE rule IN (SELECT value FROM json_each(?)) OR message LIKE '%did you mean%'`,
        )
        .pluck()
        .all(JSON.stringify(SCHEMA_RULES)) as string[],
    );
    return [...this.components.values()]
      .filter(({ row, units, edges }) => {
        if (scope.has(row.qname)) return false;
        if (guessing.has(row.qname) || units.some(concerned)) return true;
        return edges.some(({ kind, dst }) => kind === "opens" && concerned({ code: dst }));
      })
      .map(({ row }) => row.qname);
  }

  private lastDelta() {
    const { added, removed, modified } = this.delta;
    return {
      at: this.input.now,
      mode: this.isWhole ? "full" : "targeted",
      counts: { added: added.length, removed: removed.length, modified: modified.length },
      added: added.slice(0, MAX_DELTA),
      removed: removed.slice(0, MAX_DELTA),
      modified: modified.slice(0, MAX_DELTA),
      changed: [...added, ...removed, ...modified].slice(0, MAX_CHANGED),
    };
  }
}

interface SecretRow {
  line: number;
  kind: string;
  placeholder: string;
}

type NamingColumn = "kind" | "name" | "parentQname";

/** The linter judges code by these names, and references lead to them. */
const NAMED_IN_CODE: ReadonlySet<ComponentKind> = new Set([
  "function",
  "form",
  "field",
  "report",
  "page",
]);

const SCHEMA_RULES = ALL_RULES.filter((rule) => rule.needsSchema).map((rule) => rule.id);

function flagsText({ flags }: ComponentRow, withSecrets: boolean): string {
  return [...flags]
    .filter((flag) => withSecrets || flag !== "has_secrets")
    .sort(byCodeUnits)
    .join(",");
}

function searchName({
  kind,
  name,
  namespace,
}: Pick<ComponentRow, "kind" | "name" | "namespace">): string {
  const own = kind === "function" && namespace !== null ? `${namespace}.${name}` : name;
  return own.toLowerCase();
}

/** The file that holds a script; a component may have several. */
function unitPath({ code }: CodeUnit, files: readonly IndexedFile[]): string | undefined {
  const scripts = files.filter(({ path }) => path.endsWith(".deluge"));
  if (scripts.length < 2) return scripts[0]?.path;
  const trimmed = code.trim();
  return (scripts.find(({ text }) => text.trim() === trimmed) ?? scripts[0])?.path;
}

const COLUMNS = `qname, kind, name, namespace, parent_qname, display_name, path, start_line, end_line,
  ds_line, signature, return_type, params_json, data_type, attrs_json, loc, tokens_est, content_hash,
  raw_hash, flags, first_seen, last_seen, deleted_at, ord, name_lc, qname_lc, hidden, changed_at, fp`;
const INSERT_COMPONENT = `INSERT INTO components (${COLUMNS})
  VALUES (${COLUMNS.split(",").fill("?").join(", ")})`;

const INSERT_TOMBSTONE = `INSERT INTO components (qname, kind, name, namespace, parent_qname, path,
    content_hash, raw_hash, first_seen, last_seen, changed_at, deleted_at, name_lc, qname_lc, flags, hidden)
  VALUES (@qname, @kind, @name, @namespace, @parentQname, @path,
    @contentHash, @rawHash, @firstSeen, @at, @at, @at, @nameLc, @qnameLc, '', 1)`;
