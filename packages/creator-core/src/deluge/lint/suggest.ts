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
  const distance = editDistance(wanted, candidate, MAX_DISTANCE);
  return distance <= MAX_DISTANCE ? 1 + distance : Infinity;
}

const FAR_APART = 99;

/**
 * Insertions, deletions and replacements between two texts; 99 when their lengths differ much, or
 * when there are more than `limit`.
 */
export function editDistance(a: string, b: string, limit = Infinity): number {
  if (Math.abs(a.length - b.length) > MAX_LENGTH_DIFFERENCE) return FAR_APART;
  // What both begin with costs nothing: the names of a namespace's functions share it.
  let same = 0;
  while (same < a.length && a.charCodeAt(same) === b.charCodeAt(same)) same++;
  let row = Array.from({ length: b.length - same + 1 }, (_, column) => column);
  for (let i = same; i < a.length; i++) {
    const next = [i - same + 1];
    let least = next[0]!;
    for (let j = 1; j < row.length; j++) {
      const isSame = a.charCodeAt(i) === b.charCodeAt(same + j - 1);
      const cost = Math.min(row[j - 1]! + (isSame ? 0 : 1), row[j]! + 1, next[j - 1]! + 1);
      next.push(cost);
      if (cost < least) least = cost;
    }
    if (least > limit) return FAR_APART;
    row = next;
  }
  return row.at(-1)!;
}
