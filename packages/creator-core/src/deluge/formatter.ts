/**
 * Lays a script out as Creator prints it: a statement a line, brackets of blocks on lines of their
 * own, Creator's spacing. Only white space between tokens changes: the tokens and comments of the
 * result are those of the script, so a text whose tokens or brackets are in doubt stays as it is.
 */
import { toLf } from "./line-feeds.ts";
import { isClosedComment, isClosedString } from "./literals.ts";
import { type DelugeToken, isWord, tokenizeDeluge, type TokenType } from "./tokenizer.ts";
import { isDigit, isIdentPart, isOperatorPair } from "./vocabulary/characters.ts";
import { CLOSER, TASK_BLOCKS } from "./vocabulary/words.ts";

/** Ends with a line feed when the script does. */
export function formatDeluge(code: unknown): string {
  if (typeof code !== "string" || code.trim() === "") return "";
  const text = toLf(code);
  const pieces = significant(tokenizeDeluge(text));
  if (!pieces || !classify(pieces)) return text;

  const bodyStart = signatureLength(pieces);
  const laidOut = bodyStart > 0 ? [signatureLine(pieces, bodyStart)] : [];
  const taskDepths: number[] = [];
  for (const line of layout(pieces, bodyStart)) {
    const first = pieces[line.from]!;
    const isTaskBracket = first.role === "task";
    if (isTaskBracket && !(first.value in CLOSER)) taskDepths.pop();
    const isEntry = taskDepths.length > 0 && line.depth === taskDepths[taskDepths.length - 1]! + 1;
    laidOut.push("\t".repeat(line.depth) + render(pieces, line, isEntry));
    if (isTaskBracket && first.value in CLOSER) taskDepths.push(line.depth);
  }
  return laidOut.join("\n") + (text.endsWith("\n") ? "\n" : "");
}

/** What a bracket encloses: statements, a list or map, a task's entries, a criteria or an index. */
type Role = "" | "block" | "literal" | "paren" | "task" | "index";

/** A token or comment, with what stood before it. */
interface Piece {
  type: TokenType;
  value: string;
  /** A word in lower case, else "". */
  word: string;
  isBinary: boolean;
  /** A value may end here, so that a sign after it is an operator. */
  endsValue: boolean;
  role: Role;
  /** The white space directly before it on its line. */
  blank: string;
  /** It begins a line. */
  isFirst: boolean;
}

const BINARY: ReadonlySet<string> = new Set(
  "= == != < > <= >= + - * / % && || += -= *= /= %=".split(" "),
);

const VALUE_KEYWORDS: ReadonlySet<string> = new Set(["true", "false", "null"]);

/** Keys of tasks that Creator prints with a space before their colon. */
const TASK_SPACED: ReadonlySet<string> = new Set([
  "url",
  "type",
  "from",
  "to",
  "cc",
  "bcc",
  "subject",
  "message",
  "reply to",
  "attachments",
]);

/** Null when the text has a character, string or comment that isn't whole. */
function significant(tokens: readonly DelugeToken[]): Piece[] | null {
  const pieces: Piece[] = [];
  let blank = "";
  let isFirst = true;
  for (const token of tokens) {
    const { type, value } = token;
    if (type === "whitespace") {
      blank = value;
      continue;
    }
    if (type === "newline") {
      blank = "";
      isFirst = true;
      continue;
    }
    if (type === "invalid") return null;
    if (type === "string" && !isClosedString(value)) return null;
    if (type === "comment" && !isClosedComment(value)) return null;
    const word = isWord(token) ? value.toLowerCase() : "";
    const isBinary = type === "operator" && BINARY.has(value);
    const endsValue =
      type === "keyword"
        ? VALUE_KEYWORDS.has(word)
        : type !== "operator" && type !== "punctuation" && type !== "comment";
    pieces.push({ type, value, word, isBinary, endsValue, role: "", blank, isFirst });
    blank = "";
    isFirst = false;
  }
  return pieces;
}

/** Gives the brackets their roles; false when they don't match. */
function classify(pieces: readonly Piece[]): boolean {
  const open: { piece: Piece; line: number; mayHoldEntries: boolean }[] = [];
  let previous: Piece | null = null;
  let beforePrevious: Piece | null = null;
  let line = 0;
  for (let i = 0; i < pieces.length; i++) {
    const piece = pieces[i]!;
    if (piece.isFirst) line++;
    if (piece.type === "comment") continue;
    const { value } = piece;
    if (piece.type === "punctuation" && value in CLOSER) {
      const next = pieces[i + 1];
      const isLast = !next || next.isFirst;
      if (value === "{") piece.role = previous && opensLiteral(previous) ? "literal" : "block";
      else if (value === "(") piece.role = "paren";
      else piece.role = piece.isFirst && isLast ? "task" : "index";
      const mayHoldEntries =
        opensTask(value, previous, beforePrevious) && (isLast || next.type !== "comment");
      open.push({ piece, line, mayHoldEntries });
    } else if (piece.type === "punctuation" && /^[)\]}]$/.test(value)) {
      const opener = open.pop();
      if (!opener || CLOSER[opener.piece.value] !== value) return false;
      if (opener.mayHoldEntries && opener.line < line) opener.piece.role = "task";
      piece.role = opener.piece.role;
      piece.endsValue = piece.role !== "block";
    }
    beforePrevious = previous;
    previous = piece;
  }
  return open.length === 0;
}

