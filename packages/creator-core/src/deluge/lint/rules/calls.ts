/** Rules on calls that Deluge knows under another name, in another form, or not at all. */
import type { Call, Expression } from "../../syntax-tree.ts";
import { memberPath, unparen } from "../../tree.ts";
import type { LintFix } from "../diagnostic.ts";
import { renameTo, replacement, rewrite, rewriteAs } from "../fixes.ts";
import {
  asReceiver,
  enclosingStatement,
  globalName,
  isThisappChain,
  literalOf,
  methodName,
  methodNode,
  nodesOf,
  receiver,
  textOf,
} from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import { methodRule } from "../rule-factories.ts";
import { DATE_FIXES, MISSING_DATE_METHODS, NON_DELUGE_METHODS } from "../word-sets.ts";

/**
 * The key is the method name in lower case, the value the spelling that replaces it.
 */
export const noSplit = methodRule(
  "DLG006",
  { split: "toList" },
  () => "`text.toList(separator)` splits text",
);

/**
 * Covers two shapes: the method without an argument, `x.round()`, and the bare function with
 * exactly one, `round(x)`. Other forms, such as `x.round(2)`, match neither branch and pass.
 */
export const roundPrecision: LintRule = {
  id: "DLG007",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const { args, start, end, close } = call;
      const [argument] = args;
      const object = receiver(call);
      // The fix goes in front of the closing parenthesis, so a call whose `close` is negative has
      // no place for it and is skipped.
      if (object && methodName(call) === "round" && !argument && close >= 0) {
        if (isThisappChain(call)) continue;
        // A receiver known to be a number gets two decimals and anything else gets none:
        // `price.round()` becomes `price.round(2)` for a number and `price.round(0)` when the type
        // is unknown.
        const precision = ctx.sem.typeOf(object, start).k === "number" ? "2" : "0";
        const title = `Insert precision ${precision}`;
        // Start and end are equal, so this inserts text and replaces nothing.
        const fix = replacement(title, { start: close, end: close }, precision);
        const detail = "pass the number of decimal places, e.g. `.round(2)`";
        ctx.report("DLG007", start, end, { detail, fix });
      } else if (argument && args.length === 1 && globalName(call) === "round") {
        // The argument turns into the receiver, `round(x)` to `x.round(0)`; `asReceiver` gets the
        // node along with its text because an operand such as `a + b` can't simply be followed by
        // a dot.
        const text = `${asReceiver(ctx.text(argument), argument)}.round(0)`;
        const fix = rewrite(ctx, "Rewrite as `x.round(0)`", call, text);
        ctx.report("DLG007", start, end, { detail: "`round` is a method: `x.round(0)`", fix });
      }
    }
  },
};

/**
 * Every name maps to null because there is no spelling to offer, so the message uses only the name
 * as written.
 */
export const noSuchDateMethod = methodRule(
  "DLG008",
  Object.fromEntries([...MISSING_DATE_METHODS].map((name) => [name, null])),
  (written) => `\`${written}()\` does not exist in Deluge`,
);

export const dateSpelling = methodRule(
  "DLG015",
  DATE_FIXES,
  (written, spelling) => `\`${written}\` → \`${spelling}\``,
);

export const listCtorArgs: LintRule = {
  id: "DLG022",
  run(ctx) {
    for (const entry of ctx.each("Call")) {
      const { node: call } = entry;
      // `List()` and `List(x)` pass; only two or more arguments make this a list of values. The
      // name is compared in lower case.
      if (call.args.length < 2 || globalName(call) !== "list") continue;
      const text = `{${call.args.map((argument) => ctx.text(argument)).join(", ")}}`;
      // At the start of a statement, a brace would open a block.
      const opensStatement = enclosingStatement(entry)?.start === call.start;
      // The finding is reported either way; a call that opens its statement merely goes without a
      // fix.
      const fix = opensStatement ? undefined : rewriteAs(ctx, call, text, "{…}");
      ctx.report("DLG022", call.start, call.end, { detail: "use a list literal `{a, b}`", fix });
    }
  },
};

