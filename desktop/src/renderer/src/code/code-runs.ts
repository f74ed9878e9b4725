/** Finds the names of code in a sentence, so that they can be set in a monospace face. */

export interface CodeRun {
  text: string;
  code: boolean;
}

/** At each place the first alternative that matches counts. */
const CODE = new RegExp(
  [
    // a quoted text
    /"[^"\n]{1,80}"/,
    // a dotted name; the full stop of a sentence stays outside
    /\b[A-Za-z_]\w*\.[A-Za-z_][\w.]*\b/,
    // names such as Order_Items, MAX_ROWS and order_Id
    /\b[A-Z][A-Za-z0-9]*_\w+\b/,
    /\b[A-Za-z0-9]+_\w*[A-Z]\w*\b/,
    // a rule's code, such as DLG025
    /\b[A-Z]{1,4}\d{2,4}\b/,
  ]
    .map(({ source }) => source)
    .join("|"),
  "g",
);

/** Joined, the runs give back the text. */
export function splitCodeRuns(text: string): CodeRun[] {
  const runs: CodeRun[] = [];
  let end = 0;
  for (const { 0: code, index } of text.matchAll(CODE)) {
    if (index > end) runs.push({ text: text.slice(end, index), code: false });
    runs.push({ text: code, code: true });
    end = index + code.length;
  }
  if (end < text.length) runs.push({ text: text.slice(end), code: false });
  return runs;
}
