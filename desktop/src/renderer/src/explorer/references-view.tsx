/** The navigator that tells who uses a component. */
import type { UsageHit } from "@torvel/contracts/mirror/search-results";
import { ChevronLeft } from "lucide-react";
import { useMemo, useRef, useState, type ReactNode, type RefObject } from "react";
import {
  displayNameOf,
  KIND_META,
  parseQname,
  qnameOf,
  type ComponentRef,
} from "../creator/kinds.ts";
import { ActionButton, Button } from "../kit/button.tsx";
import { SegmentedControl } from "../kit/choices.tsx";
import { KindBadge, TreeKindIcon } from "../kit/kind-icon.tsx";
import { SkeletonRows } from "../kit/layout.tsx";
import { EmptyState } from "../kit/messages.tsx";
import type { VirtualRowsHandle } from "../kit/virtual-rows.tsx";
import { useExplorerPlace, useRequestedFocus } from "../navigation/explorer-place.ts";
import { backLabel, useHistoryStack } from "../navigation/history.ts";
import { fileKey } from "../navigation/navigation.ts";
import { useRpcQuery, type QueryResult } from "../rpc/query.ts";
import { flattenCallTree, type CallDirection, type CallTreeRow } from "./call-tree.ts";
import { componentMenu, openComponent } from "./component-menu.tsx";
import { ComponentPicker } from "./component-picker.tsx";
import { GroupHeading } from "./group-heading.tsx";
import { groupedRowHeight, groupedRows, LINE_HEIGHT, withToggled } from "./grouped-rows.ts";
import { RowList } from "./row-list.tsx";
import type { ListRow } from "./tree-keys.ts";
import {
  REFERENCE_MODE_TONE,
  REFERENCE_MODE_WORDS,
  usageMatches,
  type UsageFilter,
} from "./usages.ts";
import "./explorer.css";

/** The mirror follows calls no further. */
const CALL_DEPTH = 3;
/**
 * Handed to SkeletonRows as row widths while an answer is still undefined: six entries of uneven
 * length.
 */
const SKELETON = [150, 190, 130, 170, 210, 140];

/**
 * The target decides which list is mounted: a form or field gets UsageList, every other kind gets
 * CallList, and no target gives a hint instead. Both lists are keyed by fileKey of the target, so
 * a target with another key mounts a fresh list, with its filter or direction, its folds and its
 * cursor back at their starting values.
 */
export function ReferencesView({ workspaceId }: { workspaceId: string }) {
  const target = useExplorerPlace((place) => place.refsTarget);
  const back = useHistoryStack(backLabel);
  const picker = useRef<HTMLInputElement>(null);
  // One handle serves both lists, since at most one of them is mounted. It holds nothing while
  // Answer shows a placeholder, an error or the empty text, because no RowList exists then.
  const list = useRef<VirtualRowsHandle>(null);
  // Whoever asked for the references of a component goes on with the answer once it is there.
  const [awaited, setAwaited] = useState(false);
  useRequestedFocus(() => {
    (target && list.current ? list.current : picker.current)?.focus();
    // With a target whose answer is still loading, list.current is null: the picker gets the focus
    // for now, awaited turns true, and RowList takes the focus through focusFirst once it mounts.
    // A key or pointer press inside the section before that sets awaited back to false, so the
    // late list doesn't pull the focus away.
    setAwaited(target !== null);
  });
  // Forms and fields are read and written, so they are looked up by use; the other kinds are
  // looked up by call.
  const isData = target?.kind === "form" || target?.kind === "field";
  return (
    <section
      className="explorer"
      aria-label="References"
      data-testid="references"
      // Who does something else in the meantime keeps the focus there.
      onKeyDownCapture={() => setAwaited(false)}
      onPointerDownCapture={() => setAwaited(false)}
    >
      <div className="explorer-head">
        {back !== null && (
          <Button
            variant="ghost"
            size="sm"
            className="refs-back"
            testId="refs-back"
            onClick={() => useHistoryStack.getState().go(-1)}
          >
            <ChevronLeft size={14} aria-hidden />
            Back to {back}
          </Button>
        )}
        {target && (
          <div className="refs-target">
            <KindBadge kind={target.kind} />
            <span className="refs-target-text">
              <span className="strong code cut" title={displayNameOf(target)}>
                {displayNameOf(target)}
              </span>
              <span>{KIND_META[target.kind].label}</span>
            </span>
          </div>
        )}
        <ComponentPicker
          ref={picker}
          workspaceId={workspaceId}
          label="Component to find references to"
          placeholder={
            target ? "Another component…" : "Find references to… (function, form or field)"
          }
          onPick={(ref) => useExplorerPlace.getState().showReferences(ref)}
        />
      </div>
      {!target && (
        <EmptyState
          compact
          title="Find who uses a component"
          body="Pick a function to see its callers and callees, or a form or field to see every function and workflow that reads or writes it."
          testId="refs-empty"
        />
      )}
      {target && isData && (
        <UsageList key={fileKey(target)} {...{ workspaceId, target, list, awaited }} />
      )}
      {target && !isData && (
        <CallList key={fileKey(target)} {...{ workspaceId, target, list, awaited }} />
      )}
    </section>
  );
}

