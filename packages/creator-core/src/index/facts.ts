/**
 * What others ask of the application again and again, worked out once at the end of each write: what
 * the linter knows of it, what plans are checked against, what the agent is told, and the counts.
 */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { LintField, LintSchema } from "../deluge/lint/diagnostic.ts";
import { setEntry } from "../ds/records.ts";
import type { AppModel, DsHeader } from "../model/app-model.ts";
import { type LiveComponent, readLiveComponents } from "./live-components.ts";
import type { ComponentRow } from "./model-rows.ts";
import { byCodeUnits } from "./ordering.ts";
import { getMeta, type IndexDatabase } from "./schema.ts";

/**
 * Three of the builders, for the linter, for plans and for the agent, each walk one list of live
 * components, which a caller can read once and pass to all of them, since none of them changes it.
 * They differ in what they leave out: the linter's schema keeps hidden fields but drops nested
 * ones, the live facts do the reverse, and the application's index drops both. The statistics and
 * the sentences after a pull query the tables directly, so components, edges, reach, lints and
 * secrets must be written before these are asked. Nothing here writes to the database.
 */
export interface LiveFacts {
  /** By name in lower case. */
  functions: Record<string, { qname: string; contentHash: string; arity: number }>;
  /** By form and field path, such as `Address.City`. */
  forms: Record<string, Record<string, LiveField>>;
  /**
   * `scriptHash` is null for a workflow without a script. `scriptCount` is absent when the stored
   * attributes hold no events, which is not the same as 0.
   */
  workflows: Record<string, { form?: string; scriptHash: string | null; scriptCount?: number }>;
  schedules: Record<string, { scriptHash: string | null; active: boolean; scriptCount?: number }>;
  reports: string[];
  pages: Record<string, { contentHash: string | null }>;
  actions: Record<string, { scriptHash: string | null }>;
}

/**
 * Optional members are left out when there is nothing to tell, while `mandatory` and `unique` fall
 * back to false.
 */
export interface LiveField {
  type: string;
  choices?: string[];
  lookup?: { form: string; displayField?: string };
  mandatory: boolean;
  unique: boolean;
  displayName?: string;
  defaultValue?: string;
  helpText?: string;
}

export interface AppIndex {
  header: { displayName: string; timeZone?: string; dateFormat?: string };
  namespaces: { name: string; functionCount: number; functions: string[] }[];
  forms: {
    linkName: string;
    displayName?: string;
    fieldCount: number;
    fields: { linkName: string; type: string }[];
  }[];
  reports: number;
  workflows: number;
  schedules: number;
  pages: string[];
  connections: string[];
  /**
   * Additions come first, then modifications, then removals; within each group the order is that
   * of the delta.
   */
  recentlyChanged: { qname: string; change: "added" | "modified" | "removed" }[];
}

/** Qualified names. */
export interface IndexDelta {
  added: string[];
  removed: string[];
  modified: string[];
}

/**
 * One limit for the three kinds of change together: with 45 added, 10 modified and 3 removed, the
 * list holds the 45 and the first 5 modified, and no removal.
 */
const MAX_RECENT = 50;

/** Names sort alike on every machine. */
const collator = new Intl.Collator("en");

/**
 * The type argument makes the compiler reject an entry that the linter doesn't know, but it
 * doesn't notice when the linter gains a type that is absent here. Such a type would reach the
 * linter as `unknown`.
 */
const LINT_DATA_TYPES: ReadonlySet<string> = new Set<LintField["dataType"]>([
  "string",
  "bigint",
  "decimal",
  "record_id",
  "bool",
  "date",
  "datetime",
  "list",
  "record_id_list",
  "map",
]);

/**
 * Forms are entered before fields, because a field is taken only when its form already has an
 * entry. Hidden fields stay in, so that scripts may refer to system fields such as `ID`.
 */
export function lintSchemaFromDb(
  db: IndexDatabase,
  live: readonly LiveComponent[] = readLiveComponents(db),
): LintSchema {
  const forms: Record<string, { fields: Record<string, LintField> }> = {};
  const functions: Record<string, LintSchema["functions"][string]> = {};
  for (const { name } of ofKind(live, "form")) setEntry(forms, name, { fields: {} });
  for (const field of ofKind(live, "field")) {
    const form = formOf(field);
    // `Object.hasOwn` is needed because the form's name is data: a plain lookup of `constructor`
    // would find what each object inherits.
    if (isNested(field) || !Object.hasOwn(forms, form)) continue;
    setEntry(forms[form]!.fields, field.name, lintField(field));
  }
  // The first of two functions whose names differ in letter case is the one that a call means.
  for (const { qname, params, returnType } of ofKind(live, "function")) {
    // `fn:math.Add` gives the name `math.Add` and the key `math.add`. The name keeps its spelling,
    // and only the key is folded.
    const name = qname.slice("fn:".length);
    const key = name.toLowerCase();
    if (Object.hasOwn(functions, key)) continue;
    const typed = params.map(({ name, type, isFormType }) =>
      isFormType ? { name, type, isFormType: true as const } : { name, type },
    );
    setEntry(functions, key, { qname: name, params: typed, returnType: returnType ?? "void" });
  }
  return { forms, functions };
}

