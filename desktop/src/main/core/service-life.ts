/**
 * Takes the service modules through their life, in their fixed order. A module that fails is
 * marked degraded; the others go on without it.
 */
import { messageOf } from "./error-shape.ts";
import type { ServiceContext } from "./service-context.ts";
import type { ServiceModule } from "./service-module.ts";

export function registerAll(ctx: ServiceContext, modules: readonly ServiceModule[]): void {
  for (const module of modules) {
    try {
      module.register(ctx);
    } catch (error) {
      degrade(ctx, module, "failed to register", error);
    }
  }
}

/** False when the user quits meanwhile: then nothing more starts. */
export async function startAll(
  ctx: ServiceContext,
  modules: readonly ServiceModule[],
  isQuitting: () => boolean,
): Promise<boolean> {
  for (const module of modules) {
    if (isQuitting()) return false;
    try {
      await module.start?.(ctx);
    } catch (error) {
      degrade(ctx, module, "failed to start", error);
    }
  }
  if (isQuitting()) return false;
  ctx.services.find("app")?.publishState();
  return true;
}

/** Nobody waits for this work: it may take long. */
export function readyAll(ctx: ServiceContext, modules: readonly ServiceModule[]): void {
  for (const module of modules) {
    void Promise.resolve()
      .then(() => module.ready?.(ctx))
      .catch((error: unknown) => {
        degrade(ctx, module, "ready() failed", error);
        ctx.services.find("app")?.publishState();
      });
  }
}

function degrade(ctx: ServiceContext, module: ServiceModule, what: string, error: unknown): void {
  const message = messageOf(error);
  ctx.log.error(`service ${module.name} ${what}`, { message });
  ctx.services.find("app")?.markDegraded(module.name, message);
}
