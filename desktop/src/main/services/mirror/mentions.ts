/**
 * What the composer offers behind an "@". It is asked at every key stroke, so each source gives a few
 * entries only, and one that fails is left out.
 */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { FeatureComponent } from "@torvel/contracts/features/feature-components";
import type { MentionGroup, MentionSuggestion } from "@torvel/contracts/mirror/search-results";
import type { Mention } from "@torvel/contracts/rpc/shared/mention";
import { qnameOf } from "@torvel/creator-core/components/qualified-names";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { callGraph } from "./call-graph.ts";
import {
  rank,
  search,
  searchCandidates,
  searchFields,
  subtitle,
  termsOf,
  titleOf,
} from "./component-search.ts";
import {
  attributesOf,
  type IndexedComponent,
  type IndexHandle,
  ownName,
  refOf,
} from "./index-handle.ts";

export interface MentionOptions {
  /**
   * Fills the suggested group from this feature, unless the query begins with a scope.
   */
  featureId?: string;
  /** 1 to 50; 30 when absent. */
  limit?: number;
}

/** In the order in which they are shown. */
const GROUPS: readonly MentionGroup[] = [
  "suggested",
  "functions",
  "forms",
  "fields",
  "reports",
  "pages",
  "workflows",
  "schedules",
  "features",
  "knowledge",
  "files",
  "special",
];

/** Connections and variables are never offered. */
const GROUP_OF_KIND: Partial<Record<ComponentKind, MentionGroup>> = {
  function: "functions",
  form: "forms",
  field: "fields",
  report: "reports",
  page: "pages",
  page_snippet: "pages",
  workflow: "workflows",
  action: "workflows",
  approval: "workflows",
  blueprint: "workflows",
  batch: "workflows",
  schedule: "schedules",
};

/** What a query may begin with to search one kind of thing only. */
const SCOPES: readonly [prefix: string, kinds: readonly ComponentKind[] | "features"][] = [
  ["fn:", ["function"]],
  ["form:", ["form"]],
  ["field:", ["field"]],
  ["wf:", ["workflow", "action", "approval", "blueprint", "batch"]],
  ["sched:", ["schedule"]],
  ["report:", ["report"]],
  ["page:", ["page", "page_snippet"]],
  ["feat:", "features"],
];

type SpecialName = Extract<Mention, { type: "special" }>["name"];

/**
 * Keyed by the names the mention type allows, so a name added there needs a text here before the
 * code compiles. The order is that in which they are offered.
 */
const SPECIALS: Readonly<Record<SpecialName, string>> = {
  diff: "Changes in this feature",
  errors: "Lint errors and failed ship steps",
  tests: "The testing plan",
  todos: "The current todo list",
  plan: "The feature plan",
  selection: "Selection in the code viewer",
  browser: "The page open in the Creator tab",
  live: "live:Name — re-pull a component before reading it",
};

/**
 * Holds when the query names no scope; with one, the caller's limit takes its place. It also caps
 * the suggested group.
 */
const MAX_PER_GROUP = 6;
const MAX_LIVE = 8;
const MAX_FEATURES = 4;
const MAX_DOCS = 3;

/**
 * A query goes one of three ways: after live: it finds components to pull again, form/field looks
 * within one form, and anything else is gathered from several sources. Without a handle the index
 * is left out, and features, knowledge, files and specials still answer.
 */
