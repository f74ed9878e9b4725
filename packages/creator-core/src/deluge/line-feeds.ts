/** One way to end a line, so that texts from Creator, from files and from an editor compare alike. */

export function lineFeedsOnly(text: string): string {
  return text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text;
}

/** Without a byte-order mark at the start, too. */
export function toLf(text: string): string {
  return lineFeedsOnly(text.startsWith("\ufeff") ? text.slice(1) : text);
}
