/** From the user's wish to quit to the end of the process: ask, stop the services, close up. */
import type { Life } from "../platform/types.ts";
import { messageOf } from "./error-shape.ts";
import { passCloseGate } from "./exit-gate.ts";
import type { ServiceContext } from "./service-context.ts";
import type { ServiceModule } from "./service-module.ts";
import { withTimeout } from "./with-timeout.ts";

const STOP_MS = 3000;
const POOL_CLOSE_MS = 2000;

export interface QuitSequence {
  /** The services exist from now on, so a quit has something to ask and to stop. */
  cover(ctx: ServiceContext, modules: readonly ServiceModule[]): void;
  /** The close gate let the quit through. */
  isQuitting(): boolean;
}

export function installQuitSequence(life: Life): QuitSequence {
  let covered: { ctx: ServiceContext; modules: readonly ServiceModule[] } | null = null;
  let asking = false;
  let quitting = false;

  life.onBeforeQuit((hold) => {
    if (!covered || quitting) return;
    hold();
    if (asking) return;
    asking = true;
    void quit(covered.ctx, covered.modules);
  });

  async function quit(ctx: ServiceContext, modules: readonly ServiceModule[]): Promise<void> {
    let passed = false;
    try {
      passed = await passCloseGate(ctx, "quit");
    } catch (error) {
      ctx.log.error("quit failed; Torvel stays open", { message: messageOf(error) });
    } finally {
      asking = false;
    }
    if (!passed) return;
    quitting = true;
    await stopServices(ctx, modules);
    life.quit();
  }

  return {
    cover: (ctx, modules) => void (covered = { ctx, modules }),
    isQuitting: () => quitting,
  };
}

/** Failures and late services are passed over: by now the user wants to be gone. */
async function stopServices(ctx: ServiceContext, modules: readonly ServiceModule[]): Promise<void> {
  const stop = async (module: ServiceModule) => module.stop?.(ctx);
  await Promise.allSettled(modules.map((module) => withTimeout(stop(module), STOP_MS)));
  await Promise.allSettled([withTimeout(ctx.workers.close(), POOL_CLOSE_MS)]);
  try {
    ctx.db.close();
  } catch {}
}
