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
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { LintSchema } from "../deluge/lint/diagnostic.ts";
import type { CoreDeps } from "../jobs/core-deps.ts";
import { CodeReader } from "./code-reader.ts";
import {
  type ComponentParts,
  fingerprint,
  flagsText,
  gatherComponents,
  type IndexedFile,
  type MirroredModel,
} from "./component-parts.ts";
import {
  appIndexFromDb,
  factsFor,
  type IndexDelta,
  lintSchemaFromDb,
  liveFactsFromDb,
  statsFromDb,
} from "./facts.ts";
import { type LiveComponent, readLiveComponents } from "./live-components.ts";
import { type ComponentRow, extractModel, type ModelRows } from "./model-rows.ts";
import { NameChanges, type StoredNameChanges } from "./name-changes.ts";
import { byCodeUnits } from "./ordering.ts";
import { CODE_ROOTS, writeReach } from "./reach-rows.ts";
import {
  createIndexes,
  emptyIndex,
  getMeta,
  INDEX_SCHEMA_VERSION,
  INDEX_WRITER_VERSION,
  type IndexDatabase,
  setMeta,
} from "./schema.ts";
import { deleteScriptRows, waysFrom, writeScriptRows } from "./script-rows.ts";
import { indexPlaceholder, searchableText } from "./searchable-text.ts";
import {
  readStoredComponents,
  readStoredFiles,
  type StoredComponent,
  type StoredFile,
} from "./stored-rows.ts";

/** The model may be a part of the application when `changed` is a list. */
export interface WriteIndexInput extends MirroredModel {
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
  /**
   * Equal values get equal placeholders only under the same key, so rows made with another one
   * can't be kept in an incremental write.
   */
  placeholderKey: string;
  /** ISO-8601, UTC. */
  now: string;
  /**
   * Stored as facts of the index. The hash, size and date of the export are taken over only when
   * the whole application is written.
   */
  meta: {
    parserVersion: string;
    dsSha256?: string;
    dsBytes?: number;
    generatedOn?: string | null;
  };
  /**
   * The fraction runs from 0.1 to 0.4 for components and from 0.45 to 0.85 for code, and is 0.9
   * when the facts are computed.
   */
  onProgress?: (fraction: number | null, label: string) => void;
}

export interface WriteIndexResult extends IndexDelta {
  stats: IndexStats;
  /** Sentences about the application; none after a write of single components. */
  facts: string[];
  warnings: string[];
  /**
   * Counts component rows that were inserted, moved or turned into tombstones; files, edges and
   * findings are not included.
   */
  rowsWritten: number;
  incremental: boolean;
}

/** How many components that are gone the index remembers. */
export const TOMBSTONE_CAP = 5000;
/**
 * Limits each of the three lists in the stored delta; the returned delta is not cut.
 */
const MAX_DELTA = 500;
const MAX_CHANGED = 2000;

/**
 * The constructor gathers what is stored and what is new, `run` does the writing, and `result` is
 * asked for after the commit. If `run` throws, the transaction is rolled back and the error
 * reaches the caller.
 */
export function writeIndex(db: IndexDatabase, input: WriteIndexInput): WriteIndexResult {
  const write = new IndexWrite(db, input);
  // `immediate` takes the write lock at the start. A transaction that began by reading could fail
  // at its first write if another connection had written in between.
  db.transaction(() => write.run()).immediate();
  return write.result();
}

/** The key itself is a secret; its hash tells whether the rows were written with it. */
export function keyFingerprint(placeholderKey: string): string {
  return hash("sha256", placeholderKey);
}

