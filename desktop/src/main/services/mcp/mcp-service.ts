/** What others ask of the live-data connections. */
export interface McpService {
  /** `yes` when Creator says that the application has environments. */
  environmentSignal(workspaceId: string): Promise<"yes" | "unknown">;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    mcp: McpService;
  }
}
