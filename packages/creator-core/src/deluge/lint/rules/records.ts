/** Rules on records and loops over them, and on statements that suit some scripts only. */
import type { Expression, ForEach, Member, SyntaxNode } from "../../syntax-tree.ts";
import { memberPath, unparen, walk } from "../../tree.ts";
import { READONLY_SYSTEM_FIELDS } from "../../vocabulary/fields-and-types.ts";
import { isIntegrationService } from "../../vocabulary/methods.ts";
import type { ScriptKind } from "../diagnostic.ts";
import { replacement } from "../fixes.ts";
import { globalName, receiver } from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import { EMOJI_TAGS, PICTO } from "../word-sets.ts";

/**
 * Reports a loop that fetches by criteria inside the body of another loop over records. A loop
 * over a variable fetched earlier is fine, since it adds no fetch.
 */
const nestedQueryLoop: LintRule = {
  id: "DLG013",
  run(ctx) {
    for (const entry of ctx.each("ForEach")) {
      const { node: loop } = entry;
      // This test also guarantees that `loop.iterable` is there for the `!` in the report.
      const fetches = unparen(loop.iterable)?.type === "Criteria" && iteratesRecords(ctx, loop);
      if (!fetches || !enclosingLoop(entry, (outer) => iteratesRecords(ctx, outer))) continue;
      const detail =
        "a fetch per outer record multiplies statements; build a Map keyed by the join field, or fetch once with `in`";
      ctx.report("DLG013", loop.start, loop.iterable!.end, { detail });
    }
  },
};

/**
 * Tells whether a loop's items are records, either from a form with criteria or from a variable
 * known to hold them. Index loops are excluded, as they yield numbers.
 */
function iteratesRecords(ctx: RuleContext, loop: ForEach): boolean {
  if (loop.index) return false;
  const iterable = unparen(loop.iterable);
  // `Orders[…]` and `list[…]` parse alike, so the name in front still has to be a form at this
  // point of the script.
  const fetched = iterable?.type === "Criteria" && iterable.open >= 0 && unparen(iterable.object);
  if (fetched && fetched.type === "Ident" && ctx.sem.isFormTarget(fetched.name, loop.start)) {
    return true;
  }
  // Covers variables: after `recs = Orders[ID > 0];` the loop `for each o in recs` counts too.
  return ctx.sem.recordForm(iterable, loop.start) !== null;
}

/** Whether a node is repeated by a matching loop; what a loop iterates is read once. */
function enclosingLoop(entry: NodeEntry, matches: (loop: ForEach) => boolean): boolean {
  // Climbs through all ancestors, so an `if` between the loops changes nothing, and an outer loop
  // is still tried when a nearer one doesn't match.
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    // The iterable stands before the body, so its start is below `body.start`. A fetch iterated by
    // an inner loop thus isn't charged to that loop, but is charged to the loop around it.
    if (node.type === "ForEach" && entry.node.start >= node.body.start && matches(node)) {
      return true;
    }
  }
  return false;
}

const systemFieldWrite: LintRule = {
  id: "DLG030",
  run(ctx) {
    for (const { node } of ctx.each("Assign")) {
      const target = unparen(node.target);
      // Looks at the last name of the target only, so the variable in front needn't be known to
      // hold a record.
      if (target.type !== "Member" || !READONLY_SYSTEM_FIELDS.has(target.property.name)) continue;
      const { name, start, end } = target.property;
      const detail = `\`${name}\` is set by Creator; add your own field`;
      ctx.report("DLG030", start, end, { detail });
    }
    // Fields in `insert` and `update` brackets are plain names with an offset, not expressions, so
    // the span is computed: an `ID` at 40 covers 40 to 42.
    for (const { node } of [...ctx.each("Insert"), ...ctx.each("Update")]) {
      for (const { name, nameStart } of node.fields) {
        if (!READONLY_SYSTEM_FIELDS.has(name)) continue;
        const detail = `\`${name}\` is set by Creator`;
        ctx.report("DLG030", nameStart, nameStart + name.length, { detail });
      }
    }
  },
};

