/** Torvel's own database while it is damaged: nothing is saved until a backup takes its place. */
import type { DbRecoveryStatus } from "@torvel/contracts/database-recovery";
import { create } from "zustand";
import { hasBridge, onTopic, rpcInvokeOrNull } from "../rpc/client.ts";

interface DbRecovery {
  /** Null while the database is sound, as far as the window knows. */
  status: DbRecoveryStatus | null;
  /** The way back fills the window: `only` when there is nothing else to do in it. */
  screen: "only" | "asked" | null;
}

export const useDbRecoveryState = create<DbRecovery>(() => ({ status: null, screen: null }));

/** Once per window. Damage that was there before the window leaves nothing else to do in it. */
export function installDbRecovery(): void {
  if (!hasBridge()) return;
  const ask = async (change: Partial<DbRecovery>) => {
    const status = await rpcInvokeOrNull("app.dbRecovery.status");
    if (status?.state === "recovering") useDbRecoveryState.setState({ ...change, status });
  };
  onTopic("app.dbHealth", () => void ask({}));
  void ask({ screen: "only" });
}
