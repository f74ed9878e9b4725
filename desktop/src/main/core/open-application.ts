/** Builds the services, shows the window, and starts the services once the window is there. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Platform } from "../platform/types.ts";
import { installAppMenu } from "./app-menu.ts";
import type { Environment } from "./dev-environment-file.ts";
import { messageOf } from "./error-shape.ts";
import { chooseLogLevel } from "./logger.ts";
import { createMainWindow, focusMainWindow } from "./main-window.ts";
import { perfMark } from "./performance-log.ts";
import { installProcessGuards } from "./process-guards.ts";
import type { QuitSequence } from "./quit-sequence.ts";
import { loadRpcFixtures } from "./rpc-fixtures.ts";
import type { RuntimeFlags } from "./runtime-flags.ts";
import { createServiceContext, type ServiceContext } from "./service-context.ts";
import { readyAll, registerAll, startAll } from "./service-life.ts";
import type { ServiceModule } from "./service-module.ts";
import { shutdownOf } from "./shutdown-state.ts";
import { wireIpc } from "./window-channels.ts";

export interface ApplicationOptions {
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
}

export interface FirstSteps {
  browserReady: Promise<void>;
  modules: readonly ServiceModule[];
  quitSequence: QuitSequence;
}

/**
 * Resolves with the context even when the services were not all started. A failure to open the
 * first window rejects, unlike a failure on a later activation, which is only logged.
 */
export async function openApplication(
  options: ApplicationOptions,
  { browserReady, modules, quitSequence }: FirstSteps,
): Promise<ServiceContext> {
  const { devServerUrl, flags, mainDir, platform } = options;
  const { life } = platform;
  const worker = join(mainDir, "worker.js");
  const ctx = createServiceContext({
    platform,
    flags,
    userData: options.userData,
    version: options.version,
    devEnvFile: options.devEnvFile,
    workerPath: existsSync(worker) ? worker : null,
    workspacesRoot: options.workspacesRoot,
    logLevel: chooseLogLevel(flags.packaged, options.environment["TORVEL_LOG"]),
  });
  // Until this call the quit sequence lets a quit pass without holding it. From here on a quit
  // goes through the close gate and stops these modules, so this comes before they are registered.
  quitSequence.cover(ctx, modules);
  perfMark("context-created");
  installProcessGuards(ctx);
  life.onSecondStart(() => focusMainWindow(ctx));
  life.onShutdown(() => void (shutdownOf(ctx).systemGoesDown = true));

  registerAll(ctx, modules);
  perfMark("services-registered");
  // Compares the schemas with the registered handlers, so it makes sense only after registerAll.
  const missing = ctx.rpc.missing();
  if (missing.length > 0) {
    // While Torvel is being built this is no trouble, only a list of what is still to do.
    ctx.log[flags.packaged ? "warn" : "info"]("RPC methods without handlers", missing);
  }
  loadRpcFixtures(ctx, options.environment);
  wireIpc(ctx, { devServerUrl, isQuitting: quitSequence.isQuitting });
  try {
    installAppMenu(ctx);
  } catch (error) {
    // The application goes on without its menu rather than failing to start.
    ctx.log.warn("menu install failed", { message: messageOf(error) });
  }

  // The steps above don't wait for the browser; opening a window does.
  await browserReady;
  perfMark("app-ready");
  const openMainWindow = () => createMainWindow(ctx, { devServerUrl });
  await openMainWindow();
  perfMark("window-created");
  // Set up only after the first window is there, so an activation during start-up can't open a
  // second one.
  life.onActivate(() => {
    if (ctx.windows.main) return;
    openMainWindow().catch((error: unknown) => {
      ctx.log.error("window not opened", { message: messageOf(error) });
    });
  });

  const active = modulesFor(ctx, modules);
  // False ends start-up early: readyAll must not run then. The quit check is handed over as a
  // function, so that a quit that begins during the start can be seen.
  if (!(await startAll(ctx, active, quitSequence.isQuitting))) return ctx;
  perfMark("start-done");
  readyAll(ctx, active);
  return ctx;
}

/** While the database is damaged, only its recovery works. */
function modulesFor(
  ctx: ServiceContext,
  modules: readonly ServiceModule[],
): readonly ServiceModule[] {
  // registerAll has already had the full list; this choice narrows only what is started and made
  // ready.
  if (ctx.db.health.state === "ok") return modules;
  ctx.log.error("running in database recovery mode: only app.dbRecovery.* is available");
  return modules.filter(({ name }) => name === "db-recovery");
}
