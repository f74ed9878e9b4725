/** Folds the blocks of a Deluge script: pairs of braces or square brackets that span lines. */
import { foldService } from "@codemirror/language";
import { StateEffect, StateField, type Extension, type Text } from "@codemirror/state";
import { ViewPlugin, type ViewUpdate } from "@codemirror/view";
import { tokenizeDeluge } from "@torvel/creator-core/deluge/tokenizer";

interface Block {
  /** Just after the opening bracket. */
  from: number;
  /** Just before the closing one. */
  to: number;
}

const blocksByText = new WeakMap<Text, Map<number, Block>>();

/** By the line of the opening bracket. */
function blocksOf(text: Text): Map<number, Block> {
  let blocks = blocksByText.get(text);
  if (!blocks) {
    blocks = findBlocks(text.toString());
    blocksByText.set(text, blocks);
  }
  return blocks;
}

function findBlocks(code: string): Map<number, Block> {
  const blocks = new Map<number, Block>();
  const open: { line: number; from: number }[] = [];
  for (const { type, value, line, start, end } of tokenizeDeluge(code)) {
    if (type !== "punctuation") continue;
    if (value === "{" || value === "[") open.push({ line, from: end });
    else if (value === "}" || value === "]") {
      const opening = open.pop();
      if (!opening || opening.line === line) continue;
      // Of several blocks that open on one line the outermost folds; it closes last.
      blocks.set(opening.line, { from: opening.from, to: start });
    }
  }
  return blocks;
}

/** Creator writes braces on lines of their own: such a block folds from the line above it. */
export function foldOf(text: Text, line: number): Block | null {
  const blocks = blocksOf(text);
  const content = (number: number) =>
    number >= 1 && number <= text.lines ? text.line(number).text.trim() : "";
  const isOpener = (number: number) => /^[{[]$/.test(content(number));
  const own = blocks.get(line);
  if (own) return isOpener(line) && content(line - 1) !== "" ? null : own;
  const below = blocks.get(line + 1);
  if (!below || !isOpener(line + 1) || content(line) === "") return null;
  return { from: text.line(line).to, to: below.to };
}

const LOOK_AFTER_MS = 100;
const lookForBlocks = StateEffect.define<null>();
const isLookEffect = (effect: StateEffect<unknown>) => effect.is(lookForBlocks);

/** A long script is shown before its blocks are looked for. */
const maySearch = StateField.define<boolean>({
  create: () => false,
  update: (value, { effects }) => value || effects.some(isLookEffect),
});
const searchSoon = ViewPlugin.define((view) => {
  const look = () => view.dispatch({ effects: lookForBlocks.of(null) });
  const timer = setTimeout(look, LOOK_AFTER_MS);
  return { destroy: () => clearTimeout(timer) };
});

export function blocksWereFound({ transactions }: ViewUpdate): boolean {
  return transactions.some(({ effects }) => effects.some(isLookEffect));
}

export const delugeFolding: Extension = [
  maySearch,
  searchSoon,
  foldService.of((state, lineStart) =>
    state.field(maySearch) ? foldOf(state.doc, state.doc.lineAt(lineStart).number) : null,
  ),
];
