/** For tests: a store of recovery copies over a folder, with a sealing that anybody can read. */
import { join } from "node:path";
import type { RecoveryPut } from "@torvel/contracts/rpc/areas/recovery";
import { createLogger } from "../../core/logger.ts";
import { folderNameOf } from "./recovery-files.ts";
import { createLockJudge, type LockJudge } from "./recovery-lock.ts";
import { createRecoveryStore, type RecoveryStoreDeps } from "./recovery-store.ts";

export const WORKSPACE_ID = "ws_000000000001";

/** `root` is the workspace's folder; its `.torvel` must exist. */
export function openStore(
  root: string,
  {
    judge = {},
    ...deps
  }: Partial<Omit<RecoveryStoreDeps, "judge">> & { judge?: Partial<LockJudge> } = {},
) {
  const log = createLogger("main", "error", () => {});
  // `judge` is merged member by member, so a test can replace just the clock or the processes; the
  // other dependencies replace the defaults below one by one.
  return createRecoveryStore({
    log,
    judge: { ...createLockJudge(log), ...judge },
    folderOf: (id) => join(root, ".torvel", "edits", "recovery", folderNameOf(id)),
    prepare: async () => {},
    keysAvailable: () => true,
    // Stands in for the known secrets with a single word, so `one, hunter2` is stored and read
    // back with the placeholder.
    redact: async (_, text) => text.replaceAll("hunter2", "TORVEL_SECRET_0a1b2c3d"),
    seal: async (text) => `key1:${text}`,
    // Cuts off the five characters of the prefix, so `key1:one` opens as `one`; another prefix
    // gives null, as for text sealed by other keys.
    open: async (sealed) => (sealed.startsWith("key1:") ? sealed.slice(5) : null),
    ...deps,
  });
}

/**
 * A complete input whose `more` is applied last and so can change everything, such as `key` or
 * `session`; no session is set by default.
 */
export function copy(revision: number, text: string, more: Partial<RecoveryPut> = {}): RecoveryPut {
  return {
    workspaceId: WORKSPACE_ID,
    key: "fn:Orders.Check",
    scope: "edits",
    target: "fn:Orders.Check",
    label: "Orders.Check",
    how: { kind: "code", saveTarget: { kind: "function", qname: "Orders.Check" } },
    revision,
    baseHash: "b0",
    text,
    ...more,
  };
}
