/** Shows the code of one component, to be read. */
import { defaultKeymap } from "@codemirror/commands";
import { codeFolding, foldGutter, foldKeymap } from "@codemirror/language";
import { EditorState, type Extension } from "@codemirror/state";
import {
  drawSelection,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  keymap,
  lineNumbers,
} from "@codemirror/view";
import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { useEffect, useEffectEvent, useRef, type ReactNode } from "react";
import { findPanel } from "./find-panel.ts";
import { blocksWereFound, delugeFolding } from "./folding.ts";
import { delugeHighlighting } from "./highlight.ts";
import { lintMarks, setDiagnostics } from "./lint-marks.ts";
import { editorLockExtension } from "./lock.ts";
import { keepPlace, placeIn } from "./reading-places.ts";
import { revealedLine, revealLine } from "./reveal-line.ts";
import { secretChips } from "./secret-chips.ts";
import type { SecretSpan } from "./secret-spans.ts";
import { selectedTextMarks } from "./selected-text.ts";
import { widgetElement, widgetIcon } from "./widgets.ts";
import "./editor.css";

export interface ComponentEditorProps {
  code: string;
  /** The accessible name of the text. */
  label: string;
  /** Names the text among all that the window shows; another one mounts a new editor. */
  version: string;
  /** `text` for what is not Deluge, such as a page's layout. */
  language?: "deluge" | "text";
  lint?: readonly LintDiagnostic[];
  /** Shows the findings' messages below their lines. */
  inline?: boolean;
  secrets?: readonly SecretSpan[];
  /** Brings this line into view; each request is a new record. */
  reveal?: { line: number } | null;
  /** Shown above the code. */
  notice?: ReactNode;
}

/**
 * These defaults live outside the component so that they stay the same array on every render. A
 * literal `[]` as default would be a new one each time, and the effect that compares findings by
 * identity would send them to the editor again and again.
 */
const NO_FINDINGS: readonly LintDiagnostic[] = [];
const NO_SECRETS: readonly SecretSpan[] = [];

/**
 * The part of the setup that depends on no prop, so all editors share it. `foldingChanged` is
 * needed because the transaction that lets the folding search begin changes no text: without it
 * the gutter would not know to draw its fold markers then.
 */
const READING: Extension = [
  lineNumbers(),
  codeFolding({ placeholderDOM: foldPlaceholder }),
  foldGutter({ markerDOM: foldMarker, foldingChanged: blocksWereFound }),
  drawSelection(),
  selectedTextMarks,
  highlightActiveLine(),
  highlightActiveLineGutter(),
  revealedLine,
  findPanel,
  keymap.of([...foldKeymap, ...defaultKeymap]),
  EditorState.tabSize.of(4),
  editorLockExtension(() => false),
];

/** A request counts once: who comes back to the text later goes on where they were. */
const revealed = new WeakSet<object>();

/**
 * React runs the three effects in the order they are written, and that order matters: the first
 * puts the editor into `shown`, the other two send findings and the line to reveal to it. Only
 * another `version` or `code` builds a new editor.
 */
export function ComponentEditor({
  code,
  label,
  version,
  language = "deluge",
  lint = NO_FINDINGS,
  inline = false,
  secrets = NO_SECRETS,
  reveal = null,
  notice,
}: ComponentEditorProps) {
  const host = useRef<HTMLDivElement>(null);
  const shown = useRef<EditorView | null>(null);
  /** The findings that the editor has. */
  const told = useRef({ lint, inline });

  // As an effect event this reads the latest props without making them dependencies. A change of
  // `label`, `language` or `secrets` alone therefore rebuilds nothing; the editor takes them up
  // when the next one opens.
  const open = useEffectEvent((parent: HTMLElement) => {
    const place = placeIn(version, code);
    // The new editor gets these findings through `lintMarks`, so they are noted as told. The
    // findings effect, which runs right after, then has nothing to send.
    told.current = { lint, inline };
    const extensions = [
      secretChips({ spans: secrets }),
      lintMarks({ diagnostics: lint, inline, editable: false }),
      READING,
      language === "deluge" ? [delugeHighlighting, delugeFolding] : [],
      EditorView.contentAttributes.of({ "aria-label": label }),
    ];
    return new EditorView({
      parent,
      state: EditorState.create({
        doc: code,
        extensions,
        ...(place && { selection: place.selection }),
      }),
      ...(place && { scrollTo: place.scrollTo }),
    });
  });

  useEffect(() => {
    if (!host.current) return undefined;
    const view = open(host.current);
    shown.current = view;
    return () => {
      // The place has to be read before `destroy`, while the view still stands. `version` is the
      // one this editor was opened with, so the place is kept under the text being left, not the
      // one coming.
      keepPlace(version, view);
      view.destroy();
      shown.current = null;
    };
  }, [version, code]);

  useEffect(() => {
    if (told.current.lint === lint && told.current.inline === inline) return;
    told.current = { lint, inline };
    shown.current?.dispatch({
      effects: setDiagnostics.of({ diagnostics: lint, inline, editable: false }),
    });
  }, [version, code, lint, inline]);

  useEffect(() => {
    if (!reveal || !shown.current || revealed.has(reveal)) return;
    revealed.add(reveal);
    revealLine(shown.current, reveal.line);
  }, [version, code, reveal]);

  return (
    <div className="tvx-editor" data-language={language}>
      {notice}
      <div ref={host} className="tvx-editor-host" data-testid="code" />
    </div>
  );
}

/**
 * The icon is the same in both states; `data-state` and the title tell them apart.
 */
function foldMarker(open: boolean): HTMLElement {
  return widgetElement(
    "span",
    {
      class: "tvx-fold",
      title: open ? "Fold" : "Unfold",
      attrs: { "data-state": open ? "open" : "closed" },
    },
    widgetIcon(12, "m9 6 6 6-6 6"),
  );
}

function foldPlaceholder(_view: EditorView, unfold: (event: Event) => void): HTMLElement {
  return widgetElement("button", {
    class: "tvx-folded",
    text: "…",
    title: "Unfold",
    attrs: { type: "button", "aria-label": "Folded code: unfold" },
    on: { click: unfold },
  });
}
