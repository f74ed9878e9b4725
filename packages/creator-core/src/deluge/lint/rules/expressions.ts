/** Rules on operators: what Deluge lacks, and what Creator reads otherwise than it looks. */
import type { Binary, Expression, Ident, Paren, SyntaxNode } from "../../syntax-tree.ts";
import { endsInSort, unparen } from "../../tree.ts";
import type { LintFix } from "../diagnostic.ts";
import { gapBetween, replacement, rewrite, rewriteAs } from "../fixes.ts";
import {
  enclosingCriteria,
  isComparison,
  isEquality,
  isLogical,
  looksLikeDateLiteral,
  mayEndInSort,
  zohoAdds,
} from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import { RESERVED_NAMES } from "../word-sets.ts";

export const noTernary: LintRule = {
  id: "DLG016",
  run(ctx) {
    for (const { node } of ctx.each("Ternary")) {
      const { test, consequent, alternate, questionStart, end } = node;
      const parts = [test, consequent, alternate];
      // An unfinished `a ? b` has a missing or broken branch and can't be rewritten.
      const isWhole = parts.every((part) => part && part.type !== "ErrorExpr");
      let fix: LintFix | undefined;
      // A comma would go on with the keys of a sort, and a second `?` takes the last branch as its test.
      const isPlain = !endsInSort(test) && !(consequent && endsInSort(consequent));
      // In `a ? b : c ? d : e` the text after the first ternary would be left hanging behind the
      // new call, so the fix is withheld.
      if (isWhole && isPlain && ctx.tokenFrom(end)?.value !== "?") {
        const texts = parts.map((part) => ctx.text(part!));
        fix = rewrite(ctx, "Rewrite as `if(cond, a, b)`", node, `if(${texts.join(", ")})`);
      }
      const detail = "use the conditional function `if(cond, a, b)`";
      // Marks only the question mark, although the fix replaces the whole expression.
      ctx.report("DLG016", questionStart, questionStart + 1, { detail, fix });
    }
  },
};

export const noIncrement: LintRule = {
  id: "DLG017",
  run(ctx) {
    for (const { node, parent } of ctx.each("UpdateExpr")) {
      // The side the operator stands on doesn't matter to the fix: it applies only where the value
      // is unused, so `--row.Left` and `row.Left--` both become `row.Left -= 1`.
      const operator = node.op === "++" ? "+=" : "-=";
      const operand = ctx.text(node.argument);
      const text = `${operand} ${operator} 1`;
      // Before a keyword, the operator is what is left of a statement.
      const isStatement =
        parent?.node.type === "ExprStmt" &&
        ctx.tokenFrom(node.argument.start)?.type !== "keyword" &&
        operand !== "";
      // In `x = count++` the value is used and an assignment can't stand in its place, so there is
      // a finding without a fix.
      const fix = isStatement ? rewrite(ctx, `Rewrite as \`${text}\``, node, text) : undefined;
      ctx.report("DLG017", node.start, node.end, { detail: `use \`${operator} 1\``, fix });
    }
  },
};

const negatedCompound: LintRule = {
  id: "DLG057",
  run(ctx) {
    for (const entry of ctx.each("Unary")) {
      const { node } = entry;
      const inner = node.op === "!" ? unparen(node.argument) : null;
      if (inner?.type !== "Binary") continue;
      const isGroup = node.argument.type === "Paren";
      // An `&&` or `||` under `!` matters only as a group in parentheses. A comparison matters
      // both ways, because `!y == "a"` is parsed with `!` over the whole comparison. Arithmetic is
      // ignored.
      if (isLogical(inner) ? !isGroup : !isComparison(inner)) continue;
      const detail = negationDetail(inner, isGroup, ctx.text(inner.left));
      const opposite = OPPOSITES.get(inner.op);
      let fix: LintFix | undefined;
      // The rewritten text has no parentheses of its own, so it must fit where the negation stood:
      // `!(y != "a")` becomes `y == "a"` under `&&`, but not under `+`.
      if (opposite && mayCompare(entry) && !enclosingCriteria(entry)) {
        const text = `${ctx.text(inner.left)} ${opposite} ${ctx.text(inner.right)}`;
        fix = rewriteAs(ctx, node, text, `… ${opposite} …`);
      }
      ctx.report("DLG057", node.start, node.end, { detail, fix });
    }
  },
};

