/** Where somebody was in each text, so that coming back to a tab goes on there. */
import { EditorSelection, type StateEffect } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";

interface ReadingPlace {
  text: string;
  selection: unknown;
  scroll: StateEffect<unknown>;
}

const MOST_PLACES = 100;
const places = new Map<string, ReadingPlace>();

export function keepPlace(key: string, view: EditorView): void {
  places.delete(key);
  places.set(key, {
    text: view.state.doc.toString(),
    selection: view.state.selection.toJSON(),
    scroll: view.scrollSnapshot(),
  });
  const [oldest] = places.keys();
  if (places.size > MOST_PLACES && oldest !== undefined) places.delete(oldest);
}

/** Null when the text is another one by now. */
export function placeIn(
  key: string,
  text: string,
): { selection: EditorSelection; scrollTo: StateEffect<unknown> } | null {
  const place = places.get(key);
  if (place?.text !== text) return null;
  return { selection: EditorSelection.fromJSON(place.selection), scrollTo: place.scroll };
}
