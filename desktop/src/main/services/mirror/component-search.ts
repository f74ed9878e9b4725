/** Finds components by a few letters of their names, the likeliest first. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { SearchHit } from "@torvel/contracts/mirror/search-results";
import {
  attributesOf,
  flagsOf,
  type IndexedComponent,
  type IndexHandle,
  ownName,
  refOf,
} from "./index-handle.ts";

export interface SearchOptions {
  /** All kinds when absent or empty. */
  kinds?: readonly ComponentKind[];
  /** Functions of one namespace only; `_global` stands for those without one. */
  namespace?: string;
  /**
   * 20 when absent; zero or less gives no hits.
   */
  limit?: number;
}

/** What is compared with the user's words. */
export interface SearchCandidate {
  qname: string;
  kind: ComponentKind;
  name: string;
  namespace: string | null;
  /** In lower case, as all names that end so. A function's holds its namespace. */
  fullNameLc: string;
  nameLc: string;
  qnameLc: string;
  displayNameLc: string;
  flags: string[];
}

export const GLOBAL_NAMESPACE = "_global";
const DEFAULT_LIMIT = 20;

/**
 * Bonus and length together move a score by less than 16 points, while the match levels from 100
 * down to 35 lie at least 20 apart. So for one term and without flags, these only order matches of
 * the same level, or of the close lower levels.
 */
const KIND_BONUS: Partial<Record<ComponentKind, number>> = {
  function: 8,
  form: 7,
  report: 4,
  workflow: 4,
  page: 3,
  schedule: 3,
  action: 3,
  field: 2,
};

/**
 * Penalties of several flags add up, and a flag that isn't listed costs nothing. They are large
 * enough to push a good match below a weaker one: a scratch component that begins with the term
 * falls from 75 to 35 before bonus and length.
 */
const FLAG_PENALTY: Readonly<Record<string, number>> = {
  scratch: 40,
  legacy: 25,
  opaque: 15,
  inactive: 5,
};

const collator = new Intl.Collator();

export function search(
  handle: IndexHandle,
  query: string,
  { kinds, namespace, limit = DEFAULT_LIMIT }: SearchOptions = {},
): SearchHit[] {
  const terms = termsOf(query);
  return rank(searchCandidates(handle, terms, kinds, namespace), terms)
    .slice(0, Math.max(0, limit))
    .flatMap(({ candidate, score }) => {
      // Candidates carry only what is compared, so whole rows are read just for the hits within
      // the limit. A candidate whose row isn't found is dropped.
      const row = handle.row(candidate.qname);
      return row ? [toHit(row, score)] : [];
    });
}

export function termsOf(query: string): string[] {
  return query
    .toLowerCase()
    .split(/\s+/)
    .filter((term) => term !== "");
}

/** The visible components in whose names every term stands. */
export function searchCandidates(
  handle: IndexHandle,
  terms: readonly string[],
  kinds: readonly ComponentKind[] = [],
  namespace?: string,
): SearchCandidate[] {
  // Without this, a blank query would match everything, since `every` holds for an empty list.
  if (terms.length === 0) return [];
  // A namespace also shuts out all kinds but functions, even when `kinds` asks for them.
  const wanted = namespace?.toLowerCase();
  return candidatesOf(handle).filter(
    (candidate) =>
      (kinds.length === 0 || kinds.includes(candidate.kind)) &&
      (wanted === undefined ||
        (candidate.kind === "function" &&
          (candidate.namespace ?? GLOBAL_NAMESPACE).toLowerCase() === wanted)) &&
      terms.every((term) => mayMatch(candidate, term)),
  );
}

/**
 * A cheap test before the scoring. It must not refuse what should be found, because only
 * candidates that pass are scored. The qname counts with its prefix, so "f" lets through every
 * function by its "fn:".
 */
function mayMatch(candidate: SearchCandidate, term: string): boolean {
  const { fullNameLc, qnameLc, displayNameLc } = candidate;
  // One letter stands in nearly every name.
  return term.length === 1
    ? fullNameLc.startsWith(term) || qnameLc.startsWith(term) || displayNameLc.startsWith(term)
    : fullNameLc.includes(term) || qnameLc.includes(term) || displayNameLc.includes(term);
}