/**
 * Only equality has an entry; for other operators the message advises and no fix is made.
 */
const OPPOSITES = new Map([
  ["==", "!="],
  ["!=", "=="],
]);

/**
 * The message turns on two things: the operator picks the advice, and the presence of parentheses
 * picks the problem, since `!(x == y)` suffers at saving while `!x == y` misleads as written.
 */
function negationDetail(inner: Binary, isGroup: boolean, left: string): string {
  const { op } = inner;
  if (isLogical(inner)) {
    return "`!` over a whole && / || group is easy to misread, and in an assignment Zoho saves it as `(!(…))`; name the group (`is_closed = a || b;`, then `!is_closed`)";
  }
  const advice =
    op === "==" ? "`!=`" : op === "in" ? "`!list.contains(x)`" : "the opposite comparison";
  const problem = isGroup
    ? `Zoho saves \`!(x ${op} y)\` as \`!x ${op} y\`, which reads as if \`!\` applied to \`x\` alone`
    : `\`!\` covers the whole comparison (\`!(x ${op} y)\`), not just \`${left.slice(0, 30)}\``;
  return `${problem}; write ${advice} or a named boolean`;
}

/** Whether a comparison may stand in a node's place without parentheses. */
function mayCompare({ parent }: NodeEntry): boolean {
  const outer = parent?.node;
  if (!outer) return true;
  const bindsTighter = outer.type === "Unary" || outer.type === "IsNull";
  // Under `&&`, `||` or anything that isn't an operator a comparison holds together. Under `==` or
  // `+` its operands would be regrouped.
  return !bindsTighter && (outer.type !== "Binary" || isLogical(outer));
}

const redundantParens: LintRule = {
  id: "DLG058",
  run(ctx) {
    for (const { node: outermost, parent } of ctx.each("Paren")) {
      const user = parent?.node;
      // Nested pairs are handled together from the outermost, which gives one finding for `((a))`.
      if (user?.type === "Paren") continue;
      // Ordered from the outside in; the slice that builds the fix relies on this.
      const layers = [outermost];
      let inner = outermost.expression;
      for (; inner.type === "Paren"; inner = inner.expression) layers.push(inner);
      if (inner.type === "ErrorExpr" || zohoAdds(inner)) continue;
      const isNegated = user?.type === "Unary" && user.op === "!";
      // `negatedCompound` deals with these, and dropping the pair would make `!(x == y)` read as
      // `!x == y`.
      if (isNegated && (inner.type === "Binary" || inner.type === "IsNull")) continue;
      // At most one pair can be needed: `a * ((b + c))` has two layers and keeps one, so the other
      // is reported. A single needed pair is left alone.
      const keep = isNeeded(ctx, outermost, inner, user) ? 1 : 0;
      if (layers.length <= keep || !layers.every(isClosed)) continue;
      const what = keep
        ? "doubled parentheses"
        : inner.type === "Binary"
          ? `Creator's precedence already groups \`${inner.op}\` here`
          : "parentheses around a single value";
      // Cuts from the front, so the pair that is kept is the innermost one.
      ctx.report("DLG058", outermost.start, outermost.end, {
        detail: `${what}; Zoho drops them when it saves`,
        fix: withoutParens(ctx.code, layers.slice(0, layers.length - keep)),
      });
    }
  },
};

/** An unclosed one ends where its content ends. */
function isClosed({ end, expression }: Paren): boolean {
  return end > expression.end;
}

/**
 * How tightly Creator binds an expression. Apart from the save form's order on purpose: the two
 * differ around `!` and signs.
 */
function level(node: SyntaxNode): number {
  switch (node.type) {
    case "Ternary":
      return 0;
    case "Binary":
      // Higher numbers bind tighter. Operators missing from the table, the comparisons among them,
      // share level 4.
      return BINARY_LEVELS[node.op] ?? COMPARISON_LEVEL;
    case "IsNull":
      return COMPARISON_LEVEL;
    case "Unary": {
      const { type } = node.argument;
      const isLoose = type === "Binary" || type === "IsNull" || type === "Paren";
      // Over parentheses or a comparison, `!` reaches as far as a comparison goes, so it sits just
      // below level 4; over a plain value it is as tight as a sign.
      return node.op === "!" && isLoose ? 3 : 7;
    }
    default:
      return 9;
  }
}

