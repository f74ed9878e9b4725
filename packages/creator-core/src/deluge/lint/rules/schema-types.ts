/** Rules on what the types of fields and values allow. */
import type { Binary, Criteria, Expression, SyntaxNode } from "../../syntax-tree.ts";
import { unparen, walk } from "../../tree.ts";
import type { LintField, LintFix } from "../diagnostic.ts";
import { replacement, rewrite } from "../fixes.ts";
import {
  criteriaForm,
  enclosingCriteria,
  isComparison,
  isEmptyString,
  isEquality,
  isNullLit,
  methodName,
  methodNode,
  nodesOf,
  otherSide,
  receiver,
  textOf,
} from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import { TEXT_FIELD_TYPES, TEXT_METHODS, UNSORTABLE } from "../word-sets.ts";

/** The queries whose form is known, each with the nodes of its criteria. */
function* filteredForms(
  ctx: RuleContext,
): Generator<{ form: string; criteria: Criteria; nodes: SyntaxNode[] }> {
  // Skips queries on forms that can't be determined, so the rules built on this never have to
  // handle a missing form.
  for (const { node: criteria } of ctx.each("Criteria")) {
    const form = criteriaForm(ctx, criteria);
    if (form !== null) yield { form, criteria, nodes: nodesOf(criteria.criteria) };
  }
}

/** The field of a form that a name in its criteria stands for. */
function namedField(
  ctx: RuleContext,
  form: string,
  expression: Expression | null,
): { name: string; field: LintField } | null {
  const node = unparen(expression);
  // A declared variable wins over a field of the same name here, so `Products = 5; r =
  // Orders[Products contains p];` gives no finding.
  if (node?.type !== "Ident" || ctx.sem.isDeclared(node.name)) return null;
  const field = ctx.sem.field(form, node.name);
  return field && { name: node.name, field };
}

/**
 * Finds the operators `contains` and `in` used on a field that holds several values. Both
 * `Products contains p` and `p in Products` are rewritten as `Products.contains(p)`. The negated
 * operators are reported too, but without a fix, since the rewrite would drop the negation.
 */
const multiSelectCriteria: LintRule = {
  id: "DLG107",
  needsSchema: true,
  run(ctx) {
    for (const { form, nodes } of filteredForms(ctx)) {
      const multiField = (side: Expression): string | null => {
        const named = namedField(ctx, form, side);
        return named?.field.multi ? named.name : null;
      };
      for (const node of nodes) {
        if (node.type !== "Binary") continue;
        const { op } = node;
        // Both sides are resolved first because the operators differ in where the field stands: on
        // the left of `contains`, on the right of `in`. `Products in {1,2}` has it on the left and
        // passes.
        const [left, right] = [multiField(node.left), multiField(node.right)];
        if ((op === "contains" || op === "not contains") && left !== null) {
          const detail = `use \`${left}.contains(record_id)\``;
          const fix = op === "contains" ? containsFix(ctx, node, left, node.right) : undefined;
          ctx.report("DLG107", node.start, node.end, { detail, fix });
        } else if ((op === "in" || op === "not in") && right !== null && left === null) {
          const detail = `the multi-select field goes on the left: \`${right}.contains(record_id)\``;
          const fix = op === "in" ? containsFix(ctx, node, right, node.left) : undefined;
          ctx.report("DLG107", node.start, node.end, { detail, fix });
        }
      }
    }
  },
};

function containsFix(
  ctx: RuleContext,
  comparison: Binary,
  field: string,
  value: Expression,
): LintFix | undefined {
  // Parentheses around the value are dropped, as the call brings its own: `Products contains (p)`
  // gives `Products.contains(p)`.
  const text = `${field}.contains(${ctx.text(unparen(value))})`;
  return rewrite(ctx, `Rewrite as \`${field}.contains(…)\``, comparison, text);
}

/**
 * Covers every equality with an empty text, inside and outside criteria and with the operands in
 * either order. The finding stands alone where `removal` finds no null test that makes the
 * comparison redundant.
 */
