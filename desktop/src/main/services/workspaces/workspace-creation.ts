/** Makes workspaces: from a live application, from an export file, and for the demo. */
import { randomUUID } from "node:crypto";
import { mkdir, readFile, readdir, rm, writeFile } from "node:fs/promises";
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { AppRef } from "@torvel/contracts/creator/app-ref";
import { defaultShipTarget } from "@torvel/contracts/creator/environments";
import type { NewWorkspaceSource } from "@torvel/contracts/rpc/shared/workspace-source";
import {
  PROVISIONAL_OWNER,
  sameApp,
  type StoredWorkspace,
  type Workspace,
  type WorkspaceSource,
} from "@torvel/contracts/workspaces/workspace-record";
import { ACME_OPS_APP, ACME_OPS_DISPLAY_NAME } from "@torvel/creator-core/demo/sample-identity";
import { commitPaths, headCommit } from "@torvel/creator-core/history/repository";
import { messageOf } from "../../core/error-shape.ts";
import { createSerialQueues } from "../../core/serial-queues.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { getInternal } from "../../core/service-internals.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { CLOUD_LABEL, cloudSyncedProvider } from "./cloud-folders.ts";
import { linkNameFromFile } from "./link-name.ts";
import { absoluteUserPath } from "./user-paths.ts";
import {
  ensureFolder,
  folderNameFor,
  identityFile,
  readWorkspaceJson,
} from "./workspace-folder.ts";
import type { WorkspaceRecords } from "./workspace-records.ts";
import { toPublic } from "./workspace-store.ts";

/**
 * Bounds the search for a folder: the plain name first, then the suffixes -2 to -999.
 */
const MAX_FOLDER_NAMES = 999;

/**
 * Narrows the union to one kind, so that each creator can read the fields of its own source
 * without checking again.
 */
type SourceOf<K extends NewWorkspaceSource["kind"]> = Extract<NewWorkspaceSource, { kind: K }>;

/**
 * What the callers decide. `createRecord` adds the id, the folder, the dates and the ship target
 * itself.
 */
interface NewRecord extends Pick<
  StoredWorkspace,
  "app" | "displayName" | "displayNameAuto" | "source" | "transport" | "environmentsEnabled"
> {
  environmentsSource?: Workspace["environmentsSource"];
  /** Never take over the folder of an earlier workspace. */
  newFolder?: boolean;
}

/** A workspace that another installation described. */
export interface ImportedWorkspace {
  app: AppRef;
  displayName: string;
  environmentsEnabled: boolean;
  environmentsSource?: Workspace["environmentsSource"];
  source: WorkspaceSource;
}

/**
 * A live or demo creation ends with its record and drops the undo. An export keeps it, as its
 * import can still fail after the record is made.
 */
interface Creation {
  workspace: StoredWorkspace;
  /** Takes back what the creation added to the folder; what was there before stays. Never fails. */
  undoFolder(): Promise<void>;
}

export interface CreationNeeds {
  /**
   * Called for each creation rather than kept, so a changed setting counts from the next workspace
   * on.
   */
  parentFolder(): string;
  /** Asks Creator, once, whether the application has environments. */
  detectEnvironments(workspaceId: string): void;
}

