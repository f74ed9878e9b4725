/** Rules on fetches: their criteria, sorting and ranges. */
import type { Binary, Criteria, Expression } from "../../syntax-tree.ts";
import { unparen, walk } from "../../tree.ts";
import type { LintFix } from "../diagnostic.ts";
import { rewrite } from "../fixes.ts";
import {
  binariesOf,
  enclosingCriteria,
  isComparison,
  isIdCriteria,
  isLiteralOne,
  isLogical,
  isNullLit,
  isThisappChain,
  logicalOps,
  mayEndInSort,
  methodName,
  methodNode,
  receiver,
} from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import { SUFFIX } from "../word-sets.ts";

export const criteriaSuffix: LintRule = {
  id: "HS001",
  run(ctx) {
    for (const { node: fetch } of ctx.each("Criteria")) {
      // A negative `open` means that there are no criteria brackets to look into.
      if (fetch.open < 0) continue;
      for (const binary of binariesOf(fetch.criteria)) {
        // Only a bare name on the right of a comparison is judged; a literal, a call or a member
        // gives nothing to rename.
        const value = isComparison(binary) ? unparen(binary.right) : null;
        if (value?.type !== "Ident" || SUFFIX.test(value.name)) continue;
        // A name the script never declares may be a field of the form, as `D` in `Orders[C == D]`.
        if (!ctx.sem.isDeclared(value.name)) continue;
        const detail = `rename \`${value.name}\` (e.g. \`${value.name}_param\`)`;
        ctx.report("HS001", value.start, value.end, { detail });
      }
    }
  },
};

/**
 * Concerns criteria only; `ifMixedAndOr` handles the same mixture everywhere else and skips
 * criteria, so no condition is reported by both.
 */
const criteriaMixedAndOr: LintRule = {
  id: "DLG009",
  run(ctx) {
    for (const { node: fetch } of ctx.each("Criteria")) {
      const binaries = binariesOf(fetch.criteria);
      // One finding per fetch, on whichever `||` comes first in the order of `binariesOf`. In `S
      // == "a" || S == "b" || S == "c"` that is the second operator, the root of the group.
      const or = binaries.find(({ op }) => op === "||");
      if (!or || !binaries.some(({ op }) => op === "&&")) continue;
      const detail =
        "Creator groups || before && and saves the criteria with only the parentheses it needs, so it reads the other way round; use `Field in {…}` for same-field ORs, or separate fetches";
      ctx.report("DLG009", or.opStart, or.opStart + 2, { detail });
    }
  },
};

export const collectionSort: LintRule = {
  id: "DLG010",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      // An application's own function may be called `sort`, so such calls are dropped here.
      const method = methodName(call) === "sort" && !isThisappChain(call) ? methodNode(call) : null;
      const object = receiver(call);
      const records = unparen(object);
      if (!method || !object || !records) continue;
      const isFetch = records.type === "Criteria" && records.open >= 0;
      // A direct fetch is recognised by its form; anything else must have the type of fetched
      // records, so sorting an ordinary list passes.
      if (!isFetch && ctx.sem.typeOf(records, call.start).k !== "records") continue;
      const detail = "sort fetched records with `Form[criteria] sort by Field [desc]`";
      let fix: LintFix | undefined;
      const [field, ascending] = call.args.map((argument) => ctx.text(argument));
      // Tests the receiver with its parentheses still on: after `(Orders[A == 1])` the added text
      // would land outside the fetch. A fetch that already has a sort or range can't take another
      // sort this way.
      const isPlain = object.type === "Criteria" && !object.sort && !object.range;
      // The field must be a bare name, so `sort("Day")` gets no fix, and the direction must be
      // readable from the script.
      if (field && isPlain && unparen(call.args[0])?.type === "Ident" && isDirection(ascending)) {
        const suffix = ` sort by ${field}${ascending?.toLowerCase() === "false" ? " desc" : ""}`;
        // The span runs from the end of the fetch to the end of the call, so a line break before
        // `.sort` goes too: `Orders[A == 1].sort(Day, false)` becomes `Orders[A == 1] sort by Day
        // desc`.
        const span = { start: object.end, end: call.end };
        // Whatever follows the call must not be read as part of the new sort clause, as the `, b`
        // in a list would be.
        if (mayEndInSort(ctx, call.end)) fix = rewrite(ctx, "Rewrite with `sort by`", span, suffix);
      }
      ctx.report("DLG010", method.start, call.end, { detail, fix });
    }
  },
};

