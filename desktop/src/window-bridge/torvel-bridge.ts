import type { PageStart } from "@torvel/contracts/page-link";
import type { RpcEnvelope } from "@torvel/contracts/rpc/envelope";
import { IPC_CHANNELS } from "@torvel/contracts/window-channel-names";
import type { PageLink } from "./page-link.ts";

/** The window's only way to the main process: the global `torvel`. */
export interface TorvelBridge {
  /** Resolves with the main process's answer, also when that is a failure. */
  invoke(method: string, params?: unknown): Promise<RpcEnvelope>;
  /** Sends without an answer; the main process honours a few methods only. */
  fire(method: string, params?: unknown): void;
  on(topic: string, listener: (payload: unknown) => void): () => void;
  /** The full path of a file that the user dropped or picked, "" when there is none. */
  pathForFile(file: File): string;
  /** As the runtime names it: "linux", "darwin", "win32". */
  readonly platform: string;
  /** Whether this window measures its own performance. */
  readonly perf: boolean;
}

declare global {
  /** Absent when the interface runs outside the desktop shell. */
  var torvel: TorvelBridge | undefined;
}

export function createTorvelBridge(
  link: Pick<PageLink, "request" | "post" | "onEvent">,
  start: Pick<PageStart, "atLoad" | "args" | "platform">,
  pathOf: (file: File) => string,
): TorvelBridge {
  const listenersByTopic = new Map<string, Set<(payload: unknown) => void>>();

  link.onEvent(IPC_CHANNELS.event, (event) => {
    const { topic, payload } = event as { topic: string; payload: unknown };
    for (const listener of listenersByTopic.get(topic) ?? []) {
      try {
        listener(payload);
      } catch (error) {
        console.error("[torvel] event listener failed", topic, error);
      }
    }
  });

  const startup = start.atLoad[IPC_CHANNELS.perfStartup] as
    | { packaged?: unknown }
    | null
    | undefined;
  return Object.freeze({
    invoke: (method: string, params?: unknown) =>
      link.request(IPC_CHANNELS.rpc, { method, params }) as Promise<RpcEnvelope>,
    fire: (method: string, params?: unknown) => link.post(IPC_CHANNELS.fire, { method, params }),
    on(topic: string, listener: (payload: unknown) => void) {
      const listeners = listenersByTopic.get(topic) ?? new Set();
      listenersByTopic.set(topic, listeners.add(listener));
      return () => void listeners.delete(listener);
    },
    pathForFile(file: File) {
      const path = pathOf(file);
      if (path !== "") link.post(IPC_CHANNELS.pathGrant, path);
      return path;
    },
    platform: start.platform,
    perf: startup?.packaged === false && start.args.includes("--torvel-perf"),
  });
}
