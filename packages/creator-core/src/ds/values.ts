/**
 * Operations on the texts between an export's brackets. "Top level" means outside strings and
 * brackets of the given text itself.
 */
import { setEntry } from "./records.ts";
import { closedStringEnd } from "./scan.ts";

const LF = 10;
const TAB = 9;
const CR = 13;
const BLANK = 32;
const QUOTE = 34;
const STAR = 42;
const SLASH = 47;
const COLON = 58;
const EQUALS = 61;

export function isOpener(char: number): boolean {
  return char === 123 || char === 40 || char === 91;
}

function isCloser(char: number): boolean {
  return char === 125 || char === 41 || char === 93;
}

/** The offset just after the string that opens at `start`; `end` when it doesn't close before it. */
export function skipStringAt(text: string, start: number, end = text.length): number {
  const closed = closedStringEnd(text, start, end);
  return closed < 0 ? end : closed;
}

/** The first top-level offset for which `test` holds, -1 when there is none. */
export function findTopLevel(
  s: string,
  test: (char: number, offset: number) => boolean,
  from = 0,
): number {
  let depth = 0;
  let at = from;
  while (at < s.length) {
    const char = s.charCodeAt(at);
    if (char === QUOTE) {
      at = skipStringAt(s, at);
      continue;
    }
    if (isOpener(char)) depth += 1;
    else if (isCloser(char)) depth = Math.max(0, depth - 1);
    else if (depth === 0 && test(char, at)) return at;
    at += 1;
  }
  return -1;
}

/** The first top-level `=` that assigns, so none of `==`, `!=`, `<=` and `>=`. */
export function findAssign(s: string, from = 0): number {
  if (!s.includes("=", from)) return -1;
  return findTopLevel(
    s,
    (char, at) =>
      char === EQUALS &&
      s.charCodeAt(at + 1) !== EQUALS &&
      !"=!<>".includes(s.charAt(at - 1) || " "),
    from,
  );
}

/** The first top-level `:` that stands alone. */
export function findColon(s: string): number {
  if (!s.includes(":")) return -1;
  return findTopLevel(
    s,
    (char, at) =>
      char === COLON && s.charCodeAt(at + 1) !== COLON && s.charCodeAt(at - 1) !== COLON,
  );
}

/** The trimmed parts between top-level separators; a blank text has none. */
export function splitTopLevel(s: string, separator = ","): string[] {
  const code = separator.charCodeAt(0);
  const parts: string[] = [];
  let from = 0;
  for (;;) {
    const end = findTopLevel(s, (char) => char === code, from);
    if (end < 0) break;
    parts.push(s.slice(from, end).trim());
    from = end + 1;
  }
  const last = s.slice(from).trim();
  if (last !== "" || parts.length > 0) parts.push(last);
  return parts;
}

/** The offsets of the brackets of the first top-level group of one kind; null when there is none. */
export function findGroup(
  s: string,
  open: "{" | "(" | "[",
  from = 0,
): { open: number; close: number } | null {
  let depth = 0;
  let start = -1;
  let at = from;
  while (at < s.length) {
    const char = s.charCodeAt(at);
    if (char === QUOTE) {
      at = skipStringAt(s, at);
      continue;
    }
    if (isOpener(char)) {
      if (depth === 0 && start < 0 && s.charAt(at) === open) start = at;
      depth += 1;
    } else if (isCloser(char)) {
      depth = Math.max(0, depth - 1);
      if (depth === 0 && start >= 0) return { open: start, close: at };
    }
    at += 1;
  }
  return null;
}

const ESCAPED: ReadonlyMap<string, string> = new Map([
  ['"', '"'],
  ["\\", "\\"],
  ["/", "/"],
  ["'", "'"],
  ["n", "\n"],
  ["t", "\t"],
  ["r", "\r"],
  ["b", "\b"],
  ["f", "\f"],
]);

/** An escape that Creator doesn't know stays as it is written. */
export function decodeEscapes(s: string): string {
  if (!s.includes("\\")) return s;
  return s.replace(/\\(?:u([0-9a-fA-F]{4})|([^]))/g, (escape, code?: string, char?: string) =>
    code === undefined
      ? (ESCAPED.get(char ?? "") ?? escape)
      : String.fromCharCode(parseInt(code, 16)),
  );
}

/** Whether a value is one whole double-quoted string. */
export function isQuoted(v: string): boolean {
  const value = v.trim();
  return value.startsWith('"') && closedStringEnd(value, 0, value.length) === value.length;
}

/** The text of a double-quoted string; any other value is only trimmed. */
export function unquote(v: string): string {
  const value = v.trim();
  return isQuoted(value) ? decodeEscapes(value.slice(1, -1)) : value;
}

/** A text as `unquote` takes it back. */
export function dsQuote(text: string): string {
  return `"${text.replace(/["\\]/g, "\\$&")}"`;
}

/** Trimmed, with single blanks. */
export function normWs(s: string): string {
  return s.trim().replace(/\s+/g, " ");
}

export function normKey(k: string): string {
  return normWs(k).toLowerCase();
}

/** The elements of `{"a","b"}`, unquoted. */
export function parseList(v: string): string[] {
  const value = v.trim();
  const inner = value.startsWith("{") && value.endsWith("}") ? value.slice(1, -1) : value;
  return splitTopLevel(inner).map(unquote);
}

/** All lines trimmed, without the blank lines at both ends. */
export function compactInner(inner: string): string {
  const lines = inner.split("\n").map((line) => line.trim());
  const first = lines.findIndex((line) => line !== "");
  if (first < 0) return "";
  return lines.slice(first, lines.findLastIndex((line) => line !== "") + 1).join("\n");
}

