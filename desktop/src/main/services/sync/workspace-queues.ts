import { createSerialQueues } from "../../core/serial-queues.ts";

/**
 * What orders the work of one workspace: one export downloads at a time, and one pipeline, import
 * or refresh writes the mirror at a time. A download may go on beside the pipeline before it.
 */
export type WorkspaceQueues = ReturnType<typeof createWorkspaceQueues>;

export function createWorkspaceQueues() {
  return { enqueue: createSerialQueues(), enqueueExport: createSerialQueues() };
}