/**
 * The element type admits null so that the result of `globalName` can be looked up unchecked; null
 * itself is not in the set, so a call without a global name doesn't match here.
 */
const WAITING: ReadonlySet<string | null> = new Set(["sleep", "wait", "delay"]);

export const noSleep: LintRule = {
  id: "DLG024",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      // `Thread.sleep` has a receiver, so it is recognised by its path, and there the case of the
      // letters counts.
      if (!WAITING.has(globalName(call)) && pathOf(call) !== "Thread.sleep") continue;
      const detail = "schedule the work for later instead of waiting";
      ctx.report("DLG024", call.start, call.end, { detail });
    }
  },
};

export const urlEncodeBare: LintRule = {
  id: "DLG026",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      if (globalName(call) !== "urlencode") continue;
      const { start, end } = call;
      const prefix = "zoho.encryption.";
      // An empty span at the start of the call inserts the prefix and keeps the rest as written:
      // `urlEncode(x)` becomes `zoho.encryption.urlEncode(x)`.
      const fix = replacement(`Prefix with \`${prefix}\``, { start, end: start }, prefix);
      ctx.report("DLG026", start, end, {
        detail: "`urlEncode` lives under `zoho.encryption`",
        fix,
      });
    }
  },
};

export const forEachIndex: LintRule = {
  id: "DLG027",
  run(ctx) {
    for (const { node: loop } of ctx.each("ForEach")) {
      const { index, variable, iterable } = loop;
      // Without an index the loop gives values, and a loop still missing its variable or list
      // can't be judged. The list must visibly differ from 0, 1, 2 and so on, or the script may
      // well mean positions.
      if (!index || !variable || !iterable || !holdsOtherNumbers(iterable)) continue;
      const detail = `\`${variable.name}\` runs over positions 0…size-1, not the list's values; drop \`index\` to iterate values`;
      ctx.report("DLG027", variable.start, variable.end, { detail });
    }
  },
};

/** Whether a list visibly holds numbers that differ from its positions. */
function holdsOtherNumbers(iterable: Expression): boolean {
  const node = unparen(iterable);
  if (node.type === "Call") {
    // For a call into the application only the first argument is looked at: a number literal other
    // than 0 suggests values that start elsewhere. With no argument, or one that isn't a number
    // literal, the answer is false.
    const first = literalOf(node.args[0], "number");
    return isThisappChain(node) && first !== null && Number(first.raw) !== 0;
  }
  if (node.type !== "ListLit") return false;
  const numbers = node.elements.map((element) => literalOf(element, "number"));
  // `{0, 1, 2}` equals its own positions and gives false; `{1, 2, 3}` gives true at once, as 1 is
  // not 0. One element that isn't a number literal makes it false, and so does an empty list.
  return (
    numbers.every((element) => element !== null) &&
    numbers.some((element, position) => Number(element.raw) !== position)
  );
}

export const nonDelugeApi: LintRule = {
  id: "DLG033",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const finding = foreignCall(ctx, call);
      // A finding that names no start of its own covers the whole call.
      if (finding) ctx.report("DLG033", finding.start ?? call.start, call.end, finding);
    }
  },
};

interface ForeignCall {
  detail: string;
  fix?: LintFix | undefined;
  /** Where the finding begins, if not with the call. */
  start?: number;
}

/**
 * Looked up by the exact path; the value is appended to the argument once that has become the
 * receiver.
 */
const JSON_METHODS: Readonly<Record<string, string>> = {
  "JSON.parse": ".toMap()",
  "JSON.stringify": ".toString()",
};

/**
 * The first match wins, in the order full path, bare function name, method name. Only what none of
 * the earlier checks claims reaches `foreignMethod`.
 */
