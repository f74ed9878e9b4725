/**
 * Finds passwords in addresses that a script puts together, such as
 * `"https://" + user + ":hunter2@" + host`. Everything is bounded: a script may be any text.
 */
import { isTemplateValue, templatedUserinfo } from "./secret-values.ts";
import { forEachStringLiteral, literalEnd } from "./string-literals.ts";

const MAX_AUTHORITY = 2048;
const MAX_OPERANDS = 64;
/** How far one operand of a concatenation may reach. */
const OPERAND_WINDOW = 4096;

/** Stands for what an operand gives when the script runs. */
const UNKNOWN = "\0";
const UNKNOWN_OFFSET = -1;

const NEXT_OPERAND = /(?:\s*(?:\.\s*\w+\s*\(\s*\)|\)))*\s*\+[\s(]*/y;
const ENCODING_CALL =
  /(?:zoho\s*\.\s*encryption\s*\.\s*)?(?:encodeUrl|urlEncode|encodeURIComponent|encodeURI)\s*\(\s*(?=["'])/iy;
const CALL_END = /\s*\)/y;
const NAME = /\s*[A-Za-z_]\w*(?:\s*\.\s*[A-Za-z_]\w*)*/y;
const NEXT_NAME = /\s*\.\s*[A-Za-z_]\w*/y;
const ARGUMENTS = /\s*\(/y;

type Emit = (start: number, end: number) => void;

export function urlUserinfoInConcatenations(text: string, emit: Emit): void {
  if (!text.includes("://")) return;
  walkUrlConcatenations(text, emit);
  walkEscapedLines(text, emit);
}

/** The user, password and host of an address, each character with its offset in the text. */
class Authority {
  text = "";
  readonly offsets: number[] = [];
  isComplete = false;

  add(char: string, offset: number): void {
    if (this.isComplete) return;
    this.isComplete = /[/?#\s"'\\]/.test(char) || this.offsets.length >= MAX_AUTHORITY;
    if (this.isComplete) return;
    this.text += char;
    this.offsets.push(offset);
  }

  addRange(source: string, start: number, end: number): void {
    for (let at = start; at < end && !this.isComplete; at += 1) this.add(source.charAt(at), at);
  }

  /** Reports the known pieces of the password. */
  emitPassword(emit: Emit): void {
    const end = this.text.lastIndexOf("@");
    const colon = this.text.indexOf(":");
    if (colon < 0 || colon > end) return;
    const password = this.text.slice(colon + 1, end).replaceAll(UNKNOWN, "");
    if (password.length < 3 || templatedUserinfo(password) || isTemplateValue(password)) return;
    let start = colon + 1;
    for (let at = start; at < end; at += 1) {
      const offset = this.offsets[at]!;
      if (offset === UNKNOWN_OFFSET) {
        start = at + 1;
      } else if (at + 1 === end || this.offsets[at + 1] !== offset + 1) {
        emit(this.offsets[start]!, offset + 1);
        start = at + 1;
      }
    }
  }
}

export function walkUrlConcatenations(text: string, emit: Emit): void {
  forEachStringLiteral(text, (start, end) => {
    const literal = text.slice(start, end);
    const schemeEnd = literal.includes("://") ? lastSchemeEnd(literal) : -1;
    if (schemeEnd < 0) return;
    const authority = new Authority();
    authority.addRange(text, start + schemeEnd, end - 1);
    let at = end;
    for (let count = 0; count < MAX_OPERANDS && !authority.isComplete && at >= 0; count += 1) {
      at = addNextOperand(text, at, authority);
    }
    authority.emitPassword(emit);
  });
}

/** Follows one `+`. Gives where the operand ends, -1 when there is none. */
function addNextOperand(text: string, from: number, authority: Authority): number {
  const window = text.slice(from, from + OPERAND_WINDOW);
  const start = endOf(NEXT_OPERAND, window, 0);
  if (start < 0) return -1;
  const encoded = endOf(ENCODING_CALL, window, start);
  const literal = encoded < 0 ? start : encoded;
  if (/["']/.test(window.charAt(literal))) {
    const end = literalEnd(window, literal, window.length);
    const callEnd = end < 0 || encoded < 0 ? end : endOf(CALL_END, window, end);
    if (callEnd >= 0) {
      authority.addRange(text, from + literal + 1, from + end - 1);
      return from + callEnd;
    }
    if (encoded < 0) return -1;
  }
  const end = expressionEnd(window, start);
  if (end < 0) return -1;
  authority.add(UNKNOWN, UNKNOWN_OFFSET);
  return from + end;
}

/** The end of an expression such as `input.User.trim().toLowerCase()`, -1 when there is none. */
function expressionEnd(text: string, start: number): number {
  let end = endOf(NAME, text, start);
  for (let next = end; next >= 0; next = endOf(NEXT_NAME, text, end)) {
    end = next;
    const args = endOf(ARGUMENTS, text, end);
    const close = args < 0 ? -1 : closingParenthesis(text, args);
    if (close >= 0) end = close;
  }
  return end;
}

function closingParenthesis(text: string, from: number): number {
  let depth = 1;
  for (let at = from; at < text.length; at += 1) {
    const char = text.charAt(at);
    if (char === '"' || char === "'") {
      const end = literalEnd(text, at, text.length);
      if (end < 0) return -1;
      at = end - 1;
    } else if (char === "(") {
      depth += 1;
    } else if (char === ")" && --depth === 0) {
      return at + 1;
    }
  }
  return -1;
}

/** Where a sticky pattern's match at an offset ends, -1 when it doesn't match there. */
function endOf(pattern: RegExp, text: string, at: number): number {
  pattern.lastIndex = at;
  return pattern.test(text) ? pattern.lastIndex : -1;
}

/** The offset just after the last `://` of a literal, quotes included, that follows a scheme. */
export function lastSchemeEnd(literal: string): number {
  for (let at = literal.lastIndexOf("://"); at >= 1; at = literal.lastIndexOf("://", at - 1)) {
    if (at === 1) return at + 3;
    let start = at;
    while (start > 1 && /[A-Za-z0-9+.-]/.test(literal.charAt(start - 1))) start -= 1;
    if (/[A-Za-z]/.test(literal.slice(start, at))) return at + 3;
  }
  return -1;
}

const ESCAPED: Readonly<Record<string, string>> = {
  '"': '"',
  "\\": "\\",
  "/": "/",
  n: "\n",
  r: "\r",
  t: "\t",
  b: " ",
  f: " ",
};
/** Stands for a quote of the JSON text itself, which is none of the script inside it. */
const OUTER_QUOTE = "\u0001";

/** Scripts that stand as JSON strings on one line: their quotes are escaped. */
function walkEscapedLines(text: string, emit: Emit): void {
  for (let at = text.indexOf('\\"'); at >= 0;) {
    const start = text.lastIndexOf("\n", at) + 1;
    const lineFeed = text.indexOf("\n", at);
    const end = lineFeed < 0 ? text.length : lineFeed;
    const line = text.slice(start, end);
    if (line.includes("://")) {
      const { script, offsets } = unescapeLine(line);
      walkUrlConcatenations(script, (from, to) => {
        emit(start + offsets[from]!, start + offsets[to]!);
      });
    }
    at = text.indexOf('\\"', end);
  }
}

/** The script with the offset in the line of each of its characters, and of its end. */
function unescapeLine(line: string): { script: string; offsets: Uint32Array } {
  const offsets = new Uint32Array(line.length + 1);
  const chars: string[] = [];
  for (let at = 0; at < line.length; at += 1) {
    offsets[chars.length] = at;
    const char = line.charAt(at);
    const escaped = char === "\\" ? ESCAPED[line.charAt(at + 1)] : undefined;
    if (escaped !== undefined) at += 1;
    chars.push(escaped ?? (char === '"' ? OUTER_QUOTE : char));
  }
  offsets[chars.length] = line.length;
  return { script: chars.join(""), offsets };
}
