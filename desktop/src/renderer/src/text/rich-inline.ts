/** Cuts a sentence into plain text, bold text, and names of code that deserve a monospace face. */

export interface InlineRun {
  kind: "text" | "bold" | "code";
  text: string;
}

/**
 * Runs keep the order of the text and lose their marks: "Use **Save** now" gives text "Use ", bold
 * "Save" and text " now". A mark that is never closed matches nothing and stays in the text.
 */
export function splitBoldAndCode(text: string): InlineRun[] {
  const runs: InlineRun[] = [];
  let end = 0;
  for (const match of text.matchAll(/\*\*([^*]+)\*\*|`([^`]+)`/g)) {
    if (match.index > end) runs.push({ kind: "text", text: text.slice(end, match.index) });
    const [whole, bold, code = ""] = match;
    runs.push(bold === undefined ? { kind: "code", text: code } : { kind: "bold", text: bold });
    end = match.index + whole.length;
  }
  if (end < text.length) runs.push({ kind: "text", text: text.slice(end) });
  return runs;
}

/** Cuts plain text at the words that are names of code; marks around a word stay outside it. */
export function splitIdentifiers(text: string): InlineRun[] {
  const runs: InlineRun[] = [];
  // Joins neighbouring text pieces, so a sentence without names of code is a single run.
  const add = (kind: InlineRun["kind"], piece: string) => {
    const last = runs.at(-1);
    if (piece === "") return;
    if (kind === "text" && last?.kind === "text") last.text += piece;
    else runs.push({ kind, text: piece });
  };
  // The capturing group makes `split` keep the white space, so the joined runs give back the same
  // text.
  for (const word of text.split(/(\s+)/)) {
    // "(Orders.sync)," splits into "(", "Orders.sync" and "),".
    const [, opening = "", name = "", closing = ""] =
      /^([("'“]*)(.*?)([)"'”.,:;!?]*)$/s.exec(word) ?? [];
    if (!isIdentifierLike(name)) {
      add("text", word);
      continue;
    }
    add("text", opening);
    add("code", name);
    add("text", closing);
  }
  return runs;
}

const TOP_LEVEL_DOMAINS = "com|io|net|org|dev|app|eu|in|au|jp|ca|sa|uk|ae|sg|cn";
/**
 * Two parts need a listed ending, as in "example.com"; three or more pass with any.
 */
const HOST = new RegExp(
  `^[a-z0-9-]+\\.(?:${TOP_LEVEL_DOMAINS})$|^[a-z0-9-]+(?:\\.[a-z0-9-]+){2,}$`,
);

export function isIdentifierLike(word: string): boolean {
  if (word.length < 4) return false;
  if (/^(?:DLG|W|E)\d{3}$/.test(word) || HOST.test(word)) return true;
  // "read/write" is plain words, while "my-app/core" has the hyphen that makes it a name.
  if (/^[A-Za-z0-9][\w-]*\/[A-Za-z0-9][\w-]*$/.test(word)) return /[_-]/.test(word);
  if (!/^[A-Za-z]\w*(?:\.\w+)*$/.test(word)) return false;
  if (word.includes("_")) return true;
  const parts = word.split(".");
  // "Orders.Sync" passes; "and.then" lacks a capital, and "U.S.A" has parts of one letter.
  return parts.length > 1 && parts.every((part) => part.length > 1) && /[A-Z]/.test(word);
}
