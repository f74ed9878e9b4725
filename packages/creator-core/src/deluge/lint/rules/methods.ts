/** Rules on built-in methods: which exist, and which surprise. */
import type { Call, Expression, Statement, SyntaxNode } from "../../syntax-tree.ts";
import { unparen } from "../../tree.ts";
import {
  BUILTIN_FUNCTIONS,
  BUILTIN_METHODS,
  builtinMethodSpelling,
  COLLECTION_METHODS,
} from "../../vocabulary/methods.ts";
import { renameTo, rewrite } from "../fixes.ts";
import {
  globalName,
  isGetCall,
  isLiteralOne,
  isNullLit,
  isThisappChain,
  methodName,
  methodNode,
  nodesOf,
  otherSide,
  receiver,
} from "../predicates.ts";
import type { LintRule, RuleContext } from "../rule-context.ts";
import { didYouMean } from "../schema.ts";
import { suggest } from "../suggest.ts";
import { assignmentOf } from "../text-parts.ts";
import { FOREIGN_ROOTS, OWN_RULE_METHODS, PARSERS, WHOLE_NUMBER_METHODS } from "../word-sets.ts";
import { staticText } from "./integrations.ts";

const containsKey: LintRule = {
  id: "DLG054",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const method = methodNode(call);
      if (method?.name.toLowerCase() !== "containskey" || isThisappChain(call)) continue;
      const object = receiver(call);
      if (isCollection(ctx, object, call.start)) continue;
      const detail = isTypedAtSave(ctx, object, call.start)
        ? `Creator refuses it at save ("Not able to find 'containsKey' function")`
        : "on a value Creator only knows when the code runs (an invokeurl response, a `get(…)` value, JSON) it saves and returns null";
      const fix = renameTo("containKey", method);
      ctx.report("DLG054", method.start, call.end, { detail, fix });
    }
  },
};

const unknownMethod: LintRule = {
  id: "DLG055",
  run(ctx) {
    const spellings = new Map<string, string | null>();
    for (const { node: call } of ctx.each("Call")) {
      const method = methodNode(call);
      const name = method?.name.toLowerCase() ?? "";
      if (!method || BUILTIN_METHODS.has(name) || OWN_RULE_METHODS.has(name)) continue;
      if (isThisappChain(call) || isOnFormControl(call)) continue;
      const value = checkableReceiver(ctx, receiver(call), call.start);
      if (!value) continue;
      if (COLLECTION_METHODS.has(name) && isCollection(ctx, value, call.start)) continue;
      const where = isTypedAtSave(ctx, value, call.start)
        ? `Creator refuses it at save ("Not able to find '${method.name}' function")`
        : "on a value Creator only knows when the code runs (a `get(…)` value, an invokeurl response, JSON from `toMap()`) it saves and returns null";
      if (!spellings.has(name)) {
        const near = suggest(name, BUILTIN_METHODS);
        spellings.set(name, near === null ? null : builtinMethodSpelling(near));
      }
      const spelling = spellings.get(name) ?? null;
      const detail = `\`.${method.name}()\` is not a Deluge method: ${where}${didYouMean(spelling)}`;
      const fix = spelling === null ? undefined : renameTo(spelling, method);
      ctx.report("DLG055", method.start, call.end, { detail, fix });
    }
  },
};

/** A method of `input.Field:ui`, which the browser runs. */
function isOnFormControl(call: Call): boolean {
  const callee = unparen(call.callee);
  const object = unparen(receiver(call));
  const isControl = (node: Expression | null) => node?.type === "Member" && node.qualifier === true;
  return isControl(callee) || isControl(object);
}

/** The value that a chain of methods begins with, when the script itself made it. */
function checkableReceiver(
  ctx: RuleContext,
  expression: Expression | null,
  offset: number,
): Expression | null {
  const value = unparen(expression);
  let node = value;
  while (node && ctx.sem.typeOf(node, offset).k !== "records") {
    switch (node.type) {
      case "Call": {
        const name = globalName(node);
        if (name !== null) return BUILTIN_FUNCTIONS.has(name) ? value : null;
        node = unparen(receiver(node));
        break;
      }
      case "Ident": {
        const isOwn =
          !FOREIGN_ROOTS.has(node.name.toLowerCase()) && ctx.sem.isDeclaredAt(node.name, offset);
        return isOwn ? value : null;
      }
      case "Criteria":
      case "Member":
      case "Task":
      case "Insert":
      case "ErrorExpr":
      case "Lambda":
        return null;
      default:
        return value;
    }
  }
  return null;
}

