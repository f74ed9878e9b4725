import { unsettledParams } from "../shared/building-blocks.ts";

export const mcpParams = {
  "mcp.status": unsettledParams,
  "mcp.check": unsettledParams,
  "mcp.setup": unsettledParams,
  "mcp.authorize": unsettledParams,
  "mcp.cancel": unsettledParams,
  "mcp.fixTools": unsettledParams,
  "mcp.disconnect": unsettledParams,
  "mcp.record": unsettledParams,
  "mcp.records": unsettledParams,
  "mcp.reportMetadata": unsettledParams,
  "mcp.tools": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface McpResults {}
