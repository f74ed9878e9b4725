/** Marks the selected text, so that its faint parts can be drawn legibly on the selection's colour. */
import { Prec, type Range } from "@codemirror/state";
import {
  Decoration,
  ViewPlugin,
  type DecorationSet,
  type EditorView,
  type ViewUpdate,
} from "@codemirror/view";

const SELECTED = Decoration.mark({ class: "tvx-selected" });

class SelectedText {
  marks: DecorationSet;

  constructor(view: EditorView) {
    this.marks = marksOf(view);
  }

  /**
   * These three are what `marksOf` depends on; after any other update the marks still hold.
   */
  update({ view, selectionSet, docChanged, viewportChanged }: ViewUpdate): void {
    if (selectionSet || docChanged || viewportChanged) this.marks = marksOf(view);
  }
}

/**
 * Marks just the part of a selection that is on screen: 50 to 400 with 100 to 300 visible gives
 * 100 to 300. A bare cursor gives an empty range, which a mark decoration can't have.
 */
function marksOf({ state, visibleRanges }: EditorView): DecorationSet {
  const marks: Range<Decoration>[] = [];
  for (const selected of state.selection.ranges) {
    for (const visible of visibleRanges) {
      const from = Math.max(selected.from, visible.from);
      const to = Math.min(selected.to, visible.to);
      if (from < to) marks.push(SELECTED.range(from, to));
    }
  }
  return Decoration.set(marks, true);
}

/**
 * CodeMirror puts marks of higher precedence inside the others, so this class sits closest to the
 * text, within the elements that colour the syntax.
 */
export const selectedTextMarks = Prec.highest(
  ViewPlugin.fromClass(SelectedText, { decorations: ({ marks }) => marks }),
);
