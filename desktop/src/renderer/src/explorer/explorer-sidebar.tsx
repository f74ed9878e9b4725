/** The navigator that shows the application as a tree. */
import {
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  type KeyboardEvent,
  type RefObject,
} from "react";
import { fieldTypeDisplayLabel } from "../creator/field-types.ts";
import { qnameOf } from "../creator/kinds.ts";
import { ActionButton, LinkButton } from "../kit/button.tsx";
import { useRowHeight } from "../kit/hooks.ts";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { SearchInput, SkeletonRows } from "../kit/layout.tsx";
import { EmptyState, NoticeBanner } from "../kit/messages.tsx";
import type { VirtualRowsHandle } from "../kit/virtual-rows.tsx";
import { runCommand } from "../navigation/commands.ts";
import { useRequestedFocus } from "../navigation/explorer-place.ts";
import { useNavigation } from "../navigation/navigation.ts";
import { useRunningSync } from "../state/workspace-status.ts";
import { componentMenu, openComponent } from "./component-menu.tsx";
import { MarkedText } from "./marked-text.tsx";
import { RowList } from "./row-list.tsx";
import { highlightWords } from "./search-text.ts";
import { useExplorer, useMirrorTree } from "./store.ts";
import { SyncProgressStrip } from "./sync-progress-strip.tsx";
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
  const sync = useRunningSync();
  const explorer = useExplorer();
  const { nodes, query, expanded, overrides, error, setQuery } = explorer;
  // The store can still hold the tree of another workspace, which must not be shown here. `null`
  // means not read yet, while an empty array is a finished answer with nothing in it.
  const ready = explorer.workspaceId === workspaceId && nodes !== null;
  // The model is worked out again only when one of these inputs changes, not when the cursor
  // moves.
  const model = useMemo(
    () => explorerViewModel({ nodes: nodes ?? [], query, expanded, overrides }),
    [nodes, query, expanded, overrides],
  );
  const filter = useRef<HTMLInputElement>(null);
  const list = useRef<VirtualRowsHandle>(null);
  // The list is mounted only while there are rows. With an empty tree the focus therefore goes to
  // the filter, even when nothing is typed there.
  useRequestedFocus(() => {
    // An open filter is what somebody came back for; else the tree is.
    if (query === "" && list.current) list.current.focus();
    else filter.current?.select();
  });

  // Lets the keyboard do everything from the filter: down goes to the tree, Escape clears the text
  // and Enter opens a match.
  const onFilterKey = (event: KeyboardEvent) => {
    const [first] = model.rows;
    if (event.key === "ArrowDown" && first) {
      event.preventDefault();
      // The cursor is set before the focus moves, so the list starts out on its first row instead
      // of wherever the cursor was.
      explorer.setCursor(first.node.id);
      list.current?.focus();
    } else if (event.key === "Escape" && query !== "") {
      event.preventDefault();
      // Escape is used up only while there is text to clear. With an empty filter it passes on to
      // whatever surrounds the tree.
      event.stopPropagation();
      setQuery("");
    } else if (event.key === "Enter") {
      // Goes by `model.first`, not by the top row, since a row can stand for a node without a
      // component. When there is none, `openComponent` does nothing.
      openComponent(model.first?.ref);
    }
  };

  // Exactly one of five bodies is shown below the filter: the tree, the progress of a sync, a
  // message that nothing is there, loading rows or an error. A failed reload doesn't take away a
  // tree that was read before; it only adds the banner above it.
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
                {model.count}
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
      {ready && model.rows.length === 0 && sync && <SyncProgressStrip run={sync} />}
      {ready && model.rows.length === 0 && !sync && (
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
  // A filter of blanks counts as no filter, so the message is about an application without
  // components, not about a search without matches.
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
  // The trimmed text is both shown and handed on to the code search, so the search asks for what
  // the message names.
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
  /**
   * Belongs to `TreePane`, which uses it to move the focus from the filter into the rows.
   */
  list: RefObject<VirtualRowsHandle | null>;
}

function Tree({ rows, words, list }: TreeProps) {
  const rowHeight = useRowHeight();
  const { cursor, setCursor, expand, reveal } = useExplorer();
  // Selects the name, a plain string, instead of the reference object. The tree is then drawn
  // again only when another component is opened, not on each change of the navigation.
  const openQname = useNavigation(({ right }) => right.fileRef && qnameOf(right.fileRef));

  // Nodes without a component are ruled out first; otherwise, with nothing open, they would have
  // to be told apart from an undefined name.
  const isOpened = ({ node }: TreeRow) => node.ref !== undefined && qnameOf(node.ref) === openQname;
  // An effect event sees the latest rows, cursor and words without making the effect depend on
  // them. As dependencies, they would pull the cursor back to the opened component whenever
  // somebody moved it or typed in the filter.
  const revealOpened = useEffectEvent(() => {
    // Some components stand in the tree twice: the one with the cursor was meant.
    const row =
      rows.find((each) => each.node.id === cursor && isOpened(each)) ?? rows.find(isOpened);
    // A component without a row is revealed only when there is no filter. With one, it may be
    // missing because it doesn't match, and the filtered list is left alone.
    if (row) setCursor(row.node.id);
    else if (openQname && words.length === 0) reveal(openQname);
  });
  // Runs when the tree is mounted and when another component is opened, wherever that was done
  // from.
  useEffect(() => revealOpened(), [openQname]);

  return (
    <RowList
      label="Components"
      testId="explorer-tree"
      list={list}
      rows={rows}
      heightOf={() => rowHeight}
      cursor={cursor}
      onCursor={setCursor}
      onExpand={({ node }, open) => {
        // Taken from the rows as drawn, before the change, so `expand` learns which branches stand
        // open on screen along with the one to open or close.
        const openNow = rows.filter((row) => row.expanded).map((row) => row.node.id);
        expand(node.id, open, openNow);
      }}
      onOpen={({ node }) => openComponent(node.ref)}
      isSelected={isOpened}
      menuOf={({ node }) => (node.ref ? componentMenu(node.ref) : [])}
    >
      {({ node }) => (
        <>
          {node.ref && <TreeKindIcon kind={node.kind} />}
          <span className={node.ref ? "nav-name code cut" : "nav-name cut"} title={node.label}>
            {node.ref ? <MarkedText pieces={highlightWords(node.label, words)} /> : node.label}
          </span>
          {node.meta && <span className="nav-meta numbers cut">{metaOf(node)}</span>}
        </>
      )}
    </RowList>
  );
}

function metaOf({ kind, meta = "" }: TreeRow["node"]): string {
  // For a field, `meta` is its type, which is turned into a readable label; other kinds show
  // theirs unchanged.
  return kind === "field" ? fieldTypeDisplayLabel({ type: meta }) : meta;
}
