import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";

/**
 * Keeps the system awake while anybody works. However many ask, the system gets one request; the
 * display may still sleep.
 */
export function createKeepAwake(ctx: ServiceContext) {
  const workers = new Set<string>();
  let release: (() => void) | null = null;

  return function keepAwake(key: string, on: boolean): void {
    if (on) workers.add(key);
    else workers.delete(key);
    if (ctx.flags.e2e) return;
    const wanted = workers.size > 0 && ctx.services.get("settings").get().notifications.keepAwake;
    try {
      if (wanted) release ??= ctx.platform.desktop.keepAwake();
      else {
        const end = release;
        release = null;
        end?.();
      }
    } catch (error) {
      ctx.log.debug("keep-awake request failed", { message: messageOf(error) });
    }
  };
}