/**
 * Takes the form of a variable's first record assignment as its form and reports the first later
 * assignment from another one.
 */
const reusedVariable: LintRule = {
  id: "DLG049",
  run(ctx) {
    for (const [name, bindings] of ctx.sem.bindings) {
      let first: string | null = null;
      for (const { via, type, node } of bindings) {
        // Other bindings and values that aren't records are skipped, so in `r = Orders[…]; r = 5;
        // r = Customers[…];` the form `Orders` is still remembered.
        if (via !== "assign" || type.k !== "records") continue;
        first ??= type.form;
        if (type.form === first) continue;
        const target = unparen(node.target);
        const detail = `\`${name}\` held ${first} records and now ${type.form}; use a distinct name per form`;
        ctx.report("DLG049", target.start, target.end, { detail });
        // One finding per variable is enough; a third form isn't reported.
        break;
      }
    }
  },
};

const FORM_EVENT_COMMANDS: ReadonlySet<string> = new Set([
  "alert",
  "hide",
  "show",
  "enable",
  "disable",
  "clear",
  "select",
  "deselect",
  "selectall",
  "deselectall",
  "reload",
  "focus",
  "cancel submit",
  "cancel delete",
]);

/**
 * Needs an entry for each kind in the `contexts` of the rule below, or the message would end in
 * `undefined`.
 */
const WHERE_NO_FORM_IS_OPEN: Readonly<Partial<Record<ScriptKind, string>>> = {
  function: "custom functions",
  schedule: "schedules",
  page_script: "page scripts",
};

/**
 * Covers two shapes: commands such as `alert`, and method calls on a qualified field such as
 * `input.Status:ui.add("x")`.
 */
const clientFunctionContext: LintRule = {
  id: "DLG032",
  contexts: ["function", "schedule", "page_script"],
  run(ctx) {
    const where = WHERE_NO_FORM_IS_OPEN[ctx.kind];
    for (const { node } of ctx.each("Client")) {
      if (!FORM_EVENT_COMMANDS.has(node.name)) continue;
      const detail = `\`${node.name}\` only works in form events, not in ${where}`;
      ctx.report("DLG032", node.start, node.start + node.name.length, { detail });
    }
    for (const { node: call } of ctx.each("Call")) {
      const field = unparen(receiver(call));
      if (field?.type !== "Member" || !field.qualifier) continue;
      const method = (unparen(call.callee) as Member).property.name;
      const detail = `\`:ui.${method}\` only works in form events, not in ${where}`;
      // The span starts at the colon, the first token after the field: in
      // `input.Status:ui.add("x")` it covers `:ui.add("x")`. If no token is found, it starts at
      // the property.
      const colon = ctx.tokenFrom(field.object.end);
      ctx.report("DLG032", colon?.start ?? field.property.start, call.end, { detail });
    }
  },
};

const emptyCatch: LintRule = {
  id: "DLG039",
  run(ctx) {
    for (const { node } of ctx.each("Try")) {
      const { block, handler } = node;
      // While a script is being typed the closing brace may be absent; the handler can't be called
      // empty yet.
      if (!handler || handler.close < 0) continue;
      // `some` is false for a body without statements, so `{ }` and `{ ; }` are both reported.
      if (handler.body.some((statement) => statement.type !== "Empty")) continue;
      // `catch` is the first token after the block: in `try { a = 1; } catch (e) { }` the block
      // ends at 14 and the keyword starts at 15. Without a block, the span starts at `try`.
      const keyword = block ? ctx.tokenFrom(block.end) : node;
      const detail = "log `e.message` and set a status or return a failure result";
      ctx.report("DLG039", keyword?.start ?? handler.start, handler.end, { detail });
    }
  },
};

