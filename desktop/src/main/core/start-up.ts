/**
 * Brings the application up, in an order that shows the window early: the browser starts while the
 * services are loaded, and the services start once the window is on its way.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Platform } from "../platform/types.ts";
import { installAppMenu } from "./app-menu.ts";
import type { Environment } from "./dev-environment-file.ts";
import { messageOf } from "./error-shape.ts";
import { createMainWindow, focusMainWindow } from "./main-window.ts";
import { perfMark } from "./performance-log.ts";
import { installProcessGuards } from "./process-guards.ts";
import { installQuitSequence } from "./quit-sequence.ts";
import { loadRpcFixtures } from "./rpc-fixtures.ts";
import type { RuntimeFlags } from "./runtime-flags.ts";
import { createServiceContext, type ServiceContext } from "./service-context.ts";
import { readyAll, registerAll, startAll } from "./service-life.ts";
import type { ServiceModule } from "./service-module.ts";
import { createShellProtocolHandler } from "./shell-scheme.ts";
import { shutdownOf } from "./shutdown-state.ts";
import { wireIpc } from "./window-channels.ts";

export interface StartUpOptions {
  platform: Platform;
  flags: RuntimeFlags;
  environment: Environment;
  userData: string;
  /** Null: the usual place. */
  workspacesRoot: string | null;
  devEnvFile: string | null;
  devServerUrl: string | null;
  /** Holds the built application. */
  mainDir: string;
  version: string;
  /** The services are most of the code, so they are loaded while the browser starts. */
  loadServices(): Promise<readonly ServiceModule[]>;
}

/** Null when another instance runs already; that one comes to the front. */
export async function startUp(options: StartUpOptions): Promise<ServiceContext | null> {
  const { devServerUrl, flags, mainDir, platform } = options;
  const { life } = platform;
  const quitSequence = installQuitSequence(life);
  life.onAllWindowsClosed(() => {
    if (process.platform !== "darwin" || flags.e2e) life.quit();
  });
  if (!flags.e2e && !(await life.takeSingleInstance())) {
    life.quit();
    return null;
  }

  platform.serve("app", createShellProtocolHandler(join(mainDir, "renderer"), readFile));
  const browserReady = life.ready();
  // Awaited below; until then its failure must not count as unhandled.
  browserReady.catch(() => {});
  const modules = await options.loadServices();

  const worker = join(mainDir, "worker.js");
  const ctx = createServiceContext({
    platform,
    flags,
    userData: options.userData,
    version: options.version,
    devEnvFile: options.devEnvFile,
    workerPath: existsSync(worker) ? worker : null,
    workspacesRoot: options.workspacesRoot,
  });
  quitSequence.cover(ctx, modules);
  perfMark("context-created");
  installProcessGuards(ctx);
  life.onSecondStart(() => focusMainWindow(ctx));
  life.onShutdown(() => void (shutdownOf(ctx).systemGoesDown = true));

  registerAll(ctx, modules);
  perfMark("services-registered");
  const missing = ctx.rpc.missing();
  if (missing.length > 0) ctx.log.warn("RPC methods without handlers", missing);
  loadRpcFixtures(ctx, options.environment);
  wireIpc(ctx, { devServerUrl, isQuitting: quitSequence.isQuitting });
  try {
    installAppMenu(ctx);
  } catch (error) {
    ctx.log.warn("menu install failed", { message: messageOf(error) });
  }

  await browserReady;
  perfMark("app-ready");
  const openMainWindow = () => createMainWindow(ctx, { devServerUrl });
  await openMainWindow();
  perfMark("window-created");
  if (quitSequence.isQuitting()) return ctx;
  life.onActivate(() => {
    if (ctx.windows.main) return;
    openMainWindow().catch((error: unknown) => {
      ctx.log.error("window not opened", { message: messageOf(error) });
    });
  });

  const active = modulesFor(ctx, modules);
  await startAll(ctx, active);
  perfMark("start-done");
  readyAll(ctx, active);
  return ctx;
}

/** While the database is damaged, only its recovery works. */
function modulesFor(
  ctx: ServiceContext,
  modules: readonly ServiceModule[],
): readonly ServiceModule[] {
  if (ctx.db.health.state === "ok") return modules;
  ctx.log.error("running in database recovery mode: only app.dbRecovery.* is available");
  return modules.filter(({ name }) => name === "db-recovery");
}
