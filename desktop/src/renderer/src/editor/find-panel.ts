/** The bar that finds text within the shown code: Mod+F, then Enter and Shift+Enter. */
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  search,
  SearchQuery,
  searchKeymap,
  setSearchQuery,
} from "@codemirror/search";
import type { EditorState, Extension, TransactionSpec } from "@codemirror/state";
import {
  keymap,
  runScopeHandlers,
  type EditorView,
  type Panel,
  type ViewUpdate,
} from "@codemirror/view";
import { widgetElement, widgetIcon } from "./widgets.ts";

/** Counting further would hold typing up, and nobody needs the number. */
const MOST_COUNTED = 999;

/**
 * `searchKeymap` does double duty: its bindings open the panel from the text, and those scoped to
 * `search-panel` are run by the panel's own key handler.
 */
export const findPanel: Extension = [
  search({ top: true, createPanel: createFindPanel }),
  keymap.of(searchKeymap),
];

/**
 * The query lives in the editor's state and the controls mirror it. A change in a control goes
 * through `commit` into a transaction, which comes back through `update` and refreshes the count.
 */
function createFindPanel(view: EditorView): Panel {
  const query = getSearchQuery(view.state);
  const input = widgetElement("input", {
    class: "tvx-find-input",
    attrs: {
      "aria-label": "Find in this code",
      placeholder: "Find",
      "main-field": "true",
      spellcheck: "false",
      value: query.search,
    },
    on: { input: () => commit() },
  });
  const matchCase = toggle("Aa", "Match case", query.caseSensitive);
  const regexp = toggle(".*", "Regular expression", query.regexp);
  const count = widgetElement("span", { class: "tvx-find-count", attrs: { role: "status" } });

  // Being a function declaration, this can be called above its place. The click handler uses
  // `isOn`, which is set only further down, but no click can come before the panel is built.
  function toggle(text: string, title: string, on: boolean): HTMLButtonElement {
    const button = widgetElement("button", {
      class: "kit-toggle",
      text,
      title,
      attrs: { type: "button", "aria-label": title, "aria-pressed": String(on) },
      on: {
        // `aria-pressed` is the only record of whether the option is on, so it must be switched
        // before `commit` reads it.
        click: () => {
          button.setAttribute("aria-pressed", String(!isOn(button)));
          commit();
        },
      },
    });
    return button;
  }
  const isOn = (button: HTMLElement) => button.getAttribute("aria-pressed") === "true";

  function commit(): void {
    // `literal` keeps a typed `\n` as a backslash and an n in a plain search, where CodeMirror
    // would otherwise look for a line break.
    const next = new SearchQuery({
      search: input.value,
      caseSensitive: isOn(matchCase),
      regexp: isOn(regexp),
      literal: true,
    });
    if (next.eq(getSearchQuery(view.state))) return;
    // In one step, since the matches are counted after each.
    view.dispatch({ effects: setSearchQuery.of(next), ...selectionOfMatch(view.state, next) });
  }

  function showCount(): void {
    const asked = getSearchQuery(view.state);
    // CodeMirror counts an empty query as not valid, so this check has to come first, or an empty
    // field would be reported as a bad expression.
    if (asked.search === "") return void (count.textContent = "");
    if (!asked.valid) return void (count.textContent = "Not a valid expression");
    const { from, to } = view.state.selection.main;
    const matches = asked.getCursor(view.state);
    let total = 0;
    let current = 0;
    // The loop runs one past the limit to tell 999 matches, shown as "999", from more, shown as
    // "999+". `current` is set only when the selection covers a match exactly: the third of twelve
    // gives "3 of 12", a bare caret gives "12".
    for (let next = matches.next(); !next.done && total <= MOST_COUNTED; next = matches.next()) {
      total++;
      if (next.value.from === from && next.value.to === to) current = total;
    }
    const all = total > MOST_COUNTED ? `${MOST_COUNTED}+` : String(total);
    count.textContent = total === 0 ? "No results" : current ? `${current} of ${all}` : all;
  }

  const button = (title: string, path: string, run: (view: EditorView) => unknown) =>
    widgetElement(
      "button",
      {
        class: "kit-toggle",
        title,
        attrs: { type: "button", "aria-label": title },
        on: { click: () => void run(view) },
      },
      widgetIcon(14, path),
    );
  const dom = widgetElement(
    "div",
    {
      class: "tvx-find",
      attrs: { role: "search" },
      on: {
        keydown(event) {
          // The panel's shortcuts, such as Escape, go first. Enter steps through matches only from
          // the input; on a button it keeps its usual meaning and presses it.
          if (runScopeHandlers(view, event, "search-panel")) event.preventDefault();
          else if (event.key === "Enter" && event.target === input) {
            event.preventDefault();
            (event.shiftKey ? findPrevious : findNext)(view);
          }
        },
      },
    },
    input,
    count,
    matchCase,
    regexp,
    button("Previous match (Shift+Enter)", "m6 15 6-6 6 6", findPrevious),
    button("Next match (Enter)", "m6 9 6 6 6-6", findNext),
    button("Close (Escape)", "M6 6l12 12M18 6 6 18", closeSearchPanel),
  );
  return {
    dom,
    top: true,
    // Selecting the old text lets typing replace it. The count is filled in here because no update
    // has reached the new panel yet.
    mount() {
      input.select();
      showCount();
    },
    update({ transactions, selectionSet, docChanged }: ViewUpdate) {
      const newQuery = transactions
        .flatMap(({ effects }) => effects)
        .find((effect) => effect.is(setSearchQuery));
      // A query typed here already equals the input; one set from elsewhere, such as from the
      // selected text, is copied in.
      if (newQuery && newQuery.value.search !== input.value) input.value = newQuery.value.search;
      if (newQuery || selectionSet || docChanged) showCount();
    },
  };
}

/** The first match from the caret on: a longer text still finds the place that a shorter one did. */
function selectionOfMatch(state: EditorState, query: SearchQuery): TransactionSpec {
  if (!query.valid) return {};
  const { from } = state.selection.main;
  // The search begins at the start of the selection, not its end. With "fo" selected at 10 to 12,
  // typing another "o" looks from 10 again and can select 10 to 13. Without a match further on, it
  // starts over from the top.
  let match = query.getCursor(state, from).next();
  if (match.done) match = query.getCursor(state).next();
  if (match.done) return {};
  return {
    selection: { anchor: match.value.from, head: match.value.to },
    scrollIntoView: true,
    userEvent: "select.search",
  };
}