function foreignCall(ctx: RuleContext, call: Call): ForeignCall | null {
  const path = pathOf(call) ?? "";
  const [argument] = call.args;
  // `Object.hasOwn` keeps out what every object inherits: a call of `constructor` would otherwise
  // find a value here.
  const conversion = Object.hasOwn(JSON_METHODS, path) ? JSON_METHODS[path] : null;
  // Only the form with one argument can be converted: `JSON.parse(s)` becomes `s.toMap()`. With a
  // second argument the call falls through to the checks below.
  if (conversion && argument && call.args.length === 1) {
    const text = asReceiver(ctx.text(argument), argument) + conversion;
    const fix = rewriteAs(ctx, call, text, `…${conversion}`);
    return { detail: `\`${path}\` → \`${conversion}\``, fix };
  }
  if (path === "console.log") return { detail: "use `info`" };
  if (path.startsWith("Math.")) {
    return { detail: "`Math.*` does not exist; use number methods (`x.abs()`, `power(x, y)`)" };
  }
  const name = globalName(call);
  // The fix touches the callee alone, so the arguments stay as they are.
  if (name === "pow") return { detail: "`pow` → `power`", fix: renameTo("power", call.callee) };
  if (name === "print") return { detail: "use `info`" };
  return foreignMethod(call);
}

function foreignMethod(call: Call): ForeignCall | null {
  const method = methodNode(call);
  const name = method?.name.toLowerCase() ?? "";
  // The table is keyed in lower case, so any capitalisation of the method matches. Calls into the
  // application are left out, since a function there may bear any of these names.
  if (!method || !Object.hasOwn(NON_DELUGE_METHODS, name) || isThisappChain(call)) return null;
  const object = unparen(receiver(call));
  // A form's field has methods of its own in the browser: `Tags:ui.append(…)`.
  if (object?.type === "Member" && object.qualifier) return null;
  const { start } = method;
  // Shadows the imported `replacement` helper until the end of this function. A name whose entry
  // is empty has no counterpart, so it gets the `for each` advice and no fix.
  const replacement = NON_DELUGE_METHODS[name];
  if (!replacement) {
    return { detail: `\`.${method.name}()\` is not a Deluge method; use \`for each\``, start };
  }
  const detail = `\`.${method.name}()\` → \`.${replacement}()\``;
  // Starting at the method's name keeps a long receiver out of the marked span.
  return { detail, fix: renameTo(replacement, method), start };
}

/** `JSON.parse` for the call `JSON.parse(x)`. */
function pathOf(call: Call): string | null {
  return memberPath(call.callee)?.join(".") ?? null;
}

/**
 * Keys are lower case, as `methodName` gives them; values are what the message shows. The variants
 * that ignore case share the plain name, since all of them are described the same way.
 */
const CUTS: Readonly<Record<string, string>> = {
  getprefix: "getPrefix",
  getprefixignorecase: "getPrefix",
  getsuffix: "getSuffix",
  getsuffixignorecase: "getSuffix",
};

export const prefixSuffixChain: LintRule = {
  id: "DLG048",
  run(ctx) {
    for (const entry of ctx.each("Call")) {
      const outer = methodNode(entry.node);
      // Parentheses between the two calls don't hide the chain: `(s.getPrefix("-")).trim()` is
      // treated like `s.getPrefix("-").trim()`.
      const inner = unparen(receiver(entry.node));
      const name = inner?.type === "Call" ? methodName(inner) : null;
      if (!outer || inner?.type !== "Call" || name === null || !Object.hasOwn(CUTS, name)) continue;
      const base = receiver(inner);
      // A surrounding condition that mentions the text being cut is taken as the check, as in
      // `if(s.contains("-")) { x = s.getPrefix("-").trim(); }`.
      if (base && isAskedAbout(ctx, entry, [ctx.text(base)])) continue;
      const detail = `when the separator is missing, \`${CUTS[name]}(…)\` gives "" and \`.${outer.name}()\` runs on that empty text; check \`contains(separator)\` first if that case matters`;
      ctx.report("DLG048", inner.start, entry.node.end, { detail });
    }
  },
};

/**
 * Counted in characters of source text.
 */
const MAX_REPEATED_CODE = 200;

