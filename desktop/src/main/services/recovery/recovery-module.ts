import type { ServiceModule } from "../../core/service-module.ts";
import { createRecoveryService } from "./recovery-service.ts";

/** Nothing is given back at the end: what is on disk is what the next start offers. */
export const recoveryServiceModule: ServiceModule = {
  name: "recovery",

  register(ctx) {
    const recovery = createRecoveryService(ctx);
    ctx.services.provide("recovery", recovery);
    ctx.rpc.handle("recovery.put", (input) => recovery.put(input));
    ctx.rpc.handle("recovery.list", ({ workspaceId }) => recovery.list(workspaceId));
    ctx.rpc.handle("recovery.get", ({ workspaceId, key, ...options }) =>
      recovery.get(workspaceId, key, options),
    );
    ctx.rpc.handle("recovery.drop", ({ workspaceId, ...dropped }) =>
      recovery.drop(workspaceId, dropped),
    );
  },

  start: (ctx) => ctx.services.get("recovery").start(),
};
