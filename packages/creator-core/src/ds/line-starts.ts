/** Lines of a text in which only a line feed ends a line, counted from 1. */

/** Offset 0 and the offset after every line feed. */
export function computeLineStarts(text: string): number[] {
  const starts = [0];
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) starts.push(at + 1);
  return starts;
}

export function lineOfOffset(lineStarts: readonly number[], offset: number): number {
  return lastAtOrBefore(lineStarts, offset) + 1;
}

/** Index of the last entry that isn't greater than `value`, -1 when all are. */
export function lastAtOrBefore(ascending: readonly number[], value: number): number {
  let low = 0;
  let high = ascending.length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (ascending[middle]! <= value) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}
