/*
 * Searches components and commands and lets the keyboard or pointer run a row. The text lives in
 * `paletteStore`; `readQuery` turns it into a query that every source answers with rows, which are
 * then grouped and drawn. The same list and field also serve a second level, the actions of one
 * row, with a filter of its own. Selection is kept by row id across both levels. Keys reach
 * `onKeyDown` here before the frame's own handling, and whatever is prevented here the frame
 * leaves alone.
 */
import { useEffect, useId, useRef, useState, type KeyboardEvent, type ReactNode } from "react";
import { highlightWords } from "../explorer/search-text.ts";
import { MarkedText } from "../explorer/marked-text.tsx";
import { wordsOf } from "../explorer/tree-model.ts";
import { Button, Kbd } from "../kit/button.tsx";
import { Spinner } from "../kit/progress.tsx";
import { formatChord, isMacWindow } from "../navigation/chords.ts";
import { useShortcutOf } from "../navigation/shortcuts.ts";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import { useWorkspaceStatus } from "../state/workspace-status.ts";
import { paletteEmptyText } from "./empty-text.ts";
import { PaletteFrame } from "./palette-frame.tsx";
import { PALETTE_PLACEHOLDER } from "./palette-shell.tsx";
import { titleScore } from "./ranking.ts";
import { PALETTE_SOURCES, type PaletteRow } from "./row.ts";
import { paletteStore, readQuery, type PaletteMode } from "./store.ts";

const PLACEHOLDER: Record<PaletteMode, string> = {
  all: PALETTE_PLACEHOLDER,
  components: "Search components",
  commands: "Search commands",
};

export function CommandPalette() {
  const workspaceId = useActiveWorkspaceId();
  const text = paletteStore((palette) => palette.text);
  const forcedMode = paletteStore((palette) => palette.forcedMode);
  const query = readQuery(text, forcedMode);
  // The gathered list never changes, so its hooks run in one order.
  // oxlint-disable-next-line react/rules-of-hooks
  const sources = PALETTE_SOURCES.map((source) => source.useRows(query, workspaceId));
  // One slow source is enough to count as loading, since its rows could still change which one is
  // first.
  const loading = sources.some((source) => source.loading);
  const failed = sources.find((source) => source.error);
  const found = inGroups(
    sources.flatMap((source) => source.rows),
    query.text,
  );

  // Holds the row itself and not its id, so its actions stay up even if newer results no longer
  // contain it.
  const [actionsOf, setActionsOf] = useState<PaletteRow | null>(null);
  // Kept apart from the store's text, which is therefore still there on the way back.
  const [filter, setFilter] = useState("");
  const words = wordsOf(actionsOf ? filter : query.text);
  const rows = actionsOf ? actionRows(actionsOf, words) : found;

  const selection = useSelection(rows);
  const { selected } = selection;
  const listId = useId();
  // Actions are at hand without a search, so they never count as loading.
  const waiting = useWaitingEnter(loading && !actionsOf, () => run(selected));

  function run(row: PaletteRow | undefined): void {
    if (!row) return;
    // Closing comes first: a row that opens the palette anew would otherwise have it shut again at
    // once.
    paletteStore.getState().close();
    row.run();
  }
  function leaveActions(): void {
    setActionsOf(null);
    setFilter("");
    // `actionsOf` is still the row of this render here, although the state was just set to null;
    // so the selection returns to where the actions were opened.
    selection.select(actionsOf?.id ?? null);
  }
  // New text makes the old choice void: the first row is meant again, and an Enter given for the
  // earlier text must not run a row of this one.
  function type(next: string): void {
    selection.select(null);
    waiting.forget();
    if (actionsOf) setFilter(next);
    else paletteStore.setState({ text: next });
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const mod = isMacWindow() ? event.metaKey : event.ctrlKey;
    // Null when the key comes from something other than a field, such as the retry button, whose
    // Enter must go on pressing it.
    const typed = event.target instanceof HTMLInputElement ? event.target.value : null;
    // During a composition Enter and the arrows belong to the input method.
    if (event.nativeEvent.isComposing) return;
    // The same chord opens the actions and leaves them. It is stopped so that it doesn't travel on
    // to the window's key handler.
    if (mod && event.key.toLowerCase() === "k") {
      event.preventDefault();
      event.stopPropagation();
      if (actionsOf) leaveActions();
      else if (selected?.actions) {
        setActionsOf(selected);
        // The result's id isn't among the actions, so the choice is cleared and their first row is
        // meant.
        selection.select(null);
      }
    } else if (event.key === "Enter" && typed !== null) {
      event.preventDefault();
      // The list may still be that of an older text: the row that is meant comes with the answer.
      if (loading && !actionsOf && !selection.moved) waiting.enter();
      else run(selected);
    } else if (event.key === "Escape" && actionsOf) {
      // The frame closes the palette on an Escape that isn't prevented; this one only goes back a
      // level.
      event.preventDefault();
      leaveActions();
    } else if (event.key === "Backspace" && typed === "") {
      // In an empty field Backspace goes back one step: first out of the actions, then out of a
      // forced mode. With neither, the key is left to the field.
      if (actionsOf) leaveActions();
      else if (forcedMode) paletteStore.getState().reset();
      else return;
      event.preventDefault();
    } else if (selection.move(event.key, event.target)) event.preventDefault();
  };

  return (
    <PaletteFrame
      text={actionsOf ? filter : text}
      onText={type}
      placeholder={actionsOf ? "Search actions" : PLACEHOLDER[forcedMode ?? "all"]}
      onKeyDown={onKeyDown}
      trailing={loading && <Spinner tone="neutral" />}
      leading={actionsOf && <span className="palette-scope cut code">{actionsOf.text}</span>}
      input={{
        role: "combobox",
        "aria-expanded": true,
        "aria-autocomplete": "list",
        "aria-controls": listId,
        "aria-activedescendant": selected && optionId(listId, selected),
      }}
    >
      <div className="palette-list" role="listbox" id={listId} aria-label="Results">
        {rows.map((row, place) => (
          <Row
            key={row.id}
            id={optionId(listId, row)}
            row={row}
            heading={row.group === rows[place - 1]?.group ? null : row.group}
            words={words}
            selected={row === selected}
            scrolls={selection.moved}
            onPoint={() => selection.select(row.id)}
            onPick={() => run(row)}
          />
        ))}
        {failed?.error ? (
          <div className="palette-message" role="alert">
            <p>Couldn’t search the components. {failed.error}</p>
            <Button size="sm" onClick={failed.retry}>
              Try again
            </Button>
          </div>
        ) : (
          rows.length === 0 && (
            <EmptyLine
              inActions={actionsOf !== null}
              query={query}
              searching={loading}
              hasWorkspace={workspaceId !== null}
            />
          )
        )}
      </div>
      <Footer selected={selected} inActions={actionsOf !== null} />
    </PaletteFrame>
  );
}

