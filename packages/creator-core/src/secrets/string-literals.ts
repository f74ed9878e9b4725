/** Finds quoted texts in any kind of text, where quotes may also stand alone. */

const QUOTE_OR_LINE = /["'\n]/g;

/**
 * Visits every literal that closes on its line, with its quotes. A quote that doesn't close makes the
 * line's later quotes of its kind count for nothing.
 */
export function forEachStringLiteral(
  text: string,
  visit: (start: number, end: number) => void,
): void {
  const open = new Set<string>();
  let from = 0;
  for (;;) {
    QUOTE_OR_LINE.lastIndex = from;
    const mark = QUOTE_OR_LINE.exec(text);
    if (!mark) return;
    const start = mark.index;
    from = start + 1;
    if (mark[0] === "\n") {
      open.clear();
    } else if (!open.has(mark[0])) {
      const end = literalEnd(text, start, text.length);
      if (end < 0) {
        open.add(mark[0]);
      } else {
        visit(start, end);
        from = end;
      }
    }
  }
}

/** The offset just after the literal that opens at `start`, -1 when it doesn't close on its line. */
export function literalEnd(text: string, start: number, limit: number): number {
  const quote = text.charAt(start);
  for (let at = start + 1; at < limit; at += 1) {
    const char = text.charAt(at);
    if (char === quote) return at + 1;
    if (char === "\\") at += 1;
    if (text.charAt(at) === "\n") return -1;
  }
  return -1;
}

/** How far a call's arguments are read. */
const MAX_ARGUMENTS = 8000;

/** The arguments of a call, from just after its opening parenthesis; the ends are exclusive. */
export function topLevelArgs(text: string, from: number): { start: number; end: number }[] {
  const args: { start: number; end: number }[] = [];
  const limit = Math.min(text.length, from + MAX_ARGUMENTS);
  let depth = 0;
  let start = from;
  for (let at = from; at < limit; at += 1) {
    const char = text.charAt(at);
    if (char === '"' || char === "'") {
      const end = literalEnd(text, at, limit);
      if (end < 0) return args;
      at = end - 1;
    } else if (char === "(" || char === "[" || char === "{") {
      depth += 1;
    } else if (char === ")" || char === "]" || char === "}") {
      if (depth === 0) {
        args.push({ start, end: at });
        return args;
      }
      depth -= 1;
    } else if (char === "," && depth === 0) {
      args.push({ start, end: at });
      start = at + 1;
    }
  }
  return args;
}
