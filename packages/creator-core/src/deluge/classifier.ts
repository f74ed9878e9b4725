/**
 * Tells what a word is from its neighbours. Deluge has few reserved words: `in`, `sort`, `update`
 * or `list` are ordinary names wherever the words beside them don't make them keywords or types.
 */
import type { DelugeToken, WordType } from "./tokenizer.ts";
import { isIdentPart, isIdentStart } from "./vocabulary/characters.ts";
import { RESERVED, SPECIAL_WORDS, STATEMENT_START_PREV, TYPE_SET } from "./vocabulary/words.ts";

/** The significant tokens around a word, as written; "" where there is none. */
export interface ClassifyContext {
  prev: string;
  prev2: string;
  next: string;
  /** Between `range` and its `to`. */
  inRange: boolean;
}

export function classifyWord(word: string, context: ClassifyContext): WordType {
  return classify(
    word.toLowerCase(),
    context.prev.toLowerCase(),
    context.prev2.toLowerCase(),
    context.next.toLowerCase(),
    context.inRange,
  );
}

/** Gives the words of a script their types, in place. */
export function classifyTokens(tokens: readonly DelugeToken[]): void {
  let prev = "";
  let prev2 = "";
  let inRange = false;
  for (let i = 0; i < tokens.length; i++) {
    const token = tokens[i]!;
    const { type, value } = token;
    if (type === "whitespace" || type === "newline" || type === "comment") continue;
    if (type !== "identifier") {
      if (value === ";" || value === "{") inRange = false;
    } else if (prev === "." || prev === ":" || maySpecial(value)) {
      const word = value.toLowerCase();
      const next = nextValue(tokens, i + 1).toLowerCase();
      token.type = classify(word, prev.toLowerCase(), prev2.toLowerCase(), next, inRange);
      if (token.type === "keyword") {
        if (word === "range") inRange = true;
        else if (word === "to") inRange = false;
      }
    }
    prev2 = prev;
    prev = value;
  }
}

/** For each first letter (its low five bits) the lengths that special words have, as bits. */
const SPECIAL_LENGTHS = new Int32Array(32);
for (const word of SPECIAL_WORDS) {
  const letter = word.charCodeAt(0) & 31;
  SPECIAL_LENGTHS[letter] = (SPECIAL_LENGTHS[letter] ?? 0) | (1 << word.length);
}

/** Sorts out most ordinary names by letter and length, before any look-up. */
function maySpecial(word: string): boolean {
  const lengths = SPECIAL_LENGTHS[word.charCodeAt(0) & 31] ?? 0;
  return word.length < 32 && (lengths & (1 << word.length)) !== 0;
}

function nextValue(tokens: readonly DelugeToken[], from: number): string {
  for (let i = from; i < tokens.length; i++) {
    const { type, value } = tokens[i]!;
    if (type !== "whitespace" && type !== "newline" && type !== "comment") return value;
  }
  return "";
}

/** All texts in lower case. The first rule that fits decides. */
function classify(
  word: string,
  prev: string,
  prev2: string,
  next: string,
  inRange: boolean,
): WordType {
  if (prev === "." || (prev === ":" && word === "ui")) {
    return prev2 === "zoho" ? "builtin" : "identifier";
  }
  if (!SPECIAL_WORDS.has(word)) return "identifier";
  if (RESERVED.has(word)) return "keyword";
  if (isKeywordHere(word, prev, next, inRange)) return "keyword";
  if (word === "thisapp" || word === "zoho" || word === "input") return "builtin";
  if (word === "info") return next !== "=" && next !== "." ? "builtin" : "identifier";
  if (word === "void") return "type";
  if (!TYPE_SET.has(word)) return "identifier";
  return prev === ":" || (startsWord(next) && next !== "in") ? "type" : "identifier";
}

function isKeywordHere(word: string, prev: string, next: string, inRange: boolean): boolean {
  switch (word) {
    case "in":
      return prev !== "" && next !== "=";
    case "index":
      return prev === "each";
    case "not":
      return next === "in" || next === "contains";
    case "sort":
      return next === "by";
    case "by":
      return prev === "sort";
    case "range":
      return next === "from";
    case "from":
      return prev === "range" || prev === "delete";
    case "to":
      return inRange;
    case "desc":
    case "asc":
    case "descending":
    case "ascending":
      return isPlainWord(prev) && AFTER_DIRECTION.has(next);
    case "into":
      return prev === "insert";
    case "insert":
      return next === "into";
    case "update":
      return beginsStatement(prev, next);
    case "delete":
      return beginsStatement(prev, next) || next === "from";
    case "cancel":
      return next === "submit" || next === "delete";
    case "submit":
      return prev === "cancel";
    case "alert":
      return STATEMENT_START_PREV.has(prev) && next !== "=" && next !== ".";
    default:
      return false;
  }
}

const AFTER_DIRECTION: ReadonlySet<string> = new Set(["", ";", ",", "{", ")", "]", "range"]);

function beginsStatement(prev: string, next: string): boolean {
  return STATEMENT_START_PREV.has(prev) && startsWord(next);
}

function startsWord(text: string): boolean {
  return text !== "" && isIdentStart(text.charCodeAt(0));
}

function isPlainWord(text: string): boolean {
  if (!startsWord(text)) return false;
  for (let i = 1; i < text.length; i++) if (!isIdentPart(text.charCodeAt(i))) return false;
  return true;
}