const dateVsEmpty: LintRule = {
  id: "DLG108",
  needsSchema: true,
  run(ctx) {
    for (const entry of ctx.each("Binary")) {
      const { node } = entry;
      const date = isEquality(node) ? otherSide(node, isEmptyString) : null;
      if (!date || !isDate(ctx, entry, date)) continue;
      const detail = `\`${ctx.text(date)}\` is a date; compare it with null only`;
      ctx.report("DLG108", node.start, node.end, { detail, fix: removal(ctx, entry, date) });
    }
  },
};

/**
 * Asks for the type of the expression first. If that isn't a date, a bare undeclared name may
 * still be a date field of the form whose criteria encloses the comparison, so `Due_Date` is
 * recognised inside `Orders[…]`.
 */
function isDate(ctx: RuleContext, comparison: NodeEntry, operand: Expression): boolean {
  if (ctx.sem.typeOf(operand, comparison.node.start).k === "date") return true;
  const node = unparen(operand);
  if (node.type !== "Ident" || ctx.sem.isDeclared(node.name)) return false;
  const criteria = enclosingCriteria(comparison);
  const form = criteria && criteriaForm(ctx, criteria);
  return form !== null && ctx.sem.fieldValueType(form, node.name).k === "date";
}

/**
 * `x != null && x != ""` can do without its second half. Where null isn't tested just before it,
 * the comparison is the only test for an empty date and has to stay.
 */
function removal(
  ctx: RuleContext,
  { node, parent }: NodeEntry<Binary>,
  date: Expression,
): LintFix | undefined {
  const both = parent?.node;
  // The comparison must be the direct right side of `&&`. In parentheses its parent is another
  // node, and no fix is offered.
  if (both?.type !== "Binary" || both.op !== "&&" || both.right !== node) return undefined;
  const left = unparen(both.left);
  // `a && d != null && d != ""` groups as `(a && d != null) && d != ""`, so the null test is the
  // right end of the left side. With only two conditions the left side is the null test itself.
  const before = left.type === "Binary" && left.op === "&&" ? unparen(left.right) : left;
  if (before.type !== "Binary" || !isEquality(before)) return undefined;
  const tested = otherSide(before, isNullLit);
  // Both comparisons must point the same way, both `!=` or both equal; otherwise the second isn't
  // a repetition of the first.
  const isSameTest = (before.op === "!=") === (node.op === "!=");
  if (!tested || !isSameTest || ctx.text(unparen(tested)) !== ctx.text(unparen(date))) {
    return undefined;
  }
  // The cut starts where the left side ends, so it takes the `&&` along: `d != null && d != ""`
  // becomes `d != null`.
  return rewrite(ctx, 'Remove the comparison with ""', { start: both.left.end, end: node.end }, "");
}

/**
 * Tells the two ways of counting apart by the receiver's type: `count()` on a list should be
 * `size()`, and `size()` on fetched records should be `count()`. Calls with arguments and
 * receivers of other types are passed over.
 */
const sizeVsCount: LintRule = {
  id: "DLG109",
  needsSchema: true,
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const method = methodNode(call);
      const name = methodName(call);
      if (!method || call.args.length > 0 || (name !== "count" && name !== "size")) continue;
      const object = unparen(receiver(call));
      const type = ctx.sem.typeOf(object, call.start).k;
      let proper: "size" | "count";
      if (name === "count") {
        if (type !== "list") continue;
        proper = "size";
      } else {
        // Only a query or a plain variable counts as fetched. `input.size()` and `Orders[ID ==
        // 5].Items.size()` are left alone, even if their type is a record collection.
        const isFetched =
          object?.type === "Criteria" || (object?.type === "Ident" && object.name !== "input");
        if (type !== "records" || !isFetched) continue;
        proper = "count";
      }
      const detail =
        proper === "size"
          ? "this is a list: use `.size()`"
          : "this is a fetched record collection: use `.count()`";
      // Only the method's name is replaced, so the parentheses after it stay.
      const fix = replacement(`Use \`.${proper}()\``, method, proper);
      ctx.report("DLG109", method.start, call.end, { detail, fix });
    }
  },
};

