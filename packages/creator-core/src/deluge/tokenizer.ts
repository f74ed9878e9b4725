/**
 * Cuts a Deluge script into tokens that cover every code unit exactly once, white space included.
 * It never fails: what it can't read becomes an `invalid` token, and an unclosed string or comment
 * runs to the end of the text.
 */
import { classifyTokens } from "./classifier.ts";
import {
  isDigit,
  isIdentPart,
  isIdentStart,
  isOperator,
  isOperatorPair,
  isPunctuation,
  isSpace,
} from "./vocabulary/characters.ts";

/** The kinds the scanner tells apart by the shape of the text alone. */
export type ScannedType =
  | "newline"
  | "whitespace"
  | "comment"
  | "string"
  | "date"
  | "number"
  | "identifier"
  | "punctuation"
  | "operator"
  | "invalid";

/** What a word is, told by its neighbours. */
export type WordType = "identifier" | "keyword" | "builtin" | "type";

export type TokenType = ScannedType | WordType;

export interface DelugeToken {
  type: TokenType;
  value: string;
  /** Offset in UTF-16 code units. */
  start: number;
  end: number;
  /** From 1. */
  line: number;
  column: number;
}

/** Where scanning stands: inside a string or block comment that began earlier, or in plain code. */
export type ScanMode = "code" | "string" | "blockComment";

export interface ScanStep {
  type: ScannedType;
  end: number;
  /** The mode to go on in. */
  mode: ScanMode;
  /** On a string, block comment or single quote that doesn't close before the limit. */
  unterminated?: true | undefined;
}

const LF = 10;
const CR = 13;
const DOUBLE_QUOTE = 34;
const SINGLE_QUOTE = 39;
const STAR = 42;
const POINT = 46;
const SLASH = 47;
const BACKSLASH = 92;

/** What looks past the last token of a script gets; it matches no test for a word or a symbol. */
export const EOF_TOKEN: DelugeToken = {
  type: "whitespace",
  value: "",
  start: 0,
  end: 0,
  line: 0,
  column: 0,
};

export function isSignificant(token: DelugeToken): boolean {
  return token.type !== "whitespace" && token.type !== "newline" && token.type !== "comment";
}

export function isWord(token: DelugeToken | null | undefined): boolean {
  if (!token) return false;
  const { type } = token;
  return type === "identifier" || type === "keyword" || type === "builtin" || type === "type";
}

