import type { ServiceContext } from "./service-context.ts";

export interface ServiceModule {
  /** Stands in log lines and in the list of degraded services. */
  readonly name: string;
  /**
   * Provides the service, handles its methods, listens to events. The modules after this one are
   * not registered yet, so look other services up inside operations only.
   */
  register(ctx: ServiceContext): void;
  /** Awaited before the next module starts. */
  start?(ctx: ServiceContext): void | Promise<void>;
  /** Background work that may take long; nobody waits for it. */
  ready?(ctx: ServiceContext): void | Promise<void>;
  /** Closes what `start` opened; 3 seconds at most. */
  stop?(ctx: ServiceContext): void | Promise<void>;
}
