/**
 * The services by name. A service module tells its type here, so that nobody needs a cast:
 *
 *     declare module "../../core/service-locator.ts" {
 *       interface ServiceMap { mirror: MirrorService }
 *     }
 */
// oxlint-disable-next-line typescript/no-empty-interface -- filled by the service modules
export interface ServiceMap {}

export interface ServiceLocator {
  /** A second service under the same name replaces the first. */
  provide<K extends keyof ServiceMap>(name: K, service: ServiceMap[K]): void;
  /** Look a service up at the moment of the call, never while registering. */
  get<K extends keyof ServiceMap>(name: K): ServiceMap[K];
  has(name: keyof ServiceMap): boolean;
  /** Null for a service that is not part of this build or failed to register. */
  find<K extends keyof ServiceMap>(name: K): ServiceMap[K] | null;
}

export function createServiceLocator(): ServiceLocator {
  const services = new Map<string, unknown>();
  return {
    provide: (name, service) => void services.set(name, service),
    get(name) {
      const service = services.get(name);
      if (service == null) throw new Error(`Service not registered: ${String(name)}`);
      return service as never;
    },
    has: (name) => services.get(name) != null,
    find: (name) => (services.get(name) ?? null) as never,
  };
}