interface TargetListProps {
  workspaceId: string;
  target: ComponentRef;
  /**
   * Owned by ReferencesView, which focuses the list through it; the lists here only pass it on to
   * RowList.
   */
  list: RefObject<VirtualRowsHandle | null>;
  /**
   * Becomes focusFirst of the RowList, so it matters both when the list mounts and when it turns
   * true later.
   */
  awaited: boolean;
}

/**
 * The values also build the empty text by taking an "s": "write" gives "No script writes this …".
 * A new value has to be a verb that fits there, or needs its own text as "any" has.
 */
const FILTERS: { value: UsageFilter; label: string }[] = [
  { value: "any", label: "All" },
  { value: "read", label: "Reads" },
  { value: "write", label: "Writes" },
];

/** Where scripts read or write a form or field, by component. */
function UsageList({ workspaceId, target, list, awaited }: TargetListProps) {
  // The filter works on the answer that is already here and is no part of the request, so
  // switching it doesn't ask again.
  const [filter, setFilter] = useState<UsageFilter>("any");
  // Holds the ids of closed rows rather than of open ones, so rows that arrive with a later answer
  // start open.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const [cursor, setCursor] = useState<string | null>(null);
  const { kind, name, parent } = target;
  // A field is asked for by its form and its own name, a form by its name alone. For a field, name
  // is the field and parent the form; for a form, name is the form itself.
  const query = useRpcQuery(
    "mirror.whoUses",
    kind === "field"
      ? { workspaceId, form: parent ?? "", field: name }
      : { workspaceId, form: name },
    { refetchOn: ["mirror.changed"] },
  );
  const rows = useMemo(() => {
    // Filtering comes before grouping, so the groups are built from the lines that pass. Missing
    // data counts as no lines here; Answer tells that apart from an empty answer by looking at
    // query.data itself.
    const shown = (query.data ?? []).filter((usage) => usageMatches(usage, filter));
    return groupedRows<UsageHit>(shown, closed);
  }, [query.data, filter, closed]);
  return (
    <>
      <div className="refs-options">
        <SegmentedControl
          ariaLabel="Uses"
          size="sm"
          value={filter}
          onChange={setFilter}
          options={FILTERS}
        />
      </div>
      <Answer
        query={query}
        isEmpty={rows.length === 0}
        empty={
          filter === "any"
            ? `No script reads or writes this ${KIND_META[kind].label}.`
            : `No script ${filter}s this ${KIND_META[kind].label}.`
        }
      >
        <RowList
          label="Uses"
          testId="refs-usages"
          focusFirst={awaited}
          list={list}
          rows={rows}
          heightOf={groupedRowHeight}
          cursor={cursor}
          onCursor={setCursor}
          onExpand={({ node }, open) => setClosed(withToggled(closed, node.id, open))}
          onOpen={({ node }) =>
            node.kind === "line" && openComponent(node.line.ref, node.line.line || undefined)
          }
          menuOf={({ node }) => (node.ref ? componentMenu(node.ref) : [])}
        >
          {({ node }) =>
            node.kind === "heading" ? (
              <GroupHeading node={node} />
            ) : (
              <ReferenceRow usage={node.line} />
            )
          }
        </RowList>
      </Answer>
    </>
  );
}

