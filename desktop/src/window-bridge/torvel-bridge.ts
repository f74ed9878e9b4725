import type { RpcEnvelope } from "@torvel/contracts/rpc/envelope";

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
