/**
 * The list of every navigator: rows that may hold others, moved through with the keys of a tree. It is
 * one stop of the Tab key; the cursor moves within it.
 */
import { ChevronRight } from "lucide-react";
import {
  useEffect,
  useEffectEvent,
  useId,
  useState,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
} from "react";
import { PointMenu, type MenuEntry } from "../kit/overlays.tsx";
import { VirtualRows, type VirtualRowsHandle } from "../kit/virtual-rows.tsx";
import { moveTreeCursor, treePageSize, type ListRow } from "./tree-keys.ts";
import "./row-list.css";

/**
 * The list keeps neither cursor nor folds itself: it reports changes through onCursor and
 * onExpand, and the owner hands back new rows and a new cursor.
 */
export interface RowListProps<Row extends ListRow> {
  label: string;
  /**
   * Just the visible rows, from top to bottom; what lies below a closed row is already left out.
   */
  rows: readonly Row[];
  list: RefObject<VirtualRowsHandle | null>;
  heightOf: (row: Row) => number;
  /**
   * The id of a row, not its index, so it stays on the same row when others appear or vanish above
   * it.
   */
  cursor: string | null;
  onCursor: (id: string | null) => void;
  onExpand: (row: Row, open: boolean) => void;
  /** False for a row that has nothing to open: it then shows or hides what it holds. */
  onOpen: (row: Row) => boolean;
  /** The row stands for what is shown beside the list. */
  isSelected?: (row: Row) => boolean;
  /**
   * An empty answer means that no menu opens for the row.
   */
  menuOf: (row: Row) => readonly MenuEntry[];
  children: (row: Row) => ReactNode;
  testId?: string;
  /** Takes the focus when it appears. */
  focusFirst?: boolean;
}