/**
 * Members that are false or empty are left out, since spreading `false` or `undefined` adds
 * nothing. A stored data type outside `LINT_DATA_TYPES`, or none at all, becomes `unknown`. An
 * initial value that is an empty string still counts as a default, because the test is for
 * `undefined`.
 */
function lintField({ dataType, attrs }: LiveComponent): LintField {
  const { choices, lookup, flags = {} } = attrs;
  // The flag's name only has to contain `encrypt`, and its value may be the boolean or the text
  // `true`.
  const encrypted = Object.entries(flags).some(
    ([flag, value]) => flag.includes("encrypt") && (value === true || value === "true"),
  );
  const known = LINT_DATA_TYPES.has(dataType ?? "");
  return {
    type: attrs.type || "text",
    dataType: known ? (dataType as LintField["dataType"]) : "unknown",
    ...(lookup?.multi && { multi: true }),
    ...(attrs.subform && { subform: true }),
    ...(lookup && { lookupForm: lookup.form }),
    ...(attrs.mandatory && { mandatory: true }),
    ...((attrs.initialValue ?? attrs.formula) !== undefined && { hasDefault: true }),
    ...(choices && choices.length > 0 && { choices }),
    ...(encrypted && { encrypted }),
  };
}

/**
 * Builds a new object on each call, which matters because `liveFactsFromDb` fills the one it gets.
 */
export function noLiveFacts(): LiveFacts {
  return {
    functions: {},
    forms: {},
    workflows: {},
    schedules: {},
    reports: [],
    pages: {},
    actions: {},
  };
}

/**
 * Goes through the list once and sorts each component into its group by kind. Kinds without a
 * case, such as connections and variables, leave no trace.
 */
export function liveFactsFromDb(
  db: IndexDatabase,
  live: readonly LiveComponent[] = readLiveComponents(db),
): LiveFacts {
  const facts = noLiveFacts();
  for (const component of live) {
    const { qname, kind, name, contentHash, attrs } = component;
    if (component.hidden) continue;
    switch (kind) {
      case "function": {
        const own = qname.slice("fn:".length);
        // The list is in the order of the application, so keeping the first entry agrees with
        // `lintSchemaFromDb` on which of `Add` and `add` is meant.
        if (Object.hasOwn(facts.functions, own.toLowerCase())) break;
        setEntry(facts.functions, own.toLowerCase(), {
          qname: own,
          contentHash: contentHash ?? "",
          arity: component.params.length,
        });
        break;
      }
      case "form":
        // An entry may already stand here if a field came before its form; writing a new one would
        // lose that field.
        if (!Object.hasOwn(facts.forms, name)) setEntry(facts.forms, name, {});
        break;
      case "field": {
        const form = formOf(component);
        if (!Object.hasOwn(facts.forms, form)) setEntry(facts.forms, form, {});
        // The key is the whole path, so `City` inside `Address` is stored as `Address.City` and
        // can't collide with a `City` at the top of the form.
        setEntry(facts.forms[form]!, attrs.path ?? name, liveField(component));
        break;
      }
      case "workflow":
        // Scripts are counted over all events together: one event with a script and another
        // action, and a second event with a script, give 2.
        setEntry(facts.workflows, name, {
          ...(attrs.form && { form: attrs.form }),
          scriptHash: contentHash,
          ...(attrs.events && {
            scriptCount: countScripts(attrs.events.flatMap(({ actions }) => actions)),
          }),
        });
        break;
      case "schedule":
        // Any status other than exactly `inactive`, a missing one included, counts as active.
        setEntry(facts.schedules, name, {
          scriptHash: contentHash,
          active: attrs.status !== "inactive",
          ...(attrs.actions && { scriptCount: countScripts(attrs.actions) }),
        });
        break;
      case "report":
        facts.reports.push(name);
        break;
      case "page":
        setEntry(facts.pages, name, { contentHash });
        break;
      case "action":
        setEntry(facts.actions, name, { scriptHash: contentHash });
        break;
    }
  }
  // Sorting makes the list independent of where the reports stand in the application.
  facts.reports.sort(byCodeUnits);
  return facts;
}

