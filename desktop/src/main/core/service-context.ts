import type { Platform } from "../platform/types.ts";
import type { AppDatabase } from "./database/app-database.ts";
import { openAppDatabase } from "./database/open-app-database.ts";
import { resolvePaths, type AppPaths } from "./app-paths.ts";
import { createEventBus, type EventBus } from "./event-bus.ts";
import { createLogger, type Logger, type LogLevel } from "./logger.ts";
import { createPathGrants, type PathGrants } from "./path-grants.ts";
import { createRpcRouter, type RpcRouter } from "./rpc-router.ts";
import type { RuntimeFlags } from "./runtime-flags.ts";
import { createServiceLocator, type ServiceLocator } from "./service-locator.ts";
import { createTaskRegistry, type TaskRegistry } from "./task-registry.ts";
import { createWindowRegistry, type WindowRegistry } from "./window-registry.ts";
import { createWorkerPool, type WorkerPool } from "./worker-pool.ts";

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

export interface ServiceContextOptions {
  platform: Platform;
  flags: RuntimeFlags;
  userData: string;
  version: string;
  devEnvFile: string | null;
  /** Null: jobs run in this thread. */
  workerPath: string | null;
  /** Null: the usual place. */
  workspacesRoot: string | null;
  logLevel: LogLevel;
}

export function createServiceContext(options: ServiceContextOptions): ServiceContext {
  const { flags, platform, version } = options;
  const log = createLogger("main", options.logLevel);
  const paths = resolvePaths(options.userData, {
    e2e: flags.e2e,
    workspacesRoot: options.workspacesRoot,
    devEnvFile: options.devEnvFile,
  });
  const bus = createEventBus(log.child("bus"));
  return {
    log,
    paths,
    bus,
    db: openAppDatabase(paths.appDb, log.child("db")),
    rpc: createRpcRouter(log.child("rpc"), { allowFixtures: flags.e2e && !flags.packaged }),
    tasks: createTaskRegistry(bus),
    windows: createWindowRegistry(),
    services: createServiceLocator(),
    workers: createWorkerPool({ workerPath: options.workerPath }),
    pathGrants: createPathGrants(),
    flags,
    platform,
    version,
  };
}
