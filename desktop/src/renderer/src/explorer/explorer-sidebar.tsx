/** The navigator that shows the application as a tree. */
import { ChevronRight } from "lucide-react";
import {
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
} from "react";
import { fieldTypeDisplayLabel } from "../creator/field-types.ts";
import { ActionButton, LinkButton } from "../kit/button.tsx";
import { useRowHeight } from "../kit/hooks.ts";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { SearchInput, SkeletonRows } from "../kit/layout.tsx";
import { EmptyState, NoticeBanner } from "../kit/messages.tsx";
import { PointMenu } from "../kit/overlays.tsx";
import { VirtualRows, type VirtualRowsHandle } from "../kit/virtual-rows.tsx";
import { runCommand } from "../navigation/commands.ts";
import { useRequestedFocus } from "../navigation/explorer-place.ts";
import { fileKey, useNavigation } from "../navigation/navigation.ts";
import { componentMenu } from "./component-menu.tsx";
import { MarkedText } from "./marked-text.tsx";
import { highlightWords } from "./search-text.ts";
import { useExplorer, useMirrorTree } from "./store.ts";
import { moveTreeCursor, treePageSize } from "./tree-keys.ts";
import { explorerViewModel, wordsOf, type TreeRow } from "./tree-model.ts";
import "./explorer.css";

const SKELETON = [96, 140, 120, 168, 132, 110, 152, 84, 124, 146, 104, 90];

export function EditorSidebar({ workspaceId }: { workspaceId: string }) {
  return (
    <nav className="explorer" aria-label="Explorer" data-testid="explorer">
      <TreePane workspaceId={workspaceId} />
    </nav>
  );
}

function TreePane({ workspaceId }: { workspaceId: string }) {
  const { reload } = useMirrorTree(workspaceId);
  const explorer = useExplorer();
  const { nodes, query, expanded, overrides, error, setQuery } = explorer;
  const ready = explorer.workspaceId === workspaceId && nodes !== null;
  const model = useMemo(
    () => explorerViewModel({ nodes: nodes ?? [], query, expanded, overrides }),
    [nodes, query, expanded, overrides],
  );
  const filter = useRef<HTMLInputElement>(null);
  const list = useRef<VirtualRowsHandle>(null);
  useRequestedFocus(() => {
    // An open filter is what somebody came back for; else the tree is.
    if (query === "" && list.current) list.current.focus();
    else filter.current?.select();
  });

  const onFilterKey = (event: KeyboardEvent) => {
    const [first] = model.rows;
    if (event.key === "ArrowDown" && first) {
      event.preventDefault();
      explorer.setCursor(first.node.id);
      list.current?.focus();
    } else if (event.key === "Escape" && query !== "") {
      event.preventDefault();
      event.stopPropagation();
      setQuery("");
    } else if (event.key === "Enter") {
      const found = model.rows.find(({ node }) => model.matched.has(node.id));
      if (found?.node.ref) useNavigation.getState().openFile(found.node.ref);
    }
  };

  return (
    <>
      <div className="explorer-head">
        <SearchInput
          ref={filter}
          value={query}
          onValueChange={setQuery}
          placeholder="Filter components"
          aria-label="Filter components"
          testId="explorer-filter"
          onKeyDown={onFilterKey}
          trailing={
            model.filtering && (
              <span className="explorer-count numbers" role="status">
                {model.matched.size}
                <span className="unseen"> components match</span>
              </span>
            )
          }
        />
      </div>
      {error !== null && ready && (
        <NoticeBanner
          tone="warning"
          action={
            <ActionButton size="xs" onClick={reload}>
              Try again
            </ActionButton>
          }
        >
          The tree may be out of date.
        </NoticeBanner>
      )}
      {ready && model.rows.length > 0 && (
        <Tree list={list} rows={model.rows} words={wordsOf(query)} />
      )}
      {ready && model.rows.length === 0 && (
        <NothingToShow query={query} onClear={() => setQuery("")} />
      )}
      {!ready && error === null && (
        <div className="explorer-loading" aria-busy="true">
          <SkeletonRows widths={SKELETON} testId="explorer-loading" />
        </div>
      )}
      {!ready && error !== null && (
        <EmptyState
          compact
          title="Couldn’t read the application"
          body={error}
          action={<ActionButton onClick={reload}>Try again</ActionButton>}
          testId="explorer-error"
        />
      )}
    </>
  );
}

function NothingToShow({ query, onClear }: { query: string; onClear: () => void }) {
  if (query.trim() === "") {
    return (
      <EmptyState
        compact
        title="Nothing here yet"
        body="The application’s functions, forms and pages appear here once it has been synced."
        testId="explorer-empty"
      />
    );
  }
  return (
    <EmptyState
      compact
      title="No component matches"
      body={
        <>
          No name holds “{query.trim()}”.{" "}
          <LinkButton onClick={onClear}>Clear the filter</LinkButton> or{" "}
          <LinkButton onClick={() => runCommand("ui.searchMirror", { query: query.trim() })}>
            search all code
          </LinkButton>
          .
        </>
      }
      testId="explorer-no-match"
    />
  );
}

interface TreeProps {
  rows: readonly TreeRow[];
  /** What the filter asks for, to be marked in the names. */
  words: readonly string[];
  list: RefObject<VirtualRowsHandle | null>;
}