/**
 * Collects what `info` and `alert` show, then checks the string tokens in those expressions. All
 * affected strings are reported, but only those that are purely printed get a fix.
 */
const infoEmoji: LintRule = {
  id: "DLG040",
  run(ctx) {
    const shown = ctx.each("Info").flatMap(({ node }) => node.argument ?? []);
    for (const { node } of ctx.each("Client")) if (node.name === "alert") shown.push(...node.args);
    for (const expression of shown) {
      const printed = printedLiterals(expression);
      for (const token of ctx.tokensIn(expression.start, expression.end)) {
        if (token.type !== "string") continue;
        const text = token.value.replace(PICTO, asTag);
        // An unchanged string held no pictograph that `PICTO` matches, so there is nothing to
        // report.
        if (text === token.value) continue;
        const detail =
          "Creator's log shows most pictographs as '?'; use ASCII tags like [OK] / [FAIL]";
        const fix = printed.has(token.start)
          ? replacement("Replace pictographs with ASCII tags", token, text)
          : undefined;
        ctx.report("DLG040", token.start, token.end, { detail, fix });
      }
    }
  },
};

/**
 * Looks the pictograph up without its variation selector, so both spellings share one entry; those
 * without an entry become `*`.
 */
function asTag(pictograph: string): string {
  return EMOJI_TAGS[pictograph.replace("\u{FE0F}", "")] ?? "*";
}

/** Where the literals stand that are only printed: a key or a search text has to stay as it is. */
function printedLiterals(expression: Expression): ReadonlySet<number> {
  const starts = new Set<number>();
  // The returned value decides whether the walk goes on into a node's children. It stops at calls
  // and at operators other than `+`, so the literals in `counts.get("🔴")` and `x == "🔴"` are never
  // collected.
  walk(expression, (node) => {
    if (node.type === "Literal") starts.add(node.start);
    return (
      node.type === "Paren" ||
      node.type === "InlineIf" ||
      (node.type === "Binary" && node.op === "+")
    );
  });
  return starts;
}

const externalInLoop: LintRule = {
  id: "DLG037",
  run(ctx) {
    for (const entry of [...ctx.each("Task"), ...ctx.each("Call")]) {
      const { node } = entry;
      const name = externalCallName(node);
      // Here any loop counts, over records, lists or indexes.
      if (name === null || !enclosingLoop(entry, () => true)) continue;
      const detail = `\`${name}\` runs once per loop iteration (quota, up to 40 s each); batch it or enqueue the work`;
      // The span is measured by the name's length and capped at the node's end, so it can't run
      // past the call.
      ctx.report("DLG037", node.start, Math.min(node.start + name.length, node.end), { detail });
    }
  },
};

const OUTSIDE_TASKS: ReadonlySet<string> = new Set([
  "invokeurl",
  "sendmail",
  "invokeapi",
  "sendsms",
]);

/** What a node calls outside Creator, as written: a task, a web request or `zoho.crm.getRecords`. */
function externalCallName(node: SyntaxNode): string | null {
  if (node.type === "Task") return OUTSIDE_TASKS.has(node.task) ? node.task : null;
  if (node.type !== "Call") return null;
  // The name comes back in lower case: `getUrl` is reported as `geturl`, which has the same
  // length, so the span still fits.
  const name = globalName(node);
  if (name === "geturl" || name === "posturl") return name;
  const path = memberPath(node.callee);
  // Three parts are needed, as in `zoho.crm.getRecords`. `zoho.currentdatetime.addDay` has three
  // as well, but its second part isn't an integration service.
  const isService =
    path && path.length >= 3 && path[0]!.toLowerCase() === "zoho" && isIntegrationService(path[1]!);
  return isService ? path.join(".") : null;
}

export const RECORD_RULES: readonly LintRule[] = [
  nestedQueryLoop,
  systemFieldWrite,
  reusedVariable,
  clientFunctionContext,
  emptyCatch,
  infoEmoji,
  externalInLoop,
];