/** Whether the second argument of `sort` says which way, as far as the script tells. */
function isDirection(text: string | undefined): boolean {
  // A missing direction means ascending. A variable can't be turned into the fixed word `desc`, so
  // it fails the test.
  return text === undefined || /^(?:true|false)$/i.test(text);
}

/**
 * Reports by method name whatever the receiver is, so `recs.limit(5)` is found too; only a direct
 * fetch gets a fix.
 */
export const noLimit: LintRule = {
  id: "DLG018",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const method = methodNode(call);
      const name = method?.name.toLowerCase();
      if (!method || (name !== "limit" && name !== "maxrecords") || isThisappChain(call)) continue;
      const detail = "limit fetched rows with `range from a to b`";
      let fix: LintFix | undefined;
      const object = receiver(call);
      const [count, ...others] = call.args;
      // A comma would continue the keys of a sort but ends a range, so here it is allowed in
      // addition.
      const mayEndInRange = mayEndInSort(ctx, call.end) || ctx.tokenFrom(call.end)?.value === ",";
      // An existing range blocks the fix, since the fetch would end up with two. So does a second
      // argument, which `range from 1 to N` has no room for.
      if (
        object?.type === "Criteria" &&
        !object.range &&
        count &&
        !others.length &&
        mayEndInRange
      ) {
        const span = { start: object.end, end: call.end };
        const suffix = ` range from 1 to ${ctx.text(count)}`;
        fix = rewrite(ctx, "Use `range from 1 to N`", span, suffix);
      }
      ctx.report("DLG018", method.start, call.end, { detail, fix });
    }
  },
};

const nullInSet: LintRule = {
  id: "DLG023",
  run(ctx) {
    for (const { elements } of criteriaSets(ctx)) {
      // Only the first null of a set is reported, however many it holds.
      const element = elements.find(isNullLit);
      if (!element) continue;
      const detail = "fetch the null case separately (`Field == null`) or filter in code";
      ctx.report("DLG023", element.start, element.end, { detail });
    }
  },
};

const updateFirstRecord: LintRule = {
  id: "DLG029",
  run(ctx) {
    for (const { node: update } of ctx.each("Update")) {
      const target = unparen(update.target);
      // An update with no criteria brackets is left alone, as is one whose criteria pin the record
      // by its ID.
      if (target.type !== "Criteria" || target.open < 0 || findsOneRecord(target.criteria))
        continue;
      const detail =
        "only the first matching record is updated; loop over the records or use an `ID ==` criteria";
      ctx.report("DLG029", update.start, target.end, { detail });
    }
  },
};

/** An `ID == …`, perhaps with further conditions. */
function findsOneRecord(criteria: Expression | null): boolean {
  const node = unparen(criteria);
  // Either side of an `&&` suffices, because a further condition can only narrow the match: `S ==
  // "a" && ID == x` finds at most one record. An `||` is not searched, as its other side could let
  // more records in.
  if (node?.type !== "Binary" || node.op !== "&&") return isIdCriteria(node);
  return findsOneRecord(node.left) || findsOneRecord(node.right);
}

const fetchAll: LintRule = {
  id: "DLG038",
  run(ctx) {
    for (const { node: fetch, parent } of ctx.each("Criteria")) {
      // A range bounds how much is loaded, so even criteria that match everything are fine with
      // one.
      if (fetch.open < 0 || fetch.range || !matchesEveryRecord(fetch.criteria)) continue;
      // `Orders[ID != 0].count()` and `.N` don't hand the script the whole list, and a delete is
      // meant to reach every record.
      if (parent?.node.type === "Member" || parent?.node.type === "Delete") continue;
      const detail =
        "loads every record of the form; add criteria, an aggregate or `range from … to …`";
      ctx.report("DLG038", fetch.start, fetch.end, { detail });
    }
  },
};

