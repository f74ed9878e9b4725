/** Which hits of a code search are shown, and which parts of their text matched. */

/**
 * Reads a filter such as `crm, !crm_old`: components of the namespace `crm`, none of `crm_old`. A
 * component without a namespace stands for itself, a field for its form.
 */
export function namespaceFilter(text: string): (qname: string) => boolean {
  const parts = text
    .toLowerCase()
    .split(",")
    .map((part) => part.trim())
    .filter((part) => part !== "");
  const excluded = new Set(
    parts.filter((part) => part.startsWith("!")).map((part) => part.slice(1).trim()),
  );
  const included = new Set(parts.filter((part) => !part.startsWith("!")));
  return (qname) => {
    const [namespace = ""] = qname
      .replace(/^[a-z]+:/, "")
      .toLowerCase()
      .split(".");
    return !excluded.has(namespace) && (included.size === 0 || included.has(namespace));
  };
}

export interface HighlightPiece {
  text: string;
  hit: boolean;
}

export interface SearchPattern {
  pattern: string;
  regex?: boolean;
  caseSensitive?: boolean;
}

/** A pattern that can't be read marks nothing. */
export function highlightMatches(
  text: string,
  { pattern, regex = false, caseSensitive = false }: SearchPattern,
): HighlightPiece[] {
  const plain = [{ text, hit: false }];
  const expression = pattern === "" ? null : expressionOf(pattern, regex, caseSensitive);
  if (!expression) return plain;
  const pieces: HighlightPiece[] = [];
  let end = 0;
  for (const { 0: match, index } of text.matchAll(expression)) {
    if (match === "") continue;
    if (index > end) pieces.push({ text: text.slice(end, index), hit: false });
    pieces.push({ text: match, hit: true });
    end = index + match.length;
  }
  if (end < text.length) pieces.push({ text: text.slice(end), hit: false });
  return pieces.length > 0 ? pieces : plain;
}

function expressionOf(pattern: string, regex: boolean, caseSensitive: boolean): RegExp | null {
  try {
    return new RegExp(regex ? pattern : escaped(pattern), caseSensitive ? "g" : "gi");
  } catch {
    return null;
  }
}

function escaped(text: string): string {
  return text.replaceAll(/[.*+?^${}()|[\]\\/-]/g, String.raw`\$&`);
}

/** Marks each of several words, wherever it stands. */
export function highlightWords(text: string, words: readonly string[]): HighlightPiece[] {
  return highlightMatches(text, { pattern: words.map(escaped).join("|"), regex: true });
}

const LONGEST_LEAD = 22;
const KEPT_LEAD = 14;

/** Cuts what stands before the first match, so that a narrow column still shows the match. */
export function shortenLead(pieces: readonly HighlightPiece[]): readonly HighlightPiece[] {
  const [lead, ...others] = pieces;
  if (!lead || lead.hit || others.length === 0 || lead.text.length <= LONGEST_LEAD) return pieces;
  return [{ text: `…${lead.text.slice(-KEPT_LEAD)}`, hit: false }, ...others];
}
