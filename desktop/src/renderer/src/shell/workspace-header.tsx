/*
 * Draws the button that names the application at work and tells the age of its sync, with a menu
 * that lists the applications and an import command. All that it shows comes from the workspace
 * status store and a clock. Choosing an application only sends a request; the header changes once
 * the store follows the new active workspace.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { Check, ChevronsUpDown, FileInput } from "lucide-react";
import { Menu } from "../kit/overlays.tsx";
import { runCommand } from "../navigation/commands.ts";
import { rpcInvokeOrToast } from "../rpc/client.ts";
import { useWorkspaceStatus } from "../state/workspace-status.ts";
import { syncedLabel } from "../text/ages.ts";
import { useClock } from "./clock.ts";

/** Tells applications of one name apart. */
const SOURCE_WORD: Record<Workspace["source"]["kind"], string> = {
  live: "Live",
  "ds-file": "From a file",
  demo: "Demo",
};

/** The application at work, and the way to another one. */
export function WorkspaceHeader() {
  const workspace = useWorkspaceStatus((status) => status.workspace);
  const workspaces = useWorkspaceStatus((status) => status.workspaces);
  // The time in the stats wins. The workspace record's last sync fills in while stats are null, as
  // they are right after a switch; with neither, the label reads "Not synced yet".
  const syncedAt = useWorkspaceStatus(
    ({ stats, workspace: shown }) => stats?.syncedAt ?? shown?.lastSync?.at,
  );
  const now = useClock(30_000);
  // Stands below the hooks, since React needs the same hooks called in the same order on each
  // render.
  if (!workspace) return null;

  const content = (
    <>
      <span className="workspace-initial" aria-hidden>
        {workspace.displayName.charAt(0).toUpperCase()}
      </span>
      <span className="workspace-text">
        <span className="workspace-name cut">{workspace.displayName}</span>
        <span className="workspace-age cut">{syncedLabel(syncedAt, now).label}</span>
      </span>
    </>
  );
  return (
    <Menu
      align="start"
      testId="workspace-menu"
      trigger={
        <button type="button" className="workspace-header" aria-label="Switch application">
          {content}
          <ChevronsUpDown size={14} aria-hidden />
        </button>
      }
      items={[
        ...workspaces.map(({ id, displayName, source }) => ({
          id,
          label: (
            <span className="workspace-choice">
              <span className="cut">{displayName}</span>
              <span>{SOURCE_WORD[source.kind]}</span>
            </span>
          ),
          icon: (
            <Check size={14} aria-hidden visibility={id === workspace.id ? "visible" : "hidden"} />
          ),
          onSelect: () => void switchTo(id),
        })),
        "separator",
        {
          id: "import",
          label: "Import a .ds file…",
          icon: <FileInput size={14} aria-hidden />,
          onSelect: () => runCommand("ui.importDs"),
        },
      ]}
    />
  );
}

/**
 * Sets nothing in the window itself: the new id comes back through the app state, which the status
 * store subscribes to.
 */
async function switchTo(workspaceId: string): Promise<void> {
  const title = "The application could not be opened";
  await rpcInvokeOrToast("workspaces.setActive", { workspaceId }, title);
}