/** The blanks and tabs that begin the line of `offset`, but none at or after `offset`. */
export function lineIndentAt(text: string, offset: number): string {
  const start = offset === 0 ? 0 : text.lastIndexOf("\n", offset - 1) + 1;
  let end = start;
  while (end < offset && (text.charCodeAt(end) === BLANK || text.charCodeAt(end) === TAB)) end += 1;
  return text.slice(start, end);
}

/** The line without up to `n` leading tabs. */
export function stripTabs(line: string, n: number): string {
  let tabs = 0;
  while (tabs < n && line.charCodeAt(tabs) === TAB) tabs += 1;
  return line.slice(tabs);
}

/** Takes the indent that the first line had in its text from all lines after it. */
export function dedentFollowing(text: string, firstIndent: string): string {
  if (!text.includes("\n")) return text;
  const tabs = firstIndent.split("\t").length - 1;
  const [first, ...rest] = text.split("\n");
  const dedented = rest.map((line) =>
    firstIndent !== "" && line.startsWith(firstIndent)
      ? line.slice(firstIndent.length)
      : stripTabs(line, tabs),
  );
  return [first, ...dedented].join("\n");
}

/** The text's length in UTF-8 bytes; a lone surrogate counts three. */
export function utf8Length(s: string): number {
  let bytes = s.length;
  for (let at = 0; at < s.length; at += 1) {
    const code = s.charCodeAt(at);
    if (code < 0x80) continue;
    bytes += code < 0x800 ? 1 : 2;
    const isPair = (code & 0xfc00) === 0xd800 && (s.charCodeAt(at + 1) & 0xfc00) === 0xdc00;
    // Both halves together take four bytes, and the length already counts one for each.
    if (isPair) at += 1;
  }
  return bytes;
}

/** A last line without a line feed counts; the end of the text after one doesn't. */
export function countLines(s: string): number {
  let lines = s === "" || s.endsWith("\n") ? 0 : 1;
  for (let at = s.indexOf("\n"); at >= 0; at = s.indexOf("\n", at + 1)) lines += 1;
  return lines;
}

export interface KeyValue {
  /** Lower case, with single blanks. */
  key: string;
  rawKey: string;
  value: string;
}

/** Reads `key = value`; null when the header is no such setting. */
export function asKeyValue(header: string): KeyValue | null {
  return splitAt(header, findAssign(header));
}

/** Reads `key : value`. */
export function asColonPair(header: string): KeyValue | null {
  return splitAt(header, findColon(header));
}

function splitAt(header: string, sign: number): KeyValue | null {
  if (sign < 1) return null;
  const rawKey = header.slice(0, sign).trim();
  if (rawKey === "") return null;
  return { key: normKey(rawKey), rawKey, value: header.slice(sign + 1).trim() };
}

/** The first top-level blank, tab or line feed from `i` on, or the end of the text. */
export function valueTokenEnd(s: string, i: number): number {
  const end = findTopLevel(s, (char) => char === BLANK || char === TAB || char === LF, i);
  return end < 0 ? s.length : end;
}

/** The first offset from `p` on that is neither white space nor comment; `to` when there is none. */
export function skipTrivia(text: string, p: number, to: number): number {
  let at = p;
  while (at < to) {
    const char = text.charCodeAt(at);
    if (char === BLANK || char === TAB || char === LF || char === CR) {
      at += 1;
    } else if (char === SLASH && text.charCodeAt(at + 1) === SLASH) {
      const end = text.indexOf("\n", at);
      at = end < 0 ? to : end;
    } else if (char === SLASH && text.charCodeAt(at + 1) === STAR) {
      const end = text.indexOf("*/", at + 2);
      at = end < 0 ? to : end + 2;
    } else {
      return at;
    }
  }
  return to;
}

/**
 * Splits a line that holds several settings, such as `row = 1 column = 2`. Null when it holds one, or
 * when it is a statement of Deluge.
 */
export function splitInlineAssignments(header: string): { text: string; offset: number }[] | null {
  const signs: number[] = [];
  for (let at = findAssign(header); at >= 0; at = findAssign(header, at + 1)) signs.push(at);
  if (signs.length < 2 || findTopLevel(header, (char) => char === 59) >= 0) return null;

  const parts: { text: string; offset: number }[] = [];
  let start = 0;
  for (const [index, sign] of signs.entries()) {
    const nextSign = signs[index + 1];
    if (nextSign === undefined) break;
    let value = sign + 1;
    while (header.charCodeAt(value) === BLANK || header.charCodeAt(value) === TAB) value += 1;
    const end = valueTokenEnd(header, value);
    const nextKey = /^\s+(?=\S)/.exec(header.slice(end, nextSign));
    if (!nextKey) return null;
    parts.push({ text: header.slice(start, end).trim(), offset: start });
    start = end + nextKey[0].length;
  }
  parts.push({ text: header.slice(start).trim(), offset: start });
  return parts;
}

/** What the generic rendering of items yields. */
export type DsTreeValue = string | true | DsTree | DsTreeValue[];
export interface DsTree {
  [key: string]: DsTreeValue;
}

/** Adds a value to a tree; a key met again holds the list of all its values. */
export function put(tree: DsTree, key: string, value: DsTreeValue): void {
  if (!Object.hasOwn(tree, key)) {
    setEntry(tree, key, value);
    return;
  }
  const held = tree[key]!;
  if (Array.isArray(held)) held.push(value);
  else setEntry(tree, key, [held, value]);
}

/** An item's header as the key of a tree. */
export function headerKey(header: string): string {
  return unquote(normWs(header));
}
