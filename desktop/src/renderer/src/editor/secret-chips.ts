/**
 * Shows a chip in place of each secret of the code. What it stands for is not in the page, can't be
 * selected in part, and never gets into the clipboard.
 */
import {
  RangeSet,
  StateField,
  type EditorState,
  type Extension,
  type Transaction,
} from "@codemirror/state";
import {
  Decoration,
  EditorView,
  gutter,
  GutterMarker,
  WidgetType,
  type DecorationSet,
} from "@codemirror/view";
import { findSecretSpans, type SecretSpan } from "./secret-spans.ts";
import { widgetElement, widgetIcon } from "./widgets.ts";

/**
 * Takes the place of each credential in copied text, so a paste shows that something was left out.
 */
export const REDACTED = "TORVEL_SECRET_REDACTED";

export interface SecretChipsOptions {
  /** Looks for secrets again after every change; else the given spans move with the text. */
  dynamic?: boolean;
  /**
   * Must be in ascending order of `from`: `Decoration.set` is called without its sorting flag.
   * They are also taken as right for the starting text, which is not searched before its first
   * change.
   */
  spans: readonly SecretSpan[];
}

/**
 * The spans are kept beside the decorations because the clipboard filter and the gutter need
 * positions and kinds. Both are built in one step, so they can't disagree.
 */
interface Chips {
  spans: readonly SecretSpan[];
  decorations: DecorationSet;
}

export function secretChips({ dynamic = false, spans }: SecretChipsOptions): Extension {
  // Fixed spans can only move or vanish, so an empty list will stay empty and no gutter column is
  // needed. With `dynamic` the field must be there even so, as typing can bring in a secret.
  if (!dynamic && spans.length === 0) return [];
  const field = StateField.define<Chips>({
    create: () => withDecorations(spans),
    update(chips, transaction) {
      // Moving the cursor keeps the same object, so the whole text is searched again only when it
      // has changed.
      if (!transaction.docChanged) return chips;
      return withDecorations(
        dynamic
          ? findSecretSpans(transaction.newDoc.toString())
          : movedSpans(chips.spans, transaction),
      );
    },
    // The decorations draw the chips. The atomic ranges make cursor motion and deletion treat each
    // chip as one unit, which drawing alone would not do.
    provide: (chips) => [
      EditorView.decorations.from(chips, ({ decorations }) => decorations),
      EditorView.atomicRanges.of((view) => view.state.field(chips).decorations),
    ],
  });
  return [
    field,
    EditorView.clipboardOutputFilter.of((text, state) =>
      withoutSecrets(text, state, state.field(field).spans),
    ),
    secretGutter((state) => state.field(field).spans),
  ];
}

function withDecorations(spans: readonly SecretSpan[]): Chips {
  const chips = spans.map((span) =>
    Decoration.replace({ widget: new SecretChip(span) }).range(span.from, span.to),
  );
  return { spans, decorations: Decoration.set(chips) };
}

/**
 * The sides -1 and 1 make a span take in text that is inserted right at its edges: for 10 to 20,
 * three characters put in at 10 or at 20 both give 10 to 23. A span whose text was deleted shrinks
 * to nothing and is dropped, since a replacing decoration can't cover an empty range.
 */
function movedSpans(spans: readonly SecretSpan[], { changes }: Transaction): SecretSpan[] {
  return spans
    .map((span) => ({
      ...span,
      from: changes.mapPos(span.from, -1),
      to: changes.mapPos(span.to, 1),
    }))
    .filter(({ from, to }) => from < to);
}

/** Placeholders are copied as they are: they mean nothing outside this computer. */
function withoutSecrets(text: string, state: EditorState, spans: readonly SecretSpan[]): string {
  // The filter gets no positions for the copied text, so secrets are found by their value,
  // wherever they occur in it. Longer ones go first: with `abc` and `abcdef`, replacing `abc`
  // first would leave `def` readable.
  return spans
    .filter(({ kind }) => kind !== "placeholder")
    .map(({ from, to }) => state.sliceDoc(from, to))
    .sort((a, b) => b.length - a.length)
    .reduce((kept, secret) => kept.replaceAll(secret, REDACTED), text);
}

class SecretChip extends WidgetType {
  private readonly span: SecretSpan;

  constructor(span: SecretSpan) {
    super();
    this.span = span;
  }

  override eq({ span }: SecretChip): boolean {
    return span.label === this.span.label && span.kind === this.span.kind;
  }

  /**
   * Widgets ignore events by default; this lets the editor handle a click on a chip like one on
   * text.
   */
  override ignoreEvent(): boolean {
    return false;
  }

  override toDOM(): HTMLElement {
    const { kind, label } = this.span;
    const title =
      kind === "placeholder"
        ? `${label}: a secret Torvel keeps in the local vault. The real value is restored only when shipping to Creator.`
        : `Secret (${kind.replaceAll("_", " ")}) masked: ${label}. It is never sent to a model.`;
    return widgetElement(
      "span",
      { class: "tvx-secret", title, attrs: { role: "img", "aria-label": "masked secret" } },
      widgetIcon(10, "M6 11h12v9H6z", "M8.5 11V8a3.5 3.5 0 0 1 7 0v3"),
      widgetElement("span", { text: "secret" }),
    );
  }
}

class SecretMarker extends GutterMarker {
  private readonly title: string;

  constructor(title: string) {
    super();
    this.title = title;
  }

  /**
   * Equal titles mean equal elements, so the gutter need not redraw the marker.
   */
  override eq({ title }: SecretMarker): boolean {
    return title === this.title;
  }

  override toDOM(): HTMLElement {
    return widgetElement("span", { class: "tvx-secret-mark", title: this.title });
  }
}

function secretGutter(spansOf: (state: EditorState) => readonly SecretSpan[]): Extension {
  return gutter({
    class: "tvx-secret-gutter",
    markers({ state }) {
      // One marker for each line, however many secrets begin there. A secret that runs over
      // several lines is marked on its first one.
      const byLine = Map.groupBy(spansOf(state), ({ from }) => state.doc.lineAt(from).from);
      const markers = Array.from(byLine, ([start, spans]) =>
        new SecretMarker(markerTitle(spans)).range(start),
      );
      // A range set has to be in order; `true` sorts the markers, so nothing here depends on the
      // order of the spans.
      return RangeSet.of(markers, true);
    },
  });
}

function markerTitle(spans: readonly SecretSpan[]): string {
  // The first span of the line chooses the text. Groups are never empty, so `?.` only satisfies
  // the type.
  if (spans[0]?.kind !== "placeholder") {
    return "Secret found in the live code: masked here, redacted before any model sees it.";
  }
  const labels = spans.map(({ label }) => label).join(", ");
  return `Secret placeholder ${labels}: the value from Creator stays in the vault and is restored only when shipping.`;
}