function countScripts(kinds: readonly string[]): number {
  return kinds.filter((kind) => kind === "script").length;
}

/**
 * A field without a display name is given its own name as title, but a display name that is stored
 * and blank leaves the title out altogether. A description of type `none` yields no help text even
 * if it carries a message.
 */
function liveField({ name, displayName, attrs }: LiveComponent): LiveField {
  const { choices, lookup, description, initialValue } = attrs;
  const title = displayName ?? name;
  const helpText = description?.type === "none" ? undefined : description?.message;
  return {
    type: attrs.type || "text",
    ...(choices && { choices }),
    ...(lookup && {
      lookup: {
        form: lookup.form,
        ...(lookup.displayFormat && { displayField: lookup.displayFormat }),
      },
    }),
    mandatory: attrs.mandatory ?? false,
    unique: attrs.unique ?? false,
    ...(title.trim() !== "" && { displayName: title }),
    ...(initialValue && { defaultValue: initialValue }),
    ...(helpText && { helpText }),
  };
}

/**
 * Groups functions by namespace and fields by form first, then puts the result together from those
 * groups. Forms and namespaces are sorted by name, whereas the fields of a form keep the order of
 * the application.
 */
export function appIndexFromDb(
  db: IndexDatabase,
  delta: IndexDelta,
  live: readonly LiveComponent[] = readLiveComponents(db),
): AppIndex {
  const functionsByNamespace = new Map<string, string[]>();
  // Sorting before grouping means that each namespace receives its functions already in order.
  const functions = ofKind(live, "function").toSorted((a, b) =>
    byCodeUnits(a.qname.toLowerCase(), b.qname.toLowerCase()),
  );
  for (const { namespace, name } of functions) {
    // Functions without a namespace are gathered under `_global`, which the sort below puts after
    // the other namespaces.
    const names = functionsByNamespace.get(namespace ?? "_global");
    if (names) names.push(name);
    else functionsByNamespace.set(namespace ?? "_global", [name]);
  }
  const fieldsByForm = new Map<string, { linkName: string; type: string }[]>();
  for (const field of ofKind(live, "field")) {
    if (field.hidden || isNested(field)) continue;
    const entry = { linkName: field.name, type: field.attrs.type || "text" };
    const fields = fieldsByForm.get(formOf(field));
    if (fields) fields.push(entry);
    else fieldsByForm.set(formOf(field), [entry]);
  }
  // The header may not have been stored yet, so each part of it is read as optional and the
  // display name falls back to an empty string.
  const stored = getMeta(db, "header") as Partial<DsHeader> | null | undefined;
  const count = (kind: ComponentKind) => ofKind(live, kind).filter(({ hidden }) => !hidden).length;
  const names = (kind: ComponentKind) =>
    ofKind(live, kind)
      .map(({ name }) => name)
      .sort(byName);
  return {
    header: {
      displayName: stored?.displayName ?? "",
      ...(stored?.timeZone && { timeZone: stored.timeZone }),
      ...(stored?.dateFormat && { dateFormat: stored.dateFormat }),
    },
    namespaces: Array.from(functionsByNamespace, ([name, functions]) => ({
      name,
      functionCount: functions.length,
      functions,
    })).sort(
      (a, b) =>
        Number(a.name === "_global") - Number(b.name === "_global") || byName(a.name, b.name),
    ),
    forms: ofKind(live, "form")
      .toSorted((a, b) => byName(a.name, b.name))
      .map(({ name, displayName }) => {
        // A form with no visible top-level fields has no group, and gets a count of 0 and an empty
        // list.
        const fields = fieldsByForm.get(name) ?? [];
        const title = displayName ? { displayName } : {};
        return { linkName: name, ...title, fieldCount: fields.length, fields };
      }),
    reports: count("report"),
    workflows: count("workflow"),
    schedules: count("schedule"),
    pages: names("page"),
    connections: names("connection"),
    recentlyChanged: (["added", "modified", "removed"] as const)
      .flatMap((change) =>
        delta[change]
          .filter((qname) => !qname.startsWith("field:"))
          .map((qname) => ({ qname, change })),
      )
      .slice(0, MAX_RECENT),
  };
}

/**
 * Letter case is ignored at first. Names that differ in nothing else, such as `Add` and `add`, are
 * then told apart by `byCodeUnits`, so their order doesn't hang on the order they came in.
 */
