import type { Platform } from "../platform/types.ts";
import type { AppDatabase } from "./database/app-database.ts";
import type { AppPaths } from "./app-paths.ts";
import type { EventBus } from "./event-bus.ts";
import type { Logger } from "./logger.ts";
import type { PathGrants } from "./path-grants.ts";
import type { RpcRouter } from "./rpc-router.ts";
import type { RuntimeFlags } from "./runtime-flags.ts";
import type { ServiceLocator } from "./service-locator.ts";
import type { TaskRegistry } from "./task-registry.ts";
import type { WindowRegistry } from "./window-registry.ts";
import type { WorkerPool } from "./worker-pool.ts";

/** What every service module receives: the kernel, and the way to the other services. */
export interface ServiceContext {
  readonly log: Logger;
  readonly paths: AppPaths;
  readonly bus: EventBus;
  readonly db: AppDatabase;
  readonly rpc: RpcRouter;
  readonly tasks: TaskRegistry;
  readonly windows: WindowRegistry;
  readonly services: ServiceLocator;
  readonly workers: WorkerPool;
  readonly pathGrants: PathGrants;
  readonly flags: RuntimeFlags;
  readonly platform: Platform;
  readonly version: string;
}
