/** Small questions about the syntax tree that many rules ask. Names of methods come in lower case. */
import { stringLiteralValue } from "../literals.ts";
import { parseDelugeFull } from "../parse.ts";
import type {
  Binary,
  Call,
  Criteria,
  DelugeParseError,
  Expression,
  Ident,
  Literal,
  Statement,
  SyntaxNode,
  Task,
} from "../syntax-tree.ts";
import type { DelugeToken } from "../tokenizer.ts";
import { isStatement, memberPath, unparen, walk } from "../tree.ts";
import type { NodeEntry, RuleContext } from "./rule-context.ts";
import { COMPARISONS, DATE_WORDS, SMART } from "./word-sets.ts";

type Maybe<T> = T | null | undefined;

// Calls

/** The name after the point in `x.trim()`; null for a call of a function. */
export function methodNode(call: Call): Ident | null {
  const callee = unparen(call.callee);
  return callee.type === "Member" ? callee.property : null;
}

/** The method that a call names; null for a call of a function. */
export function methodName(call: Call): string | null {
  return methodNode(call)?.name.toLowerCase() ?? null;
}

/** The function that a call names, as in `len(x)`; null for a call of a method. */
export function globalName(call: Call): string | null {
  const callee = unparen(call.callee);
  return callee.type === "Ident" ? callee.name.toLowerCase() : null;
}

/** What a method is called on. */
export function receiver(call: Call): Expression | null {
  const callee = unparen(call.callee);
  return callee.type === "Member" ? callee.object : null;
}

/** The application's function that `thisapp.Orders.close(…)` calls: `Orders.close`. */
export function thisappTarget(call: Call): string | null {
  const path = memberPath(call.callee);
  if (!path || path.length < 2 || path[0]?.toLowerCase() !== "thisapp") return null;
  return path.slice(1).join(".");
}

/** A call on `thisapp` reaches the application's functions, never a built-in method. */
export function isThisappChain(call: Call): boolean {
  return startsWith(call, "thisapp");
}

export function isZohoChain(call: Call): boolean {
  return startsWith(call, "zoho");
}

function startsWith(call: Call, root: string): boolean {
  return memberPath(call.callee)?.[0]?.toLowerCase() === root;
}

/** `x.get(…)` or `x.getJSON(…)`, whose result Creator doesn't type when it saves. */
export function isGetCall(expression: Maybe<Expression>): boolean {
  const call = unparen(expression);
  if (call?.type !== "Call" || isThisappChain(call)) return false;
  const name = methodName(call);
  return name === "get" || name === "getjson";
}

/** The value of a task's first parameter with this key. */
export function param(task: Task, key: string): Expression | null {
  return task.params.find((param) => param.key === key)?.value ?? null;
}

// Literals

/** The literal of a kind behind an expression's parentheses. */
export function literalOf(expression: Maybe<Expression>, kind: Literal["kind"]): Literal | null {
  const node = unparen(expression);
  return node?.type === "Literal" && node.kind === kind ? node : null;
}

/** The text of a string literal, null for any other expression. */
export function textOf(expression: Maybe<Expression>): string | null {
  const literal = literalOf(expression, "string");
  return literal && stringLiteralValue(literal.raw);
}

export function isNullLit(expression: Maybe<Expression>): boolean {
  return literalOf(expression, "null") !== null;
}

export function isEmptyString(expression: Maybe<Expression>): boolean {
  return textOf(expression) === "";
}

export function isLiteralOne(expression: Maybe<Expression>): boolean {
  return Number(literalOf(expression, "number")?.raw) === 1;
}

/** Whether a text in single quotes reads as a date or time. */
export function looksLikeDateLiteral(inner: string): boolean {
  const names = inner.match(/[A-Za-z]+/g) ?? [];
  return /\d/.test(inner) && names.every((name) => DATE_WORDS.has(name.toLowerCase()));
}

