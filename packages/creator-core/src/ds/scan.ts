/**
 * One linear pass over the text of an export: it pairs every bracket outside strings and comments and
 * notes where lines start. Everything above asks it about brackets instead of reading text again.
 *
 * Exports hold stray brackets, so a closer may pass over a few openers of another kind. Those count
 * as mismatches while the group around them still pairs.
 */
import { computeLineStarts, lastAtOrBefore, lineOfOffset } from "./line-starts.ts";

export interface DsScan {
  /** Offsets of all opening brackets, ascending. */
  opens: number[];
  /** For each entry of `opens` the offset of its closing bracket, -1 when it never closes. */
  closes: number[];
  /** Offsets of brackets without a partner, ascending. */
  mismatches: number[];
  lineStarts: number[];
  /** Where a string or block comment opens that never ends. */
  unterminated: number[];
}

/** A start offset and the offset just after the end. */
export type DsRegion = readonly [start: number, end: number];

/** How far below the innermost open bracket a closer looks for its opener. */
const MAX_SKIPPED_OPENERS = 4;

const CHAR = {
  quote: 34,
  parenOpen: 40,
  parenClose: 41,
  star: 42,
  slash: 47,
  squareOpen: 91,
  backslash: 92,
  squareClose: 93,
  braceOpen: 123,
  braceClose: 125,
} as const;

/** `skip` lists regions, ascending and apart, whose text takes no part: it may hold any brackets. */
export function scanDs(text: string, skip: readonly DsRegion[] = []): DsScan {
  const scan: DsScan = {
    opens: [],
    closes: [],
    mismatches: [],
    lineStarts: computeLineStarts(text),
    unterminated: [],
  };
  const brackets = new BracketPairs(text, scan);
  const length = text.length;
  let at = 0;
  let region = 0;
  let regionStart = skip[0]?.[0] ?? Infinity;

  while (at < length) {
    if (at >= regionStart) {
      at = Math.max(at, skip[region]![1]);
      region += 1;
      regionStart = skip[region]?.[0] ?? Infinity;
      continue;
    }
    switch (text.charCodeAt(at)) {
      case CHAR.quote:
      case CHAR.slash: {
        const isString = text.charCodeAt(at) === CHAR.quote;
        const end = isString ? closedStringEnd(text, at, length) : commentEnd(text, at);
        if (end < 0) scan.unterminated.push(at);
        at = end < 0 ? length : end;
        break;
      }
      case CHAR.braceOpen:
      case CHAR.parenOpen:
      case CHAR.squareOpen:
        brackets.open(at++);
        break;
      case CHAR.braceClose:
        brackets.close(at++, CHAR.braceOpen);
        break;
      case CHAR.parenClose:
        brackets.close(at++, CHAR.parenOpen);
        break;
      case CHAR.squareClose:
        brackets.close(at++, CHAR.squareOpen);
        break;
      default:
        at += 1;
    }
  }
  brackets.finish();
  return scan;
}

/** The brackets open at one point of a scan. */
class BracketPairs {
  private readonly text: string;
  private readonly scan: DsScan;
  /** Indexes into the scan's `opens`. */
  private readonly stack: number[] = [];

  constructor(text: string, scan: DsScan) {
    this.text = text;
    this.scan = scan;
  }

  open(offset: number): void {
    this.stack.push(this.scan.opens.length);
    this.scan.opens.push(offset);
    this.scan.closes.push(-1);
  }

  close(offset: number, opener: number): void {
    const { opens, closes, mismatches } = this.scan;
    const innermost = this.stack.length - 1;
    for (let level = innermost; level >= 0 && level >= innermost - MAX_SKIPPED_OPENERS; level--) {
      const index = this.stack[level]!;
      if (this.text.charCodeAt(opens[index]!) !== opener) continue;
      for (let stray = innermost; stray > level; stray--) {
        mismatches.push(opens[this.stack[stray]!]!);
      }
      this.stack.length = level;
      closes[index] = offset;
      return;
    }
    mismatches.push(offset);
  }

  finish(): void {
    const { opens, mismatches } = this.scan;
    for (const index of this.stack) mismatches.push(opens[index]!);
    mismatches.sort((a, b) => a - b);
  }
}

/**
 * The offset just after the comment that the slash at `start` opens, -1 when the comment never ends.
 * A slash that opens none is passed over. A line comment ends before its line feed.
 */
export function commentEnd(text: string, start: number): number {
  const next = text.charCodeAt(start + 1);
  if (next === CHAR.slash) {
    const end = text.indexOf("\n", start + 2);
    return end < 0 ? text.length : end;
  }
  if (next !== CHAR.star) return start + 1;
  // The opener's own star can't close the comment: /*/ is still open.
  const end = text.indexOf("*/", start + 2);
  return end < 0 ? -1 : end + 2;
}

/** The offset just after the string that opens at `start`, -1 when it doesn't close before `end`. */
export function closedStringEnd(text: string, start: number, end: number): number {
  let quote = text.indexOf('"', start + 1);
  while (quote >= 0 && quote < end) {
    let first = quote;
    while (first - 1 > start && text.charCodeAt(first - 1) === CHAR.backslash) first -= 1;
    if ((quote - first) % 2 === 0) return quote + 1;
    quote = text.indexOf('"', quote + 1);
  }
  return -1;
}

/** The offset of the bracket that closes the one at `offset`, -1 when there is none. */
export function closeOf(scan: DsScan, offset: number): number {
  const index = lastAtOrBefore(scan.opens, offset);
  return scan.opens[index] === offset ? scan.closes[index]! : -1;
}

/** The line of an offset, counted from 1. */
export function lineOf(scan: DsScan, offset: number): number {
  return lineOfOffset(scan.lineStarts, offset);
}
