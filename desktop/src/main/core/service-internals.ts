/**
 * Operations that services offer each other beside their public face. A service module tells the
 * type of its entry here, as it does in the locator:
 *
 *     declare module "../../core/service-internals.ts" {
 *       interface InternalMap { mirror: MirrorInternals }
 *     }
 */
import type { ServiceContext } from "./service-context.ts";

// oxlint-disable-next-line typescript/no-empty-interface -- filled by the service modules
export interface InternalMap {}

const internalsByContext = new WeakMap<ServiceContext, Map<string, unknown>>();

export function setInternal<K extends keyof InternalMap>(
  ctx: ServiceContext,
  name: K,
  internals: InternalMap[K],
): void {
  const entries = internalsByContext.get(ctx) ?? new Map<string, unknown>();
  internalsByContext.set(ctx, entries.set(name, internals));
}

/** Null while the service is absent or not registered yet. */
export function getInternal<K extends keyof InternalMap>(
  ctx: ServiceContext,
  name: K,
): InternalMap[K] | null {
  return (internalsByContext.get(ctx)?.get(name) ?? null) as InternalMap[K] | null;
}
