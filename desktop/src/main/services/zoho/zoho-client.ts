/** The way to one workspace's application in Creator; each transport has its own. */
import type { Transport } from "@torvel/contracts/workspaces/workspace-record";

export interface ZohoClient {
  readonly transport: Transport;
  checkSession(): Promise<SessionCheck>;
  /** The application's `.ds` export. */
  exportDs(options: ExportOptions): Promise<string>;
  /** The same without the text passing through memory; on failure the file is gone. */
  exportDsToFile?(path: string, options: ExportOptions): Promise<{ bytes: number }>;
  /** One part of the application as Creator's own builder has it. */
  nativeRead?(target: string): Promise<unknown>;
}

export interface SessionCheck {
  state: "connected" | "login_required" | "disconnected" | "error";
  message?: string;
}

export interface ExportOptions {
  signal: AbortSignal;
  onProgress(received: ExportProgress): void;
}

export interface ExportProgress {
  receivedBytes: number;
  /** Absent when Creator doesn't tell. */
  totalBytes?: number;
}