const mapDotAccess: LintRule = {
  id: "DLG111",
  needsSchema: true,
  run(ctx) {
    for (const entry of ctx.each("Member")) {
      const { node: member, parent } = entry;
      const object = unparen(member.object);
      const isMethod = parent?.node.type === "Call" && parent.node.callee === member;
      // Only a plain variable is examined as the map, so in `m.rows.first` the finding covers
      // `m.rows` and not the longer chain.
      if (member.qualifier || isMethod || object.type !== "Ident") continue;
      if (ctx.sem.typeOf(object, member.start).k !== "map") continue;
      const { name } = member.property;
      const detail = `\`${object.name}\` is a Map: read it with \`.get("${name}")\``;
      const title = `Rewrite as \`${object.name}.get("${name}")\``;
      // Starts right after the object, so the dot and any spaces are replaced as well: `m . name`
      // becomes `m.get("name")`.
      const span = { start: member.object.end, end: member.end };
      const fix = isWritten(entry) ? undefined : rewrite(ctx, title, span, `.get("${name}")`);
      ctx.report("DLG111", member.start, member.end, { detail, fix });
    }
  },
};

/** Whether an expression is what a statement changes, or the root of it: there no call can stand. */
function isWritten(entry: NodeEntry): boolean {
  // Climbs through members and parentheses only. For `m.rows` in `m.rows.first = 2` it reaches the
  // assignment from its target and gives true; in `x = m.name` it comes from the value and gives
  // false. Any other parent means that the expression is just read.
  let child = entry.node;
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    if (node.type === "Assign") return node.target === child;
    if (node.type === "Update" || node.type === "Delete") return node.target === child;
    if (node.type === "UpdateExpr") return true;
    if (node.type !== "Member" && node.type !== "Paren") return false;
    child = node;
  }
  return false;
}

/**
 * Looks for a lookup treated as if it were its display text, in two passes: text methods called on
 * it, then equality with a text that can't be an ID.
 */
const lookupTextMethod: LintRule = {
  id: "DLG116",
  needsSchema: true,
  run(ctx) {
    for (const entry of ctx.each("Call")) {
      const { node: call } = entry;
      const method = methodName(call) ?? "";
      if (!TEXT_METHODS.has(method)) continue;
      // Without a text as its argument, `contains` may be about IDs.
      const isAboutText = method.startsWith("to") || textOf(call.args[0]) !== null;
      // `rec.Customer.contains("abc")` and `Customer.toLowerCase()` are about text and get
      // checked. `rec.Customer.contains(name)` isn't, because the variable may hold an ID.
      const name = isAboutText ? singleLookup(ctx, entry, receiver(call)) : null;
      if (name === null) continue;
      const detail = `\`${name}\` is a lookup (a record ID); compare IDs or traverse to a text field (\`${name}.<Field>\`)`;
      ctx.report("DLG116", call.start, call.end, { detail });
    }
    for (const entry of ctx.each("Binary")) {
      const { node } = entry;
      const lookup = isEquality(node) ? otherSide(node, isDisplayText) : null;
      const name = singleLookup(ctx, entry, lookup);
      if (name === null) continue;
      const detail = `\`${name}\` holds a record ID, not display text`;
      ctx.report("DLG116", node.start, node.end, { detail });
    }
  },
};

/** A text that can't be a record's ID. */
function isDisplayText(expression: Expression): boolean {
  // One character that isn't a digit is enough: `"Acme"` matches, `"4512000000123004"` does not.
  return /\D/.test(textOf(expression) ?? "");
}

/** The name of the lookup to one record that an expression reads, as a record's member or in a criteria. */
function singleLookup(
  ctx: RuleContext,
  entry: NodeEntry,
  expression: Expression | null,
): string | null {
  const node = unparen(expression);
  // A member is resolved through the form of the record it is read from, and this works outside
  // criteria too. A bare name has no record of its own, so it needs an enclosing criteria with a
  // known form.
  if (node?.type === "Member") {
    const form = ctx.sem.recordForm(node.object, entry.node.start);
    return isSingleLookup(ctx, form, node.property.name) ? node.property.name : null;
  }
  if (node?.type !== "Ident" || ctx.sem.isDeclared(node.name)) return null;
  const criteria = enclosingCriteria(entry);
  const form = criteria && criteriaForm(ctx, criteria);
  return isSingleLookup(ctx, form, node.name) ? node.name : null;
}

