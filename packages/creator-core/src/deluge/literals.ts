/** What string literals and comments hold, as written in a script. */

const BACKSLASH = 92;

const ESCAPES: Readonly<Record<string, string>> = {
  '\\"': '"',
  "\\t": "\t",
  "\\n": "\n",
  "\\r": "\r",
};

/** The value of a literal. Deluge keeps a backslash that begins none of its four escapes. */
export function stringLiteralValue(raw: string): string {
  const closed = raw.length >= 2 && raw.endsWith('"');
  const inner = raw.slice(1, closed ? -1 : undefined);
  if (!inner.includes("\\")) return inner;
  return inner.replace(/\\[^]/g, (pair) => ESCAPES[pair] ?? pair);
}

/** Whether a string token ends with its closing quote, not with an escaped one. */
export function isClosedString(raw: string): boolean {
  if (raw.length < 2 || !raw.endsWith('"')) return false;
  let first = raw.length - 1;
  while (first > 1 && raw.charCodeAt(first - 1) === BACKSLASH) first--;
  return (raw.length - 1 - first) % 2 === 0;
}

/** Whether a comment token has its end: only a block comment can lack it. */
export function isClosedComment(raw: string): boolean {
  return raw.startsWith("//") || (raw.length >= 4 && raw.endsWith("*/"));
}