/** Whether a search text was meant as a regular expression. */
export function looksLikeRegex(text: string): boolean {
  if (/[\\[|]|\.[*+?]|\{\d|\(\?|[^.+*?()$^][+*?]/.test(text)) return true;
  return text.length > 1 && (text.startsWith("^") || text.endsWith("$"));
}

/** Where a literal's source text holds a backslash followed by another. */
export function doubledBackslashes(raw: string): number[] {
  const positions: number[] = [];
  for (let i = 1; i < raw.length - 1; i++) {
    if (raw.charAt(i) !== "\\") continue;
    if (raw.charAt(i + 1) === "\\") positions.push(i);
    i++;
  }
  return positions;
}

/**
 * The end of a statement after an escaped quote: in a string token it may mean
 * that a backslash escaped the closing quote, so that the string ran on.
 */
export function escapedQuoteRunOn(token: string): RegExpExecArray | null {
  return /\\"[ \t]*[;,)][;,) \t]*(?:\r?\n|$)/.exec(token);
}

/** Where in a script the quote escaped by mistake lies, from its backslash; null for other tokens. */
export function runOnQuote(ctx: RuleContext, token: DelugeToken): number | null {
  if (token.type !== "string" || !token.value.includes('\\"')) return null;
  const quote = escapedQuoteRunOn(token.value);
  // A text over several lines may well hold such an end: then the code after it still parses.
  const isMistake =
    quote &&
    ctx.parseErrors.some(({ kind, start }) => start >= token.start && kind !== "missing-semicolon");
  return isMistake ? token.start + quote.index : null;
}

/** Characters of word processors that stand in the code itself, in place of Deluge's own. */
export function lookAlikes(ctx: RuleContext): DelugeToken[] {
  return ctx.sig.filter(({ type, value }) => type === "invalid" && value in SMART);
}

/** The parse errors that remain once those characters are plain ones, which take as much room. */
export function errorsWithPlainQuotes(ctx: RuleContext): readonly DelugeParseError[] {
  let text = "";
  let from = 0;
  for (const { start, end, value } of lookAlikes(ctx)) {
    text += ctx.code.slice(from, start) + SMART[value];
    from = end;
  }
  return from === 0 ? ctx.parseErrors : parseDelugeFull(text + ctx.code.slice(from)).errors;
}

/** An expression's text as it may stand before a point in a fix. */
export function asReceiver(text: string, expression: Maybe<Expression>): string {
  const type = unparen(expression)?.type;
  const isLoose = type !== undefined && !RECEIVER_TYPES.has(type);
  return isLoose ? `(${text})` : text;
}

const RECEIVER_TYPES: ReadonlySet<SyntaxNode["type"]> = new Set([
  "Ident",
  "Member",
  "Call",
  "Literal",
  "Criteria",
] as const);

// Criteria and conditions

/** The record query whose brackets a node stands in. */
export function enclosingCriteria(entry: NodeEntry): Criteria | null {
  const { start, end } = entry.node;
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    if (node.type !== "Criteria" || node.open < 0) continue;
    if (node.open < start && (node.close < 0 || end <= node.close)) return node;
  }
  return null;
}

/** The form that a query filters, when the application is known to have it. */
export function criteriaForm(ctx: RuleContext, criteria: Criteria): string | null {
  const object = unparen(criteria.object);
  if (criteria.open < 0 || object.type !== "Ident") return null;
  return ctx.sem.isKnownForm(object.name) ? object.name : null;
}

export function isComparison(binary: Binary): boolean {
  return COMPARISONS.has(binary.op);
}

/** The side of an operation whose other side passes a test; the right one is tried first. */
export function otherSide(binary: Binary, test: (side: Expression) => boolean): Expression | null {
  if (test(binary.right)) return binary.left;
  return test(binary.left) ? binary.right : null;
}

export function isEquality({ op }: Binary): boolean {
  return op === "==" || op === "!=" || op === "=";
}

/** An `&&` or `||`. */
export function isLogical(node: SyntaxNode): node is Binary {
  return node.type === "Binary" && (node.op === "&&" || node.op === "||");
}

/** The expression with everything below it, except what stands inside further record queries. */
export function nodesOf(expression: Maybe<Expression>): SyntaxNode[] {
  const nodes: SyntaxNode[] = [];
  if (!expression) return nodes;
  walk(expression, (node) => {
    const isInner = node.type === "Criteria" && node !== expression;
    if (!isInner) nodes.push(node);
    return !isInner;
  });
  return nodes;
}

export function binariesOf(expression: Maybe<Expression>): Binary[] {
  return nodesOf(expression).filter((node) => node.type === "Binary");
}

/** The `&&` and `||` that make up one condition. */
export function logicalOps(expression: Maybe<Expression>): Binary[] {
  const ops: Binary[] = [];
  const pending = [expression];
  while (pending.length > 0) {
    const node = unparen(pending.pop());
    if (node?.type === "Unary" && node.op === "!") {
      pending.push(node.argument);
    } else if (node && isLogical(node)) {
      ops.push(node);
      pending.push(node.right, node.left);
    }
  }
  return ops;
}

/** `ID == …`, which finds one record at most. */
export function isIdCriteria(expression: Maybe<Expression>): boolean {
  const node = unparen(expression);
  if (node?.type !== "Binary" || (node.op !== "==" && node.op !== "=")) return false;
  const left = unparen(node.left);
  return left.type === "Ident" && left.name === "ID";
}

/** Whether an expression that ends here may end in `sort by …`, which takes in what follows. */
export function mayEndInSort(ctx: RuleContext, end: number): boolean {
  const next = ctx.tokenFrom(end)?.value;
  return next === undefined || /^[;{}\])]$/.test(next);
}

/** Whether Creator itself writes parentheses around such an expression. */
export function zohoAdds(inner: Expression): boolean {
  if (inner.type === "Unary") return inner.op === "!" && inner.argument.type === "Paren";
  return inner.type === "Binary" && inner.op === "-";
}

const ENVIRONMENT_CHECK = /environment|dry_?run|is_?production|is_?live/i;

/** Whether an `if` around a node asks for the environment. */
export function guardedByEnvironment(ctx: RuleContext, entry: NodeEntry): boolean {
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    if (node.type !== "If") continue;
    const tests = node.branches.map((branch) => (branch.test ? ctx.text(branch.test) : ""));
    if (tests.some((test) => ENVIRONMENT_CHECK.test(test))) return true;
  }
  return false;
}

/** The statement that a node belongs to: itself or the nearest around it that is no block. */
export function enclosingStatement(entry: NodeEntry): Statement | null {
  for (let outer: NodeEntry | null = entry; outer; outer = outer.parent) {
    const { node } = outer;
    if (isStatement(node) && node.type !== "Block" && node.type !== "FunctionDecl") return node;
  }
  return null;
}
