/**
 * Shows the linter's findings in the code: a line under each, a dot beside its line, and on request
 * the message below it. The host brings the findings; after an edit the earlier ones stay, moved with
 * the text and without their fixes, until it brings fresh ones.
 */
import {
  RangeSet,
  StateEffect,
  StateField,
  type ChangeDesc,
  type Extension,
  type Range,
  type Text,
} from "@codemirror/state";
import {
  Decoration,
  EditorView,
  gutter,
  GutterMarker,
  WidgetType,
  type DecorationSet,
} from "@codemirror/view";
import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { severityRank } from "@torvel/creator-core/deluge/lint/severity";
import { widgetElement, widgetIcon } from "./widgets.ts";

/**
 * Offsets into the document, with `to` exclusive. `line` is the line of `from` and has to be
 * renewed whenever the range moves, since bands and dots are placed by it.
 */
export interface LintRange {
  from: number;
  to: number;
  /** Counted from 1. */
  line: number;
  diagnostic: LintDiagnostic;
}

export interface LintOptions {
  /** Messages below the lines. */
  inline: boolean;
  editable: boolean;
}

/**
 * `decorations` follows from the other fields, so a changed state has to pass through
 * `withDecorations` again.
 */
interface LintState extends LintOptions {
  ranges: readonly LintRange[];
  /** The text has changed since it was linted. */
  stale: boolean;
  decorations: DecorationSet;
}

export interface ShownDiagnostics extends LintOptions {
  diagnostics: readonly LintDiagnostic[];
}

/**
 * Replaces all findings at once. Their lines and columns are read against the text as it is after
 * the transaction that carries the effect.
 */
export const setDiagnostics = StateEffect.define<ShownDiagnostics>();

const WORD = /^[\w.$]+/;

/** Where a finding lies in the text; null when the text has no such line. */
export function lintRange(text: Text, diagnostic: LintDiagnostic): LintRange | null {
  const { line, column, endLine, endColumn } = diagnostic;
  if (line < 1 || line > text.lines) return null;
  const { from: lineStart, to: lineEnd, text: content } = text.line(line);
  // Columns count from 1: on a line that starts at offset 40, column 5 gives 44. A column below 1
  // or past the end is pulled back onto the line.
  const from = Math.min(lineStart + Math.max(column, 1) - 1, lineEnd);
  let to = from;
  if (endLine >= line && endLine <= text.lines) {
    const last = text.line(endLine);
    // `endColumn` is the column just after the finding: 9 on that same line gives an exclusive end
    // of 48. Zero stands for the end of the line.
    to = Math.min(last.from + (endColumn || last.length + 1) - 1, last.to);
  }
  // Without a usable end the finding takes the word at its start: "foo.bar(1)" gives the seven
  // characters of "foo.bar". Where no word begins, it takes the rest of the line without trailing
  // blanks.
  if (to <= from) {
    const rest = content.slice(from - lineStart);
    const length = WORD.exec(rest)?.[0].length ?? rest.trimEnd().length;
    to = Math.min(from + Math.max(length, 1), lineEnd);
  }
  // A finding at the end of a line still shows, on whatever character there is.
  if (to > from) return { from, to, line, diagnostic };
  // On an empty line this takes the line break after it. At the very end of a text of 50
  // characters it steps back to 49 to 50. An empty text leaves a range of no length, which gets no
  // mark.
  to = Math.min(from + 1, text.length);
  return { from: Math.max(to - 1, 0), to, line, diagnostic };
}

function moved(ranges: readonly LintRange[], changes: ChangeDesc, text: Text): LintRange[] {
  return ranges.flatMap((range) => {
    // The start leans left and the end leans right, so text typed at either edge joins the range:
    // two characters inserted at 15 turn 10 to 15 into 10 to 17. A range whose text is deleted
    // entirely collapses and is dropped.
    const from = changes.mapPos(range.from, -1);
    const to = changes.mapPos(range.to, 1);
    return from < to ? [{ ...range, from, to, line: text.lineAt(from).number }] : [];
  });
}

function withDecorations(state: Omit<LintState, "decorations">, text: Text): LintState {
  // CodeMirror refuses mark decorations of no length, hence the filter. Such a finding can still
  // have a band and a dot.
  const found: Range<Decoration>[] = state.ranges
    .filter(({ from, to }) => from < to)
    .map(({ from, to, diagnostic }) =>
      Decoration.mark({
        class: `tvx-lint-mark tvx-lint-${diagnostic.severity}`,
        attributes: { title: tooltipOf(diagnostic) },
      }).range(from, to),
    );
  if (state.inline) {
    // A fix carries offsets into the text that was linted, so it is no longer offered once that
    // text has changed.
    const mayFix = state.editable && !state.stale;
    for (const [line, ranges] of byLine(state.ranges)) {
      const widget = new LintBands(
        ranges.map((range) => range.diagnostic),
        mayFix,
      );
      found.push(Decoration.widget({ widget, block: true, side: 1 }).range(text.line(line).to));
    }
  }
  // Marks come in the order of the findings and bands after them, so the set has to be sorted by
  // position; CodeMirror rejects unsorted ranges.
  return { ...state, decorations: Decoration.set(found, true) };
}

/** The most severe finding of each line first. */
function byLine(ranges: readonly LintRange[]): Map<number, LintRange[]> {
  // The sort is stable, so findings of equal severity keep their order. The map's lines come out
  // by severity too, not from top to bottom, which is why callers sort what they build from it.
  const ranked = ranges.toSorted(
    (a, b) => severityRank(b.diagnostic.severity) - severityRank(a.diagnostic.severity),
  );
  return Map.groupBy(ranked, ({ line }) => line);
}

