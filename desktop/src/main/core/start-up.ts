/**
 * The first steps of the application. The browser takes longest to start, so it starts first, and
 * the rest of the code is loaded meanwhile: import only what little this file needs.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { ApplicationOptions } from "./open-application.ts";
import { installQuitSequence } from "./quit-sequence.ts";
import type { ServiceContext } from "./service-context.ts";
import type { ServiceModule } from "./service-module.ts";
import { createShellProtocolHandler } from "./shell-scheme.ts";

export interface StartUpOptions extends ApplicationOptions {
  loadServices(): Promise<readonly ServiceModule[]>;
}

/** Null when another instance runs already; that one comes to the front. */
export async function startUp(options: StartUpOptions): Promise<ServiceContext | null> {
  const { flags, mainDir, platform } = options;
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
  // Awaited later; until then its failure must not count as unhandled.
  browserReady.catch(() => {});
  const [{ openApplication }, modules] = await Promise.all([
    import("./open-application.ts"),
    options.loadServices(),
  ]);
  return openApplication(options, { browserReady, modules, quitSequence });
}
