/*
 * Joins the recovery store to the rest of the app: it tells the store where a workspace's copies
 * belong, prepares that folder, and lends it the secrets service for redacting and sealing.
 * Reading a copy back adds masked versions for display. The service also remembers the folder of
 * each workspace it has seen, because the path can't be looked up once the workspace is removed,
 * and uses it to delete the copies then. `start` has to run for that. Whoever deletes a
 * workspace's files claims its recovery root first, through the internal interface.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { RecoveryGetResult, RecoveryPut } from "@torvel/contracts/rpc/areas/recovery";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { setInternal } from "../../core/service-internals.ts";
import { folderNameOf } from "./recovery-files.ts";
import { ignoreCopies, RECOVERY_ROOT } from "./recovery-ignore.ts";
import {
  createLockJudge,
  recoveryLocksHeldUnder,
  type Sentinel,
  takeDeletionSentinel,
} from "./recovery-lock.ts";
import { createRecoveryStore, type DroppedCopy } from "./recovery-store.ts";

/** For the removal of a workspace with its files. */
export interface RecoveryInternals {
  /** Keeps every process from writing copies into a workspace's folder; null while another does. */
  claimForDeletion(workspaceRoot: string): Promise<Sentinel | null>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    recovery: RecoveryService;
  }
}

declare module "../../core/service-internals.ts" {
  interface InternalMap {
    recovery: RecoveryInternals;
  }
}

export type RecoveryService = ReturnType<typeof createRecoveryService>;

/** Unsaved text that survives a crash, for the window's editors. */
export function createRecoveryService(ctx: ServiceContext) {
  const { services } = ctx;
  const log = ctx.log.child("recovery");
  const judge = createLockJudge(log);
  /** Also of workspaces that were just removed. */
  const folders = new Map<string, string>();

  function folderOf(workspaceId: string): string | null {
    const workspaces = services.get("workspaces");
    // Null also for a workspace that has just been removed, so a late copy gets no folder to go
    // to.
    if (!workspaces.get(workspaceId)) return null;
    return join(workspaces.paths(workspaceId).root, RECOVERY_ROOT, folderNameOf(workspaceId));
  }

  async function prepare(workspaceId: string): Promise<void> {
    const workspaces = services.get("workspaces");
    const { root } = workspaces.paths(workspaceId);
    // Has to come before `ignoreCopies`, which writes a `.gitignore` itself: the other way round,
    // this check would find that file and `ensureFolder` would be skipped.
    if (!existsSync(join(root, ".gitignore"))) await workspaces.ensureFolder(workspaceId);
    await ignoreCopies(root);
  }

  const store = createRecoveryStore({
    log,
    judge,
    folderOf,
    prepare,
    // The secrets service is looked up at each call, here and in the three functions below, so it
    // need not be registered yet when the store is created.
    keysAvailable: () => services.get("secrets").keysAvailable(),
    redact: (workspaceId, text) => services.get("secrets").redactKnown(workspaceId, text),
    seal: (text) => services.get("secrets").seal(text),
    open: (sealed) => services.get("secrets").open(sealed),
  });

  /** With `baseline`, what the copy is compared with is masked for display, too. */
  async function get(
    workspaceId: string,
    key: string,
    { seq, baseline }: { seq?: number; baseline?: string } = {},
  ): Promise<RecoveryGetResult> {
    const secrets = services.get("secrets");
    // Taken before the first await, so that a change of keys while the copy is read or masked
    // shows in the comparison below.
    const keys = secrets.keyGeneration();
    const result = await store.get(workspaceId, key, seq);
    if (!result.ok) return result;
    const shown = await maskBoth(workspaceId, result.text, baseline);
    // With other keys, the masks may have missed a secret.
    if (!secrets.keysAvailable() || secrets.keyGeneration() !== keys) {
      return { ok: false, reason: "unavailable" };
    }
    // The masked fields are present only where they differ from the plain ones: no `displayText`
    // means that `text` can be shown as it is.
    return { ...result, ...shown };
  }

  // Each of the two texts is masked with the other one passed along. A missing display field means
  // "same as the plain text", while null means that masking failed and nothing can be shown in its
  // place.
  async function maskBoth(workspaceId: string, text: string, baseline?: string) {
    const { maskDisplay } = services.get("secrets");
    try {
      const displayText = await maskDisplay(
        workspaceId,
        text,
        baseline === undefined ? [] : [baseline],
      );
      const displayBaseline =
        baseline === undefined ? undefined : await maskDisplay(workspaceId, baseline, [text]);
      return {
        ...(displayText !== text && { displayText }),
        ...(displayBaseline !== baseline && { displayBaseline }),
      };
    } catch (error) {
      log.debug("recovery: a copy could not be masked for display", { message: messageOf(error) });
      // Null for both, even if the first mask succeeded. The copy itself is still returned by
      // `get`.
      return { displayText: null, ...(baseline !== undefined && { displayBaseline: null }) };
    }
  }

  // Must run while the workspaces still exist, as `folderOf` answers null afterwards. Entries of
  // workspaces that are gone stay untouched, and `onWorkspacesChanged` finds the removed ones by
  // them.
  function rememberFolders(workspaces: readonly Workspace[]): void {
    for (const { id } of workspaces) {
      const folder = folderOf(id);
      if (folder !== null) folders.set(id, folder);
    }
  }

  function onWorkspacesChanged(workspaces: readonly Workspace[]): void {
    rememberFolders(workspaces);
    for (const [id, folder] of folders) {
      if (workspaces.some((workspace) => workspace.id === id)) continue;
      // Forgotten before the deletion starts, so that another event in the meantime does not start
      // a second one. Deleting from a Map while iterating over it is allowed.
      folders.delete(id);
      // Not awaited, since this runs in an event handler; a failure ends in the log.
      store.removeWorkspace(id, folder).catch((error: unknown) => {
        const message = messageOf(error);
        log.warn("recovery copies of a removed workspace were not deleted", { message });
      });
    }
  }

  setInternal(ctx, "recovery", {
    async claimForDeletion(workspaceRoot) {
      const recoveryRoot = join(workspaceRoot, RECOVERY_ROOT);
      const sentinel = await takeDeletionSentinel(recoveryRoot, judge);
      // The sentinel comes first, then the look at the locks. `takeLock` checks for the sentinel
      // again after writing its lock, so a process that slips in between is either seen here or
      // gives its lock back. Locks of this process don't count. On success the caller owns the
      // sentinel and has to release it.
      if (sentinel && !(await recoveryLocksHeldUnder(recoveryRoot, judge))) return sentinel;
      await sentinel?.release();
      return null;
    },
  });

  return {
    put: (input: RecoveryPut) => store.put(input),
    list: (workspaceId: string) => store.list(workspaceId),
    get,
    drop: (workspaceId: string, dropped: DroppedCopy) => store.drop(workspaceId, dropped),

    /** Follows the workspaces from now on, and takes away what nobody came back for. */
    async start(): Promise<void> {
      const workspaces = services.get("workspaces").list();
      rememberFolders(workspaces);
      // Subscribed before the sweeps, so that a workspace removed while they run is noticed. Its
      // folder is already remembered by then.
      ctx.bus.on("workspaces.changed", onWorkspacesChanged);
      // One workspace after the other; a sweep that rejects ends the loop and makes `start`
      // reject.
      for (const { id } of workspaces) await store.sweep(id);
    },
  };
}
