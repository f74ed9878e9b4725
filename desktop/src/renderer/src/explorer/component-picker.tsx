/*
 * Searches the mirror for components while somebody types and hands the chosen one to its owner.
 * The typed text drives the query, whose results become the suggestions; the list is open only
 * while the field is in use and there are some. Arrow keys and the mouse move the same highlighted
 * position, and Enter or a click picks from it. The focus stays in the field throughout, so the
 * highlighted option is announced through `aria-activedescendant`.
 */
import { useId, useState, type KeyboardEvent, type Ref } from "react";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { SearchInput } from "../kit/layout.tsx";
import { useRpcQuery } from "../rpc/query.ts";

const LEAST_LENGTH = 2;
const MOST_SUGGESTIONS = 8;
/** Long enough for a click on a suggestion to land. */
const HIDE_AFTER_MS = 120;

export interface ComponentPickerProps {
  workspaceId: string;
  /** Its accessible name. */
  label: string;
  placeholder: string;
  onPick: (ref: ComponentRef) => void;
  ref?: Ref<HTMLInputElement>;
}

/** A field that suggests components by name. */
export function ComponentPicker({
  workspaceId,
  label,
  placeholder,
  onPick,
  ref,
}: ComponentPickerProps) {
  // Gives the list and its options ids of their own, so that several pickers on a page don't
  // clash.
  const id = useId();
  const [query, setQuery] = useState("");
  const [shown, setShown] = useState(false);
  const [at, setAt] = useState(0);
  // Blanks around the text don't count towards the length, though the query is sent as typed.
  const asking = query.trim().length >= LEAST_LENGTH;
  const { data, error } = useRpcQuery(
    "mirror.search",
    { workspaceId, query, limit: MOST_SUGGESTIONS },
    { enabled: asking },
  );
  // Checks `asking` as well, so the list empties at once when the text gets too short, whatever
  // `data` still holds.
  const suggestions = asking && !error ? (data ?? []) : [];
  const open = shown && suggestions.length > 0;

  const pick = (ref: ComponentRef | undefined) => {
    // Enter can find no suggestion at the highlighted position; the field is then left as it is.
    if (!ref) return;
    setQuery("");
    setShown(false);
    onPick(ref);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // With the list closed, every key keeps its usual effect and reaches the surroundings.
    if (!open) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Wraps around at both ends. Adding the length keeps the sum from going negative: with 8
    // suggestions, up from 0 gives 7 % 8 = 7, and down from 7 gives 16 % 8 = 0.
    if (step) setAt((at + step + suggestions.length) % suggestions.length);
    else if (event.key === "Enter") pick(suggestions[at]?.ref);
    else if (event.key === "Escape") setShown(false);
    else return;
    // Only keys used above get here. The caret stays put, and Escape closes the list without also
    // reaching a handler further out.
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <div className="component-picker">
      <SearchInput
        ref={ref}
        value={query}
        onValueChange={(next) => {
          setQuery(next);
          // New text brings other suggestions, so the old position would point at an unrelated
          // one.
          setAt(0);
          setShown(true);
        }}
        placeholder={placeholder}
        role="combobox"
        aria-label={label}
        aria-expanded={open}
        aria-controls={`${id}list`}
        aria-activedescendant={open ? `${id}${at}` : undefined}
        testId="refs-picker"
        onFocus={() => setShown(true)}
        onBlur={() => setTimeout(() => setShown(false), HIDE_AFTER_MS)}
        onKeyDown={onKeyDown}
      />
      {open && (
        <div id={`${id}list`} className="component-picker-list" role="listbox" aria-label={label}>
          {suggestions.map(({ qname, ref: found }, place) => (
            <div
              key={qname}
              id={`${id}${place}`}
              role="option"
              aria-selected={place === at}
              tabIndex={-1}
              className="component-picker-option"
              // The field keeps the focus.
              onMouseDown={(event) => event.preventDefault()}
              onMouseMove={() => setAt(place)}
              onClick={() => pick(found)}
              onKeyDown={onKeyDown}
            >
              <TreeKindIcon kind={found.kind} />
              <span className="code cut">{displayNameOf(found)}</span>
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