/**
 * Serves for one write. `stored` stays a picture of the index before it, while `storedFiles`
 * shrinks as file rows are deleted. The steps of `run` fill `delta`, `warnings` and `graphChanged`
 * as they go, so `result` makes sense only after `run`.
 */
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
  private readonly components: ReadonlyMap<string, ComponentParts>;
  private readonly files: readonly IndexedFile[];
  /**
   * Kept because an incremental write asks twice: when comparing and when inserting.
   */
  private readonly fingerprints = new Map<string, string>();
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
    // A full write drops the old edges and has nothing to compare with, so the reach is worked out
    // in any case.
    this.graphChanged = this.isFull;
    // Takes up the names that earlier writes of single components left for later. A full write
    // reads all scripts again and needs none of them.
    this.changes = new NameChanges(
      this.isFull ? null : (getMeta(db, "staleNames") as StoredNameChanges | null | undefined),
    );
    const { components, files } = gatherComponents(this.extracted, input);
    this.components = components;
    this.files = files;
  }

  /**
   * The order of the steps matters. Files are scanned before components are inserted, since a
   * secret found there sets a flag in the component's row. The live components and the lint schema
   * are read after the new rows and tombstones are in, because scripts are checked against the new
   * state. The reach comes after the edges.
   */
  run(): void {
    const scope = this.findScope();
    const storeFiles = this.scanFiles(scope);
    const { stored, components } = this;
    // Runs while the tables still hold the old rows.
    if (!this.isFull) this.changes.note(this.db, { scope, stored, components });
    this.deleteRows(scope);
    this.insertComponents(scope);
    this.writeTombstones(scope);
    // Read back from the tables, not from the input: when only a few components are given, the
    // others are known only there.
    const live = readLiveComponents(this.db);
    const schema = lintSchemaFromDb(this.db, live);
    const gaps = this.writeScripts(scope, schema, live);
    storeFiles();
    // A full write has dropped the indexes along with their tables. Otherwise they still exist and
    // this changes nothing.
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
    // A whole write has just reread the scripts these names concern, so the list is cleared. A
    // write of single components leaves it for the next whole one.
    setMeta(db, "staleNames", isWhole || this.changes.isEmpty ? null : this.changes.toStored());
    // Has to be compared before the next line replaces the stored gaps.
    this.graphChanged ||= !isDeepStrictEqual(gaps, getMeta(db, "refGaps"));
    setMeta(db, "refGaps", gaps);
    // After a write of single components, other rows may still come from an older writer, so the
    // version is left as it was.
    if (isWhole) setMeta(db, "writerVersion", INDEX_WRITER_VERSION);
    if (this.graphChanged || this.entryPointsChanged()) {
      // A model of a few components may lack the entry points of the others, so only a whole one
      // is handed on.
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

  /**
   * The entry points may differ although no edge does, for instance when one is switched off. Part
   * of an application can't show this, so the answer is then false.
   */
  private entryPointsChanged(): boolean {
    if (!this.isWhole) return false;
    const found = this.input.deps.collectEntryPoints(this.input.model);
    return !isDeepStrictEqual(found, getMeta(this.db, "entryPoints"));
  }

  // What to write

  /** The components whose rows are written anew; some of them are no longer in the model. */
  private findScope(): Set<string> {
    // Stored names are needed too: the tables are about to be dropped, and components that are
    // gone can be written back only if they are in scope.
    if (this.isFull) return new Set([...this.components.keys(), ...this.stored.keys()]);
    return this.isWhole ? this.changedScope() : this.listedScope();
  }

  /**
   * A component stays out of the scope only if its row is live, its fingerprint is equal and each
   * of its files is stored under its name with the same hash.
   */
  private changedScope(): Set<string> {
    const scope = new Set<string>();
    for (const [qname, component] of this.components) {
      const stored = this.stored.get(qname);
      // A component never seen gives undefined here and one that is gone gives a date, so both
      // count as changed.
      const isSame =
        stored?.deletedAt === null &&
        stored.fp === this.fingerprintOf(component) &&
        component.files.every(({ path, sha1 }) => {
          const file = this.storedFiles.get(path);
          return file?.qname === qname && file.sha1 === sha1;
        });
      if (!isSame) scope.add(qname);
    }
    // Live rows that the model no longer has; tombstones that already exist are left alone.
    for (const { qname, deletedAt } of this.stored.values()) {
      if (deletedAt === null && !this.components.has(qname)) scope.add(qname);
    }
    return scope;
  }

  private fingerprintOf(component: ComponentParts): string {
    const { qname } = component.row;
    let known = this.fingerprints.get(qname);
    if (known === undefined) this.fingerprints.set(qname, (known = fingerprint(component)));
    return known;
  }

  /** A listed form brings its stored fields along, so that those it lost go too; likewise a page. */
  private listedScope(): Set<string> {
    const listed = new Set(this.input.changed);
    // A copy, so that the checks below ask only for the names that were given. Parts that join the
    // scope don't bring in further parts.
    const scope = new Set(listed);
    for (const { row } of this.components.values()) {
      if (row.parentQname !== null && listed.has(row.parentQname)) scope.add(row.qname);
    }
    // Parts that the new model has lost appear only among the stored rows. In scope but without a
    // component, they become tombstones.
    for (const { qname, kind, parentQname, deletedAt } of this.stored.values()) {
      const isPart = kind === "field" || kind === "page_snippet";
      if (isPart && deletedAt === null && listed.has(parentQname ?? "")) scope.add(qname);
    }
    return scope;
  }

  // Files

  /** Scans the files in scope; answers the step that stores them, once the old rows are gone. */
  private scanFiles(scope: ReadonlySet<string>): () => void {
    const placeholderFor = indexPlaceholder(this.input.placeholderKey);
    // The texts wait in memory: the flags must be known before the components are inserted, but
    // the rows are stored later.
    const pending: { file: IndexedFile; body: string | null; secrets: SecretRow[] }[] = [];
    let unscanned = 0;
    for (const file of this.files) {
      const { path, qname, text, sha1 } = file;
      if (qname === null) {
        // A file without a component is no part of a targeted write.
        if (!this.isWhole) continue;
        const stored = this.isFull ? undefined : this.storedFiles.get(path);
        // If the file belonged to a component before, its row is written anew even when the text
        // is equal.
        if (stored?.qname === null && stored.sha1 === sha1) continue;
      } else if (!scope.has(qname)) {
        continue;
      }
      let body: string | null = null;
      let secrets: SecretRow[] = [];
      // Other files get a row in `files`, but their text is not searchable.
      if (qname !== null && /\.(?:deluge|zml)$/.test(path)) {
        try {
          ({ body, secrets } = searchableText(text, placeholderFor, this.input.deps));
        } catch {
          // `body` stays null, so a text whose scan failed never gets into the search, where a
          // credential would be readable.
          unscanned++;
        }
        // Must happen before `insertComponents` turns the flags into text.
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
        // The path may still be stored under a component outside the scope. Paths are unique in
        // `files`, so the insert would fail on such a row.
        this.deleteFile(path);
        const { lastInsertRowid } = addFile.run(path, qname, sha1);
        // The text takes the id of the file row as its rowid; `deleteFile` relies on this.
        if (body !== null) addText.run(lastInsertRowid, qname, path, body);
        for (const { line, kind, placeholder } of secrets) {
          addSecret.run(qname, line, kind, placeholder, path);
        }
      }
    };
  }

  /**
   * Removes the row, its text and the entry in the map, so a second call for the same path does
   * nothing.
   */
  private deleteFile(path: string): void {
    const stored = this.storedFiles.get(path);
    if (!stored) return;
    this.storedFiles.delete(path);
    this.deleteText.run(stored.id);
    this.deleteFileRow.run(stored.id);
  }

  // Components

  private deleteRows(scope: ReadonlySet<string>): void {
    const { db } = this;
    if (this.isFull) {
      // This takes the tombstones as well; `writeTombstones` puts them back from `stored`.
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
      // Tombstones have no entry in the name search, so only live rows need this.
      if (stored?.deletedAt === null) deleteName.run(stored.id);
      for (const statement of deletes) statement.run(qname);
    }
    const paths = new Set(this.files.map(({ path }) => path));
    for (const { path, qname } of this.storedFiles.values()) {
      // A component's files go when it is in scope. A file without a component goes only when a
      // whole write no longer contains it.
      const isGone = qname === null ? this.isWhole && !paths.has(path) : scope.has(qname);
      if (isGone) this.deleteFile(path);
    }
  }

  /**
   * Walks all gathered components, not only those in scope, because the others may have moved in
   * the export or need their flag back. Old rows of the scope must be gone by now, since `qname`
   * is unique.
   */
  private insertComponents(scope: ReadonlySet<string>): void {
    const { db } = this;
    const { now, onProgress } = this.input;
    const insert = db.prepare(INSERT_COMPONENT);
    const insertName = db.prepare(
      "INSERT INTO names_fts (rowid, qname, name, display_name, summary) VALUES (?, ?, ?, ?, NULL)",
    );
    const move = db.prepare("UPDATE components SET ord = ?, ds_line = ? WHERE id = ?");
    const changedPaths = this.input.changedPaths && new Set(this.input.changedPaths);
    let nextOrd = 0;
    // Finds the first free place for components that a targeted write adds. Stored places 0, 4 and
    // null give 1, 5 and again 5, so the new ones get 5, 6 and so on.
    for (const { ord } of this.stored.values()) nextOrd = Math.max(nextOrd, (ord ?? -1) + 1);

    let done = 0;
    for (const component of this.components.values()) {
      const { row, path } = component;
      const stored = this.stored.get(row.qname);
      const live = stored?.deletedAt === null ? stored : null;
      if (!scope.has(row.qname)) {
        // An equal component still changes place when others are added or removed before it. Two
        // numbers are then updated instead of the whole row.
        if (this.isWhole && live && (live.ord !== row.ord || live.dsLine !== row.dsLine)) {
          move.run(row.ord, row.dsLine, live.id);
          this.rowsWritten++;
        }
        // Its files were not scanned this time, so the flag is taken over from the stored row.
        if (live?.flags.includes("has_secrets")) row.flags.add("has_secrets");
        continue;
      }
      // A new component, or one of a kind in `CODE_ROOTS`, may change what is reached even if the
      // edges of the others stay equal.
      if (!live || CODE_ROOTS[row.kind]) this.graphChanged = true;
      // A row may be written anew and still count as unchanged. It then keeps its `changedAt` and
      // stays out of the delta.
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
        this.fingerprintOf(component),
      );
      this.rowsWritten++;
      if (!row.hidden) {
        // The tokenizer treats the dot as part of a word, so `Shop.pay` is a single term. It is
        // stored as `Shop.pay pay`, so that a search for `pay` finds it too.
        const own = row.kind === "function" ? row.qname.slice("fn:".length) : row.name;
        const names = own === row.name ? own : `${own} ${row.name}`;
        insertName.run(lastInsertRowid, row.qname, names, row.displayName);
      }
      if (++done % 500 === 0) {
        // The scope may include components that are gone, so the fraction can stop short of 0.4.
        // For 500 of 1000 it is 0.25.
        const total = scope.size;
        onProgress?.(0.1 + (0.3 * done) / total, `Indexing components ${done} / ${total}`);
      }
    }
  }

  /** Whether the export only confirms what Torvel itself wrote into the mirror before. */
  private isConfirmed(
    { row, files, snippetFiles }: ComponentParts,
    stored: StoredComponent,
    changedPaths: ReadonlySet<string>,
  ): boolean {
    const { kind, contentHash } = row;
    // Two missing hashes say nothing about the code, so null doesn't count as equal.
    if (kind === "function") return contentHash !== null && stored.contentHash === contentHash;
    if (kind !== "workflow" && kind !== "schedule" && kind !== "page") return false;
    const own = [...files, ...snippetFiles];
    // Without files there is nothing that could confirm the component.
    if (own.length === 0) return false;
    const changed = own.filter(({ path }) => changedPaths.has(path));
    // The mirror write left all its files as they were, so the export brought nothing new.
    if (changed.length === 0) return true;
    // Changed files are accepted only if they are scripts and the content hash is still equal. For
    // a page any changed file is a modification.
    return (
      kind !== "page" &&
      changed.every(({ path }) => path.endsWith(".deluge")) &&
      stored.contentHash === contentHash
    );
  }

  /**
   * Puts back, as tombstones, the components in scope that the model no longer has; their rows
   * were deleted before. Those that were already gone keep their date.
   */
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
      // Only components that go with this write enter the delta, and the cap doesn't count them.
      // Of older tombstones in scope, the 5001st newest and those after it are not written back.
      if (stored.deletedAt === null) this.delta.removed.push(qname);
      else if (++kept > TOMBSTONE_CAP) continue;
      const at = stored.deletedAt ?? now;
      const lower = searchName({ kind, name, namespace });
      insert.run({ ...stored, at, nameLc: lower, qnameLc: qname.toLowerCase() });
      this.rowsWritten++;
    }
    // Back into the order they had in the index, since the loop went by date and id.
    this.delta.removed.sort(
      (a, b) => (this.stored.get(a)?.ord ?? 0) - (this.stored.get(b)?.ord ?? 0),
    );
    // A full write had all old tombstones in scope and limited them in the loop. Otherwise most
    // may still lie untouched in the table, so old and new are trimmed there together.
    if (this.isFull) return;
    db.prepare(
      `DELETE FROM components WHERE deleted_at IS NOT NULL AND id NOT IN (
         SELECT id FROM components WHERE deleted_at IS NOT NULL
         ORDER BY deleted_at DESC, id DESC LIMIT ?)`,
    ).run(TOMBSTONE_CAP);
  }

  // Scripts

  /** Writes edges and findings; answers the components whose references are not all known. */
  private writeScripts(scope: ReadonlySet<string>, schema: LintSchema, live: LiveComponent[]) {
    const { db, components, input } = this;
    // Starts from the scope and also takes in unchanged scripts that the changed names concern,
    // since their edges or findings may now come out differently.
    const reread = new Set(scope);
    if (this.isWhole && !this.isFull) {
      for (const qname of this.changes.concerned(db, components, live)) reread.add(qname);
    }
    // Must be read before the edges are deleted. If the graph is already known to have changed,
    // the query is spared.
    const ways = this.graphChanged ? null : waysFrom(db, reread);
    if (!this.isFull) deleteScriptRows(db, reread);
    const reader = new CodeReader(input.deps, schema, live);
    const found = [...components.values()].filter(({ row }) => reread.has(row.qname));
    writeScriptRows(db, found, reader, (done, total) => {
      input.onProgress?.(0.45 + (0.4 * done) / total, `Indexing code ${done} / ${total}`);
    });
    // When `ways` is null the flag is already set and nothing is compared. Otherwise both texts
    // come from the same set in the same order, so they differ only where the edges do.
    this.graphChanged ||= ways !== waysFrom(db, reread);
    if (reader.refsFailed > 0) {
      this.warnings.push(`reference extraction failed on ${reader.refsFailed} code units`);
    }
    if (reader.lintFailed > 0) this.warnings.push(`lint failed on ${reader.lintFailed} code units`);

    const stored = this.isFull ? [] : ((getMeta(db, "refGaps") as string[] | undefined) ?? []);
    // Components that were not read again keep the gap noted before; for the others only the new
    // reading counts.
    const kept = stored.filter((qname) => !reread.has(qname));
    // Sorted and without duplicates, so that `run` can compare it with the stored list.
    return [...new Set([...kept, ...reader.gaps])].sort(byCodeUnits);
  }

  /**
   * The counts are complete even where the lists are cut: 600 added components give the count 600
   * and 500 names. The mode is `full` for an incremental write of the whole application too.
   */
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