const MAX_VARIABLES = 3;

/** Whether a value comes from `Collection()`, the one kind of value that has `containsKey`. */
function isCollection(ctx: RuleContext, expression: Expression | null, from: number): boolean {
  let node = unparen(expression);
  let offset = from;
  for (let followed = 0; followed < MAX_VARIABLES && node?.type === "Ident"; followed++) {
    const { name } = node;
    const binding = ctx.sem.bindingAt(name, offset);
    if (binding?.via === "param") {
      const param = ctx.fn?.params.find((candidate) => candidate.name === name);
      return param?.type.toLowerCase() === "collection";
    }
    const assigned = assignmentOf(binding);
    if (!assigned) return false;
    node = unparen(assigned.value);
    offset = assigned.start;
  }
  return node?.type === "Call" && globalName(node) === "collection";
}

/** Whether Creator knows a value's type when it saves the script, and so refuses wrong methods. */
function isTypedAtSave(
  ctx: RuleContext,
  expression: Expression | null,
  offset: number,
  depth = 0,
): boolean {
  const node = unparen(expression);
  if (!node || depth > MAX_VARIABLES) return false;
  const isKnown = () =>
    ["string", "number", "date", "bool", "list"].includes(ctx.sem.typeOf(node, offset).k);
  switch (node.type) {
    case "Literal":
      return node.kind !== "null";
    case "ListLit":
    case "MapLit":
      return true;
    case "Ident": {
      const binding = ctx.sem.bindingAt(node.name, offset);
      if (binding?.via === "param" || (binding?.via === "loop" && binding.node.index)) {
        return binding.type.k !== "unknown";
      }
      const assigned = assignmentOf(binding);
      return assigned !== null && isTypedAtSave(ctx, assigned.value, assigned.start, depth + 1);
    }
    case "Call": {
      const name = globalName(node);
      if (name === "map" || name === "list") return true;
      const method = methodName(node);
      if (isGetCall(node) || method === "tomap" || method === "tojsonlist") return false;
      const isOnTyped = method === null || isTypedAtSave(ctx, receiver(node), offset, depth + 1);
      return isOnTyped && isKnown();
    }
    case "Binary":
      return isKnown() && ctx.sem.typeOf(node, offset).k !== "date";
    case "Member":
      return isKnown();
    default:
      return false;
  }
}

/** The longest bound that the title of a fix shows. */
const TITLE_BOUND_LENGTH = 30;

const randomUpperBound: LintRule = {
  id: "DLG061",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const [, bound] = call.args;
      if (globalName(call) !== "randomnumber" || !bound || call.args.length !== 2) continue;
      const difference = unparen(bound);
      if (difference.type !== "Binary" || difference.op !== "-") continue;
      if (!isLiteralOne(difference.right)) continue;
      const upper = ctx.text(difference.left);
      const detail = `\`randomnumber(a, b)\` never returns b, so \`${ctx.text(bound)}\` never picks the last item: use \`${upper}\` as the upper bound`;
      const shown = upper.length > TITLE_BOUND_LENGTH ? "…" : upper;
      const fix = rewrite(ctx, `Use \`${shown}\` as the upper bound`, bound, upper);
      ctx.report("DLG061", bound.start, bound.end, { detail, fix });
    }
  },
};

const isoZulu: LintRule = {
  id: "DLG063",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const name = methodName(call) ?? globalName(call) ?? "";
      if (!PARSERS.has(name) || isThisappChain(call)) continue;
      const pattern = call.args.find((arg) => staticText(ctx, arg, call.start).includes("'Z'"));
      if (!pattern) continue;
      const detail =
        "the quoted 'Z' is plain text, so the UTC time is read as app time (off by the app's UTC offset: 6 hours for US Central in winter, 5 in summer); convert it from UTC explicitly";
      ctx.report("DLG063", pattern.start, pattern.end, { detail });
    }
  },
};

const toNumberTruncates: LintRule = {
  id: "DLG064",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const method = methodNode(call);
      if ((methodName(call) ?? globalName(call)) !== "tonumber" || isThisappChain(call)) continue;
      if (!method && call.args.length !== 1) continue;
      if (isWholeNumber(method ? receiver(call) : call.args[0])) continue;
      const detail = '`"12.7".toNumber()` is 12: use `toDecimal()` for amounts, prices and rates';
      ctx.report("DLG064", method?.start ?? call.start, call.end, { detail });
    }
  },
};

