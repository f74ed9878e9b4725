/** The quick fixes that rules offer. */
import type { LintFix } from "./diagnostic.ts";

interface Span {
  start: number;
  end: number;
}

/** Puts a text in the place of a node; for an insertion the span is empty. */
export function replacement(title: string, { start, end }: Span, text: string): LintFix {
  return { title, edits: [{ start, end, text }] };
}

export function renameTo(name: string, node: Span): LintFix {
  return replacement(`Rename to \`${name}\``, node, name);
}