/** The index of the first token that starts at or after an offset. */
export function firstFrom(tokens: readonly DelugeToken[], offset: number): number {
  let low = 0;
  let high = tokens.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (tokens[middle]!.start < offset) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The whole text in tokens, its words classified. */
export function tokenizeDeluge(text: string): DelugeToken[] {
  const tokens: DelugeToken[] = [];
  const length = text.length;
  let pos = 0;
  let line = 1;
  let lineStart = 0;
  while (pos < length) {
    const scanned = scanCode(text, pos, length);
    const type = TYPES[scanned & TYPE_BITS] ?? "invalid";
    const end = scanned >> END_SHIFT;
    tokens.push({
      type,
      value: text.slice(pos, end),
      start: pos,
      end,
      line,
      column: pos - lineStart + 1,
    });
    if (type === "newline") {
      line++;
      lineStart = end;
    } else if (type === "string" || type === "comment") {
      for (let i = pos; i < end; i++) {
        const code = text.charCodeAt(i);
        if (code === LF || (code === CR && text.charCodeAt(i + 1) !== LF)) {
          line++;
          lineStart = i + 1;
        }
      }
    }
    pos = end;
  }
  classifyTokens(tokens);
  return tokens;
}

/** One token from `pos` that doesn't reach past `limit`: what a highlighter needs for one line. */
export function scanDelugeToken(
  text: string,
  pos: number,
  mode: ScanMode = "code",
  limit: number = text.length,
): ScanStep {
  if (mode === "blockComment") return scanBlockCommentBody(text, pos, limit);
  if (mode === "string") return scanStringBody(text, pos, limit);
  return stepOf(scanCode(text, pos, limit));
}

/** The rest of a string whose opening quote lies before `from`. */
export function scanStringBody(text: string, from: number, limit: number): ScanStep {
  return stepOf(stringBody(text, from, limit));
}

/** The rest of a block comment whose opener lies before `from`. */
export function scanBlockCommentBody(text: string, from: number, limit: number): ScanStep {
  return stepOf(blockCommentBody(text, from, limit));
}

/*
 * Inside, a step is one number, so that scanning a script allocates nothing but its tokens:
 * four bits for the type, one for "unterminated", and above them the end.
 */
const TYPES: readonly ScannedType[] = [
  "newline",
  "whitespace",
  "comment",
  "string",
  "date",
  "number",
  "identifier",
  "punctuation",
  "operator",
  "invalid",
];
const NEWLINE = 0;
const WHITESPACE = 1;
const COMMENT = 2;
const STRING = 3;
const DATE = 4;
const NUMBER = 5;
const IDENTIFIER = 6;
const PUNCTUATION = 7;
const OPERATOR = 8;
const INVALID = 9;
const TYPE_BITS = 15;
const UNTERMINATED = 16;
const END_SHIFT = 5;

function stepOf(scanned: number): ScanStep {
  const type = TYPES[scanned & TYPE_BITS] ?? "invalid";
  const end = scanned >> END_SHIFT;
  if ((scanned & UNTERMINATED) === 0) return { type, end, mode: "code" };
  const mode = type === "string" ? "string" : type === "comment" ? "blockComment" : "code";
  return { type, end, mode, unterminated: true };
}

function scanCode(text: string, pos: number, limit: number): number {
  const code = text.charCodeAt(pos);
  let end = pos + 1;
  if (isIdentStart(code)) {
    while (end < limit && isIdentPart(text.charCodeAt(end))) end++;
    return (end << END_SHIFT) | IDENTIFIER;
  }
  if (isSpace(code)) {
    while (end < limit && isSpace(text.charCodeAt(end))) end++;
    return (end << END_SHIFT) | WHITESPACE;
  }
  const next = end < limit ? text.charCodeAt(end) : 0;
  if (isDigit(code) || (code === POINT && isDigit(next) && !followsWord(text, pos))) {
    return (numberEnd(text, end, limit) << END_SHIFT) | NUMBER;
  }
  if (isPunctuation(code)) return (end << END_SHIFT) | PUNCTUATION;
  switch (code) {
    case LF:
      return (end << END_SHIFT) | NEWLINE;
    case CR:
      return ((next === LF ? end + 1 : end) << END_SHIFT) | NEWLINE;
    case DOUBLE_QUOTE:
      return stringBody(text, end, limit);
    case SINGLE_QUOTE:
      return date(text, end, limit);
    case SLASH:
      // The opener's own star can't close the comment: /*/ is still open.
      if (next === STAR) return blockCommentBody(text, pos + 2, limit);
      if (next === SLASH) {
        while (end < limit && !isLineBreak(text.charCodeAt(end))) end++;
        return (end << END_SHIFT) | COMMENT;
      }
  }
  if (isOperator(code)) {
    return ((isOperatorPair(code, next) ? end + 1 : end) << END_SHIFT) | OPERATOR;
  }
  // Half a pair stands alone, or it would swallow a line break.
  const isPair = (code & 0xfc00) === 0xd800 && (next & 0xfc00) === 0xdc00;
  return ((isPair ? end + 1 : end) << END_SHIFT) | INVALID;
}

function stringBody(text: string, from: number, limit: number): number {
  for (let i = from; i < limit; i++) {
    const code = text.charCodeAt(i);
    if (code === DOUBLE_QUOTE) return ((i + 1) << END_SHIFT) | STRING;
    if (code === BACKSLASH) i++;
  }
  return (limit << END_SHIFT) | UNTERMINATED | STRING;
}

function blockCommentBody(text: string, from: number, limit: number): number {
  for (let i = from + 1; i < limit; i++) {
    if (text.charCodeAt(i) === SLASH && text.charCodeAt(i - 1) === STAR) {
      return ((i + 1) << END_SHIFT) | COMMENT;
    }
  }
  return (limit << END_SHIFT) | UNTERMINATED | COMMENT;
}

/** A date in single quotes, which must close on its line; else the quote alone is invalid. */
function date(text: string, from: number, limit: number): number {
  for (let i = from; i < limit; i++) {
    const code = text.charCodeAt(i);
    if (code === SINGLE_QUOTE) return ((i + 1) << END_SHIFT) | DATE;
    if (isLineBreak(code)) break;
  }
  return (from << END_SHIFT) | UNTERMINATED | INVALID;
}

/** Digits, then at most one point with digits; `from` lies after the first character. */
function numberEnd(text: string, from: number, limit: number): number {
  const end = digitsEnd(text, from, limit);
  const hasFraction =
    end + 1 < limit && text.charCodeAt(end) === POINT && isDigit(text.charCodeAt(end + 1));
  return hasFraction ? digitsEnd(text, end + 2, limit) : end;
}

function digitsEnd(text: string, from: number, limit: number): number {
  let end = from;
  while (end < limit && isDigit(text.charCodeAt(end))) end++;
  return end;
}

function followsWord(text: string, pos: number): boolean {
  return pos > 0 && isIdentPart(text.charCodeAt(pos - 1));
}

function isLineBreak(code: number): boolean {
  return code === LF || code === CR;
}
