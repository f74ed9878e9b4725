import { existsSync } from "node:fs";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { IndexHandle } from "./index-handle.ts";

/** One open handle for each workspace that somebody has asked about. */
export function createOpenIndexes({ services, log }: Pick<ServiceContext, "services" | "log">) {
  const handles = new Map<string, IndexHandle>();

  /** Null while there is no index that can be read. Fails for an unknown workspace. */
  function handleOf(workspaceId: string): IndexHandle | null {
    const open = handles.get(workspaceId);
    if (open) return open;
    const { indexDb } = services.get("workspaces").paths(workspaceId);
    if (!existsSync(indexDb)) return null;
    try {
      const handle = new IndexHandle(indexDb);
      handles.set(workspaceId, handle);
      return handle;
    } catch (error) {
      log.warn("could not open the workspace index", { workspaceId, message: messageOf(error) });
      return null;
    }
  }

  function close(workspaceId: string): void {
    handles.get(workspaceId)?.close();
    handles.delete(workspaceId);
  }

  return { handleOf, close };
}
