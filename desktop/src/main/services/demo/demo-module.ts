/*
 * Connects the demo service to the rest of the application and decides what happens to it at the
 * start. In a demo run, `ready` imports and opens the demo; in other runs it only brings an
 * existing demo workspace up to date. `bootDemo` is the shared path for that start and for the RPC
 * method, and it relies on `register` having provided the service.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ServiceModule } from "../../core/service-module.ts";
import { createDemoService, type DemoService } from "./demo-service.ts";

/**
 * Lets `services.get("demo")` be typed without a cast.
 */
declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    demo: DemoService;
  }
}

export const demoServiceModule: ServiceModule = {
  name: "demo",

  register(ctx) {
    const demo = createDemoService(ctx);
    ctx.services.provide("demo", demo);
    // Not awaited, which is fine because the handler catches and logs its own import errors.
    ctx.bus.on("workspaces.changed", (list) => void demo.onWorkspacesChanged(list));
    ctx.rpc.handle("demo.status", () => demo.status());
    ctx.rpc.handle("demo.ensureWorkspace", (options) => bootDemo(ctx, options));
  },

  async ready(ctx) {
    if (!ctx.flags.demo) {
      // The last run's import may have failed, or this build may bring another sample.
      await ctx.services.get("demo").onWorkspacesChanged(ctx.services.get("workspaces").list());
      return;
    }
    const startedMs = performance.now();
    await bootDemo(ctx, { completeOnboarding: true });
    ctx.log.info("demo boot complete", { ms: Math.round(performance.now() - startedMs) });
  },

  stop: ({ services }) => services.get("demo").flush(),
};

/** Makes the demo ready and opens it. */
export async function bootDemo(
  { services }: ServiceContext,
  { completeOnboarding }: { completeOnboarding: boolean },
): Promise<Workspace> {
  // Resolves only after any import needed, so the workspace becomes active once it can be browsed.
  const { id } = await services.get("demo").ensureDemoWorkspace();
  const app = services.get("app");
  app.setActiveWorkspace(id);
  if (completeOnboarding) {
    services.get("settings").update({ onboarding: { completed: true, step: "done" } });
    // Follows the settings update, so that the published state can carry the finished onboarding.
    app.publishState();
  }
  return services.get("workspaces").require(id);
}
