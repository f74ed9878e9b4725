/*
 * Checks the calls that set up and authorize MCP for an account. The setup calls have exact
 * shapes, while the others still use the shared unsettled schema.
 */
import * as v from "valibot";
import { id, noParams, unsettledParams } from "../shared/building-blocks.ts";

/**
 * Named after the field so that the objects below can use the shorthand.
 */
const accountId = id;

/**
 * `mcp.fixTools` has no default action: leaving out `action` fails.
 */
export const mcpParams = {
  "mcp.status": noParams,
  "mcp.check": v.object({ accountId }),
  "mcp.setup": v.object({ accountId }),
  "mcp.authorize": v.object({ accountId }),
  "mcp.cancel": v.object({ accountId }),
  "mcp.fixTools": v.object({ accountId, action: v.picklist(["add", "remove"]) }),
  "mcp.disconnect": unsettledParams,
  "mcp.record": unsettledParams,
  "mcp.records": unsettledParams,
  "mcp.reportMetadata": unsettledParams,
  "mcp.tools": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface McpResults {}