/**
 * A line of 0 means that no line is known: the column stays blank, since React draws nothing for
 * false, where it would print a bare 0. Opening such a row likewise passes undefined instead of 0.
 */
function ReferenceRow({ usage: { line, mode, snippet } }: { usage: UsageHit }) {
  return (
    <>
      <span className="nav-line numbers">{line > 0 && line}</span>
      <span className="refs-mode" data-tone={REFERENCE_MODE_TONE[mode]}>
        {REFERENCE_MODE_WORDS[mode]}
      </span>
      <span className="nav-snippet code">{snippet.trim()}</span>
    </>
  );
}

const DIRECTIONS: { value: CallDirection; label: string }[] = [
  { value: "callers", label: "Callers" },
  { value: "callees", label: "Calls" },
];

interface CallRow extends ListRow {
  /**
   * The id is the path to the row rather than the qname, because one component can stand in
   * several places of the tree. The ref is null where the qname can't be parsed, and such a row
   * has an empty menu.
   */
  node: CallTreeRow & { id: string; ref: ComponentRef | null };
}

/** Who calls a component, and who calls those; or what it calls. */
function CallList({ workspaceId, target, list, awaited }: TargetListProps) {
  // Unlike the filter of UsageList, the direction is part of the request, so switching it asks for
  // another graph.
  const [direction, setDirection] = useState<CallDirection>("callers");
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const [cursor, setCursor] = useState<string | null>(null);
  const qname = qnameOf(target);
  // The depth asked for is also the depth flattenCallTree draws to. The two have to stay equal: a
  // deeper drawing would reach components whose own calls were never asked for.
  const query = useRpcQuery(
    "mirror.callGraph",
    { workspaceId, qname, direction, depth: CALL_DEPTH },
    { refetchOn: ["mirror.changed"] },
  );
  const { data } = query;
  // Folding a row only runs this again on the graph at hand. Without data the list is empty, which
  // Answer shows as loading and not as "calls nothing".
  const rows = useMemo(
    () => (data ? callRows(flattenCallTree(data, direction, CALL_DEPTH), closed) : []),
    [data, direction, closed],
  );
  return (
    <>
      <div className="refs-options">
        <SegmentedControl
          ariaLabel="Direction"
          size="sm"
          value={direction}
          onChange={setDirection}
          options={DIRECTIONS}
        />
        {data?.truncated && <span>The first {data.nodes.length} components</span>}
      </div>
      <Answer
        query={query}
        isEmpty={rows.length === 0}
        empty={
          direction === "callers"
            ? `Nothing in the application calls this ${KIND_META[target.kind].label}.`
            : `This ${KIND_META[target.kind].label} calls no other component.`
        }
      >
        <RowList
          label={direction === "callers" ? "Callers" : "Calls"}
          testId="refs-calls"
          focusFirst={awaited}
          list={list}
          rows={rows}
          heightOf={() => LINE_HEIGHT}
          cursor={cursor}
          onCursor={setCursor}
          onExpand={({ node }, open) => setClosed(withToggled(closed, node.id, open))}
          // A caller opens at its call; the line of a callee lies in the component that calls it.
          onOpen={({ node }) =>
            openComponent(node.ref, direction === "callers" ? node.line : undefined)
          }
          menuOf={({ node }) => (node.ref ? componentMenu(node.ref) : [])}
        >
          {({ node }) => (
            <>
              <TreeKindIcon kind={node.kind} size={13} />
              <span className="nav-name code cut" title={node.label}>
                {node.label}
              </span>
              <span className="nav-meta numbers cut">
                {node.repeat ? "listed above" : node.line ? `line ${node.line}` : ""}
              </span>
            </>
          )}
        </RowList>
      </Answer>
    </>
  );
}