function byName(a: string, b: string): number {
  return collator.compare(a.toLowerCase(), b.toLowerCase()) || byCodeUnits(a, b);
}

function ofKind(live: readonly LiveComponent[], kind: ComponentKind): LiveComponent[] {
  return live.filter((component) => component.kind === kind);
}

/**
 * `form:Order` gives `Order`; a component without a parent gives an empty string.
 */
function formOf({ parentQname }: LiveComponent): string {
  return (parentQname ?? "").slice("form:".length);
}

/**
 * The path has to be asked because the name of a nested field is only its last part: `City` with
 * the path `Address.City` is nested.
 */
function isNested({ name, attrs }: LiveComponent): boolean {
  return (attrs.path ?? name).includes(".");
}

/**
 * Pairs each figure of the statistics with the kind it counts. `satisfies` checks both sides and
 * still keeps the exact keys, from which `statsFromDb` takes its type.
 */
const COUNTED = {
  functions: "function",
  forms: "form",
  fields: "field",
  reports: "report",
  pages: "page",
  workflows: "workflow",
  schedules: "schedule",
  actions: "action",
} as const satisfies Partial<Record<keyof IndexStats, ComponentKind>>;

export function statsFromDb(
  db: IndexDatabase,
  parserVersion: string,
  syncedAt?: string,
): IndexStats {
  // Each raw row is a pair of kind and count, which is just what a `Map` is built from. A kind
  // without rows is missing here and is read as 0 below.
  const counts = new Map(
    db
      .prepare(
        `SELECT kind, count(*) FROM components WHERE deleted_at IS NULL AND hidden = 0
         GROUP BY kind`,
      )
      .raw()
      .all() as [string, number][],
  );
  const number = (sql: string) => db.prepare(sql).pluck().get() as number;
  // `functions` is taken out so that `namespaces` can follow it directly in the result.
  const { functions, ...rest } = Object.fromEntries(
    Object.entries(COUNTED).map(([name, kind]) => [name, counts.get(kind) ?? 0]),
  ) as Record<keyof typeof COUNTED, number>;
  // `count(DISTINCT …)` passes over null, so functions without a namespace don't add one, although
  // `appIndexFromDb` lists them under `_global`.
  return {
    ...(syncedAt !== undefined && { syncedAt }),
    functions,
    namespaces: number(
      `SELECT count(DISTINCT namespace) FROM components
       WHERE kind = 'function' AND deleted_at IS NULL`,
    ),
    ...rest,
    lintErrors: number("SELECT count(*) FROM lints WHERE severity = 'error'"),
    secretsFound: number("SELECT count(*) FROM secrets"),
    parserVersion,
  };
}

const figures = new Intl.NumberFormat("en-US");

/** A number with its word, such as `1 function` and `1,204 functions`. */
export function counted(count: number, word: string): string {
  // The plural only adds an `s`, so the word must be one that forms it that way. Zero takes the
  // plural too.
  return `${figures.format(count)} ${word}${count === 1 ? "" : "s"}`;
}

