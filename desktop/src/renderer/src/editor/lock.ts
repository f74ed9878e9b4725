/** Keeps an editor's text as it is, while its host may still replace it. */
import {
  EditorState,
  StateEffect,
  StateField,
  type Extension,
  type Transaction,
} from "@codemirror/state";

export const setLocked = StateEffect.define<boolean>();

const locked = StateField.define<boolean>({
  create: () => true,
  update: (value, { effects }) => {
    for (const effect of effects) if (effect.is(setLocked)) return effect.value;
    return value;
  },
  provide: (field) => EditorState.readOnly.from(field),
});

/** The editor begins locked. `allow` says which changes of the text pass all the same. */
export function editorLockExtension(allow: (transaction: Transaction) => boolean): Extension {
  return [
    locked,
    EditorState.transactionFilter.of((transaction) =>
      transaction.docChanged && transaction.startState.field(locked) && !allow(transaction)
        ? []
        : transaction,
    ),
  ];
}
