/*
 * Shows the start screen: an offer to begin while there is no workspace, else a search button, the
 * components read last and the groups of the application. What stands in the last place depends on
 * the workspace status: the counts once there are any, and until then the state of the import.
 * Picking a row opens a component directly, or sets up the explorer's shared store and then opens
 * the explorer.
 */
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import { Search } from "lucide-react";
import { displayNameOf, KIND_META, type ComponentKind } from "../creator/kinds.ts";
import { openComponent } from "../explorer/component-menu.tsx";
import { useExplorer } from "../explorer/store.ts";
import { ActionButton, Kbd } from "../kit/button.tsx";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { ScrollArea, SkeletonRows } from "../kit/layout.tsx";
import { DisplayHeading, EmptyState } from "../kit/messages.tsx";
import { ProgressBar } from "../kit/progress.tsx";
import { runCommand } from "../navigation/commands.ts";
import { fileKey } from "../navigation/navigation.ts";
import { useShortcutOf } from "../navigation/shortcuts.ts";
import { PALETTE_PLACEHOLDER } from "../palette/palette-shell.tsx";
import { useRecentComponents } from "../palette/recent.ts";
import { RunWords } from "../setup/ds-import.tsx";
import { useWorkspaceStatus } from "../state/workspace-status.ts";
import { shortAge } from "../text/ages.ts";
import { HomeRow } from "./cards.tsx";
import { HomeEmpty } from "./home-empty.tsx";
import "./home.css";

/**
 * Only null means that there is no workspace; the choice is made here so that the components below
 * can count on an id.
 */
export function Home({ workspaceId }: { workspaceId: string | null }) {
  return workspaceId === null ? <HomeEmpty /> : <WorkspaceHome workspaceId={workspaceId} />;
}

/** Where to go on reading. */
function WorkspaceHome({ workspaceId }: { workspaceId: string }) {
  // It can be missing for a while; the heading is then empty, and the rest of the screen is drawn
  // all the same.
  const workspace = useWorkspaceStatus((status) => status.workspace);
  // Counts at hand win over the state of the import: during a later run, or after one that failed,
  // the groups stay in view.
  const stats = useWorkspaceStatus((status) => status.stats);
  return (
    <ScrollArea className="home" testId="home">
      <div className="home-column">
        <DisplayHeading as="h1" text={workspace?.displayName ?? ""} className="home-name" />
        <SearchButton />
        <Recent workspaceId={workspaceId} />
        {stats ? <Contents stats={stats} /> : <NoContents />}
      </div>
    </ScrollArea>
  );
}

function SearchButton() {
  // The hint is looked up by the same command that the click runs, and is left out when there is
  // no shortcut.
  const shortcut = useShortcutOf("palette.toggle");
  return (
    <button
      type="button"
      className="home-search"
      data-testid="home-search"
      onClick={() => runCommand("palette.toggle")}
    >
      <Search size={16} aria-hidden />
      <span className="cut">{PALETTE_PLACEHOLDER}</span>
      {shortcut && <Kbd>{shortcut}</Kbd>}
    </button>
  );
}

const MOST_RECENT = 6;

function Recent({ workspaceId }: { workspaceId: string }) {
  // The list is cut from its front, so this relies on the hook giving the newest first.
  const recent = useRecentComponents(workspaceId).slice(0, MOST_RECENT);
  // Drops the whole section, heading included, when nothing has been read yet.
  if (recent.length === 0) return null;
  return (
    <section className="home-section" data-testid="home-recent">
      <h2>Continue reading</h2>
      {recent.map(({ ref, at }) => (
        <HomeRow
          key={fileKey(ref)}
          icon={<TreeKindIcon kind={ref.kind} size={15} />}
          title={displayNameOf(ref)}
          mono
          meta={shortAge(at)}
          onPick={() => openComponent(ref)}
        />
      ))}
    </section>
  );
}

/** The groups of the explorer's tree that an application usually has. */
const GROUPS: readonly { kind: ComponentKind; count: keyof IndexStats; group: string }[] = [
  { kind: "function", count: "functions", group: "group:functions" },
  { kind: "form", count: "forms", group: "group:forms" },
  { kind: "report", count: "reports", group: "group:reports" },
  { kind: "page", count: "pages", group: "group:pages" },
  { kind: "workflow", count: "workflows", group: "group:workflows" },
  { kind: "schedule", count: "schedules", group: "group:schedules" },
];

/**
 * A group shows only with a count above 0. A missing count becomes NaN, which is not above 0
 * either, so its row is left out instead of leading to an empty group.
 */
function Contents({ stats }: { stats: IndexStats }) {
  return (
    <section className="home-section" data-testid="home-contents">
      <h2>In this app</h2>
      <div className="home-groups">
        {GROUPS.filter(({ count }) => Number(stats[count]) > 0).map(({ kind, count, group }) => (
          <HomeRow
            key={kind}
            icon={<TreeKindIcon kind={kind} size={15} />}
            title={KIND_META[kind].plural}
            meta={stats[count]}
            onPick={() => openGroup(group)}
          />
        ))}
      </div>
    </section>
  );
}

function openGroup(group: string): void {
  // The query is cleared because under a filter `expanded` is not read. The new set holds one id,
  // so whatever else was open closes. Overrides may stay, as they are read only under a query and
  // `setQuery` drops them. All this is set before the command, so the explorer opens on the right
  // group.
  useExplorer.setState({ query: "", expanded: new Set([group]), cursor: group });
  runCommand("ui.openExplorer");
}

/** Before the first import has ended, or when it failed. */
function NoContents() {
  const sync = useWorkspaceStatus((status) => status.sync);
  // Asked first, since a failed run would otherwise fall through to the progress bar below and
  // look as if it were still going.
  if (sync?.phase === "failed") {
    return (
      <section className="home-section">
        <h2>In this app</h2>
        <EmptyState
          compact
          title="The app could not be read"
          body={sync.error?.message}
          action={
            <ActionButton onClick={() => runCommand("ui.importDs")}>
              Import a .ds file…
            </ActionButton>
          }
          testId="home-import-failed"
        />
      </section>
    );
  }
  // Either no run is known yet, or it has ended and the counts are not there yet. Both are short
  // waits without progress to show, so placeholder rows stand in for the groups.
  if (!sync || sync.phase === "done") {
    return (
      <section className="home-section" aria-busy="true">
        <h2>In this app</h2>
        <div className="home-groups">
          <SkeletonRows widths={[72, 56, 80]} />
          <SkeletonRows widths={[48, 44, 76]} />
        </div>
      </section>
    );
  }
  // What remains is a run under way, which has progress to draw.
  return (
    <section className="home-section" role="status" data-testid="home-importing">
      <h2>Reading the app</h2>
      <ProgressBar value={sync.progress.fraction} tone="meter" label="Import" />
      <RunWords run={sync} />
    </section>
  );
}
