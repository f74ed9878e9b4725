/**
 * Searches the mirrored code line by line. The expression may be the user's own, and one that would
 * run for ever must not take its thread along: matching runs under a limit that interrupts it.
 */
import { createContext, isContext, Script } from "node:vm";
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { GrepHit } from "@torvel/contracts/mirror/search-results";
import { QNAME_PREFIX } from "../components/qualified-names.ts";
import { type IndexDatabase, likeEscape, openIndexForRead } from "./schema.ts";

export interface CodeQuery {
  pattern: string;
  /** The pattern is a regular expression; else it is plain text. */
  regex?: boolean;
  caseSensitive?: boolean;
  /** 1 to 500; 100 when absent. */
  limit?: number;
  kinds?: readonly ComponentKind[];
}

export interface CodeSearchResult {
  hits: GrepHit[];
  /** The time ran out: there may be more. */
  isCutOff: boolean;
}

/** The trigram index finds nothing shorter. */
const MIN_INDEXED = 3;
const FIRST_FILES = 32;
const MAX_SNIPPET = 200;
const SNIPPET_LEAD = 60;

/** Throws a `SyntaxError` for a pattern that is no regular expression. */
export function searchCode(db: IndexDatabase, query: CodeQuery, limitMs: number): CodeSearchResult {
  const deadline = performance.now() + limitMs;
  const { pattern, regex = false, caseSensitive = false, kinds = [] } = query;
  const hits: GrepHit[] = [];
  if (pattern === "") return { hits, isCutOff: false };
  const matcher = new RegExp(regex ? pattern : escapeRegex(pattern), caseSensitive ? "" : "i");
  const maxHits = Math.min(Math.max(query.limit ?? 100, 1), 500);
  const prefixes = kinds.map((kind) => `${QNAME_PREFIX[kind]}:`);

  const literal = asciiPart(regex ? requiredLiteral(pattern) : pattern);
  const files = candidateFiles(db, literal).filter(
    ({ qname }) => prefixes.length === 0 || prefixes.some((prefix) => qname.startsWith(prefix)),
  );
  const bodyOf = db.prepare("SELECT body FROM code_fts WHERE rowid = ?").pluck();
  // The portions grow: the first hits come soon, and the limit is set only a few times.
  for (let from = 0; from < files.length && hits.length < maxHits; from = from * 2 + FIRST_FILES) {
    const read = files.slice(from, from * 2 + FIRST_FILES).map((file) => ({
      ...file,
      body: (bodyOf.get(file.id) ?? "") as string,
    }));
    const isDone = runWithin(deadline - performance.now(), () => {
      for (const { qname, path, body } of read) {
        let line = 0;
        for (const text of body.split("\n")) {
          line++;
          const match = matcher.exec(text);
          if (!match) continue;
          hits.push({ qname, path, line, snippet: snippetOf(text, match.index) });
          if (hits.length === maxHits) return;
        }
      }
    });
    if (!isDone) return { hits, isCutOff: true };
  }
  return { hits, isCutOff: false };
}

/** On a thread of its own, a search may take this long. */
const JOB_LIMIT_MS = 400;

export function runSearchCodeJob(input: { indexDbPath: string; query: CodeQuery }): GrepHit[] {
  const db = openIndexForRead(input.indexDbPath);
  try {
    return searchCode(db, input.query, JOB_LIMIT_MS).hits;
  } finally {
    db.close();
  }
}

interface CandidateFile {
  id: number;
  path: string;
  qname: string;
}

/** The files in which the literal stands, whatever its case. */
function candidateFiles(db: IndexDatabase, literal: string): CandidateFile[] {
  const [condition, ...values] =
    literal.length >= MIN_INDEXED
      ? ["WHERE code_fts MATCH ?", `"${literal.replaceAll('"', '""')}"`]
      : literal !== ""
        ? ["WHERE body LIKE ? ESCAPE '\\'", `%${likeEscape(literal)}%`]
        : [""];
  const files = db.prepare(
    `SELECT id, path, qname FROM files
     WHERE qname IS NOT NULL AND id IN (SELECT rowid FROM code_fts ${condition}) ORDER BY path`,
  );
  return files.all(...values) as CandidateFile[];
}

/** On letter case beyond ASCII, the database and the matcher may disagree. */
function asciiPart(literal: string): string {
  const parts = literal.match(/[ -~]+/g) ?? [];
  return parts.toSorted((a, b) => b.length - a.length)[0] ?? "";
}

const guarded = new Script("run()");
const guard = { run: () => {} };

/** Interrupts even a single match. False when the time was over before `run` was done. */
function runWithin(limitMs: number, run: () => void): boolean {
  if (limitMs < 1) return false;
  try {
    guard.run = run;
    guarded.runInContext(isContext(guard) ? guard : createContext(guard), {
      timeout: Math.ceil(limitMs),
    });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ERR_SCRIPT_EXECUTION_TIMEOUT") return false;
    throw error;
  }
}

function escapeRegex(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/-]/g, "\\$&");
}

/** Characters that stand for themselves behind a backslash. */
const ESCAPED_LITERAL = /[.\\/^$|?*+()[\]{}\-'"#:=!<>,;@%&~` ]/;
/** Escapes that go on behind their letter, such as `\x22`; what follows isn't text. */
const LONG_ESCAPE = /[xuckpP\d]/;

/** The longest text that every match of the expression holds, as far as can be told at a glance. */
export function requiredLiteral(pattern: string): string {
  let best = "";
  let run = "";
  let depth = 0;
  const endRun = () => {
    if (run.length > best.length) best = run;
    run = "";
  };
  for (let at = 0; at < pattern.length; at++) {
    const char = pattern[at]!;
    if (char === "\\") {
      const escaped = pattern[++at] ?? "";
      if (LONG_ESCAPE.test(escaped)) return "";
      if (depth === 0 && ESCAPED_LITERAL.test(escaped)) run += escaped;
      else endRun();
    } else if (char === "[") {
      endRun();
      for (at++; at < pattern.length && pattern[at] !== "]"; at++) if (pattern[at] === "\\") at++;
    } else if (char === "(") {
      endRun();
      depth++;
    } else if (char === ")") {
      endRun();
      depth = Math.max(0, depth - 1);
    } else if (depth > 0) {
      continue;
    } else if (char === "|") {
      return "";
    } else if (char === "?" || char === "*" || char === "{") {
      // What stands before it may be absent.
      run = run.slice(0, -1);
      endRun();
      if (char === "{") while (at < pattern.length && pattern[at] !== "}") at++;
    } else if (/[+.^$]/.test(char)) {
      endRun();
    } else {
      run += char;
    }
  }
  endRun();
  return best;
}

/** The line without its indentation; of a long one the part around the position. */
export function snippetOf(line: string, position: number): string {
  const text = line.trim();
  if (text.length <= MAX_SNIPPET) return text;
  const indentation = line.length - line.trimStart().length;
  const wanted = Math.max(0, position - indentation - SNIPPET_LEAD);
  const start = Math.min(wanted, text.length - MAX_SNIPPET);
  const end = start + MAX_SNIPPET;
  return `${start > 0 ? "…" : ""}${text.slice(start, end)}${end < text.length ? "…" : ""}`;
}