export async function mentions(
  ctx: Pick<ServiceContext, "services" | "log">,
  handle: IndexHandle | null,
  workspaceId: string,
  typed: string,
  { featureId, limit = 30 }: MentionOptions = {},
): Promise<MentionSuggestion[]> {
  // A limit of 0 becomes 1 and one of 200 becomes 50.
  const most = Math.min(Math.max(limit, 1), 50);
  const query = typed.trim().replace(/^@/, "");

  // Something must follow the colon; live: alone goes on as an ordinary query.
  const [, live] = /^live:(.+)/is.exec(query) ?? [];
  if (live !== undefined) return handle ? liveMentions(handle, live).slice(0, most) : [];

  // Only the query is lowered, so the prefixes in the table must be in lower case.
  const scope = SCOPES.find(([prefix]) => query.toLowerCase().startsWith(prefix));
  // Orders/st gives the form Orders and the field text st. Orders/ gives an empty field text,
  // which is still defined, so it takes this way too.
  const [form, field] =
    handle && !scope ? (/^([a-z_]\w*)\/(.*)$/is.exec(query)?.slice(1) ?? []) : [];
  if (handle && form !== undefined && field !== undefined) {
    const fields = searchFields(handle, form, field.trim()).slice(0, most);
    return fields.flatMap(({ qname }) => suggest(handle, qname, "fields"));
  }

  const terms = termsOf(scope ? query.slice(scope[0].length) : query);
  const kinds = scope?.[1];
  const onlyFeatures = kinds === "features";
  // Functions rather than results, so that each source starts inside the try below, one after the
  // other.
  const sources: (() => MentionSuggestion[] | Promise<MentionSuggestion[]>)[] = [];
  if (handle && featureId && !scope) {
    sources.push(() => featuresOwn(ctx, handle, featureId, terms));
  }
  if (handle && !onlyFeatures) {
    sources.push(() => components(handle, terms, kinds, scope ? most : MAX_PER_GROUP));
  }
  if (onlyFeatures || !scope) {
    sources.push(() => features(ctx, workspaceId, terms).slice(0, scope ? most : MAX_FEATURES));
  }
  if (!scope) {
    // Without terms each document would match, since holdsAll accepts any text for an empty list.
    if (terms.length > 0) {
      sources.push(
        () => knowledge(ctx, terms),
        () => projectFiles(ctx, workspaceId, query),
      );
    }
    // With no terms the empty start fits each name, so a bare @ lists all specials.
    sources.push(() => specials(terms[0] ?? ""));
  }

  const found: MentionSuggestion[] = [];
  for (const source of sources) {
    try {
      // The await within the try catches a rejected promise as well as an error thrown at once.
      // What earlier sources found is kept.
      found.push(...(await source()));
    } catch (error) {
      ctx.log.debug("a source of mentions failed", { workspaceId, message: messageOf(error) });
    }
  }
  // The sort is stable, so within a group the order of the source remains. The cut follows the
  // sort, so the last groups lose first: with 6 functions, 6 forms and a limit of 10, four forms
  // are left.
  return found.sort((a, b) => GROUPS.indexOf(a.group) - GROUPS.indexOf(b.group)).slice(0, most);
}

function liveMentions(handle: IndexHandle, query: string): MentionSuggestion[] {
  return search(handle, query, { limit: MAX_LIVE }).map(({ qname, title, ref }) => ({
    id: `special:live:${qname}`,
    kind: "special",
    label: `live:${title}`,
    detail: "Re-pull before reading",
    mention: { type: "special", name: "live", arg: ref.name },
    group: "special",
  }));
}

/** What the feature changes, what it refers to, and what stands next to its functions, in that order. */
function featuresOwn(
  { services }: Pick<ServiceContext, "services">,
  handle: IndexHandle,
  featureId: string,
  terms: readonly string[],
): MentionSuggestion[] {
  const { components, references } = services.get("features").manifest(featureId);
  // The set keeps the order of insertion and drops repeats, so a component that is both changed
  // and referred to keeps its earlier place.
  const qnames = new Set([...components.flatMap(plannedQname), ...references.map(qnameOf)]);
  // The loop runs over a copy, so functions added from a call graph are not followed in turn.
  // Otherwise the suggestions could spread from call to call through the application.
  for (const qname of [...qnames].filter((name) => name.startsWith("fn:"))) {
    for (const node of callGraph(handle, qname).nodes) qnames.add(node.qname);
  }
  // With terms the rank decides the order, and the set only says which results belong to the
  // feature.
  const ranked =
    terms.length === 0
      ? [...qnames]
      : rank(searchCandidates(handle, terms), terms)
          .map(({ candidate }) => candidate.qname)
          .filter((qname) => qnames.has(qname));
  // The cut comes after suggest, so planned components that don't exist yet take up none of the
  // six places.
  return ranked.flatMap((qname) => suggest(handle, qname, "suggested")).slice(0, MAX_PER_GROUP);
}

/**
 * Gives a list so that flatMap can drop gates and manual steps, which have no qname. Forms and
 * fields are known by their link names, a field together with its form.
 */
function plannedQname(component: FeatureComponent): string[] {
  switch (component.kind) {
    case "function":
      return [qnameOf({ kind: "function", name: component.qname })];
    case "form":
      return [qnameOf({ kind: "form", name: component.form.linkName })];
    case "field": {
      const { form, field } = component;
      return [qnameOf({ kind: "field", parent: form, name: field.linkName })];
    }
    case "gate":
    case "manual":
      return [];
    default:
      return [qnameOf({ kind: component.kind, name: component.name })];
  }
}

