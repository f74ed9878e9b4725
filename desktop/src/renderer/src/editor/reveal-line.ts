/** Brings a line into view and marks it for a moment, so that the eye finds it. */
import { StateEffect, StateField } from "@codemirror/state";
import { Decoration, EditorView, type DecorationSet } from "@codemirror/view";

const markLine = StateEffect.define<number>();
const REVEALED = Decoration.line({ class: "tvx-revealed" });

export const revealedLine = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, transaction) {
    for (const effect of transaction.effects) {
      if (effect.is(markLine)) return Decoration.set(REVEALED.range(effect.value));
    }
    // The mark goes as soon as the reader goes on.
    return transaction.selection || transaction.docChanged ? Decoration.none : marks;
  },
  provide: (field) => EditorView.decorations.from(field),
});

/** A line outside the text counts as the nearest one. */
export function revealLine(view: EditorView, line: number): void {
  const { doc } = view.state;
  const { from } = doc.line(Math.min(Math.max(line, 1), doc.lines));
  view.dispatch({
    selection: { anchor: from },
    effects: [markLine.of(from), EditorView.scrollIntoView(from, { y: "center" })],
  });
}