/** One stop of the Tab key; the cursor moves within it. */
function Tree({ rows, words, list }: TreeProps) {
  const id = useId();
  const rowHeight = useRowHeight();
  const cursor = useExplorer((explorer) => explorer.cursor);
  const { setCursor, expand } = useExplorer.getState();
  const openKey = useNavigation(({ right }) => right.fileRef && fileKey(right.fileRef));
  const [menu, setMenu] = useState<{ x: number; y: number; row: TreeRow } | null>(null);
  const at = rows.findIndex(({ node }) => node.id === cursor);

  useEffect(() => {
    if (at >= 0) list.current?.reveal(at);
    // Only a move of the cursor brings it into view, not what happens to the rows around it.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [cursor]);

  const toggle = ({ node, expanded }: TreeRow, open = !expanded) => {
    const openNow = rows.filter((row) => row.expanded).map((row) => row.node.id);
    expand(node.id, open, openNow);
  };
  const open = (row: TreeRow) => {
    setCursor(row.node.id);
    if (row.node.ref) useNavigation.getState().openFile(row.node.ref);
    else toggle(row);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const row = rows[at];
    if (event.key === "Enter") {
      event.stopPropagation();
      if (row && !event.repeat) open(row);
      return;
    }
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    const pageSize = treePageSize(list.current?.height() ?? 0, rowHeight);
    const move = moveTreeCursor(rows, cursor, event.key, pageSize);
    if (!move) return;
    event.preventDefault();
    setCursor(move.cursor);
    if (move.expand !== undefined && row) toggle(row, move.expand);
  };
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault();
    const element = event.target instanceof Element ? event.target.closest("[data-row]") : null;
    // The menu key names no row: it means the one with the cursor.
    const row = element ? rows[Number(element.getAttribute("data-row"))] : rows[at];
    if (!row?.node.ref) return;
    setCursor(row.node.id);
    const shown = element ?? document.getElementById(`${id}${row.node.id}`);
    const box = shown?.getBoundingClientRect();
    const pointed = event.clientX > 0 && element !== null;
    setMenu({
      row,
      x: pointed ? event.clientX : (box?.left ?? 0) + 40,
      y: pointed ? event.clientY : (box?.bottom ?? 0),
    });
  };

  return (
    <>
      <VirtualRows
        ref={list}
        className="explorer-tree"
        role="tree"
        aria-label="Components"
        aria-activedescendant={at >= 0 ? `${id}${cursor}` : undefined}
        tabIndex={0}
        testId="explorer-tree"
        count={rows.length}
        heightOf={() => rowHeight}
        keyOf={(index) => rows[index]?.node.id ?? index}
        onKeyDown={onKeyDown}
        onFocus={() => cursor === null && setCursor(rows[0]?.node.id ?? null)}
        onContextMenu={onContextMenu}
      >
        {(index) => {
          const row = rows[index];
          if (!row) return null;
          return (
            <TreeItem
              id={`${id}${row.node.id}`}
              row={row}
              index={index}
              words={words}
              hasCursor={index === at}
              isOpen={row.node.ref !== undefined && fileKey(row.node.ref) === openKey}
              onOpen={() => open(row)}
              onToggle={() => {
                setCursor(row.node.id);
                toggle(row);
              }}
            />
          );
        }}
      </VirtualRows>
      <PointMenu
        at={menu}
        onClose={() => setMenu(null)}
        items={menu?.row.node.ref ? componentMenu(menu.row.node.ref) : []}
        testId="explorer-menu"
      />
    </>
  );
}

interface TreeItemProps {
  id: string;
  row: TreeRow;
  index: number;
  words: readonly string[];
  hasCursor: boolean;
  /** The component is the file in front. */
  isOpen: boolean;
  onOpen: () => void;
  onToggle: () => void;
}

function TreeItem({ id, row, index, words, hasCursor, isOpen, onOpen, onToggle }: TreeItemProps) {
  const { node, depth, expandable, expanded, place, siblings } = row;
  return (
    // The tree takes the keys for its rows.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/interactive-supports-focus
    <div
      id={id}
      role="treeitem"
      className="explorer-row"
      aria-level={depth + 1}
      aria-setsize={siblings}
      aria-posinset={place}
      aria-expanded={expandable ? expanded : undefined}
      aria-selected={isOpen}
      data-cursor={hasCursor || undefined}
      data-row={index}
      style={{ paddingLeft: 8 + depth * 14 }}
      onClick={onOpen}
    >
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions */}
      <span
        className="explorer-fold"
        data-state={expandable ? (expanded ? "open" : "closed") : "none"}
        onClick={(event) => {
          if (!expandable) return;
          event.stopPropagation();
          onToggle();
        }}
      >
        {expandable && <ChevronRight size={12} strokeWidth={2} aria-hidden />}
      </span>
      {node.ref && <TreeKindIcon kind={node.kind} />}
      <span
        className={node.ref ? "explorer-name code cut" : "explorer-name cut"}
        title={node.label}
      >
        {node.ref ? <MarkedText pieces={highlightWords(node.label, words)} /> : node.label}
      </span>
      {node.meta && <span className="explorer-meta numbers cut">{metaOf(node)}</span>}
    </div>
  );
}

function metaOf({ kind, meta = "" }: TreeRow["node"]): string {
  return kind === "field" ? fieldTypeDisplayLabel({ type: meta }) : meta;
}