export function createWorkspaceCreation(
  ctx: ServiceContext,
  records: WorkspaceRecords,
  { parentFolder, detectEnvironments }: CreationNeeds,
) {
  const { store } = records;
  const queues = createSerialQueues();
  /** One at a time: two clicks must find one workspace, and two workspaces need two folders. */
  const inTurn = <T>(work: () => Promise<T>) => queues("create", work);

  // The demo and a live application hold the queue for their whole search and creation. An export
  // takes its turn later, for the record alone.
  async function create(source: NewWorkspaceSource): Promise<Workspace> {
    if (source.kind === "demo") return toPublic(await inTurn(createDemo));
    if (source.kind === "live") return toPublic(await inTurn(() => createLive(source)));
    return createFromExport(source);
  }

  async function createDemo(): Promise<StoredWorkspace> {
    const existing = store.all().find(({ source }) => source.kind === "demo");
    if (existing) {
      // The record may have outlived its folder, so the folder is seen to before the old demo is
      // handed out.
      await ensureFolder(existing);
      // Without a mirror it still waits for its import, which an announcement starts.
      if (!existing.stats) records.emitChanged();
      return existing;
    }
    const { workspace } = await createRecord({
      app: ACME_OPS_APP,
      displayName: ACME_OPS_DISPLAY_NAME,
      displayNameAuto: false,
      source: { kind: "demo" },
      transport: "fixture",
      environmentsEnabled: true,
    });
    return workspace;
  }

  async function createLive(source: SourceOf<"live">): Promise<StoredWorkspace> {
    const { accountId, app } = source;
    // The demo is passed over: its sample application must not stand in the way of a real one with
    // the same identity.
    const existing = store
      .all()
      .find((workspace) => workspace.source.kind !== "demo" && sameApp(workspace.app, app));
    if (existing?.source.kind === "live") {
      // Asking twice with one account gives the same workspace. Another account is put into the
      // existing record, so the id, folder and history go on.
      if (existing.source.accountId === accountId) return existing;
      const rebound: StoredWorkspace = { ...existing, source: { kind: "live", accountId } };
      await records.save(rebound);
      return rebound;
    }
    if (existing) {
      throw new TorvelError(
        "conflict",
        `${existing.displayName} was imported from a .ds file — use Connect live on that workspace to keep its history`,
        { workspaceId: existing.id },
      );
    }
    const { workspace } = await createRecord({
      app,
      ...namedOr(source.displayName, app.app),
      source: { kind: "live", accountId },
      transport: "electron",
      environmentsEnabled: true,
    });
    // The record starts with environments on and their source "unknown". The answer arrives later
    // and isn't waited for.
    detectEnvironments(workspace.id);
    return workspace;
  }

  async function createFromExport(source: SourceOf<"ds-file">): Promise<Workspace> {
    // Looked up before anything is made: without the service there could be no import, just an
    // empty workspace.
    const sync = ctx.services.find("sync");
    if (!sync) throw new TorvelError("internal", "The sync service is not available");
    const path = absoluteUserPath(source.path);
    // A file that fails here leaves neither a record nor a folder to take back.
    await sync.validateDsPath(path);
    // `||` after the trim lets a blank owner or name fall through as if it were absent. Without a
    // name, `Order Desk (2).ds` gives `Order_Desk`.
    const app: AppRef = {
      dc: source.app?.dc ?? "us",
      owner: source.app?.owner?.trim() || PROVISIONAL_OWNER,
      app: source.app?.app?.trim() || linkNameFromFile(path),
    };
    // The turn ends with the record. The import runs outside the queue, so a large file doesn't
    // hold up the creation of other workspaces.
    const creation = await inTurn(() =>
      createRecord({
        app,
        ...namedOr(source.displayName, app.app),
        source: { kind: "ds-file", path, importedAt: new Date().toISOString() },
        transport: null,
        environmentsEnabled: false,
      }),
    );
    const { id } = creation.workspace;
    try {
      const run = await sync.importDsFile(id, path, "ds-file");
      // A run can end without success and still not throw. It becomes an error here, so that both
      // ways of failing pass through the `catch` and the workspace is taken back.
      if (run.phase !== "done") {
        throw new TorvelError(
          run.phase === "cancelled" ? "cancelled" : "invalid_params",
          run.error?.message ?? "The .ds file could not be imported",
          { code: run.error?.code },
        );
      }
    } catch (error) {
      await takeBack(creation);
      throw error;
    }
    // Read again, as the import has run since `creation.workspace` was filled.
    return toPublic(records.stored(id));
  }

  async function takeBack({ workspace: { id }, undoFolder }: Creation): Promise<void> {
    // One transaction, so that no runs stay behind without their workspace. The mirror is closed
    // before its folder is cleared, and the announcement comes last, when all of it is gone.
    ctx.db.tx(() => {
      store.remove(id);
      ctx.services.get("sync").purgeWorkspace(id);
    });
    getInternal(ctx, "mirror")?.close(id);
    await undoFolder();
    records.emitChanged();
  }

  async function createImported(imported: ImportedWorkspace): Promise<Workspace> {
    // A live workspace described as "off" with no source is stored as on. An "off" with the source
    // "user" stays off, and so does one that isn't live.
    const { environmentsSource = "unknown", source } = imported;
    // An "off" that nobody answered is the old default, and never means that changes go live.
    const unanswered = source.kind === "live" && environmentsSource === "unknown";
    const { workspace } = await inTurn(() =>
      createRecord({
        ...imported,
        environmentsEnabled: imported.environmentsEnabled || unanswered,
        displayNameAuto: false,
        transport: source.kind === "live" ? "electron" : null,
        newFolder: true,
      }),
    );
    return toPublic(workspace);
  }

  // The steps depend on their order: choose the folder, remember its state, fill it, commit,
  // insert the record. A failure from the filling on runs the undo and is then thrown on.
  async function createRecord({ newFolder = false, ...given }: NewRecord): Promise<Creation> {
    const parent = parentFolder();
    await mkdir(parent, { recursive: true });
    const rootPath = await allocateRoot(parent, given.app, newFolder);
    // Has to come before `ensureFolder`, or the new files would count as having been there.
    const restoreFolder = await rememberFolder(rootPath);
    // A failed clean-up is logged and swallowed, so the caller still gets the error that made the
    // creation fail.
    const undoFolder = () =>
      restoreFolder().catch((error: unknown) => {
        ctx.log.warn("a failed creation left its folder behind", { message: messageOf(error) });
      });
    // The id takes the first twelve hex digits of a UUID, which are 48 random bits. `lastSync` and
    // `stats` stay null until there is a mirror.
    const workspace: StoredWorkspace = {
      id: `ws_${randomUUID().replaceAll("-", "").slice(0, 12)}`,
      app: { dc: given.app.dc, owner: given.app.owner, app: given.app.app },
      displayName: given.displayName,
      source: given.source,
      transport: given.transport,
      environment: defaultShipTarget(given.environmentsEnabled),
      environmentsEnabled: given.environmentsEnabled,
      environmentsSource: given.environmentsSource ?? "unknown",
      featuresFolder: { mode: "inside" },
      rootPath,
      createdAt: new Date().toISOString(),
      lastSync: null,
      stats: null,
      contextFolder: null,
      displayNameAuto: given.displayNameAuto,
      needsFullStage: false,
    };
    try {
      await ensureFolder(workspace);
      // No commit yet means a new history, which begins with the ignore file alone. Otherwise the
      // commits of an earlier workspace are continued.
      if ((await headCommit(rootPath)) === null) {
        await commitPaths(rootPath, [".gitignore"], `Create workspace ${workspace.displayName}`);
      } else {
        // The earlier workspace may have left files in its mirror that no commit holds.
        workspace.needsFullStage = true;
      }
      // Comes after the work on disk, so a folder or commit that fails leaves no record pointing
      // at it.
      store.insert(workspace);
    } catch (error) {
      await undoFolder();
      throw error;
    }
    await records.writeIdentity(workspace.id);
    warnOfCloudFolder(rootPath);
    records.emitChanged();
    return { workspace, undoFolder };
  }

  // For a name `us__me__crm`, the candidates are that, then `us__me__crm-2`, and so on. A path
  // that doesn't exist is taken at once; one that does has to pass the two tests below.
  async function allocateRoot(parent: string, app: AppRef, newFolder: boolean): Promise<string> {
    const name = folderNameFor(app);
    for (let n = 1; n <= MAX_FOLDER_NAMES; n++) {
      const root = join(parent, n === 1 ? name : `${name}-${n}`);
      if (!existsSync(root)) return root;
      // A folder in use by a known workspace is skipped. With `newFolder`, even an empty one is.
      if (newFolder || store.byRoot(root)) continue;
      // The same application's folder without a record is taken up again, with its history. A
      // folder holding anything else is left alone.
      if ((await holdsApp(root, app)) || (await isEmptyFolder(root))) return root;
    }
    throw new TorvelError("conflict", "Could not allocate a workspace folder");
  }

  // Just a warning: the workspace is already made and stays where it is.
  function warnOfCloudFolder(root: string): void {
    const provider = cloudSyncedProvider(root);
    if (!provider) return;
    ctx.bus.emit("notify", {
      id: `cloud-folder-${randomUUID()}`,
      level: "warning",
      title: `Your mirror folder is synced by ${CLOUD_LABEL[provider]}`,
      body: "Mirror repos contain your app’s code, including any hard-coded credentials. Choose a local folder in Settings → Zoho.",
      action: { label: "Open Settings", command: "ui.openSettings", args: { section: "zoho" } },
    });
  }

  return { create, createImported };
}