/** Gives the flat call tree its parents back, and leaves out what stands below a closed row. */
function callRows(calls: readonly CallTreeRow[], closed: ReadonlySet<string>): CallRow[] {
  const rows: CallRow[] = [];
  // The row in hand and its ancestors, outermost first.
  const path: CallRow[] = [];
  // Rows by parent, with null for the top level. Hidden rows are counted too, so positions don't
  // depend on what is closed.
  const siblings = new Map<string | null, CallRow[]>();
  for (const [index, call] of calls.entries()) {
    // Calls come depth first with depths from 1, so cutting the path to depth - 1 leaves just the
    // ancestors. For rows b (1), c (2), d (3), c (1) the path before each push is [], [b], [b, c],
    // []. This needs depths that rise by at most one from row to row; a jump would leave holes in
    // the path.
    path.length = call.depth - 1;
    const parent = path.at(-1);
    const parentId = parent?.node.id ?? null;
    // Below b, c gets ">fn:b>fn:c"; at the top level it gets ">fn:c". Closing one of them
    // therefore leaves the other alone.
    const id = `${parentId ?? ""}>${call.qname}`;
    // A row holds others exactly when the next one is deeper. After the last row the depth falls
    // back to 0, so that row is never expandable.
    const expandable = (calls[index + 1]?.depth ?? 0) > call.depth;
    const around = siblings.get(parentId) ?? [];
    siblings.set(parentId, around);
    // Depth turns from counting at 1 to counting at 0, as RowList indents by it. The place is
    // taken before the row joins its siblings, so the first gets 1. The number of siblings isn't
    // known until the loop ends; 0 holds its place.
    const row: CallRow = {
      node: { ...call, id, ref: parseQname(call.qname) },
      depth: call.depth - 1,
      parentId,
      expandable,
      expanded: expandable && !closed.has(id),
      place: around.length + 1,
      siblings: 0,
    };
    path.push(row);
    around.push(row);
    // The row itself is left out of the test, so a closed row still shows while everything below
    // it goes. Hidden rows were pushed to the path all the same, because their descendants need
    // them to find their parent and to learn that an ancestor is closed.
    if (path.slice(0, -1).every(({ expanded }) => expanded)) rows.push(row);
  }
  // Each parent's rows are complete only now, so the count is filled in on copies of the visible
  // rows.
  return rows.map((row) => ({ ...row, siblings: siblings.get(row.parentId)?.length ?? 1 }));
}

interface AnswerProps {
  query: QueryResult<unknown>;
  /**
   * Only read once data is there; before that the rows are empty as well.
   */
  isEmpty: boolean;
  empty: string;
  children: ReactNode;
}

/** The list, or what stands in its place. */
function Answer({ query: { data, error, refetch }, isEmpty, empty, children }: AnswerProps) {
  // An error takes the place of the list only when there is nothing to show. If data is present
  // beside the error, the list stays.
  if (error && data === undefined) {
    return (
      <EmptyState
        compact
        title="Couldn’t find the references"
        body={error.message}
        action={<ActionButton onClick={refetch}>Try again</ActionButton>}
        testId="refs-error"
      />
    );
  }
  // Has to come before the test of isEmpty, or the text for "no references" would show while the
  // first answer is still on its way.
  if (data === undefined) return <SkeletonRows widths={SKELETON} testId="refs-loading" />;
  if (!isEmpty) return children;
  return <p className="refs-none">{empty}</p>;
}