const COMPARISON_LEVEL = 4;

/**
 * `||` binds tighter than `&&`, the reverse of JavaScript. So the pair in `a && (b || c)` is
 * redundant, while the one in `(a && b) || c` is needed.
 */
const BINARY_LEVELS: Readonly<Record<string, number>> = {
  "&&": 1,
  "||": 2,
  "+": 5,
  "-": 5,
  "*": 6,
  "/": 6,
  "%": 6,
};

/** Whether an expression would read differently without its parentheses. */
function isNeeded(
  ctx: RuleContext,
  paren: Paren,
  inner: Expression,
  user: SyntaxNode | undefined,
): boolean {
  const hasSuffix = inner.type === "Criteria" && (inner.sort ?? inner.range) !== undefined;
  // After a sort or range, something like `, c` would be read as its continuation, whatever the
  // levels say.
  if (hasSuffix && !mayEndInSort(ctx, paren.end)) return true;
  const isNot = inner.type === "Unary" && inner.op === "!";
  switch (user?.type) {
    case "Binary":
      // Equal levels keep the pair, which `a - (b - c)` needs. `(a + b) * c` compares 5 with 6 and
      // keeps it; `a && (b || c)` compares 2 with 1 and drops it. A leading `!` is a case apart:
      // without its pair it would spread over a following comparison or sum, but not past `&&` or
      // `||`.
      return isNot && user.left === paren ? level(user) > 2 : level(inner) <= level(user);
    case "IsNull":
      // `(a || b) is null` has level 2 and stays; `(a + b) is null` has level 5 and loses its
      // pair.
      return isNot || level(inner) <= COMPARISON_LEVEL;
    case "Unary":
    case "UpdateExpr":
      // Under a sign the pair stays. Under `!` it goes only around the tightest level, as in
      // `!(a)`.
      return user.op !== "!" || level(inner) < 9;
    case "Member":
    case "Ternary":
      return true;
    // Brackets already delimit the criteria, so a pair around all of them is never needed, while
    // one around the fetched object stays.
    case "Criteria":
      // Sort keys and ranges end where a comparison begins.
      return user.criteria !== paren && (user.object === paren || level(inner) <= COMPARISON_LEVEL);
    default:
      return false;
  }
}

function withoutParens(code: string, layers: readonly Paren[]): LintFix {
  // Holds the position of every parenthesis to delete, opening and closing alike, so that
  // neighbours can be recognised as one run.
  const removed = new Set(layers.flatMap(({ start, end }) => [start, end - 1]));
  const edits = [...removed].map((at) => {
    let next = at + 1;
    while (removed.has(next)) next++;
    // Only the first of a run may leave a space, chosen from the characters that meet once the run
    // is gone. In `return((total))` the first parenthesis becomes the space and the second becomes
    // nothing.
    const gap = removed.has(at - 1) ? "" : gapBetween(code.charAt(at - 1), code.charAt(next));
    return { start: at, end: at + 1, text: gap };
  });
  return { title: "Remove the parentheses", edits };
}

const comparisonInPlus: LintRule = {
  id: "DLG059",
  run(ctx) {
    for (const { node: sum } of ctx.each("Binary")) {
      if (sum.op !== "+") continue;
      for (const operand of [sum.left, sum.right]) {
        // Only an operand in parentheses can be a comparison here: `"t" + a == b` compares the sum
        // with `b` and has no comparison inside the `+`.
        const inner = operand.type === "Paren" ? unparen(operand) : null;
        if (inner?.type !== "Binary" || !isComparison(inner)) continue;
        const detail =
          'Creator refuses a comparison as an operand of `+` at save ("Improper Statement"), even in parentheses; assign it to a variable first (`is_same = a == b;`)';
        ctx.report("DLG059", operand.start, operand.end, { detail });
      }
    }
  },
};

const singleEqualsInIf: LintRule = {
  id: "DLG066",
  run(ctx) {
    for (const entry of ctx.each("Binary")) {
      const { op, opStart: start } = entry.node;
      // The source must really show a single `=`. Within criteria it is left alone, so `Orders[S =
      // "a"]` passes.
      if (op !== "=" || ctx.code.charAt(start + 1) === "=" || enclosingCriteria(entry)) continue;
      const detail = "it compares, but reads like an assignment; write `==`";
      const fix = replacement("Use `==`", { start, end: start + 1 }, "==");
      ctx.report("DLG066", start, start + 1, { detail, fix });
    }
  },
};