/**
 * A lookup to several records doesn't count here; `multiSelectCriteria` and `multiLookupIterated`
 * handle such fields.
 */
function isSingleLookup(ctx: RuleContext, form: string | null, name: string): boolean {
  const field = form === null ? null : ctx.sem.field(form, name);
  return field?.lookupForm !== undefined && !field.multi;
}

const encryptedOperator: LintRule = {
  id: "DLG124",
  needsSchema: true,
  run(ctx) {
    for (const { form, nodes } of filteredForms(ctx)) {
      for (const node of nodes) {
        // A comparison is judged by its left side and a call by its receiver, so both `Email like
        // "a%"` and `Email.contains("x")` lead to `Email`. Equality and `isEmpty()` leave the
        // operand null and pass.
        let operand: Expression | null = null;
        if (node.type === "Binary" && isComparison(node) && !isEquality(node)) operand = node.left;
        else if (node.type === "Call" && methodName(node) !== "isempty") operand = receiver(node);
        const field = unparen(operand);
        if (field?.type !== "Ident" || !ctx.sem.field(form, field.name)?.encrypted) continue;
        const detail = `${form}.${field.name} is encrypted: only ==, != and isEmpty()`;
        ctx.report("DLG124", node.start, node.end, { detail });
      }
    }
  },
};

const sortUnsortable: LintRule = {
  id: "DLG125",
  needsSchema: true,
  run(ctx) {
    for (const { node: criteria } of ctx.each("Criteria")) {
      const form = criteriaForm(ctx, criteria);
      if (form === null) continue;
      for (const { expr } of criteria.sort ?? []) {
        const key = unparen(expr);
        // A sort key that isn't a bare name is not judged.
        const detail = key.type === "Ident" ? whyUnsortable(ctx, form, key.name) : null;
        if (detail !== null) ctx.report("DLG125", key.start, key.end, { detail });
      }
    }
  },
};

function whyUnsortable(ctx: RuleContext, form: string, name: string): string | null {
  // These two names are settled before the schema is asked, so they are reported whether or not
  // the form lists them as fields.
  if (name === "Added_Location" || name === "Modified_Location") return `${name} can't be sorted`;
  const field = ctx.sem.field(form, name);
  if (!field) return null;
  // A field of several values or a subform can't be sorted whatever its type; otherwise the type
  // decides.
  const isUnsortable = UNSORTABLE.has(field.type.toLowerCase()) || field.multi || field.subform;
  return isUnsortable ? `${form}.${name} (${field.type}) can't be sorted` : null;
}

/**
 * Reports a loop over a multi-record lookup only if its body reads a field from the loop variable.
 * The elements are IDs, so `p.Name` is reported, while `p.ID` and `p.toString()` are fine.
 */
const multiLookupIterated: LintRule = {
  id: "DLG126",
  needsSchema: true,
  run(ctx) {
    for (const { node: loop } of ctx.each("ForEach")) {
      const iterable = unparen(loop.iterable);
      if (loop.index || !loop.variable || iterable?.type !== "Member") continue;
      const form = ctx.sem.recordForm(iterable.object, loop.start);
      const { name } = iterable.property;
      const field = form === null ? null : ctx.sem.field(form, name);
      if (!field?.multi || !field.lookupForm || !readsFields(loop.body, loop.variable.name))
        continue;
      // For `for each p in rec.Products` the advice reads `Products[ID in rec.Products]`, which
      // fetches the records themselves.
      const detail = `${form}.${name} is a list of record IDs; iterate \`${field.lookupForm}[ID in ${ctx.text(iterable)}]\` to read fields`;
      ctx.report("DLG126", iterable.start, iterable.end, { detail });
    }
  },
};