const lintField = StateField.define<LintState>({
  create: () => ({
    ranges: [],
    inline: false,
    editable: false,
    stale: false,
    decorations: Decoration.none,
  }),
  update(state, transaction) {
    const text = transaction.newDoc;
    // Fresh findings win over moving the old ones, even when the same transaction also changes the
    // text.
    for (const effect of transaction.effects) {
      if (!effect.is(setDiagnostics)) continue;
      return lintState(effect.value, text);
    }
    // Returning the same object spares rebuilding the decorations on mere selection changes and
    // scrolling.
    if (!transaction.docChanged || state.ranges.length === 0) return state;
    const ranges = moved(state.ranges, transaction.changes, text);
    return withDecorations({ ...state, ranges, stale: true }, text);
  },
  provide: (field) => EditorView.decorations.from(field, ({ decorations }) => decorations),
});

function lintState({ diagnostics, ...options }: ShownDiagnostics, text: Text): LintState {
  // A finding whose line the text does not have gives null and is left out.
  const ranges = diagnostics.flatMap((diagnostic) => lintRange(text, diagnostic) ?? []);
  return withDecorations({ ...options, ranges, stale: false }, text);
}

function tooltipOf({ ruleId, message }: LintDiagnostic): string {
  return `${ruleId}: ${message.replaceAll("`", "")}`;
}

class LintBands extends WidgetType {
  private readonly diagnostics: readonly LintDiagnostic[];
  private readonly mayFix: boolean;

  constructor(diagnostics: readonly LintDiagnostic[], mayFix: boolean) {
    super();
    this.diagnostics = diagnostics;
    this.mayFix = mayFix;
  }

  /**
   * Compares findings by identity, which holds across edits because `moved` carries the same
   * objects along. CodeMirror then keeps the drawn bands while the user types; only the first
   * edit, which turns `mayFix` off, redraws them.
   */
  override eq(other: LintBands): boolean {
    return (
      other.mayFix === this.mayFix &&
      other.diagnostics.length === this.diagnostics.length &&
      other.diagnostics.every((diagnostic, place) => diagnostic === this.diagnostics[place])
    );
  }

  /**
   * Pixels that CodeMirror reckons with until the bands are drawn and measured: three findings
   * count as 84.
   */
  override get estimatedHeight(): number {
    return this.diagnostics.length * 28;
  }

  override toDOM(view: EditorView): HTMLElement {
    const bands = this.diagnostics.map((diagnostic) => bandOf(diagnostic, this.mayFix, view));
    return widgetElement("div", { class: "tvx-lint-bands" }, ...bands);
  }
}

const ICON: Record<LintDiagnostic["severity"], string[]> = {
  error: ["M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18", "M12 8v4.5", "M12 16h.01"],
  warning: ["M12 4 2.8 19.5h18.4z", "M12 10v4", "M12 17h.01"],
  info: ["M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18", "M12 11.5V16", "M12 8h.01"],
};

function bandOf(diagnostic: LintDiagnostic, mayFix: boolean, view: EditorView): HTMLElement {
  const { ruleId, severity, message, fix } = diagnostic;
  // Pieces at odd places stood between backticks: "Use `info` here" gives "Use ", "info" and "
  // here", and the middle one becomes code. A message that opens with a backtick yields an empty
  // first piece, so the count still fits.
  const text = message
    .split("`")
    .map((piece, place) => widgetElement(place % 2 ? "code" : "span", { text: piece }));
  const apply = () => {
    const edits = fix?.edits.toSorted((a, b) => a.start - b.start) ?? [];
    // All edits go in one transaction, whose offsets all refer to the text before it, so one edit
    // does not shift the next. The change also marks the findings stale, which takes away the
    // other Fix buttons until fresh findings arrive.
    view.dispatch({
      changes: edits.map(({ start, end, text: insert }) => ({ from: start, to: end, insert })),
      userEvent: "input.lintfix",
    });
  };
  return widgetElement(
    "div",
    { class: `tvx-lint-band tvx-lint-${severity}` },
    widgetIcon(13, ...ICON[severity]),
    widgetElement("b", { text: ruleId }),
    widgetElement("p", {}, ...text),
    widgetElement("span", { class: "tvx-lint-source", text: "deluge-lint" }),
    fix &&
      mayFix &&
      widgetElement("button", {
        class: "tvx-lint-fix",
        text: "Fix",
        title: fix.title.replaceAll("`", ""),
        on: { click: apply },
      }),
  );
}

class LintDot extends GutterMarker {
  readonly diagnostic: LintDiagnostic;

  constructor(diagnostic: LintDiagnostic) {
    super();
    this.diagnostic = diagnostic;
  }

  override eq(other: LintDot): boolean {
    return other.diagnostic === this.diagnostic;
  }

  override toDOM(): HTMLElement {
    return widgetElement("span", {
      class: `tvx-lint-dot tvx-lint-${this.diagnostic.severity}`,
      title: tooltipOf(this.diagnostic),
    });
  }
}

const lintGutter = gutter({
  class: "tvx-lint-gutter",
  markers(view) {
    const { ranges } = view.state.field(lintField);
    // Each line gets one dot, for the first and so most severe of its findings.
    const dots = [...byLine(ranges)].flatMap(([line, [worst]]) =>
      worst ? [new LintDot(worst.diagnostic).range(view.state.doc.line(line).from)] : [],
    );
    return RangeSet.of(dots, true);
  },
});

/** The editor begins with these findings; `setDiagnostics` brings others. */
export function lintMarks(shown: ShownDiagnostics): Extension {
  // Computing the first state from the document itself means the findings are there from the first
  // drawing, with no transaction needed.
  return [lintField.init(({ doc }) => lintState(shown, doc)), lintGutter];
}
