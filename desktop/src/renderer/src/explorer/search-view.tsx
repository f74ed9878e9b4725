/** The navigator that searches the text of all code. */
import type { GrepHit } from "@torvel/contracts/mirror/search-results";
import { useEffect, useMemo, useRef, useState, type KeyboardEvent } from "react";
import { ActionButton } from "../kit/button.tsx";
import { ToggleButton } from "../kit/icon-button.tsx";
import { SearchInput, SkeletonRows, TextInput } from "../kit/layout.tsx";
import { EmptyState } from "../kit/messages.tsx";
import type { VirtualRowsHandle } from "../kit/virtual-rows.tsx";
import { useExplorerPlace, useRequestedFocus } from "../navigation/explorer-place.ts";
import { useRpcQuery } from "../rpc/query.ts";
import { componentMenu, openComponent } from "./component-menu.tsx";
import { GroupHeading } from "./group-heading.tsx";
import { groupedRowHeight, groupedRows, withToggled } from "./grouped-rows.ts";
import { MarkedText } from "./marked-text.tsx";
import { RowList } from "./row-list.tsx";
import { useCodeSearch } from "./search-store.ts";
import { highlightMatches, namespaceFilter, shortenLead } from "./search-text.ts";
import "./explorer.css";

/**
 * Also the sign of a cut answer: exactly this many hits make the summary say "The first".
 */
const MOST_HITS = 500;
/** One letter would find nearly every line. */
const LEAST_LENGTH = 2;
/**
 * Every keystroke starts this wait anew, so the search is sent once typing rests.
 */
const TYPING_PAUSE_MS = 90;
const SKELETON = [150, 210, 180, 120, 200, 170, 230, 140];

/**
 * The text typed goes to the store, through usePaused into the request, and the answer through the
 * namespace filter into Hits. Pattern, switches, folds and cursor live in the store, so they
 * outlast this component.
 */
export function SearchView({ workspaceId }: { workspaceId: string }) {
  const { pattern, regex, caseSensitive, namespaces } = useCodeSearch();
  const set = useCodeSearch.setState;
  const input = useRef<HTMLInputElement>(null);
  const list = useRef<VirtualRowsHandle>(null);

  const request = useExplorerPlace((place) => place.searchRequest);
  useEffect(() => {
    if (!request) return;
    // The request is used up before it is applied, so mounting the view again doesn't overwrite
    // what was typed since. Clearing it runs the effect once more, which then stops at the test
    // above.
    useExplorerPlace.setState({ searchRequest: null });
    // Folds belong to the earlier search and are dropped; the case, expression and namespace
    // settings stay as they were.
    set({ pattern: request.query, closed: new Set() });
  }, [request, set]);
  // The old text is selected, so typing replaces it.
  useRequestedFocus(() => input.current?.select());

  const asked = usePaused(pattern);
  // Spaces around the text don't count towards the length, though they are sent: " a" is too
  // short, while " ab" is searched with its space.
  const searching = asked.trim().length >= LEAST_LENGTH;
  // Only the pattern waits for the pause; the two switches change the request at once. The
  // namespaces are left out, as they are applied to the answer here.
  const { data, error, loading, refetch } = useRpcQuery(
    "mirror.grep",
    { workspaceId, pattern: asked, regex, caseSensitive, limit: MOST_HITS },
    { enabled: searching, refetchOn: ["mirror.changed"] },
  );
  const hits = useMemo(() => {
    // Once the pattern is too short, data that may remain from before must not show as hits.
    if (!searching || !data) return [];
    // The filter is read once for all hits, not once for each.
    const isWanted = namespaceFilter(namespaces);
    return data.filter(({ qname }) => isWanted(qname));
  }, [searching, data, namespaces]);

  const onKeyDown = (event: KeyboardEvent) => {
    // With no hits there is no list to go to, and the key keeps its usual meaning.
    if (event.key !== "ArrowDown" || hits.length === 0) return;
    event.preventDefault();
    // On getting the focus, RowList puts the cursor on its first row unless it already stands on a
    // visible one.
    list.current?.focus();
  };

  // The order of the tests matters: each later one relies on the earlier ones having been ruled
  // out.
  const results = () => {
    if (!searching) {
      return (
        <EmptyState
          compact
          title="Search all code"
          body="Functions, workflows, schedules and pages are searched while you type."
          testId="search-empty"
        />
      );
    }
    if (error) {
      return (
        <EmptyState
          compact
          title="The search didn’t work"
          body={error.message}
          action={<ActionButton onClick={refetch}>Try again</ActionButton>}
          testId="search-error"
        />
      );
    }
    // Stands before the loading test, so hits that are at hand stay visible during a reload
    // instead of giving way to placeholders.
    if (hits.length > 0) return <Hits hits={hits} list={list} />;
    // While typing hasn't paused, asked is behind pattern. Without the second test "No match"
    // would flash up for a text that is no longer in the field.
    if (loading || asked !== pattern) return <SkeletonRows widths={SKELETON} />;
    // Getting here with data means that the namespace filter removed every hit, so the text says
    // how many lines match elsewhere.
    return (
      <EmptyState
        compact
        title="No match"
        body={
          data?.length
            ? `Nothing in these namespaces. ${data.length} lines match elsewhere.`
            : `No line of code holds “${asked}”.`
        }
        testId="search-no-match"
      />
    );
  };

  return (
    <search className="explorer" aria-label="Search all code" data-testid="code-search">
      <div className="explorer-head">
        <SearchInput
          ref={input}
          value={pattern}
          onValueChange={(next) => set({ pattern: next, closed: new Set(), cursor: null })}
          placeholder="Search all code"
          aria-label="Search all code"
          testId="search-input"
          onKeyDown={onKeyDown}
          trailing={
            <>
              <ToggleButton
                label="Match case"
                pressed={caseSensitive}
                onPressedChange={(next) => set({ caseSensitive: next })}
              >
                Aa
              </ToggleButton>
              <ToggleButton
                label="Regular expression"
                pressed={regex}
                onPressedChange={(next) => set({ regex: next })}
              >
                .*
              </ToggleButton>
            </>
          }
        />
        <TextInput
          className="search-namespaces"
          value={namespaces}
          placeholder="Namespaces, such as crm, !crm_old"
          aria-label="Namespaces to search"
          testId="search-namespaces"
          onChange={(event) => set({ namespaces: event.target.value })}
        />
      </div>
      {hits.length > 0 && !error && <Summary hits={hits} limited={data?.length === MOST_HITS} />}
      {results()}
    </search>
  );
}