/**
 * Function `pay` in namespace `Shop` gives `shop.pay`; other kinds use their name alone.
 */
function searchName({
  kind,
  name,
  namespace,
}: Pick<ComponentRow, "kind" | "name" | "namespace">): string {
  const own = kind === "function" && namespace !== null ? `${namespace}.${name}` : name;
  return own.toLowerCase();
}

/**
 * Split at its commas to get one question mark for each column.
 */
const COLUMNS = `qname, kind, name, namespace, parent_qname, display_name, path, start_line, end_line,
  ds_line, signature, return_type, params_json, data_type, attrs_json, loc, tokens_est, content_hash,
  raw_hash, flags, first_seen, last_seen, deleted_at, ord, name_lc, qname_lc, hidden, changed_at, fp`;
const INSERT_COMPONENT = `INSERT INTO components (${COLUMNS})
  VALUES (${COLUMNS.split(",").fill("?").join(", ")})`;

/**
 * Columns that are not named here, such as `ord`, `ds_line` and `fp`, become null. The row is
 * hidden, and the date of removal also serves as last seen and changed.
 */
const INSERT_TOMBSTONE = `INSERT INTO components (qname, kind, name, namespace, parent_qname, path,
    content_hash, raw_hash, first_seen, last_seen, changed_at, deleted_at, name_lc, qname_lc, flags, hidden)
  VALUES (@qname, @kind, @name, @namespace, @parentQname, @path,
    @contentHash, @rawHash, @firstSeen, @at, @at, @at, @nameLc, @qnameLc, '', 1)`;
