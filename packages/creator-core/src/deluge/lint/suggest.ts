/** "Did you mean …?": the known name nearest to a misspelt one. */

/** Beyond this difference in length no name is near enough to compare. */
const MAX_LENGTH_DIFFERENCE = 3;
const MAX_DISTANCE = 2;

/** The nearest candidate as it is spelled in the list; on a tie the first. */
export function suggest(name: string, candidates: Iterable<string>): string | null {
  const wanted = name.toLowerCase();
  let best: string | null = null;
  let bestScore = Infinity;
  for (const candidate of candidates) {
    const score = scoreOf(wanted, candidate.toLowerCase());
    if (score < bestScore) {
      best = candidate;
      bestScore = score;
      if (score === 0) break;
    }
  }
  return best;
}

function scoreOf(wanted: string, candidate: string): number {
  if (candidate === wanted) return 0;
  // Creator adds this ending to a field whose name would collide.
  if (candidate === `${wanted}_field`) return 1;
  const distance = editDistance(wanted, candidate);
  return distance <= MAX_DISTANCE ? 1 + distance : Infinity;
}

/** Insertions, deletions and replacements between two texts; 99 when their lengths differ much. */
export function editDistance(a: string, b: string): number {
  if (a === b) return 0;
  if (Math.abs(a.length - b.length) > MAX_LENGTH_DIFFERENCE) return 99;
  let row = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (let i = 1; i <= a.length; i++) {
    const next = [i];
    for (let j = 1; j <= b.length; j++) {
      const replaced = row[j - 1]! + (a.charCodeAt(i - 1) === b.charCodeAt(j - 1) ? 0 : 1);
      next.push(Math.min(replaced, row[j]! + 1, next[j - 1]! + 1));
    }
    row = next;
  }
  return row[b.length]!;
}
