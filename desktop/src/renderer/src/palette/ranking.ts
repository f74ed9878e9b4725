/** Which rows the palette offers for a text, and in which order. */
import type { SearchHit } from "@torvel/contracts/mirror/search-results";

/**
 * How well a title fits: every word has to stand in it, best at the start of the title or of one of its
 * words. 0 when it doesn't fit.
 */
export function titleScore(title: string, words: readonly string[]): number {
  const text = title.toLowerCase();
  const scores = words.map((word): number => {
    const at = text.indexOf(word);
    if (at <= 0) return at === 0 ? 100 : 0;
    return text.includes(` ${word}`) ? 60 : 20;
  });
  if (scores.includes(0)) return 0;
  return scores.reduce((sum, score) => sum + score, 0) / scores.length - title.length / 100;
}

const FIELD_CEILING = 70;
const FIELD_PENALTY = 10;
const NAME_PREFIX_BOOST = 15;
const BOOSTED = new Set(["form", "report", "page"]);

/**
 * Every form that links to customers has a field of that name; whoever types it means the form. A text
 * with a dot already says exactly what it means.
 */
export function rerankComponents(text: string, hits: readonly SearchHit[]): readonly SearchHit[] {
  const wanted = text.trim().toLowerCase();
  if (wanted === "" || wanted.includes(".")) return hits;
  const score = ({ ref, score: given }: SearchHit) => {
    if (ref.kind === "field") return Math.min(given, FIELD_CEILING) - FIELD_PENALTY;
    const boosted = BOOSTED.has(ref.kind) && ref.name.toLowerCase().startsWith(wanted);
    return boosted ? given + NAME_PREFIX_BOOST : given;
  };
  return hits.toSorted((a, b) => score(b) - score(a));
}