/** What is worth telling of a whole application after a pull, in sentences. */
export function factsFor(
  model: AppModel,
  rows: readonly Pick<ComponentRow, "qname" | "kind" | "loc" | "flags">[],
  db: IndexDatabase,
): string[] {
  // Sentences appear in the order they are pushed. The first is always there; the others depend on
  // there being something to tell.
  const facts: string[] = [];
  const sizes = new Map<string, number>();
  // Functions without a namespace count in the total of the first sentence but towards no
  // namespace.
  for (const { namespace } of model.functions) {
    if (namespace !== null) sizes.set(namespace, (sizes.get(namespace) ?? 0) + 1);
  }
  facts.push(
    [
      `${counted(model.functions.length, "function")} in ${counted(sizes.size, "namespace")}`,
      counted(model.forms.length, "form"),
      counted(model.reports.length, "report"),
      counted(model.workflows.length, "workflow"),
    ].join(" · "),
  );
  // Of namespaces with equally many functions the first by name wins. Without any namespace
  // `largest` is undefined and the sentence is skipped.
  const [largest] = [...sizes].sort((a, b) => b[1] - a[1] || byName(a[0], b[0]));
  if (largest) facts.push(`Largest namespace: ${largest[0]} (${counted(largest[1], "function")})`);

  const busiest = mostCalled(db);
  if (busiest.callers > 1) {
    facts.push(`Most called: ${bareName(busiest.qname)} (${counted(busiest.callers, "caller")})`);
  }

  const functions = rows.filter(({ kind }) => kind === "function");
  let biggest = functions[0];
  // The strict comparison keeps the earliest of several functions of the same length, and a row
  // without a line count weighs 0.
  for (const row of functions) if ((row.loc ?? 0) > (biggest?.loc ?? 0)) biggest = row;
  if (biggest?.loc && biggest.loc > 1) {
    facts.push(
      `Biggest function: ${bareName(biggest.qname)} (${figures.format(biggest.loc)} lines)`,
    );
  }

  // `extractModel` doesn't set `has_secrets`, so the flag must have been added to the rows before
  // this call for the sentence to appear.
  const withSecrets = rows.filter(({ flags }) => flags.has("has_secrets"));
  if (withSecrets.length > 0) {
    const own = withSecrets.filter(({ kind }) => kind === "function").length;
    const others = withSecrets.length - own;
    // Everything that isn't a function is called a script. The verb follows the total: one
    // function and one script give `1 function and 1 script contain`.
    const parts = [own > 0 && counted(own, "function"), others > 0 && counted(others, "script")];
    const verb = withSecrets.length === 1 ? "contains" : "contain";
    facts.push(
      `${parts.filter(Boolean).join(" and ")} ${verb} hard-coded credentials` +
        " — Torvel will never send them to a model",
    );
  }
  // The kind needn't be checked, because extraction sets this flag on functions alone.
  const scratch = rows.filter(({ flags }) => flags.has("scratch")).length;
  if (scratch > 0) {
    const verb = scratch === 1 ? "looks" : "look";
    facts.push(
      `${counted(scratch, "function")} ${verb} like scratch or test code — shown last in search`,
    );
  }
  // An edge from the function to itself would count as a call, since the condition doesn't look at
  // where the edge starts.
  const uncalled = countFunctions(
    db,
    `NOT EXISTS (SELECT 1 FROM edges
       WHERE dst_qname = qname AND edges.kind IN ('calls', 'triggers'))`,
  );
  if (model.functions.length > 0 && uncalled > 0) {
    facts.push(
      `${counted(uncalled, "function")} nothing in the app calls (API, manual or dead code)`,
    );
  }
  // A function needs a row in `reach` that says 0; one without any row there isn't counted.
  const unreached = countFunctions(
    db,
    "EXISTS (SELECT 1 FROM reach WHERE reach.qname = components.qname AND reachable = 0)",
  );
  if (unreached > 0) facts.push(`${counted(unreached, "function")} no enabled entry point reaches`);
  return facts;
}

/** A function has at most as many callers as calls, which are quicker to count. */
function mostCalled(db: IndexDatabase): { qname: string; callers: number } {
  // In SQLite `CROSS JOIN` also fixes the order of the join: components are the outer loop and
  // edges are looked up for each.
  const called = db
    .prepare(
      `SELECT qname, count(*) AS calls
       FROM components CROSS JOIN edges ON dst_qname = qname AND edges.kind IN ('calls', 'triggers')
       WHERE components.kind = 'function' AND deleted_at IS NULL
       GROUP BY qname ORDER BY calls DESC, qname`,
    )
    .raw()
    .all() as [qname: string, calls: number][];
  const countCallers = db
    .prepare(
      `SELECT count(DISTINCT src_qname) FROM edges
       WHERE dst_qname = ? AND kind IN ('calls', 'triggers')`,
    )
    .pluck();
  let most = { qname: "", callers: 0 };
  for (const [qname, calls] of called) {
    // With 10 calls from 2 callers, then 5 calls from 4, a third function with 3 calls can't reach
    // 4 and the search ends. A function with exactly 4 calls is still examined, because it could
    // tie and have the earlier name.
    if (calls < most.callers) break;
    const callers = countCallers.get(qname) as number;
    const isFirst = callers === most.callers && qname < most.qname;
    if (callers > most.callers || isFirst) most = { qname, callers };
  }
  return most;
}

/**
 * The condition becomes part of the SQL text, so it must be a fixed string as in both calls. A
 * column that the inner table also has needs the prefix `components.`, as `qname` does with
 * `reach`.
 */
function countFunctions(db: IndexDatabase, condition: string): number {
  const sql = `SELECT count(*) FROM components
    WHERE components.kind = 'function' AND deleted_at IS NULL AND ${condition}`;
  return db.prepare(sql).pluck().get() as number;
}

/**
 * Cuts after the first colon only. Without a colon `indexOf` gives -1, the cut starts at 0 and the
 * name stays whole.
 */
function bareName(qname: string): string {
  return qname.slice(qname.indexOf(":") + 1);
}