function components(
  handle: IndexHandle,
  terms: readonly string[],
  kinds: readonly ComponentKind[] | undefined,
  perGroup: number,
): MentionSuggestion[] {
  // Counted by group and not by kind, so pages and their snippets share the same places.
  const counts = new Map<MentionGroup, number>();
  const found: MentionSuggestion[] = [];
  for (const { candidate } of rank(searchCandidates(handle, terms, kinds), terms)) {
    const group = GROUP_OF_KIND[candidate.kind];
    const count = group ? (counts.get(group) ?? 0) : 0;
    // A full group is passed over and the loop goes on, because a lower-ranked candidate may
    // belong to a group that still has room.
    if (!group || count >= perGroup) continue;
    counts.set(group, count + 1);
    found.push(...suggest(handle, candidate.qname, group));
  }
  return found;
}

/** Nothing for a component that isn't in the index. */
function suggest(handle: IndexHandle, qname: string, group: MentionGroup): MentionSuggestion[] {
  const row = handle.row(qname);
  // The kind is checked here as well, since callers such as featuresOwn name the group themselves
  // and may bring a connection or variable.
  if (!row || !GROUP_OF_KIND[row.kind]) return [];
  const detail = detailOf(row);
  // A missing or zero estimate becomes 12 for a field; for other kinds it stays 0 and is left out
  // of the result.
  const tokensEst = row.tokensEst || (row.kind === "field" ? 12 : 0);
  return [
    {
      id: row.qname,
      kind: row.kind,
      label: row.kind === "field" ? ownName(row.qname) : titleOf(row),
      ...(detail && { detail }),
      mention: { type: "component", ref: refOf(row) },
      group,
      ...(tokensEst > 0 && { tokensEst }),
    },
  ];
}

function detailOf(row: IndexedComponent): string | null | undefined {
  if (row.kind === "function") return row.signature;
  return row.kind === "field" ? attributesOf(row).type : subtitle(row);
}

function features(
  { services }: Pick<ServiceContext, "services">,
  workspaceId: string,
  terms: readonly string[],
): MentionSuggestion[] {
  const listed = services.find("features")?.listForWorkspace(workspaceId) ?? [];
  // The terms are sought in the number and title together, so 001 finds a feature as well as a
  // word of its title does.
  return listed
    .map(({ id, displayId, title, status }) => ({ id, label: `${displayId} ${title}`, status }))
    .filter(({ label }) => holdsAll(label, terms))
    .map(({ id, label, status }) => ({
      id: `feature:${id}`,
      kind: "feature",
      label,
      detail: status,
      mention: { type: "feature", featureId: id },
      group: "features",
    }));
}

function knowledge(
  { services }: Pick<ServiceContext, "services">,
  terms: readonly string[],
): MentionSuggestion[] {
  const docs = services.find("knowledge")?.pack().docs ?? [];
  // Title, tags and id are searched as one text, so the terms may be spread over them. The summary
  // is shown but not searched.
  return docs
    .filter(({ id, title, tags }) => holdsAll([title, ...tags, id].join(" "), terms))
    .slice(0, MAX_DOCS)
    .map(({ id, title, summary, tokensEst }) => ({
      id: `knowledge:${id}`,
      kind: "knowledge",
      label: title,
      detail: summary.slice(0, 80),
      mention: { type: "knowledge", docId: id },
      group: "knowledge",
      tokensEst,
    }));
}

async function projectFiles(
  { services }: Pick<ServiceContext, "services">,
  workspaceId: string,
  query: string,
): Promise<MentionSuggestion[]> {
  // The search gets the query as typed, not split into terms, and is itself asked for at most
  // three documents.
  const docs = await services.find("knowledge")?.searchProjectDocs(workspaceId, query, MAX_DOCS);
  return (docs ?? []).map(({ path, title }) => ({
    id: `file:${path}`,
    kind: "file",
    label: title || path,
    detail: path,
    mention: { type: "file", path },
    group: "files",
  }));
}

function specials(start: string): MentionSuggestion[] {
  return Object.entries(SPECIALS)
    .filter(([name]) => name.startsWith(start))
    .map(([name, detail]) => ({
      id: `special:${name}`,
      kind: "special",
      label: name,
      detail,
      mention: { type: "special", name: name as SpecialName },
      group: "special",
    }));
}

/**
 * Only the text is lowered, so the terms must come in lower case.
 */
function holdsAll(text: string, terms: readonly string[]): boolean {
  const lower = text.toLowerCase();
  return terms.every((term) => lower.includes(term));
}
