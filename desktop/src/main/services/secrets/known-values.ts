/** Finds secrets that are known already, wherever they stand: in comments, notes and messages too. */
export interface TextRange {
  start: number;
  end: number;
}

/**
 * Every place where one of the values stands, by one search over the text; the longest value wins.
 * A value of letters alone is no secret where it is a part of a longer word of code.
 */
export function findKnownValues(text: string, values: Iterable<string>): TextRange[] {
  const longestFirst = [...values].sort((a, b) => b.length - a.length);
  if (longestFirst.length === 0) return [];
  let quoted: TextRange[] | null = null;
  const found: TextRange[] = [];
  for (const { 0: value, index } of text.matchAll(anyOf(longestFirst))) {
    const range = { start: index, end: index + value.length };
    if (/^[a-z]+$/i.test(value) && isInsideWord(text, range)) {
      quoted ??= quotedRanges(text);
      if (!quoted.some(({ start, end }) => start <= index && index < end)) continue;
    }
    found.push(range);
  }
  return found;
}

/** The inner text of quotes. Comments are not told apart; an unclosed quote runs to the end. */
export function quotedRanges(text: string): TextRange[] {
  const ranges: TextRange[] = [];
  for (let at = 0; at < text.length; at++) {
    const mark = text[at];
    if (mark !== '"' && mark !== "'") continue;
    const start = ++at;
    while (at < text.length && text[at] !== mark) at += text[at] === "\\" ? 2 : 1;
    ranges.push({ start, end: Math.min(at, text.length) });
  }
  return ranges;
}

function anyOf(values: readonly string[]): RegExp {
  const literally = values.map((value) => value.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"));
  return new RegExp(literally.join("|"), "g");
}

function isInsideWord(text: string, { start, end }: TextRange): boolean {
  return /\w/.test(text.charAt(start - 1)) || /\w/.test(text.charAt(end));
}
