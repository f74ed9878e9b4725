/**
 * Which scripts to read again after the application's names changed. What a script refers to, and
 * what the linter says of it, depends on names that it mentions; all other scripts keep their rows.
 */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import { ALL_RULES } from "../deluge/lint/registry.ts";
import type { ComponentParts } from "./component-parts.ts";
import type { LiveComponent } from "./live-components.ts";
import type { CodeUnit, ComponentRow } from "./model-rows.ts";
import type { IndexDatabase } from "./schema.ts";
import type { StoredComponent } from "./stored-rows.ts";

/** As stored between writes, in lower case. */
export interface StoredNameChanges {
  /** Every script may be concerned, whatever it mentions. */
  all?: boolean;
  names: string[];
  fieldsByForm: Record<string, string[]>;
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

/** All that the use of a component depends on, from its row. */
const USAGE = `coalesce(params_json, '') || '|' || coalesce(return_type, '') || '|' ||
  CASE kind WHEN 'field' THEN data_type || attrs_json ELSE '' END`;

/** The same of a row that isn't written yet. */
function usageOf({ kind, paramsJson, returnType, dataType, attrsJson }: ComponentRow): string {
  const field = kind === "field" ? `${dataType}${attrsJson}` : "";
  return `${paramsJson ?? ""}|${returnType ?? ""}|${field}`;
}

/** Beyond this many names, looking for each costs more than reading every script. */
const MAX_NAMES = 300;

export class NameChanges {
  private all: boolean;
  /** Functions, forms, reports and pages that came, went or changed how they are used. */
  private readonly names = new Set<string>();
  private readonly fieldsByForm = new Map<string, Set<string>>();

  constructor(stored?: StoredNameChanges | null) {
    this.all = stored?.all ?? false;
    for (const name of stored?.names ?? []) this.names.add(name);
    for (const [form, fields] of Object.entries(stored?.fieldsByForm ?? {})) {
      this.fieldsByForm.set(form, new Set(fields));
    }
  }

  get isEmpty(): boolean {
    return !this.all && this.names.size === 0 && this.fieldsByForm.size === 0;
  }

  /** Compares what is about to be written with the rows that still stand. */
  note(
    db: IndexDatabase,
    {
      scope,
      stored,
      components,
    }: {
      scope: ReadonlySet<string>;
      stored: ReadonlyMap<string, StoredComponent>;
      components: ReadonlyMap<string, ComponentParts>;
    },
  ): void {
    const usage = db.prepare(`SELECT ${USAGE} FROM components WHERE id = ?`).pluck();
    let functions = 0;
    for (const { kind, deletedAt } of stored.values()) {
      if (kind === "function" && deletedAt === null) functions++;
    }
    const hadFunctions = functions > 0;
    for (const qname of scope) {
      const old = stored.get(qname);
      const row = components.get(qname)?.row;
      const named = row ?? old;
      if (!named || !NAMED_IN_CODE.has(named.kind)) continue;
      const before = old?.deletedAt === null ? usage.get(old.id) : null;
      if (named.kind === "function") {
        functions += Number(row !== undefined) - Number(before !== null);
      }
      if (before !== (row ? usageOf(row) : null)) this.add(named);
    }
    // Calls of unknown functions are found only in applications that have functions.
    if (hadFunctions !== functions > 0) this.all = true;
    // Of names that differ in letter case only, code means the first, and they may have changed places.
    const folded = new Set<string>();
    for (const { row } of components.values()) {
      const key = row.qname.toLowerCase();
      if (folded.has(key)) this.add(row);
      folded.add(key);
    }
  }

  private add({ kind, name, parentQname }: Pick<StoredComponent, NamingColumn>): void {
    if (!NAMED_IN_CODE.has(kind)) return;
    const folded = name.toLowerCase();
    if (kind !== "field") {
      this.names.add(folded);
      return;
    }
    const form = (parentQname ?? "").slice("form:".length).toLowerCase();
    const fields = this.fieldsByForm.get(form) ?? new Set();
    this.fieldsByForm.set(form, fields.add(folded));
  }

  toStored(): StoredNameChanges {
    return {
      all: this.all,
      names: [...this.names],
      fieldsByForm: Object.fromEntries(
        Array.from(this.fieldsByForm, ([form, fields]) => [form, [...fields]]),
      ),
    };
  }

  /** The components whose references or findings may have changed without their doing. */
  concerned(
    db: IndexDatabase,
    components: ReadonlyMap<string, ComponentParts>,
    live: readonly LiveComponent[],
  ): string[] {
    if (this.isEmpty) return [];
    const mentions = this.mentions(live);
    // Where a name is unknown, the finding may offer a similar one: any new name may be that.
    const guessing = new Set(
      db
        .prepare(
          `SELECT DISTINCT qname FROM lints
           WHERE rule IN (SELECT value FROM json_each(?)) OR message LIKE '%did you mean%'`,
        )
        .pluck()
        .all(JSON.stringify(SCHEMA_RULES)) as string[],
    );
    return [...components.values()]
      .filter(
        ({ row, units, edges }) =>
          guessing.has(row.qname) ||
          units.some(mentions) ||
          edges.some(({ kind, dst }) => kind === "opens" && mentions({ code: dst })),
      )
      .map(({ row }) => row.qname);
  }

  private mentions(
    live: readonly LiveComponent[],
  ): (unit: Pick<CodeUnit, "code" | "boundForm">) => boolean {
    let size = this.names.size;
    for (const fields of this.fieldsByForm.values()) size += fields.size + 1;
    if (this.all || size > MAX_NAMES) return () => true;

    // A script may reach a form's records through a lookup field, without ever naming the form.
    const lookupsByForm = new Map<string, string[]>();
    for (const { name, attrs } of live) {
      const target = attrs.lookup?.form.toLowerCase();
      if (target === undefined) continue;
      if (!this.names.has(target) && !this.fieldsByForm.has(target)) continue;
      lookupsByForm.set(target, [...(lookupsByForm.get(target) ?? []), name.toLowerCase()]);
    }
    const names = new Set(this.names);
    for (const name of this.names)
      for (const field of lookupsByForm.get(name) ?? []) names.add(field);
    const changedForms = Array.from(this.fieldsByForm, ([form, fields]) => ({
      form,
      ways: [form, ...(lookupsByForm.get(form) ?? [])],
      // An insert may lack a field that it doesn't name.
      uses: ["insert", ...fields],
    }));

    return ({ code, boundForm }) => {
      const text = code.toLowerCase();
      const bound = boundForm?.toLowerCase();
      if (bound !== undefined && names.has(bound)) return true;
      if (mentionsAny(text, names)) return true;
      return changedForms.some(
        ({ form, ways, uses }) =>
          (bound === form || mentionsAny(text, ways)) && mentionsAny(text, uses),
      );
    };
  }
}

function mentionsAny(text: string, words: Iterable<string>): boolean {
  for (const word of words) if (mentions(text, word)) return true;
  return false;
}

/** Whether a text holds a word that isn't part of a longer one. */
function mentions(text: string, word: string): boolean {
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    if (!isWordAt(text, at - 1) && !isWordAt(text, at + word.length)) return true;
  }
  return false;
}

function isWordAt(text: string, offset: number): boolean {
  const code = text.charCodeAt(offset);
  return (code >= 97 && code <= 122) || (code >= 48 && code <= 57) || code === 95;
}