export function RowList<Row extends ListRow>(props: RowListProps<Row>) {
  const { label, rows, list, heightOf, cursor, onCursor, onExpand, testId } = props;
  // Put before the node ids to form element ids, so two lists holding the same node don't clash
  // and aria-activedescendant finds the right row.
  const id = useId();
  const [menu, setMenu] = useState<{ x: number; y: number; row: Row } | null>(null);
  // Is -1 without a cursor, and also when its row is hidden or gone. The list then names no active
  // row, and the next focus puts the cursor on the first one.
  const at = rows.findIndex(({ node }) => node.id === cursor);

  // Only a move of the cursor brings it into view, not what happens to the rows around it.
  const revealCursor = useEffectEvent(() => {
    if (at >= 0) list.current?.reveal(at);
  });
  // The effect event reads the current rows and index without being a dependency. Adding rows here
  // would scroll back to the cursor whenever a row is folded or the data changes.
  useEffect(() => revealCursor(), [cursor]);

  const { focusFirst = false } = props;
  useEffect(() => {
    if (focusFirst) list.current?.focus();
  }, [focusFirst, list]);

  // Click and Enter both end here. A heading, for which onOpen gives false, folds or unfolds
  // instead; a row with nothing inside just gets the cursor.
  const open = (row: Row) => {
    onCursor(row.node.id);
    if (!props.onOpen(row) && row.expandable) onExpand(row, !row.expanded);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const row = rows[at];
    // Handled before the modifier test, so Enter opens with a modifier held too. A held key
    // repeats its event, and those repeats are swallowed rather than opening the row again and
    // again.
    if (event.key === "Enter") {
      event.stopPropagation();
      if (row && !event.repeat) open(row);
      return;
    }
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // The first row's height stands for all rows when a page is measured; 1 keeps the divisor
    // above zero in an empty list.
    const height = rows[0] ? heightOf(rows[0]) : 1;
    const pageSize = treePageSize(list.current?.height() ?? 0, height);
    const move = moveTreeCursor(rows, cursor, event.key, pageSize);
    // Keys that mean nothing to the tree keep their default action.
    if (!move) return;
    event.preventDefault();
    onCursor(move.cursor);
    // The fold applies to the row the cursor was on before the move, as row was read at the start.
    if (move.expand !== undefined && row) onExpand(row, move.expand);
  };

  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault();
    // The pointer may be over any element within a row, so the search goes upwards to the one that
    // carries data-row, the row's index.
    const pointed = event.target instanceof Element ? event.target.closest("[data-row]") : null;
    // The menu key names no row: it means the one with the cursor.
    const row = pointed ? rows[Number(pointed.getAttribute("data-row"))] : rows[at];
    if (!row || props.menuOf(row).length === 0) return;
    onCursor(row.node.id);
    if (pointed) return setMenu({ row, x: event.clientX, y: event.clientY });
    // Without a pointer position the menu opens at the lower edge of the row, 40 pixels in from
    // its left. A row that isn't in the document falls back to the top of the window.
    const box = document.getElementById(`${id}${row.node.id}`)?.getBoundingClientRect();
    setMenu({ row, x: (box?.left ?? 0) + 40, y: box?.bottom ?? 0 });
  };

  return (
    <>
      <VirtualRows
        ref={list}
        className="nav-list"
        role="tree"
        aria-label={label}
        aria-activedescendant={at >= 0 ? `${id}${cursor}` : undefined}
        tabIndex={0}
        {...(testId && { testId })}
        count={rows.length}
        heightOf={(index) => (rows[index] ? heightOf(rows[index]) : 0)}
        keyOf={(index) => rows[index]?.node.id ?? index}
        onKeyDown={onKeyDown}
        onFocus={() => at < 0 && onCursor(rows[0]?.node.id ?? null)}
        onContextMenu={onContextMenu}
      >
        {(index) => {
          const row = rows[index];
          if (!row) return null;
          return (
            <RowItem
              id={`${id}${row.node.id}`}
              row={row}
              index={index}
              hasCursor={index === at}
              isSelected={props.isSelected?.(row) ?? false}
              onOpen={() => open(row)}
              onToggle={() => {
                // The arrow moves the cursor and folds, but never calls onOpen.
                onCursor(row.node.id);
                onExpand(row, !row.expanded);
              }}
            >
              {props.children(row)}
            </RowItem>
          );
        }}
      </VirtualRows>
      <PointMenu
        at={menu}
        onClose={() => setMenu(null)}
        items={menu ? props.menuOf(menu.row) : []}
        testId="row-menu"
      />
    </>
  );
}

interface RowItemProps {
  id: string;
  row: ListRow;
  /**
   * Written to data-row, from which the context menu finds its row again.
   */
  index: number;
  hasCursor: boolean;
  isSelected: boolean;
  onOpen: () => void;
  onToggle: () => void;
  children: ReactNode;
}

function RowItem({
  id,
  row,
  index,
  hasCursor,
  isSelected,
  onOpen,
  onToggle,
  children,
}: RowItemProps) {
  // Depth counts from 0: depth 2 gives aria-level 3 and an indent of 8 + 2 * 14 = 36 pixels.
  const { depth, expandable, expanded, place, siblings } = row;
  return (
    // The list takes the keys for its rows.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus
    <div
      id={id}
      role="treeitem"
      className="nav-row"
      aria-level={depth + 1}
      aria-setsize={siblings}
      aria-posinset={place}
      aria-expanded={expandable ? expanded : undefined}
      aria-selected={isSelected}
      data-cursor={hasCursor || undefined}
      data-row={index}
      style={{ paddingLeft: 8 + depth * 14 }}
      onClick={onOpen}
    >
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions */}
      <span
        className="nav-fold"
        data-state={expandable ? (expanded ? "open" : "closed") : "none"}
        onClick={(event) => {
          // Without anything to fold, the click goes on to the row and opens it like a click
          // elsewhere.
          if (!expandable) return;
          // Otherwise the row's own click handler would open it as well.
          event.stopPropagation();
          onToggle();
        }}
      >
        {expandable && <ChevronRight size={12} strokeWidth={2} aria-hidden />}
      </span>
      {children}
    </div>
  );
}
