/** The quick fixes that rules offer. */
import { isIdentPart, isOperatorPair } from "../vocabulary/characters.ts";
import type { LintFix } from "./diagnostic.ts";
import type { RuleContext } from "./rule-context.ts";

interface Span {
  start: number;
  end: number;
}

/** The longest code that a title shows. */
const TITLE_CODE_LENGTH = 40;

/** Puts a text in the place of a node; for an insertion the span is empty. */
export function replacement(title: string, { start, end }: Span, text: string): LintFix {
  return { title, edits: [{ start, end, text }] };
}

export function renameTo(name: string, node: Span): LintFix {
  return replacement(`Rename to \`${name}\``, node, name);
}

/** A replacement made of pieces of the old code; none when it would lose a comment between them. */
export function rewrite(
  ctx: RuleContext,
  title: string,
  span: Span,
  text: string,
): LintFix | undefined {
  const comments = ctx.commentsIn(span.start, span.end);
  return comments.every((comment) => text.includes(comment.value))
    ? replacement(title, span, text)
    : undefined;
}

/** `rewrite` under a title that shows the new code, or `brief` when that is long. */
export function rewriteAs(
  ctx: RuleContext,
  span: Span,
  text: string,
  brief: string,
): LintFix | undefined {
  const shown = text.length > TITLE_CODE_LENGTH ? brief : text;
  return rewrite(ctx, `Rewrite as \`${shown}\``, span, text);
}

/** What must stay between two characters when the code between them goes: a blank, or nothing. */
export function gapBetween(before: string, after: string): "" | " " {
  const first = before.charCodeAt(0);
  const second = after.charCodeAt(0);
  const joins =
    (isIdentPart(first) && isIdentPart(second)) ||
    isOperatorPair(first, second) ||
    (before === "/" && (after === "/" || after === "*"));
  return joins ? " " : "";
}
