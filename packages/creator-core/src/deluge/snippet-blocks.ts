/** The Deluge inside a page's HTML or ZML snippet. */

/** A snippet begins with its `htmlpage` line or with markup; no other script does. */
const SNIPPET = /^\s*(?:htmlpage\b|<)/;

const BLOCK = /<%(=?)([^]*?)(?:%>|$)/g;

/**
 * The script with the snippet's markup blanked out, so that offsets and lines stay; any other script
 * comes back as it is. A printed expression becomes a statement.
 */
export function delugeOfSnippet(code: string): string {
  if (!SNIPPET.test(code)) return code;
  let script = "";
  for (const match of code.matchAll(BLOCK)) {
    const [block, prints = "", inside = ""] = match;
    const opener = 2 + prints.length;
    const closer = block.length - opener - inside.length;
    script += blanked(code.slice(script.length, match.index)) + " ".repeat(opener) + inside;
    script += closer > 0 ? `${prints ? ";" : " "} ` : "";
  }
  return script + blanked(code.slice(script.length));
}

function blanked(markup: string): string {
  return markup.replace(/[^\r\n]/g, " ");
}