export const substringBounds: LintRule = {
  id: "DLG050",
  run(ctx) {
    for (const entry of ctx.each("Call")) {
      const { node: call } = entry;
      const name = methodName(call);
      if (name !== "substring" && name !== "subtext") continue;
      const [, second] = call.args;
      // Only a literal end position is judged; with a variable the rule can't tell how long the
      // text must be. An end of 0 needs no characters and passes.
      const limit = literalOf(second, "number");
      const object = receiver(call);
      if (!second || !limit || Number(limit.raw) === 0 || !object) continue;
      // The length of a text literal is there to see, so it isn't reported.
      if (textOf(object) !== null) continue;
      if (isFormatted(object, Number(limit.raw))) continue;
      const text = ctx.text(object);
      // Two groups are passed, so one condition has to name both the text and its length, as in
      // `s.length() >= 5`. Mentioning `s` alone is not enough.
      if (isThisappChain(call) || isAskedAbout(ctx, entry, [text], ["length()", "len("])) continue;
      const shown = text.length > 30 ? "the text" : `\`${text}\``;
      const detail = `fails when ${shown} is shorter than ${limit.raw} characters`;
      const title = `Clamp with min(…length(), ${limit.raw})`;
      // `s.subString(0, 5)` becomes `s.subString(0, min(s.length(), 5))`: only the literal is
      // replaced.
      const clamped = `min(${asReceiver(text, object)}.length(), ${limit.raw})`;
      // The fix writes the expression a second time: a long one should get a name instead.
      const isRepeatable = text.length <= MAX_REPEATED_CODE && !hasEffects(ctx, object);
      const fix = isRepeatable ? replacement(title, limit, clamped) : undefined;
      ctx.report("DLG050", second.start, second.end, { detail, fix });
    }
  },
};

/** Whether a text comes from a date pattern such as "yyyyMMdd", which gives at least so many characters. */
function isFormatted(text: Expression, length: number): boolean {
  const call = unparen(text);
  const pattern = call.type === "Call" && methodName(call) === "tostring" ? call.args[0] : null;
  // Each letter of the pattern counts as one character, so "yyyy-MM-dd" vouches for an end
  // position up to 10 but not for 11.
  const letters = textOf(pattern) ?? "";
  // Quotes vanish from the text, and MMMM may be as short as "May".
  return letters.length >= length && !/'|MMMM/.test(letters);
}

/** Whether a condition around a node holds one text of each group. */
function isAskedAbout(ctx: RuleContext, entry: NodeEntry, ...groups: string[][]): boolean {
  // Compares source text, so the condition has to write the expression just as the call does.
  const asks = (test: Expression | null): boolean => {
    const condition = test ? ctx.text(test) : "";
    return groups.every((texts) => texts.some((text) => condition.includes(text)));
  };
  // Climbs through all ancestors, not just the nearest condition. One matching branch of an `If`
  // is enough, wherever inside that statement the call stands, its else part included.
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    if (node.type === "If" && node.branches.some(({ test }) => asks(test))) return true;
    if (node.type === "InlineIf" && asks(node.test)) return true;
  }
  return false;
}

/** Whether reading an expression does more than read: it calls the application or a service. */
function hasEffects(ctx: RuleContext, expression: Expression): boolean {
  // The clamp fix would evaluate the receiver twice, so a task, an insert, a call into the
  // application or one that yields a response must not be repeated.
  return nodesOf(expression).some(
    (node) =>
      node.type === "Task" ||
      node.type === "Insert" ||
      (node.type === "Call" &&
        (isThisappChain(node) || ctx.sem.callType(node, node.start).k === "response")),
  );
}

export const urlDecode: LintRule = {
  id: "DLG053",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      // Catches both `urlDecode(x)` and `x.urlDecode()`; an application's own function of that
      // name is passed over below.
      const name = globalName(call) ?? methodName(call);
      if (name !== "urldecode" || isThisappChain(call)) continue;
      ctx.report("DLG053", call.start, call.end, { detail: "not available in Zoho Creator" });
    }
  },
};

export const CALL_RULES: readonly LintRule[] = [
  noSplit,
  roundPrecision,
  noSuchDateMethod,
  dateSpelling,
  listCtorArgs,
  noSleep,
  urlEncodeBare,
  forEachIndex,
  nonDelugeApi,
  prefixSuffixChain,
  substringBounds,
  urlDecode,
];
