/** The texts that an expression can have, followed through the variables that reach it. */
import { stringLiteralValue } from "./literals.ts";
import { type Binding, holdsAt, type Semantics } from "./semantics.ts";
import type { Expression } from "./syntax-tree.ts";
import { unparen } from "./tree.ts";

/** Stands for a part of a text that isn't known. */
export const UNKNOWN = "\0";

const MAX_ALTERNATIVES = 8;
const MAX_DEPTH = 3;

/**
 * Equal texts never reach the limit of alternatives, however many assignments there are,
 * so the expressions visited for one question are counted too.
 */
const MAX_VISITS = 4000;

export interface FoldingContext {
  sem: Semantics;
  /** The script's `for each` loops. */
  loops: readonly { start: number; end: number }[];
}

/** The declarations that an offset may see; in a loop, later ones come round again. */
export function reachingBindings(
  name: string,
  offset: number,
  context: FoldingContext,
  exclude: readonly Binding[] = [],
): Binding[] {
  const around = context.loops.filter((loop) => loop.start <= offset && offset < loop.end);
  const reaching: Binding[] = [];
  for (const binding of context.sem.bindings.get(name) ?? []) {
    const { node } = binding;
    if (!holdsAt(binding, offset)) {
      // They stand in the order of the script, so nothing else reaches a place outside loops.
      if (around.length === 0) break;
      if (!around.some((loop) => node && loop.start <= node.start && node.end <= loop.end))
        continue;
    }
    if (!exclude.includes(binding)) reaching.push(binding);
  }
  return reaching;
}

/** At most eight texts; `UNKNOWN` alone when there are more. */
export function foldAlternatives(
  expression: Expression | null | undefined,
  offset: number,
  context: FoldingContext,
): string[] {
  return fold(expression, offset, context, [], { visits: 0 });
}

/** The one text that an expression always has, or null. */
export function constantOf(
  expression: Expression | null | undefined,
  offset: number,
  context: FoldingContext,
): string | null {
  const [text, ...others] = foldAlternatives(expression, offset, context);
  return text === undefined || others.length > 0 || text.includes(UNKNOWN) ? null : text;
}

function fold(
  expression: Expression | null | undefined,
  offset: number,
  context: FoldingContext,
  followed: readonly Binding[],
  budget: { visits: number },
): string[] {
  const node = unparen(expression);
  if (!node || ++budget.visits > MAX_VISITS) return [UNKNOWN];
  if (node.type === "Literal") {
    return [node.kind === "string" ? stringLiteralValue(node.raw) : node.raw];
  }
  if (node.type === "Binary" && node.op === "+") {
    const left = fold(node.left, offset, context, followed, budget);
    const right = fold(node.right, offset, context, followed, budget);
    if (left.length * right.length > MAX_ALTERNATIVES) return [UNKNOWN];
    return [...new Set(left.flatMap((start) => right.map((end) => start + end)))];
  }
  if (node.type !== "Ident" || followed.length >= MAX_DEPTH) return [UNKNOWN];
  const texts = new Set<string>();
  const reaching = reachingBindings(node.name, offset, context, followed);
  budget.visits += reaching.length;
  for (const binding of reaching) {
    const assigned = binding.via === "assign" ? binding.node : null;
    const values =
      assigned?.operator === "=" && assigned.value
        ? fold(assigned.value, assigned.start, context, [...followed, binding], budget)
        : [UNKNOWN];
    for (const value of values) texts.add(value);
    if (texts.size > MAX_ALTERNATIVES || budget.visits > MAX_VISITS) return [UNKNOWN];
  }
  return texts.size > 0 ? [...texts] : [UNKNOWN];
}
