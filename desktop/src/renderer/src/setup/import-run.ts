/** Follows the import that this screen has started, from the events of its run. */
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import { useState } from "react";
import { useTopic } from "../rpc/client.ts";

/** The run under way while `active`; null before its first event. */
export function useImportRun(active: boolean): SyncRun | null {
  const [run, setRun] = useState<SyncRun | null>(null);
  useTopic("sync.progress", (next) => {
    if (active && next.mode === "ds-import") setRun(next);
  });
  if (!active && run) setRun(null);
  return active ? run : null;
}
