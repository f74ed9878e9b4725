/**
 * When two texts are the same code. From strict to lenient: the hash of a saved source, the hash of
 * a script's tokens, and a comparison that ignores comments too. Also the layout in which
 * Creator stores a function. Hashes are stored and compared between programs: they must not change.
 */
import { lineFeedsOnly, toLf } from "../deluge/line-feeds.ts";
import { type DelugeToken, tokenizeDeluge } from "../deluge/tokenizer.ts";
import { sha1Hex, sha256Hex } from "./digests.ts";

/** Identifies a saved function; the desktop and the extension must compute it alike. */
export function savedSourceHash(text: string): string {
  return sha256Hex(normalizeForVerify(text));
}

export function normalizeForVerify(value: unknown): string {
  if (typeof value !== "string") return "";
  const text = value.trim().normalize("NFC").replaceAll("\u00a0", " ");
  return lineFeedsOnly(text)
    .split("\n")
    .map((line) => line.trimEnd())
    .join("\n");
}

/** The code hash of the whole system: it ignores layout and the case of keywords, nothing else. */
export function canonicalHash(code: unknown): string {
  // The lengths keep tokens apart: `a b` and `ab` differ.
  let text = "";
  for (const token of canonicalTokens(code)) text += `${token.length}:${token}`;
  return sha1Hex(text);
}

export function canonicalTokens(code: unknown): string[] {
  if (typeof code !== "string") return [];
  const canonical: string[] = [];
  for (const token of tokenizeDeluge(toLf(code))) {
    if (token.type !== "whitespace" && token.type !== "newline") {
      canonical.push(canonicalValue(token));
    }
  }
  return canonical;
}

const ROOT_WORD = /^(?:thisapp|zoho|input|info)$/i;

export function canonicalValue(token: DelugeToken): string {
  switch (token.type) {
    case "comment":
      return normalizeComment(token.value);
    case "keyword":
    case "type":
      return token.value.toLowerCase();
    case "builtin":
      return ROOT_WORD.test(token.value) ? token.value.toLowerCase() : token.value;
    default:
      return token.value;
  }
}

/** A comment without the blanks that a change of its indentation would touch. */
export function normalizeComment(comment: string): string {
  const blanks = " \t\u00a0";
  if (comment.startsWith("//")) return withoutBlanksAtEnd(comment, blanks);
  return comment
    .split("\n")
    .map((line, index) =>
      withoutBlanksAtEnd(index === 0 ? line : line.replace(/^[ \t\u00a0]+/, ""), blanks),
    )
    .join("\n");
}

/** Whether two scripts differ in layout and comments at most. */
export function sameTokens(a: string, b: string): boolean {
  return delugeTokens(a).join(" ") === delugeTokens(b).join(" ");
}

const LIGHT_TOKEN =
  /\/\/[^\r\n]*|\/\*[^]*?\*\/|"[^"\\]*(?:\\[^][^"\\]*)*"|'[^'\r\n]*'|[A-Za-z_]\w*|\d+(?:\.\d+)?|[=!<>]=|&&|\|\||\S/g;

export function delugeTokens(code: string): string[] {
  const tokens = code.match(LIGHT_TOKEN) ?? [];
  return tokens.filter((token) => !token.startsWith("//") && !token.startsWith("/*"));
}

/** The code in the layout that Creator gives a function when it is saved. */
export function creatorCanonicalize(code: string): string {
  const written: string[] = [];
  const state: LayoutState = { open: "code", insertBlock: "outside" };
  for (const [index, source] of lineFeedsOnly(code).split("\n").entries()) {
    if (state.open === "string") {
      written.push(rewriteSegments(source, state));
      continue;
    }
    const line = spacesToTabs(source);
    if (line.trim() === "" && state.open !== "comment") continue;
    // Creator leaves the first line, the signature, as it is.
    if (index === 0) written.push(withoutBlanksAtEnd(line));
    else written.push(rewriteLine(rewriteSegments(line, state), state));
  }
  return written.join("\n");
}

interface LayoutState {
  /** What is still open from the line before. */
  open: "code" | "comment" | "string";
  insertBlock: "outside" | "header" | "fields";
}

/** A tab for each four blanks that a line begins with. */
export function spacesToTabs(code: string): string {
  return code.replace(/^ +/gm, ({ length }) => "\t".repeat(length >> 2) + " ".repeat(length & 3));
}

/** Rewrites the code of one line and leaves its comments and strings alone. */
function rewriteSegments(line: string, state: LayoutState): string {
  let written = "";
  let pos = 0;
  while (pos < line.length) {
    if (state.open !== "code") {
      const end = state.open === "comment" ? commentEnd(line, pos) : stringEnd(line, pos);
      written += line.slice(pos, end === -1 ? undefined : end);
      if (end === -1) break;
      state.open = "code";
      pos = end;
      continue;
    }
    const next = line.slice(pos).search(/\/\/|\/\*|"/);
    const codeEnd = next === -1 ? line.length : pos + next;
    written += rewriteCode(line.slice(pos, codeEnd));
    pos = codeEnd;
    if (pos === line.length) break;
    if (line.startsWith("//", pos)) {
      written += line.slice(pos);
      break;
    }
    const opener = line.charAt(pos) === '"' ? '"' : "/*";
    state.open = opener === '"' ? "string" : "comment";
    written += opener;
    pos += opener.length;
  }
  return state.open === "string" ? written : withoutBlanksAtEnd(written);
}

function commentEnd(line: string, from: number): number {
  const close = line.indexOf("*/", from);
  return close === -1 ? -1 : close + 2;
}

function stringEnd(line: string, from: number): number {
  for (let i = from; i < line.length; i++) {
    if (line.charAt(i) === '"') return i + 1;
    if (line.charAt(i) === "\\") i++;
  }
  return -1;
}

function rewriteCode(code: string): string {
  return code
    .replace(/,[ \t]+/g, ",")
    .replace(/\bif\s+\(/g, "if(")
    .replace(/\bcatch\s*\(/g, "catch (");
}

function rewriteLine(line: string, state: LayoutState): string {
  const spaced = line
    .replace(/^(\t*)for each\s+/, "$1for each  ")
    .replace(/^(\t*)try$/, "$1try ")
    .replace(/^(\t*)(url|type|from|to|cc|bcc|subject|message)\s*:\s*/, "$1$2 :")
    .replace(/^(\t*)(parameters|headers|connection|detailed|body|content-type)\s*:\s*/, "$1$2:");
  return rewriteInsertField(spaced, state).replace(/^(\t*[a-z_]\w*\.\w+)\s+=\s+(?!=)/, "$1=");
}

function rewriteInsertField(line: string, state: LayoutState): string {
  if (/insert into\s+\w+\s*$/.test(line)) state.insertBlock = "header";
  else if (state.insertBlock === "header" && /^\t*\[$/.test(line)) state.insertBlock = "fields";
  else if (state.insertBlock !== "fields") return line;
  else if (/^\t*\];?$/.test(line)) state.insertBlock = "outside";
  else return line.replace(/^(\t*\w+)\s*=\s*/, "$1=");
  return line;
}

export function withoutBlanksAtEnd(text: string, blanks = " \t"): string {
  let end = text.length;
  while (end > 0 && blanks.includes(text.charAt(end - 1))) end--;
  return text.slice(0, end);
}