export function rank(
  candidates: readonly SearchCandidate[],
  terms: readonly string[],
): { candidate: SearchCandidate; score: number }[] {
  // A penalty can bring a matching candidate to zero or below, and then it is dropped like one
  // without a match. Equal scores put the shorter name first, then go by qname, so the order
  // doesn't depend on the index.
  return candidates
    .map((candidate) => ({ candidate, score: scoreCandidate(candidate, terms) }))
    .filter(({ score }) => score > 0)
    .sort(
      (a, b) =>
        b.score - a.score ||
        a.candidate.name.length - b.candidate.name.length ||
        collator.compare(a.candidate.qname, b.candidate.qname),
    );
}

/** 0 when a term doesn't match. */
export function scoreCandidate(candidate: SearchCandidate, terms: readonly string[]): number {
  const scores = terms.map((term) => termScore(candidate, term));
  if (scores.includes(0)) return 0;
  // Needs at least one term: with none this is 0 / 0, and `rank` drops the NaN.
  const mean = scores.reduce((sum, score) => sum + score, 0) / scores.length;
  const penalty = candidate.flags.reduce((sum, flag) => sum + (FLAG_PENALTY[flag] ?? 0), 0);
  // For "inv", the function Invoice_Total gets 75 for its beginning, 8 for its kind and loses 0.2
  // * 13 for its length: 80.4. Beyond 40 letters a name loses no more.
  const score =
    mean + (KIND_BONUS[candidate.kind] ?? 0) - 0.2 * Math.min(candidate.name.length, 40) - penalty;
  // Rounding to one decimal lets scores that differ only by floating-point noise count as equal,
  // so that the tie-breaks in `rank` apply.
  return Math.round(score * 10) / 10;
}

/**
 * The levels run from the strongest match to the weakest and the first that fits counts, so their
 * order matters: an exact name also begins with the term and contains it.
 */
export function termScore(candidate: SearchCandidate, term: string): number {
  const { name, nameLc, fullNameLc, qnameLc, displayNameLc, kind, qname } = candidate;
  if (nameLc === term || fullNameLc === term) return 100;
  if (nameLc.startsWith(term) || fullNameLc.startsWith(term)) return 75;
  // The spelling with capitals is needed here, because capitals mark where words begin.
  const fullName = kind === "function" ? ownName(qname) : name;
  if (startsWordIn(name, nameLc, term) || startsWordIn(fullName, fullNameLc, term)) return 55;
  if (fullNameLc.includes(term)) return 35;
  if (qnameLc.includes(term)) return 30;
  return displayNameLc.includes(term) ? 22 : 0;
}

/** Words begin behind `_`, `.`, `-` and blanks, at capitals and where digits begin or end. */
function startsWordIn(text: string, textLc: string, term: string): boolean {
  // Looks at later places too: in "Reorder_Order" the first "order" stands inside a word, but the
  // second begins one.
  for (let at = textLc.indexOf(term); at >= 0; at = textLc.indexOf(term, at + 1)) {
    if (at === 0 || startsWord(text[at - 1]!, text[at] ?? "", text[at + 1] ?? "")) return true;
  }
  return false;
}

function startsWord(before: string, first: string, next: string): boolean {
  if (/[_.\s-]/.test(before)) return true;
  // In "Q3Plan" a word begins at the 3 and another at the P.
  if (isDigit(first) !== isDigit(before)) return true;
  if (!isUpper(first)) return false;
  return isLower(before) || (isUpper(before) && isLower(next));
}

const isDigit = (char: string) => char >= "0" && char <= "9";
/**
 * Comparing with the other case works beyond ASCII, for "Ü" as well. Digits and signs have no case
 * and are neither upper nor lower.
 */
const isUpper = (char: string) => char !== char.toLowerCase();
const isLower = (char: string) => char !== char.toUpperCase();

