/** A whole service context for tests: the real kernel over memory and a temporary folder. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { createFakePlatform, type FakePlatform } from "../platform/fake.ts";
import { resolvePaths } from "./app-paths.ts";
import { openDatabase } from "./database/app-database.ts";
import { createEventBus } from "./event-bus.ts";
import { createLogger } from "./logger.ts";
import { createPathGrants } from "./path-grants.ts";
import { createRpcRouter } from "./rpc-router.ts";
import { resolveRuntimeFlags, type RuntimeFlags } from "./runtime-flags.ts";
import type { ServiceContext } from "./service-context.ts";
import { createServiceLocator } from "./service-locator.ts";
import { createTaskRegistry } from "./task-registry.ts";
import { createWindowRegistry } from "./window-registry.ts";
import { createWorkerPool } from "./worker-pool.ts";

export type TestContext = ServiceContext & { readonly platform: FakePlatform };

export type TestContextOverrides = Partial<Omit<TestContext, "flags">> & {
  /** On top of the flags of an ordinary unpackaged run. */
  flags?: Partial<RuntimeFlags>;
};

/**
 * Call it inside a test or a `beforeEach`: what it opens is closed when the test ends.
 * `platform.hands` does what the user would do, and shows what came of it. Jobs run in the test's own thread. Log lines go nowhere unless `log` is given.
 */
export function createTestContext(overrides: TestContextOverrides = {}): TestContext {
  const { flags, ...rest } = overrides;
  const folder = mkdtempSync(join(tmpdir(), "torvel-test-"));
  const log = rest.log ?? createLogger("main", "error", () => {});
  const bus = rest.bus ?? createEventBus(log.child("bus"));
  const db = rest.db ?? openDatabase(":memory:");
  onTestFinished(() => {
    db.close();
    rmSync(folder, { recursive: true, force: true });
  });
  return {
    log,
    bus,
    db,
    paths: resolvePaths(join(folder, "user-data"), {
      workspacesRoot: join(folder, "apps"),
      devEnvFile: null,
    }),
    rpc: createRpcRouter(log.child("rpc"), { allowFixtures: true }),
    tasks: createTaskRegistry(bus),
    windows: createWindowRegistry(),
    services: createServiceLocator(),
    workers: createWorkerPool(),
    pathGrants: createPathGrants(),
    flags: { ...resolveRuntimeFlags({}, { packaged: false }), ...flags },
    platform: createFakePlatform(),
    version: "0.0.0",
    ...rest,
  };
}
