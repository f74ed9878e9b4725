/** Rules that differ in their words only. */
import type { ForeignKind } from "../syntax-tree.ts";
import { renameTo } from "./fixes.ts";
import { isThisappChain, methodNode } from "./predicates.ts";
import type { LintRule } from "./rule-context.ts";

/** Reports statements of other languages at their first word. */
export function foreign(id: string, kinds: readonly ForeignKind[], detail: string): LintRule {
  return {
    id,
    run(ctx) {
      for (const { node } of ctx.each("Foreign")) {
        if (!kinds.includes(node.kind)) continue;
        const word = /^[A-Za-z]*/.exec(ctx.text(node))?.[0] ?? "";
        ctx.report(id, node.start, node.start + word.length, { detail });
      }
    },
  };
}

/**
 * Reports calls of methods that don't exist under that name. `replacements` gives each name,
 * in lower case, its proper spelling, or null where there is none.
 */
export function methodRule(
  id: string,
  replacements: Readonly<Record<string, string | null>>,
  detailOf: (written: string, replacement: string | null) => string,
): LintRule {
  return {
    id,
    run(ctx) {
      for (const { node: call } of ctx.each("Call")) {
        const property = methodNode(call);
        const name = property?.name.toLowerCase() ?? "";
        if (!property || !Object.hasOwn(replacements, name) || isThisappChain(call)) continue;
        const replacement = replacements[name] ?? null;
        const detail = detailOf(property.name, replacement);
        const fix = replacement === null ? undefined : renameTo(replacement, property);
        ctx.report(id, property.start, call.end, { detail, fix });
      }
    },
  };
}