/** Whether code reads anything but the ID from a variable, as from a record. */
function readsFields(code: SyntaxNode, variable: string): boolean {
  let found = false;
  walk(code, (node, ancestors) => {
    if (node.type === "Member" && !node.qualifier && node.property.name !== "ID") {
      // The last ancestor is the direct parent. It shows whether the member is being called, as in
      // `p.toString()`, which reads no field.
      const parent = ancestors.at(-1);
      const isMethod = parent?.type === "Call" && parent.callee === node;
      const object = unparen(node.object);
      // `||=` keeps a hit once it is found, so a node visited later can't undo it.
      found ||= !isMethod && object.type === "Ident" && object.name === variable;
    }
    return !found;
  });
  return found;
}

/**
 * Accepts both spellings of equality. The fix replaces the whole comparison, so the order of its
 * sides doesn't matter: `null == Notes` also becomes `Notes.isEmpty()`.
 */
const textEqualsNull: LintRule = {
  id: "DLG128",
  needsSchema: true,
  run(ctx) {
    for (const { comparison, form, name } of textFieldsVsNull(ctx, ["==", "="])) {
      const detail = `${form}.${name} is text: records saved with "" do not match \`== null\`; \`${name}.isEmpty()\` matches null and ""`;
      const text = `${name}.isEmpty()`;
      const fix = rewrite(ctx, `Rewrite as \`${text}\``, comparison, text);
      ctx.report("DLG128", comparison.start, comparison.end, { detail, fix });
    }
  },
};

/**
 * The fix changes what the query returns: with `Notes != ""` in place of `Notes != null`, records
 * saved with an empty text no longer match.
 */
const textNotNull: LintRule = {
  id: "DLG129",
  needsSchema: true,
  run(ctx) {
    for (const { comparison, form, name } of textFieldsVsNull(ctx, ["!="])) {
      const detail = `${form}.${name} is text: \`!= null\` also matches records saved with ""; \`${name} != ""\` matches only real values`;
      const text = `${name} != ""`;
      const fix = rewrite(ctx, `Rewrite as \`${text}\``, comparison, text);
      ctx.report("DLG129", comparison.start, comparison.end, { detail, fix });
    }
  },
};

/** Text fields compared with null in criteria that don't handle the empty text as well. */
function* textFieldsVsNull(
  ctx: RuleContext,
  ops: readonly string[],
): Generator<{ comparison: Binary; form: string; name: string }> {
  for (const { form, nodes } of filteredForms(ctx)) {
    // Worked out at most once per criteria, and only when a text field is in fact compared with
    // null.
    let handled: ReadonlySet<string> | null = null;
    for (const node of nodes) {
      if (node.type !== "Binary" || !ops.includes(node.op)) continue;
      const named = namedField(ctx, form, otherSide(node, isNullLit));
      if (!named || !isTextField(named.field)) continue;
      handled ??= emptyTextHandled(nodes);
      // One test for the empty text anywhere in the criteria silences the field, whatever joins
      // the two: `Notes == null || Notes == ""` is quiet.
      if (!handled.has(named.name)) yield { comparison: node, form, name: named.name };
    }
  }
}

function isTextField({ type, dataType, lookupForm }: LintField): boolean {
  // A lookup is excluded even if its data type is a string, since its value is a record ID. That
  // is why `Orders[Customer == null]` is quiet.
  return dataType === "string" && !lookupForm && TEXT_FIELD_TYPES.has(type.toLowerCase());
}

/** The names that a criteria compares with "" or asks for isEmpty(). */
function emptyTextHandled(nodes: readonly SyntaxNode[]): ReadonlySet<string> {
  const names = new Set<string>();
  for (const node of nodes) {
    let tested: Expression | null = null;
    // The operator plays no part, so `Notes != ""` marks the name as handled just as `Notes == ""`
    // does.
    if (node.type === "Binary") tested = otherSide(node, isEmptyString);
    else if (node.type === "Call" && methodName(node) === "isempty") tested = receiver(node);
    const name = unparen(tested);
    if (name?.type === "Ident") names.add(name.name);
  }
  return names;
}

/**
 * The rules are private to this module and leave it only through this list.
 */
export const SCHEMA_TYPE_RULES: readonly LintRule[] = [
  multiSelectCriteria,
  dateVsEmpty,
  sizeVsCount,
  mapDotAccess,
  lookupTextMethod,
  encryptedOperator,
  sortUnsortable,
  multiLookupIterated,
  textEqualsNull,
  textNotNull,
];