/** `ID != 0`, `ID != null` and `ID > 0`. */
function matchesEveryRecord(criteria: Expression | null): boolean {
  const node = unparen(criteria);
  const left = node?.type === "Binary" ? unparen(node.left) : null;
  // The field has to stand on the left and be called exactly `ID`.
  if (node?.type !== "Binary" || left?.type !== "Ident" || left.name !== "ID") return false;
  const right = unparen(node.right);
  // Compares the literal as written, so only a plain `0` counts; `ID > 1` is taken for a real
  // condition.
  const isZero = right.type === "Literal" && right.raw === "0";
  return (node.op === "!=" && (isZero || isNullLit(right))) || (node.op === ">" && isZero);
}

/** Zoho documents no more values after `in`. */
const MAX_SET_SIZE = 6;

const criteriaListSize: LintRule = {
  id: "DLG051",
  run(ctx) {
    for (const set of criteriaSets(ctx)) {
      const size = set.elements.length;
      if (size <= MAX_SET_SIZE) continue;
      const detail = `${size} elements; Zoho documents at most six — move them to a list variable`;
      ctx.report("DLG051", set.start, set.end, { detail });
    }
  },
};

/** The list literals after `in` and `not in` in criteria. */
function criteriaSets(ctx: RuleContext) {
  // Returning one element or none lets `flatMap` filter and unwrap in a single pass. A set held in
  // a variable is not a list literal and drops out, as does a set outside criteria.
  return ctx.each("Binary").flatMap((entry) => {
    const { op, right } = entry.node;
    const set = op === "in" || op === "not in" ? unparen(right) : null;
    return set?.type === "ListLit" && enclosingCriteria(entry) ? [set] : [];
  });
}

const ifMixedAndOr: LintRule = {
  id: "DLG052",
  run(ctx) {
    for (const entry of ctx.each("Binary")) {
      const { node } = entry;
      // Starts only from the outermost operator of a condition, so that a nested mixture isn't
      // reported once for each operator.
      if (!isLogical(node) || isPartOfCondition(entry)) continue;
      const ops = logicalOps(node);
      const or = firstOr(ops);
      // A single kind of operator can't be misread, so both must occur.
      if (!or || !ops.some(({ op }) => op === "&&") || enclosingCriteria(entry)) continue;
      const detail =
        "Creator groups || before && (`a && b || c` runs as `a && (b || c)`) and saves only the parentheses it needs, so the saved condition reads the other way round; use a named boolean, a nested if, or `Field in {…}`";
      ctx.report("DLG052", or.opStart, or.opStart + 2, { detail });
    }
  },
};

/** Whether an `&&` or `||` stands inside another, perhaps with `!` or parentheses between them. */
function isPartOfCondition(entry: NodeEntry): boolean {
  // Parentheses and `!` are looked through; the first other ancestor decides. In `a && (b || c) ==
  // e` the `||` sits under a comparison and so counts as a condition of its own, which is why
  // nothing is mixed there.
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    if (node.type === "Paren" || (node.type === "Unary" && node.op === "!")) continue;
    return isLogical(node);
  }
  return false;
}

function firstOr(ops: readonly Binary[]): Binary | null {
  // Compares positions because the operators need not arrive in source order: the root of `a || b
  // || c` is its second `||`.
  let first: Binary | null = null;
  for (const node of ops) {
    if (node.op === "||" && (!first || node.opStart < first.opStart)) first = node;
  }
  return first;
}

const rangePagingOverlap: LintRule = {
  id: "DLG062",
  run(ctx) {
    for (const { node: fetch } of ctx.each("Criteria")) {
      if (fetch.range) reportPagingOverlap(ctx, fetch.range);
    }
  },
};

