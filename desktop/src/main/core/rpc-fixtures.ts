/** Canned answers from a file, so that an end-to-end run starts with them. */
import { readFileSync } from "node:fs";
import type { Environment } from "./dev-environment-file.ts";
import { messageOf } from "./error-shape.ts";
import type { RpcFixture } from "./rpc-router.ts";
import type { ServiceContext } from "./service-context.ts";

export function loadRpcFixtures(ctx: ServiceContext, environment: Environment): void {
  const path = environment["TORVEL_RPC_FIXTURES"];
  if (!path || !ctx.flags.e2e || ctx.flags.packaged) return;
  try {
    ctx.rpc.setFixtures(JSON.parse(readFileSync(path, "utf8")) as Record<string, RpcFixture>);
  } catch (error) {
    ctx.log.error("TORVEL_RPC_FIXTURES could not be loaded", { message: messageOf(error) });
  }
}
