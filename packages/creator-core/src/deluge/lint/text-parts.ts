/** The literals from which a script puts a text together, followed through its variables. */
import type { Binding } from "../semantics.ts";
import type { Expression, Literal } from "../syntax-tree.ts";
import { unparen } from "../tree.ts";

const MAX_VARIABLES = 3;

/** A sum of sums of sums has more parts than anyone reads. */
const MAX_PARTS = 4000;

/**
 * The parts of a sum in their order; null stands for each that isn't a literal.
 * `bindingAt` decides which declaration of a name counts, if any.
 */
export function textParts(
  expression: Expression | null | undefined,
  offset: number,
  bindingAt: (name: string, offset: number) => Binding | null,
): (Literal | null)[] {
  const parts: (Literal | null)[] = [];
  const pending = [{ expression, offset, variables: 0 }];
  for (let step = pending.pop(); step; step = pending.pop()) {
    if (parts.length + pending.length > MAX_PARTS) return [...parts, null];
    const node = unparen(step.expression);
    if (node?.type === "Literal") {
      parts.push(node);
    } else if (node?.type === "Binary" && node.op === "+") {
      pending.push({ ...step, expression: node.right }, { ...step, expression: node.left });
    } else {
      const mayFollow = node?.type === "Ident" && step.variables < MAX_VARIABLES;
      const assigned = mayFollow ? assignmentOf(bindingAt(node.name, step.offset)) : null;
      if (assigned) {
        const { value, start } = assigned;
        pending.push({ expression: value, offset: start, variables: step.variables + 1 });
      } else {
        parts.push(null);
      }
    }
  }
  return parts;
}

/** The plain assignment behind a declaration. */
export function assignmentOf(binding: Binding | null) {
  return binding?.via === "assign" && binding.node.operator === "=" ? binding.node : null;
}
