/** What the removal of a workspace asks of the application intelligence. */
export interface IntelInternals {
  cancelWorkspace(workspaceId: string): Promise<void>;
  /** Deletes the workspace's rows, inside the caller's transaction. */
  purgeWorkspace(workspaceId: string): void;
}

declare module "../../core/service-internals.ts" {
  interface InternalMap {
    intel: IntelInternals;
  }
}
