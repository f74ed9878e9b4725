/**
 * Turns offsets of a text into lines and columns, which count from 1.
 * LF, CR LF and a lone CR break a line; no other character does.
 */
export class LineIndex {
  readonly lineCount: number;
  private readonly starts: number[];
  private readonly text: string;

  constructor(text: string) {
    this.text = text;
    this.starts = lineStarts(text);
    this.lineCount = this.starts.length;
  }

  /** The line of an offset; an offset on a line break belongs to the line that it ends. */
  lineOf(offset: number): number {
    let low = 0;
    let high = this.lineCount - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.starts[middle]! <= offset) low = middle;
      else high = middle - 1;
    }
    return low + 1;
  }

  position(offset: number): { line: number; column: number } {
    const line = this.lineOf(offset);
    return { line, column: offset - this.starts[line - 1]! + 1 };
  }

  /** Where a line begins; a line outside the text counts as the nearest one. */
  lineStart(line: number): number {
    return this.starts[Math.min(Math.max(line, 1), this.lineCount) - 1]!;
  }

  /** Where the content of a line ends, before its break. */
  lineEnd(line: number): number {
    let end = line < this.lineCount ? this.lineStart(line + 1) : this.text.length;
    if (this.text.charAt(end - 1) === "\n") end--;
    if (this.text.charAt(end - 1) === "\r") end--;
    return Math.max(end, this.lineStart(line));
  }
}

function lineStarts(text: string): number[] {
  const starts = [0];
  if (!text.includes("\r")) {
    for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) starts.push(at + 1);
    return starts;
  }
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code === 10 || (code === 13 && text.charCodeAt(i + 1) !== 10)) starts.push(i + 1);
  }
  return starts;
}
