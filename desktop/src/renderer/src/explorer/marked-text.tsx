import type { HighlightPiece } from "./search-text.ts";
import "./marked-text.css";

/** A text with what was searched for marked in it. */
export function MarkedText({ pieces }: { pieces: readonly HighlightPiece[] }) {
  return pieces.map(({ text, hit }, place) =>
    // oxlint-disable-next-line react/no-array-index-key -- pieces have no other name
    hit ? <mark key={place}>{text}</mark> : <span key={place}>{text}</span>,
  );
}