const singleQuotedText: LintRule = {
  id: "DLG067",
  run(ctx) {
    // Works on tokens, not on the tree, because text in single quotes arrives as a token of type
    // `date`.
    for (const token of ctx.sig) {
      if (token.type !== "date") continue;
      const inner = token.value.slice(1, -1);
      if (looksLikeDateLiteral(inner)) continue;
      const detail = `single quotes are Creator's date-time literal syntax and text in them isn't documented; write ${token.value} in double quotes`;
      // A double quote or backslash inside would mean something else between double quotes, so
      // `'say "hi"'` is reported without a fix.
      const isPlain = !/["\\]/.test(inner);
      const fix = isPlain ? replacement("Use double quotes", token, `"${inner}"`) : undefined;
      ctx.report("DLG067", token.start, token.end, { detail, fix });
    }
  },
};

const reservedVariable: LintRule = {
  id: "DLG068",
  run(ctx) {
    const check = (variable: Ident): void => {
      // The case of the letters counts: `input` is refused and `Input` passes.
      if (!RESERVED_NAMES.has(variable.name)) return;
      const detail = `Creator refuses it at save ("'${variable.name}' is system keyword and cannot be used"); pick another name`;
      ctx.report("DLG068", variable.start, variable.end, { detail });
    };
    for (const { node } of ctx.each("Assign")) {
      const target = unparen(node.target);
      // Only a bare name makes a variable; `input.x = 5` assigns to a member and isn't checked.
      if (target.type === "Ident") check(target);
    }
    for (const { node } of ctx.each("ForEach")) if (node.variable) check(node.variable);
  },
};

const textVsNumber: LintRule = {
  id: "DLG069",
  run(ctx) {
    for (const { node } of ctx.each("Binary")) {
      if (!isEquality(node)) continue;
      const left = literalType(ctx, node.left, node.start);
      const right = left && literalType(ctx, node.right, node.start);
      // An unknown type on either side ends the check, so a finding needs two known types that
      // differ.
      if (!left || !right || left === right) continue;
      const detail = `Creator refuses it at save ("In Criteria left expression is of type ${left} and right expression is of type ${right}…"); compare like with like (\`"1" == "1"\`, or convert with \`toLong()\` / \`toString()\`)`;
      ctx.report("DLG069", node.start, node.end, { detail });
    }
  },
};

type LiteralType = "TEXT" | "NUMBER" | null;

/** The type of a literal, or of a variable that never holds anything but one literal. */
function literalType(ctx: RuleContext, expression: Expression, offset: number): LiteralType {
  const node = unparen(expression);
  if (node.type === "Unary" && node.op === "-") {
    // A minus sign makes sense only before a number, so `-1` is NUMBER and a sign before anything
    // else is unknown.
    return typeOfLiteral(node.argument) === "NUMBER" ? "NUMBER" : null;
  }
  if (node.type !== "Ident") return typeOfLiteral(node);
  const [binding, another] = ctx.sem.bindings.get(node.name) ?? [];
  // A second binding means that the value could have changed, and a loop variable or parameter has
  // no literal to look at.
  if (another || binding?.via !== "assign") return null;
  const { operator, value, end } = binding.node;
  // The assignment must be a plain `=` and end before the comparison starts. After `x = "5";` the
  // test `x == 5` sets TEXT against NUMBER; with the assignment behind it, the type is unknown.
  return operator === "=" && end <= offset ? typeOfLiteral(value) : null;
}

function typeOfLiteral(expression: Expression | null): LiteralType {
  const node = unparen(expression);
  if (node?.type !== "Literal") return null;
  // Other kinds of literal, dates for instance, give null and are never reported.
  return node.kind === "string" ? "TEXT" : node.kind === "number" ? "NUMBER" : null;
}

export const EXPRESSION_RULES: readonly LintRule[] = [
  noTernary,
  noIncrement,
  negatedCompound,
  redundantParens,
  comparisonInPlus,
  singleEqualsInIf,
  singleQuotedText,
  reservedVariable,
  textVsNumber,
];
