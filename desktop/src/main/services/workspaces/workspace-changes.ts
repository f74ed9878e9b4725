/** What a user changes of a workspace that exists. */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { defaultShipTarget } from "@torvel/contracts/creator/environments";
import type { WorkspacePatch } from "@torvel/contracts/rpc/areas/workspaces";
import type { FeaturesFolder } from "@torvel/contracts/rpc/shared/features-folder";
import {
  PROVISIONAL_OWNER,
  sameApp,
  type StoredWorkspace,
  type Workspace,
} from "@torvel/contracts/workspaces/workspace-record";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { absoluteUserPath, isFolder, isSameOrInside } from "./user-paths.ts";
import type { WorkspaceRecords } from "./workspace-records.ts";

/**
 * The methods wait for disk or network between their checks and their save. Each therefore reads
 * the record again with `stored(id)` at the end, and puts its own fields over that, so that edits
 * made meanwhile survive.
 */
export function createWorkspaceChanges(
  ctx: ServiceContext,
  records: WorkspaceRecords,
  detectEnvironments: (workspaceId: string) => void,
) {
  const { services } = ctx;
  const { store, stored, save } = records;

  /** All of the patch or nothing. */
  async function update(id: string, patch: WorkspacePatch): Promise<Workspace> {
    const before = stored(id);
    // Collects what passed its check. A check that throws leaves the stored record as it was,
    // because the one save comes after them all.
    const changes: Partial<StoredWorkspace> = {};
    if (patch.displayName !== undefined) {
      changes.displayName = patch.displayName.trim();
      // A name given here is the user's own, so pulls stop keeping it current.
      changes.displayNameAuto = false;
    }
    if (patch.transport !== undefined) {
      requireLive(before);
      changes.transport = patch.transport;
    }
    if (patch.environmentsEnabled !== undefined) {
      if (before.source.kind === "demo") {
        throw new TorvelError("invalid_params", "The demo app’s environments are fixed");
      }
      // Recorded as the user's answer, which takes the place of whatever was supposed or detected.
      // The ship target is derived anew from the switch, so an environment chosen earlier doesn't
      // outlive it.
      changes.environmentsEnabled = patch.environmentsEnabled;
      changes.environmentsSource = "user";
      changes.environment = defaultShipTarget(patch.environmentsEnabled);
    }
    if (patch.featuresFolder) {
      changes.featuresFolder = await checkedFeaturesFolder(before, patch.featuresFolder);
    }
    if (patch.app) changes.app = checkedApp(before, patch.app);
    // Waits until the app identity is checked too: a refused patch must not leave a new folder
    // behind.
    if (changes.featuresFolder?.mode === "inside") {
      await mkdir(join(before.rootPath, "features"), { recursive: true });
    }
    const workspace = await save({ ...stored(id), ...changes });
    // Sent after the save, so that a listener that reads the record finds the new folder.
    if (changes.featuresFolder) ctx.bus.emit("features.changed", { workspaceId: id });
    return workspace;
  }

  function checkedApp(workspace: StoredWorkspace, app: Workspace["app"]): Workspace["app"] {
    if (workspace.source.kind !== "ds-file") {
      throw new TorvelError(
        "invalid_params",
        "The app identity can only be corrected for .ds-file workspaces",
      );
    }
    // Leaves out the workspace itself, so sending its present identity again is no conflict.
    const other = store
      .all()
      .find(({ id, app: taken }) => id !== workspace.id && sameApp(taken, app));
    if (other) {
      throw new TorvelError(
        "conflict",
        `Another workspace (${other.displayName}) already uses ${app.owner}/${app.app}`,
        { workspaceId: other.id },
      );
    }
    // Takes over these three fields by name; anything else on the patch's object stays out of the
    // record.
    return { dc: app.dc, owner: app.owner, app: app.app };
  }

  async function setContextFolder(id: string, path: string | null): Promise<Workspace> {
    stored(id);
    // Null, an empty string and blanks all clear the folder, with no need for a grant.
    if (!path?.trim()) return save({ ...stored(id), contextFolder: null });
    const folder = absoluteUserPath(path.trim());
    if (!(await isFolder(folder))) {
      throw new TorvelError("invalid_params", "Choose an existing folder");
    }
    await services.get("knowledge").assertProjectFolder(folder);
    // Asked last, so that a path refused by the checks above doesn't get as far as its grant.
    if (!ctx.pathGrants.consume(folder)) {
      throw new TorvelError("forbidden_sender", "Choose the folder with the folder picker");
    }
    return save({ ...stored(id), contextFolder: folder });
  }

  /** Turns a workspace that lives from export files into a live one; its history goes on. */
  async function connectLive(id: string, accountId: string): Promise<Workspace> {
    const before = stored(id);
    checkAccount(before, accountId);
    // `checkSession` hands over nothing but the workspace id, so the account has to be in the
    // record before the check. `save` waits until the session is known to work.
    store.update({ ...before, source: { kind: "live", accountId }, transport: "electron" });
    try {
      await checkSession(id);
    } catch (error) {
      const { source, transport } = before;
      // Puts back just these two fields on a fresh record; going back to the whole of `before`
      // would undo edits made during the check.
      store.update({ ...stored(id), source, transport });
      // Errors of Torvel's own already tell the user what to do, such as signing in; others get
      // one general message.
      if (error instanceof TorvelError) throw error;
      throw new TorvelError("zoho_request_failed", "Could not open this app with that account");
    }
    const connected = stored(id);
    // An export is imported with environments off. Once live, that would let changes reach users,
    // so an open question counts as a yes. The source stays "unknown", which keeps the question
    // open for detection.
    if (connected.environmentsSource === "unknown") {
      connected.environmentsEnabled = true;
      connected.environment = "development";
    }
    const workspace = await save(connected);
    // Detection and the first pull go on in the background. If that pull fails, it is logged and
    // the workspace stays live.
    detectEnvironments(id);
    services
      .get("sync")
      .start(id, { reason: "connect-live" })
      .catch((error: unknown) => {
        ctx.log.warn("first live sync failed", { workspaceId: id, message: messageOf(error) });
      });
    return workspace;
  }

  function checkAccount({ app, source }: StoredWorkspace, accountId: string): void {
    if (source.kind !== "ds-file") {
      throw new TorvelError(
        "invalid_params",
        "Only workspaces imported from a .ds file can be connected live",
      );
    }
    // An import without a known owner carries this placeholder, and no account could open such an
    // app. `update` with an `app` patch replaces it.
    if (app.owner === PROVISIONAL_OWNER) {
      throw new TorvelError("invalid_params", "Confirm the app owner and data center first");
    }
    // Without the zoho service the list is undefined, which ends in the same "not connected"
    // answer as an unknown id.
    const accounts = services.find("zoho")?.accounts();
    const account = accounts?.find(({ id }) => id === accountId);
    if (!account) throw new TorvelError("not_found", "That Zoho account is not connected");
    // An app stored with "eu" and an account with "us" are refused here, before the record is
    // touched or a request made.
    if (account.dc !== app.dc) {
      const [appDc, accountDc] = [app.dc.toUpperCase(), account.dc.toUpperCase()];
      throw new TorvelError(
        "invalid_params",
        `This app is on the ${appDc} data center but the account signs in to ${accountDc}`,
      );
    }
  }

  async function checkSession(workspaceId: string): Promise<void> {
    const client = await services.get("zoho").clientFor(workspaceId);
    if ((await client.checkSession()).state === "connected") return;
    throw new TorvelError(
      "zoho_login_required",
      "Sign in to Zoho in the Creator tab, then connect again",
    );
  }

  return { update, setContextFolder, connectLive };
}

function requireLive({ source }: Workspace): void {
  if (source.kind === "live") return;
  throw new TorvelError(
    "invalid_params",
    source.kind === "demo"
      ? "The demo always uses the built-in fixture"
      : "Connect this workspace live first",
  );
}

async function checkedFeaturesFolder(
  { rootPath }: Workspace,
  folder: FeaturesFolder,
): Promise<FeaturesFolder> {
  if (folder.mode === "inside") return { mode: "inside" };
  const path = absoluteUserPath(folder.path.trim());
  if (!(await isFolder(path))) {
    throw new TorvelError("invalid_params", "Choose an existing features folder");
  }
  // With the root `/w`, `/w/mirror/x` and `/w/.git` are refused, while `/w/docs` passes.
  if (["mirror", ".torvel", ".git"].some((own) => isSameOrInside(path, join(rootPath, own)))) {
    throw new TorvelError(
      "invalid_params",
      "The features folder cannot live inside the mirror or Torvel’s own folders",
    );
  }
  return { mode: "linked", path };
}