const BEFORE_LITERAL: ReadonlySet<string> = new Set(["(", ",", ":", "[", "!"]);
const LITERAL_WORDS: ReadonlySet<string> = new Set(["return", "in", "info", "throw"]);

function opensLiteral(previous: Piece): boolean {
  const { type, value, word, role, isBinary } = previous;
  if (word !== "") return (type === "keyword" || type === "builtin") && LITERAL_WORDS.has(word);
  return isBinary || BEFORE_LITERAL.has(value) || (value === "{" && role === "literal");
}

/** `invokeurl [`, `sendmail (` and `insert into Orders [`, whose entries have lines of their own. */
function opensTask(bracket: string, previous: Piece | null, beforePrevious: Piece | null): boolean {
  if (bracket === "(") return previous?.word === "sendmail";
  if (bracket === "{" || !previous) return false;
  return TASK_BLOCKS.has(previous.word) || beforePrevious?.word === "into";
}

/** The pieces before the body when the script begins with a function's signature, else 0. */
function signatureLength(pieces: readonly Piece[]): number {
  const [type, name] = pieces;
  if (type?.type !== "type" && type?.type !== "identifier") return 0;
  if (!name?.word || name.isFirst) return 0;
  let at = 2;
  while (pieces[at]?.value === "." && pieces[at + 1]?.word) at += 2;
  if (pieces[at]?.value !== "(" || pieces[at]?.isFirst) return 0;
  for (let depth = 0; at < pieces.length; at++) {
    const { value } = pieces[at]!;
    // What follows such a comment needs a line of its own.
    if (value.startsWith("//")) return 0;
    if (value === "(") depth++;
    else if (value === ")" && --depth === 0) break;
  }
  const body = pieces[at + 1];
  return body?.value === "{" && body.role === "block" ? at + 1 : 0;
}

/** Creator leaves the signature as it was typed, but on one line. */
function signatureLine(pieces: readonly Piece[], length: number): string {
  let text = pieces[0]!.value;
  for (let i = 1; i < length; i++) {
    const piece = pieces[i]!;
    const isApart = piece.blank !== "" || wouldFuse(pieces[i - 1]!, piece);
    text += (isApart ? " " : "") + piece.value;
  }
  return text;
}

/** The pieces of one line, `to` excluded, behind `depth` tabs. */
interface Line {
  from: number;
  to: number;
  depth: number;
}

function layout(pieces: readonly Piece[], start: number): Line[] {
  const lines: Line[] = [];
  let line: Line | null = null;
  let depth = 0;
  // Open brackets within the innermost block or task, whose own lines they hold together.
  let nesting = 0;
  const outerNestings: number[] = [];
  for (let i = start; i < pieces.length; i++) {
    const piece = pieces[i]!;
    const isStructure = piece.role === "block" || piece.role === "task";
    const isCloser = isStructure && !(piece.value in CLOSER);
    if (!line || isStructure || breaksBefore(piece, pieces[i - 1]!, pieces[i + 1], nesting)) {
      line = { from: i, to: i, depth: isCloser ? Math.max(0, depth - 1) : depth };
      lines.push(line);
    }
    line.to = i + 1;
    if (isCloser) {
      depth--;
      nesting = outerNestings.pop() ?? 0;
    } else if (isStructure) {
      depth++;
      outerNestings.push(nesting);
      nesting = 0;
    } else if (piece.role !== "") {
      nesting += piece.value in CLOSER ? 1 : -1;
    }
    // A task's closing bracket keeps its semicolon.
    if (isStructure && !(isCloser && piece.role === "task")) line = null;
  }
  return lines;
}

/** Whether a piece that is no bracket of a block or task begins a line. */
function breaksBefore(
  piece: Piece,
  previous: Piece,
  next: Piece | undefined,
  nesting: number,
): boolean {
  if (previous.value.startsWith("//")) return true;
  const isComment = piece.type === "comment";
  if (previous.value === ";" && nesting === 0) return !isComment || piece.isFirst;
  if (!piece.isFirst) return false;
  if (isComment) return nesting === 0 || piece.value.startsWith("//");
  if (previous.type === "keyword" && (previous.word === "else" || previous.word === "try")) {
    return true;
  }
  // Commas may part the fields of a record, and the entries of a task.
  const isEntry = piece.word !== "" && (next?.value === "=" || next?.value === ":");
  const continues =
    nesting > 0 ||
    previous.isBinary ||
    (previous.value === "," && !isEntry) ||
    previous.value === "." ||
    piece.isBinary ||
    piece.value === ".";
  return !continues;
}