/**
 * The hits have passed the namespace filter, whereas limited is judged by the length of the whole
 * answer.
 */
function Summary({ hits, limited }: { hits: readonly GrepHit[]; limited: boolean }) {
  // One component can have many matching lines; the set counts it once.
  const components = new Set(hits.map(({ qname }) => qname)).size;
  const lines = `${hits.length} ${hits.length === 1 ? "line" : "lines"}`;
  return (
    <p className="explorer-summary numbers" role="status">
      {limited ? "The first " : ""}
      {lines} in {components} {components === 1 ? "component" : "components"}
    </p>
  );
}

interface HitsProps {
  hits: readonly GrepHit[];
  list: React.RefObject<VirtualRowsHandle | null>;
}

function Hits({ hits, list }: HitsProps) {
  // The whole store state serves as the SearchPattern for the marks. It holds the text as typed,
  // not the paused one, so the marks follow each keystroke while the hits wait for the next
  // answer.
  const search = useCodeSearch();
  const { closed, cursor } = search;
  // Moving the cursor draws this component again but leaves the rows as they are, since neither
  // hits nor folds changed.
  const rows = useMemo(() => groupedRows(hits, closed), [hits, closed]);
  return (
    <RowList
      label="Matches"
      testId="search-hits"
      list={list}
      rows={rows}
      heightOf={groupedRowHeight}
      cursor={cursor}
      onCursor={(id) => useCodeSearch.setState({ cursor: id })}
      onExpand={({ node }, open) =>
        useCodeSearch.setState({ closed: withToggled(closed, node.id, open) })
      }
      onOpen={({ node }) =>
        node.kind === "line" && openComponent(node.ref, node.line.line, node.line.path)
      }
      menuOf={({ node }) =>
        node.ref ? componentMenu(node.ref, node.kind === "line" ? node.line : {}) : []
      }
    >
      {({ node }) =>
        node.kind === "heading" ? (
          <GroupHeading node={node} />
        ) : (
          <>
            <span className="nav-line numbers">{node.line.line}</span>
            <span className="nav-snippet code">
              <MarkedText
                pieces={shortenLead(highlightMatches(node.line.snippet.trim(), search))}
              />
            </span>
          </>
        )
      }
    </RowList>
  );
}

/** The value after a pause in typing. */
function usePaused(value: string): string {
  // Starts with the value itself, so a search left in the store is asked for at once when the view
  // comes back.
  const [paused, setPaused] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setPaused(value), TYPING_PAUSE_MS);
    // A new value cancels the timer of the one before: "a", "ab", "abc" typed 50 ms apart give a
    // single update, 90 ms after the last.
    return () => clearTimeout(timer);
  }, [value]);
  return paused;
}
