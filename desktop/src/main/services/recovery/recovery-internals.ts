/** What the removal of a workspace asks of the recovery copies. */
export interface RecoveryInternals {
  /** Keeps every process from writing copies below the folder; null when it can't be had. */
  takeDeletionSentinel(recoveryRoot: string): Promise<{ release(): Promise<void> } | null>;
  /** Whether another process holds a folder of copies below this one. */
  recoveryLocksHeldUnder(recoveryRoot: string): Promise<boolean>;
}

declare module "../../core/service-internals.ts" {
  interface InternalMap {
    recovery: RecoveryInternals;
  }
}