function render(pieces: readonly Piece[], { from, to }: Line, isEntry: boolean): string {
  const first = pieces[from]!;
  if (to === from + 1) {
    return first.type === "keyword" && first.word === "try" ? `${first.value} ` : first.value;
  }
  const key = isEntry ? taskEntryKey(pieces, from, to) : "";
  const tightEquals = tightAssignment(pieces, from, to, isEntry);
  let text = first.value;
  for (let i = from + 1; i < to; i++) {
    const [a, b] = [pieces[i - 1]!, pieces[i]!];
    let space = spaceInEntry(a, b, i - from, key);
    if (space === null) {
      const isTight = a === tightEquals || b === tightEquals;
      const beforeA = i - from > 1 ? pieces[i - 2]! : null;
      space = isTight ? "" : spaceBetween(a, b, beforeA, pieces[i + 1]);
    }
    text += (space === "" && wouldFuse(a, b) ? " " : space) + b.value;
  }
  return text;
}

/** The key of a line of `key: value` in a task; "" when it has none. */
function taskEntryKey(pieces: readonly Piece[], from: number, to: number): string {
  const first = pieces[from]!.word;
  const second = from + 1 < to ? pieces[from + 1]! : null;
  if (first === "reply" && second?.word === "to") return "reply to";
  const isContentType =
    first === "content" &&
    second?.value === "-" &&
    from + 2 < to &&
    pieces[from + 2]!.word === "type";
  return isContentType ? "content-type" : first;
}

/** The `=` that Creator prints without spaces: a record field's in an insert, or a member's. */
function tightAssignment(
  pieces: readonly Piece[],
  from: number,
  to: number,
  isEntry: boolean,
): Piece | null {
  const root = pieces[from]!.word;
  if (root === "" || to - from < 3) return null;
  let at = from + 1;
  while (at + 1 < to && pieces[at]!.value === "." && pieces[at + 1]!.word !== "") at += 2;
  if (at >= to || pieces[at]!.value !== "=") return null;
  const isTight = isEntry || (at > from + 1 && root !== "thisapp");
  return isTight ? pieces[at]! : null;
}

/** The space between two pieces of which the second is the line's piece `at`; null: as elsewhere. */
function spaceInEntry(a: Piece, b: Piece, at: number, key: string): string | null {
  if (a.type === "comment" || b.type === "comment") return b.blank;
  if (key === "" || at > 4) return null;
  if (key === "content-type" && at <= 2) return "";
  if (b.value === ":" && at <= 3) return TASK_SPACED.has(key) ? " " : "";
  return a.value === ":" ? "" : null;
}

const NO_SPACE_BEFORE: ReadonlySet<string> = new Set([",", ";", ")", ":", "."]);
const NO_SPACE_AFTER: ReadonlySet<string> = new Set([":", ".", "(", "!", ","]);
const SPACED_CALLS: ReadonlySet<string> = new Set(
  "return in else info throw and or not catch by from to".split(" "),
);

/** The first rule that fits decides. */
function spaceBetween(a: Piece, b: Piece, beforeA: Piece | null, afterB?: Piece): string {
  if (NO_SPACE_BEFORE.has(b.value) || NO_SPACE_AFTER.has(a.value)) return "";
  if (a.role !== "" && a.role !== "task" && a.role !== "block" && a.value in CLOSER) return "";
  if (b.role === "index" && b.value === "]") return "";
  if (b.role === "literal" && b.value === "}") return "";
  if (a.value === "=" || b.value === "=") return " ";
  if (b.value === "(") return spaceBeforeParen(a);
  if (b.value === "[") return a.endsValue ? "" : " ";
  if (a.value === "-" && !beforeA?.endsValue) return "";
  if (b.value === "-" && !a.endsValue) return a.type === "keyword" || a.isBinary ? " " : "";
  if (a.isBinary || b.isBinary) return " ";
  if (a.type === "keyword" && a.word === "each" && beforeA?.word === "for") {
    const isIndexLoop = b.word === "index" && afterB?.word && afterB.word !== "in";
    return isIndexLoop ? " " : "  ";
  }
  const bothWords = a.word !== "" && b.word !== "";
  const isSpaced =
    bothWords ||
    (a.value === ")" && b.word !== "") ||
    a.value === "}" ||
    b.value === "{" ||
    ((a.word !== "" || a.endsValue) && (b.word !== "" || isValue(b)));
  return isSpaced || b.blank !== "" ? " " : "";
}

function spaceBeforeParen(a: Piece): string {
  if (a.word === "") return a.isBinary ? " " : "";
  return (a.type === "keyword" || a.type === "builtin") && SPACED_CALLS.has(a.word) ? " " : "";
}

function isValue({ type }: Piece): boolean {
  return type === "string" || type === "number" || type === "date";
}

/** Whether two tokens read otherwise when nothing stands between them. */
function wouldFuse(a: Piece, b: Piece): boolean {
  if (a.type === "comment" || a.type === "string" || a.type === "date") return false;
  const last = a.value.charCodeAt(a.value.length - 1);
  const first = b.value.charCodeAt(0);
  if (isIdentPart(last)) return isIdentPart(first) || (first === POINT && b.type === "number");
  if (last === POINT) return isDigit(first);
  if (last === SLASH && (first === SLASH || first === STAR)) return true;
  return isOperatorPair(last, first);
}

const STAR = 42;
const POINT = 46;
const SLASH = 47;
