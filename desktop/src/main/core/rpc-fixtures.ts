/** Canned answers from a file, so that an end-to-end run starts with them. */
import { readFileSync } from "node:fs";
import { checkRecord } from "@torvel/contracts/check-record";
import { rpcParamSchemas } from "@torvel/contracts/rpc/rpc-param-schemas";
import type { Environment } from "./dev-environment-file.ts";
import { messageOf } from "./error-shape.ts";
import type { ServiceContext } from "./service-context.ts";

export function loadRpcFixtures(ctx: ServiceContext, environment: Environment): void {
  const path = environment["TORVEL_RPC_FIXTURES"];
  // Needs all three: a path, an end-to-end run and an unpackaged build.
  if (!path || !ctx.flags.e2e || ctx.flags.packaged) return;
  try {
    const fixtures: unknown = JSON.parse(readFileSync(path, "utf8"));
    // Uses the parameter schema of test.setRpcFixtures, so the file must have the shape which that
    // method accepts.
    const checked = checkRecord(rpcParamSchemas["test.setRpcFixtures"], { fixtures });
    if (!checked.ok) throw new Error(checked.problems.map(({ path }) => path).join(", "));
    ctx.rpc.setFixtures(checked.value.fixtures);
  } catch (error) {
    // Start-up continues after a file that is unreadable, malformed or refused, and the answers
    // set earlier stay in place.
    ctx.log.error("TORVEL_RPC_FIXTURES could not be loaded", { message: messageOf(error) });
  }
}