/** The fields of a form in its order, those that begin with the text first. */
export function searchFields(handle: IndexHandle, form: string, text: string): SearchCandidate[] {
  // The prefix below is compared with regard to case, so it needs the form's stored name, not the
  // caller's spelling. Its closing dot keeps the fields of "Orders_Old" out of those of "Orders".
  const owner = handle.row(`form:${form}`)?.name;
  const start = text.toLowerCase();
  // `filter` makes a new array, so sorting leaves the shared list alone. The sort is stable:
  // within both groups the fields keep the form's order.
  return candidatesOf(handle)
    .filter(
      ({ kind, qname, nameLc }) =>
        kind === "field" && qname.startsWith(`field:${owner}.`) && nameLc.includes(start),
    )
    .sort((a, b) => Number(b.nameLc.startsWith(start)) - Number(a.nameLc.startsWith(start)));
}

/**
 * Weak keys let a list go together with its handle. Nothing here refreshes a list, so a changed
 * index needs a new handle.
 */
const candidatesByHandle = new WeakMap<IndexHandle, SearchCandidate[]>();

/** Read once for each state of the index: SQLite would compare only ASCII without regard to case. */
function candidatesOf(handle: IndexHandle): SearchCandidate[] {
  const known = candidatesByHandle.get(handle);
  if (known) return known;
  // Deleted and hidden components never become candidates. The order by `ord` is what the field
  // search relies on.
  const rows = handle
    .stmt(
      `SELECT qname, kind, name, namespace, display_name AS displayName, flags FROM components
       WHERE deleted_at IS NULL AND hidden = 0 ORDER BY ord`,
    )
    .all() as Pick<
    IndexedComponent,
    "qname" | "kind" | "name" | "namespace" | "displayName" | "flags"
  >[];
  const candidates = rows.map(({ qname, kind, name, namespace, displayName, flags }) => {
    // Lower case is made once here instead of at each search, which compares these texts for every
    // candidate.
    const nameLc = name.toLowerCase();
    const qnameLc = qname.toLowerCase();
    return {
      qname,
      kind,
      name,
      namespace,
      nameLc,
      qnameLc,
      fullNameLc: kind === "function" ? ownName(qnameLc) : nameLc,
      displayNameLc: displayName?.toLowerCase() ?? "",
      flags: flagsOf({ flags }),
    };
  });
  candidatesByHandle.set(handle, candidates);
  // The same array goes to all later searches of this handle, so callers must not sort or change
  // it.
  return candidates;
}

function toHit(row: IndexedComponent, score: number): SearchHit {
  const detail = subtitle(row);
  return {
    qname: row.qname,
    ref: refOf(row),
    title: titleOf(row),
    ...(detail !== "" && { subtitle: detail }),
    ...(row.signature && { signature: row.signature }),
    score,
    flags: flagsOf(row),
    ...(row.loc && { loc: row.loc }),
  };
}

/** Functions are known by their whole names. */
export function titleOf({ kind, qname, name }: IndexedComponent): string {
  return kind === "function" ? ownName(qname) : name;
}

export function subtitle(row: IndexedComponent): string {
  const parent = row.parentQname === null ? "" : ownName(row.parentQname);
  const attrs = attributesOf(row);
  // Empty and missing parts fall out before joining, so no separator is left hanging: a workflow
  // without a record event reads "Workflow · Orders".
  const joined = (...parts: (string | null | undefined)[]) => parts.filter(Boolean).join(" · ");
  switch (row.kind) {
    case "function":
      return joined(row.namespace ?? "Global", `returns ${row.returnType ?? "void"}`);
    case "form":
      return joined("Form", row.displayName === row.name ? "" : (row.displayName ?? ""));
    case "field":
      return joined(parent, attrs.type || "field");
    case "report":
      return joined(`${attrs.reportKind || "list"} report`, parent);
    case "workflow":
      return joined("Workflow", parent, attrs.recordEvent);
    case "schedule":
      return joined("Schedule", parent, attrs.status);
    case "action":
      return joined("Action", parent);
    case "page":
      return "Page";
    case "page_snippet":
      return joined("Snippet", parent);
    default:
      return row.kind;
  }
}