/**
 * The list's own id in front keeps the ids unique in the page. The field's `aria-activedescendant`
 * and the row must both use this, or the selected row isn't announced.
 */
const optionId = (listId: string, row: PaletteRow) => `${listId}${row.id}`;

/**
 * Shorter texts begin too many names to tell that a command is meant.
 */
const LONG_ENOUGH = 3;

/**
 * Rows of one heading stand together, in the order in which the headings first appear. Whoever types the
 * beginning of a command's name means the command.
 */
function inGroups(rows: readonly PaletteRow[], text: string): PaletteRow[] {
  const groups = [...Map.groupBy(rows, ({ group }) => group).values()];
  // Only the group's first row is looked at. With "ope", a command group led by "Open settings"
  // moves ahead of the components; with "op" it stays where it was.
  const named = (group: PaletteRow[]) =>
    text.length >= LONG_ENOUGH &&
    group[0]?.kind === "command" &&
    group[0].text.toLowerCase().startsWith(text.toLowerCase());
  // Both filters keep the order, so only the named groups change their place.
  return [...groups.filter(named), ...groups.filter((group) => !named(group))].flat();
}

/**
 * Turns a row's actions into rows, so that the list, the selection and Enter work on them
 * unchanged. Without words every action stays; otherwise only those whose title scores above 0.
 */
function actionRows(row: PaletteRow, words: readonly string[]): PaletteRow[] {
  return (row.actions ?? [])
    .filter(({ title }) => words.length === 0 || titleScore(title, words) > 0)
    .map(({ id, title, icon, hint, run }) => ({
      id: `a:${id}`,
      group: `Actions for ${row.text}`,
      kind: "suggestion",
      text: title,
      tile: icon,
      hint,
      run,
    }));
}

/**
 * Rows that PageUp and PageDown pass over.
 */
const PAGE = 8;

/** Which row is meant. Until somebody moves it is the first, whatever arrives. */
function useSelection(rows: readonly PaletteRow[]) {
  // An id and not an index: when results arrive above the chosen row, the selection moves along
  // with it.
  const [id, select] = useState<string | null>(null);
  const found = rows.findIndex((row) => row.id === id);
  // A chosen row that has vanished gives -1, which becomes 0, the first row.
  const at = Math.max(found, 0);

  // Tells whether the key is one of the list's, even if no row could be selected; the caller then
  // keeps the browser from acting on it.
  function move(key: string, target: EventTarget): boolean {
    const last = rows.length - 1;
    // In a text these keys move the caret.
    const inText = target instanceof HTMLInputElement && target.value !== "";
    // The arrows go round, the pages stop at the ends. In ten rows at index 5, PageDown gives
    // min(13, 9) = 9, and ArrowDown from there gives 0.
    const to: Partial<Record<string, number>> = {
      ArrowDown: at === last ? 0 : at + 1,
      ArrowUp: at === 0 ? last : at - 1,
      PageDown: Math.min(at + PAGE, last),
      PageUp: Math.max(at - PAGE, 0),
      ...(!inText && { Home: 0, End: last }),
    };
    // Other keys look up index -1, and an empty list has no row at any index; both leave the
    // selection as it is.
    const row = rows[to[key] ?? -1];
    if (row) select(row.id);
    return key in to;
  }
  return {
    selected: rows[at],
    /** Somebody chose this row; it isn't just the first. */
    moved: found >= 0,
    select,
    move,
  };
}