/** Reports `range from page * size to …`, where each page shares a record with its neighbour. */
function reportPagingOverlap(ctx: RuleContext, { from, to }: NonNullable<Criteria["range"]>): void {
  const start = unparen(from);
  // A start such as `page * size + 1`, or `1 + page * size`, already skips the shared record.
  const startsLater =
    start.type === "Binary" &&
    start.op === "+" &&
    (isLiteralOne(start.left) || isLiteralOne(start.right));
  // Without a product the range isn't taken for paging, so `0 to 49` passes.
  if (startsLater || !multiplies(start)) return;
  // Compares operands without their outer parentheses, so `(size)` equals `size`.
  const textOf = (node: Expression): string => ctx.text(unparen(node));
  const end = unparen(to);
  // The two factors serve to recognise an end written as `page * size + size`, where the last term
  // must be one of them.
  const factors =
    start.type === "Binary" && start.op === "*" ? [textOf(start.left), textOf(start.right)] : [];
  // Matches ends like `(page + 1) * size - 1`. Starting at 0 and ending at N - 1 is how positions
  // counted from 0 would be paged.
  const endsBefore = end?.type === "Binary" && end.op === "-" && isLiteralOne(end.right);
  // Any product as the end is taken for the next page's start. A sum counts only with the start on
  // its left and a factor on its right, so `size + page * size` is not recognised and gets no fix.
  const endsAtNextStart =
    end?.type === "Binary" &&
    (end.op === "*" ||
      (end.op === "+" &&
        textOf(end.left) === ctx.text(start) &&
        factors.includes(textOf(end.right))));
  const overlap = endsAtNextStart
    ? "each page ends on or after the record the next page starts with, so records at the page boundaries are processed twice"
    : "page 0 covers records 1–N and the next page starts at record N, so record N is processed twice";
  // An empty span after the start adds ` + 1`. When the end has a `- 1`, the second edit drops it:
  // `page * size to (page + 1) * size - 1` becomes `page * size + 1 to (page + 1) * size`.
  const edits = [{ start: from.end, end: from.end, text: " + 1" }];
  if (to && endsBefore) edits.push({ start: to.start, end: to.end, text: ctx.text(end.left) });
  const title = "Start pages at `page * size + 1`, end them at `(page + 1) * size`";
  // The fix is offered only for an end that was recognised; with `to last_param` it is unclear
  // whether the end has to move as well.
  ctx.report("DLG062", from.start, from.end, {
    detail: `${overlap}; start pages at \`page * size + 1\` and end them at \`(page + 1) * size\``,
    fix: endsBefore || endsAtNextStart ? { title, edits } : undefined,
  });
}

function multiplies(expression: Expression): boolean {
  let found = false;
  // Returning false stops the descent: at the first product found, and at calls and nested
  // fetches, whose products don't set the start of this range directly.
  walk(expression, (node) => {
    if (node.type === "Binary" && node.op === "*") found = true;
    return !found && node.type !== "Call" && node.type !== "Criteria";
  });
  return found;
}

/** Functions that test the application, and may name the records they made. */
const TEST_FUNCTION = /^test(?:[._]|$)|\.test_/i;

/**
 * Fifteen characters or more count as a record ID, so a number of fourteen digits passes.
 */
const RECORD_ID_LENGTH = 15;

const recordIds: LintRule = {
  id: "DLG113",
  run(ctx) {
    // `test_ids` and `Orders.test_ids` are skipped, but `Orders.latest_ids` is checked because the
    // pattern wants a dot right before `test_`. A script without a function is checked as well.
    if (ctx.fn && TEST_FUNCTION.test(ctx.fn.name)) return;
    for (const entry of ctx.each("Literal")) {
      const { kind, raw, start, end } = entry.node;
      // A number with a decimal point can't be an ID, however long it is.
      if (kind !== "number" || raw.length < RECORD_ID_LENGTH || raw.includes(".")) continue;
      // Inside criteria any use counts, even `N > 123456789012345`; elsewhere the same comparison
      // passes, since it looks like an amount.
      if (!usesAsValue(entry) && !enclosingCriteria(entry)) continue;
      const detail =
        "record IDs differ between environments and app copies; read them from config or query by a business key";
      ctx.report("DLG113", start, end, { detail });
    }
  },
};

const EQUALITIES: ReadonlySet<string> = new Set(["==", "!=", "=", "in", "not in"]);

/**
 * Asks the direct parent only, so a literal inside a list literal is not a use as a value and is
 * found only within criteria.
 */
function usesAsValue({ parent }: NodeEntry): boolean {
  const user = parent?.node;
  if (user?.type === "Binary") return EQUALITIES.has(user.op);
  return user?.type === "Assign" || user?.type === "Insert" || user?.type === "Update";
}

export const CRITERIA_RULES: readonly LintRule[] = [
  criteriaSuffix,
  criteriaMixedAndOr,
  collectionSort,
  noLimit,
  nullInSet,
  updateFirstRecord,
  fetchAll,
  criteriaListSize,
  ifMixedAndOr,
  rangePagingOverlap,
  recordIds,
];