/** A name that nobody gave is kept current by each pull. */
function namedOr(
  given: string | undefined,
  linkName: string,
): Pick<StoredWorkspace, "displayName" | "displayNameAuto"> {
  // A name of blanks counts as none, so the link name stands in and the pulls may replace it.
  const displayName = given?.trim();
  return displayName
    ? { displayName, displayNameAuto: false }
    : { displayName: linkName, displayNameAuto: true };
}

async function holdsApp(root: string, app: AppRef): Promise<boolean> {
  // `Object(undefined)` is an empty object, so a folder without a readable identity yields
  // undefined fields, which the next line turns into a no.
  const { dc, owner, app: linkName } = Object((await readWorkspaceJson(root))?.["app"]) as AppRef;
  if (typeof owner !== "string" || typeof linkName !== "string") return false;
  return sameApp({ dc, owner, app: linkName }, app);
}

async function isEmptyFolder(path: string): Promise<boolean> {
  // The made-up entry gives an unreadable path a length of 1, so it doesn't pass for empty.
  return (await readdir(path).catch(() => ["unreadable"])).length === 0;
}

/** Answers how to bring the folder back to what it is now. */
async function rememberFolder(root: string): Promise<() => Promise<void>> {
  const entries = await readdir(root).catch(() => null);
  // There was no folder, so undoing removes it whole; `force` accepts that it may not have been
  // made yet.
  if (entries === null) return () => rm(root, { recursive: true, force: true });
  if (entries.length === 0) {
    // The folder itself was there before, so its contents go and it stays.
    return async () => {
      for (const name of await readdir(root)) {
        await rm(join(root, name), { recursive: true, force: true });
      }
    };
  }
  // The folder of an earlier workspace: its history and features are worth more than tidiness.
  const identity = await readFile(identityFile(root));
  // Read without an encoding, so the same bytes are written back.
  return () => writeFile(identityFile(root), identity);
}