/** Enter before the answer is there: it counts for the first row of the answer. */
function useWaitingEnter(loading: boolean, run: () => void) {
  // A ref is enough, as nothing drawn depends on it.
  const entered = useRef(false);
  // Without a dependency list this runs after each render. The first one that is no longer loading
  // thus runs its own `run`, which knows the row selected in the new answer.
  useEffect(() => {
    if (!entered.current || loading) return;
    // Cleared before running, so one Enter counts once. An answer without rows uses it up as well.
    entered.current = false;
    run();
  });
  return {
    enter: () => void (entered.current = true),
    forget: () => void (entered.current = false),
  };
}

interface RowProps {
  id: string;
  row: PaletteRow;
  /**
   * Null when the row above has the same heading, so each heading is drawn once per group.
   */
  heading: string | null;
  words: readonly string[];
  selected: boolean;
  /**
   * False until a row was chosen, so arriving results don't scroll the list by themselves.
   */
  scrolls: boolean;
  onPoint: () => void;
  onPick: () => void;
}

function Row({ id, row, heading, words, selected, scrolls, onPoint, onPick }: RowProps) {
  const element = useRef<HTMLDivElement>(null);
  // "nearest" leaves a row that is fully in view where it is.
  useEffect(() => {
    if (selected && scrolls) element.current?.scrollIntoView({ block: "nearest" });
  }, [selected, scrolls]);
  return (
    <>
      {heading && (
        <div className="palette-heading" role="presentation">
          {heading}
        </div>
      )}
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events -- the search field has them */}
      <div
        ref={element}
        id={id}
        className="palette-row"
        role="option"
        aria-selected={selected}
        tabIndex={-1}
        data-testid="palette-row"
        data-kind={row.kind}
        // A row that scrolls under a resting pointer isn't pointed at.
        onPointerMove={(event) => !selected && (event.movementX || event.movementY) && onPoint()}
        onClick={onPick}
      >
        <span className="palette-tile">{row.tile}</span>
        <span className={row.mono ? "palette-row-text cut code" : "palette-row-text cut"}>
          <MarkedText pieces={highlightWords(row.text, words)} />
        </span>
        {row.subtitle && <span className="palette-row-subtitle cut">{row.subtitle}</span>}
        {row.meta && <span className="palette-row-meta numbers">{row.meta}</span>}
        {row.hint && <Kbd>{row.hint}</Kbd>}
      </div>
    </>
  );
}

interface EmptyLineProps {
  inActions: boolean;
  query: { mode: PaletteMode; text: string };
  searching: boolean;
  hasWorkspace: boolean;
}

function EmptyLine({ inActions, query, searching, hasWorkspace }: EmptyLineProps) {
  const searchKeys = useShortcutOf("ui.searchMirror") ?? "Mod+Shift+F";
  // The time from the stats goes first; the workspace's last sync fills in while they have none.
  const syncedAt = useWorkspaceStatus(
    ({ stats, workspace }) => stats?.syncedAt ?? workspace?.lastSync?.at,
  );
  return (
    <p className="palette-message" role="status">
      {paletteEmptyText({
        ...query,
        inActions,
        searching,
        hasWorkspace,
        searchKeys: formatChord(searchKeys, isMacWindow()),
        syncedAt,
      })}
    </p>
  );
}

function Footer({ selected, inActions }: { selected: PaletteRow | undefined; inActions: boolean }) {
  // Pairs of keys and what they do. The keys also serve as React keys, so no two pairs may share
  // them.
  const hints: [string, string][] = [];
  // Rows made from actions are of the kind "suggestion", so they read "Run".
  if (selected) hints.push(["Enter", selected.kind === "component" ? "Open" : "Run"]);
  // Among the actions, the way back takes the place of the hint that leads to them.
  if (inActions) hints.push(["Esc", "Back"]);
  else if (selected?.actions) hints.push(["Mod+K", "Actions"]);
  return (
    <footer className="palette-footer" aria-hidden>
      {hints.map(([keys, does]) => (
        <Hint key={keys} keys={keys}>
          {does}
        </Hint>
      ))}
    </footer>
  );
}

function Hint({ keys, children }: { keys: string; children: ReactNode }) {
  return (
    <span className="palette-hint">
      <Kbd>{keys}</Kbd>
      {children}
    </span>
  );
}
