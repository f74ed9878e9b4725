import * as v from "valibot";
import { componentRefParam } from "../../creator/component-ref.ts";
import type { QuickCheckResult, SyncRun } from "../../sync/sync-run.ts";
import { id, integer } from "../shared/building-blocks.ts";

const workspaceId = id;

export const syncParams = {
  "sync.cancel": v.object({ runId: id }),
  "sync.history": v.object({
    workspaceId,
    limit: v.optional(integer(1)),
  }),
  "sync.importDs": v.object({ workspaceId, path: id }),
  "sync.quickCheck": v.object({ workspaceId }),
  "sync.refresh": v.object({
    workspaceId,
    components: v.array(componentRefParam),
    /** Read them from Creator even when that was done a moment ago. */
    force: v.optional(v.boolean()),
  }),
  "sync.start": v.object({
    workspaceId,
    mode: v.optional(v.picklist(["full", "targeted"]), "full"),
    /** For `targeted`. */
    components: v.optional(v.array(componentRefParam)),
  }),
  "sync.status": v.object({ workspaceId }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface SyncResults {
  "sync.cancel": void;
  /** Newest first. */
  "sync.history": SyncRun[];
  "sync.importDs": SyncRun;
  "sync.quickCheck": QuickCheckResult;
  /** Qualified names. */
  "sync.refresh": { changed: string[] };
  "sync.start": SyncRun | null;
  /** The newest run, one under way before all others. */
  "sync.status": SyncRun | null;
}