/** Whether a value is whole by what it is or what it is called. */
function isWholeNumber(expression: Expression | null | undefined): boolean {
  const node = unparen(expression);
  switch (node?.type) {
    case "Literal":
      return (node.kind === "number" || node.kind === "string") && !node.raw.includes(".");
    case "Call":
      return WHOLE_NUMBER_METHODS.has(methodName(node) ?? globalName(node) ?? "");
    case "Member":
      return isIdName(node.property.name);
    case "Ident":
      return isIdName(node.name);
    default:
      return false;
  }
}

function isIdName(name: string): boolean {
  return /(?:^|_)id$/i.test(name);
}

/** The longest value that a detail repeats. */
const DETAIL_VALUE_LENGTH = 40;

const isBlankOnNull: LintRule = {
  id: "DLG065",
  run(ctx) {
    let tests: ReadonlyMap<string, NullTest[]> | null = null;
    for (const { node: call } of ctx.each("Call")) {
      if (methodName(call) !== "isblank" || isThisappChain(call)) continue;
      const written = receiver(call);
      const value = unparen(written);
      if (!written || !value) continue;
      const assigned =
        value.type === "Ident" ? assignmentOf(ctx.sem.bindingAt(value.name, call.start)) : null;
      const origin = unparen(assigned ? assigned.value : value);
      if (origin?.type !== "Call" || !isGetCall(origin)) continue;

      tests ??= nullTests(ctx);
      const isTested = (tested: string, since: number) =>
        tests
          ?.get(tested)
          ?.some(({ at, until }) => since <= at && at < call.start && call.end <= until);
      const text = ctx.text(value);
      const key = origin.args[0] && keyTest(ctx, origin.args[0]);
      if (isTested(text, assigned?.end ?? 0) || isTested(ctx.text(origin), 0)) continue;
      if (key && isTested(key, 0)) continue;
      const shown = text.length > DETAIL_VALUE_LENGTH ? "the value" : `\`${text}\``;
      const detail = `a missing key makes ${shown} null, and \`isBlank()\` on null throws ("Value is empty and 'isBlank' function cannot be applied")`;
      const fix = rewrite(ctx, 'Wrap in `ifnull(…, "")`', value, `ifnull(${text}, "")`);
      ctx.report("DLG065", written.start, call.end, { detail, fix });
    }
  },
};

/** A condition that asks whether a value is there, and how far its answer holds. */
interface NullTest {
  at: number;
  until: number;
}

/** By the text of the tested value, or by `keyTest`. */
function nullTests(ctx: RuleContext): ReadonlyMap<string, NullTest[]> {
  const tests = new Map<string, NullTest[]>();
  const collect = (condition: Expression | null, until: number): void => {
    for (const node of nodesOf(condition)) {
      const tested = testedForNull(ctx, node);
      if (tested === null) continue;
      const known = tests.get(tested);
      if (known) known.push({ at: node.start, until });
      else tests.set(tested, [{ at: node.start, until }]);
    }
  };
  for (const { node } of ctx.each("If")) {
    // After `if(x == null) { return; }` the value is there for good.
    const until = node.branches.some(({ body }) => leaves(body)) ? Infinity : node.end;
    for (const { test } of node.branches) collect(test, until);
  }
  for (const { node } of ctx.each("InlineIf")) collect(node.test, node.end);
  return tests;
}

function testedForNull(ctx: RuleContext, node: SyntaxNode): string | null {
  let tested: Expression | null | undefined = null;
  if (node.type === "Binary") {
    tested = otherSide(node, isNullLit);
  } else if (node.type === "IsNull") {
    tested = node.argument;
  } else if (node.type === "Call") {
    const method = methodName(node);
    if (method === "containkey") return node.args[0] ? keyTest(ctx, node.args[0]) : null;
    const name = method ?? globalName(node);
    const isTest = name === "isnull" || name === "isempty" || (!method && name === "ifnull");
    if (isTest) tested = method ? receiver(node) : node.args[0];
  }
  return tested ? ctx.text(unparen(tested)) : null;
}

function keyTest(ctx: RuleContext, key: Expression): string {
  return `containKey(${ctx.text(unparen(key))})`;
}

function leaves(body: Statement): boolean {
  const last = body.type === "Block" ? body.body.at(-1) : body;
  return last !== undefined && /^(?:Return|Throw|Break|Continue)$/.test(last.type);
}

export const METHOD_RULES: readonly LintRule[] = [
  containsKey,
  unknownMethod,
  randomUpperBound,
  isoZulu,
  toNumberTruncates,
  isBlankOnNull,
];
