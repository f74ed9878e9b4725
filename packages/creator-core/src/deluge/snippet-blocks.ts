/** The Deluge inside a page's HTML or ZML snippet. */

/** One `<% … %>` with both its marks; the code inside lies from `codeStart` to `codeEnd`. */
export interface SnippetBlock {
  start: number;
  end: number;
  codeStart: number;
  codeEnd: number;
  /** `<%= … %>` prints an expression. */
  output: boolean;
  /** `<%{%>` or `<%}%>`, between which a snippet's blocks run as one script. */
  wrapper: boolean;
}

/** The closed blocks of a snippet. A `%>` inside a string or a block comment closes nothing. */
export function snippetRegions(code: string): SnippetBlock[] {
  const blocks: SnippetBlock[] = [];
  let start = code.indexOf("<%");
  while (start >= 0) {
    const codeEnd = findBlockEnd(code, start + 2);
    if (codeEnd < 0) break;
    const end = codeEnd + 2;
    const output = code.charAt(start + 2) === "=";
    const codeStart = start + (output ? 3 : 2);
    const wrapper = /^[{}]$/.test(code.slice(codeStart, codeEnd));
    blocks.push({ start, end, codeStart, codeEnd, output, wrapper });
    start = code.indexOf("<%", end);
  }
  return blocks;
}

/** The offset of the `%>` that closes a block, or -1. */
function findBlockEnd(code: string, from: number): number {
  let inString = false;
  for (let at = from; at < code.length - 1; at++) {
    const char = code.charAt(at);
    if (char === '"') {
      inString = !inString;
    } else if (inString) {
      if (char === "\\") at++;
    } else if (char === "/" && code.charAt(at + 1) === "*") {
      const close = code.indexOf("*/", at + 2);
      if (close < 0) return -1;
      at = close + 1;
    } else if (char === "%" && code.charAt(at + 1) === ">") {
      return at;
    }
  }
  return -1;
}

/** A snippet begins with its `htmlpage` line or with markup; no other script does. */
const SNIPPET = /^\s*(?:htmlpage\b|<)/;

/**
 * The script with the snippet's markup blanked out, so that offsets and lines stay; any other script
 * comes back as it is. A printed expression becomes a statement.
 */
export function delugeOfSnippet(code: string): string {
  if (!SNIPPET.test(code)) return code;
  let script = "";
  for (const { end, codeStart, codeEnd, output } of snippetRegions(code)) {
    script += blanked(code.slice(script.length, codeStart)) + code.slice(codeStart, codeEnd);
    script += output ? "; " : " ".repeat(end - codeEnd);
  }
  // A block that is still being written has no end yet.
  const rest = code.slice(script.length);
  const open = rest.search(/<%/);
  return open < 0
    ? script + blanked(rest)
    : `${script}${blanked(rest.slice(0, open + 2))}${rest.slice(open + 2)}`;
}

function blanked(markup: string): string {
  return markup.replace(/[^\r\n]/g, " ");
}
