/** The one way to parse a script: tokens, tree, problems and lines in one record. */
import { LineIndex } from "./line-index.ts";
import { isClosedComment, isClosedString } from "./literals.ts";
import { Parser } from "./parser.ts";
import type { DelugeParseError, Program } from "./syntax-tree.ts";
import { type DelugeToken, tokenizeDeluge } from "./tokenizer.ts";

export interface DelugeParseResult {
  program: Program;
  /** In the order of their start. */
  errors: DelugeParseError[];
  tokens: readonly DelugeToken[];
  /** The tokens that the parser read: no white space, no comments. */
  sig: readonly DelugeToken[];
  comments: readonly DelugeToken[];
  lines: LineIndex;
}

/**
 * Parses any text, however broken; only code nested so deeply that the stack runs out throws.
 * Tokens that the caller already has must be those of exactly this text.
 */
export function parseDelugeFull(
  text: string,
  tokens?: readonly DelugeToken[],
): Readonly<DelugeParseResult> {
  if (last?.text !== text) last = { text, parsed: parse(text, tokens ?? tokenizeDeluge(text)) };
  return last.parsed;
}

/** The linter and the reader of references ask for each script one after the other. */
let last: { text: string; parsed: DelugeParseResult } | null = null;

function parse(text: string, tokens: readonly DelugeToken[]): DelugeParseResult {
  const lines = new LineIndex(text);
  const sig: DelugeToken[] = [];
  const comments: DelugeToken[] = [];
  const unclosed: DelugeParseError[] = [];
  const lineBreaks: boolean[] = [];
  let breakSeen = true;
  for (const token of tokens) {
    const { type, value } = token;
    if (type === "whitespace") continue;
    if (type === "newline") {
      breakSeen = true;
    } else if (type === "comment") {
      comments.push(token);
      if (/[\r\n]/.test(value)) breakSeen = true;
      if (!isClosedComment(value)) {
        unclosed.push(unterminated(token, "Comment is not closed (missing */)", 2));
      }
    } else {
      if (type === "string" && !isClosedString(value)) {
        unclosed.push(unterminated(token, 'String is not closed (missing ")', 1));
      }
      sig.push(token);
      lineBreaks.push(breakSeen);
      breakSeen = false;
    }
  }
  const parser = new Parser(sig, lineBreaks, lines, text.length);
  const program = parser.parseProgram();
  const errors = [...unclosed, ...parser.errors].sort((a, b) => a.start - b.start);
  return { program, errors, tokens, sig, comments, lines };
}

function unterminated(token: DelugeToken, message: string, length: number): DelugeParseError {
  const { line, column, start } = token;
  return { kind: "unterminated", message, line, column, start, end: start + length };
}
