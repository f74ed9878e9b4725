/** Torvel's main process starts here. */
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import manifest from "../../package.json" with { type: "json" };
import { resolveDevEnvFile } from "./core/dev-environment-file.ts";
import { messageOf } from "./core/error-shape.ts";
import { createLogger } from "./core/logger.ts";
import { installNetworkGuard } from "./core/network-guard.ts";
import { enablePerf } from "./core/performance-log.ts";
import { explicitWorkspacesRoot, resolveRuntimeFlags } from "./core/runtime-flags.ts";
import { startUp } from "./core/start-up.ts";
import { chooseUserData } from "./core/user-data-folder.ts";
import { withTimeout } from "./core/with-timeout.ts";
import { createPlatform } from "./platform/index.ts";

/**
 * 300,000 ms, so five minutes. An error box that nobody answers can't keep the failed process
 * alive longer than that.
 */
const ERROR_BOX_MS = 5 * 60_000;

const environment = process.env;
const mainDir = import.meta.dirname;
// Whoever makes a package for users puts this file beside the main script.
const packaged = existsSync(join(mainDir, "packaged"));
/**
 * May be null. readIfThere turns null and an unreadable file alike into empty text, so the flags
 * resolve in either case.
 */
const devEnvFile = resolveDevEnvFile({ packaged, environment, home: homedir() });
const flags = resolveRuntimeFlags(environment, { packaged, devEnvText: readIfThere(devEnvFile) });
enablePerf(!packaged);

const { userData, bySwitch } = chooseUserData({
  packaged,
  environment,
  args: process.argv.slice(2),
});
/**
 * With `||`, a variable that is set but empty also counts as no dev server.
 */
const devServerUrl = packaged ? null : environment["TORVEL_DEV_SERVER_URL"] || null;
const desktop = createPlatform({
  name: "Torvel",
  userData,
  bridgeScript: join(mainDir, "window-bridge.js"),
  devTools: !packaged || flags.devTools,
  debuggingPort: packaged ? null : readPort(environment["TORVEL_DEBUG_PORT"]),
});
/**
 * From here on only `platform` is used, so under the e2e flag the start and the error box both go
 * through the guard.
 */
const platform = flags.e2e ? installNetworkGuard(desktop, { devServerUrl }) : desktop;

// Only a failure of startUp is reported below. The report needs platform and userData, which are
// set by now.
try {
  await startUp({
    platform,
    flags,
    environment,
    userData,
    workspacesRoot: explicitWorkspacesRoot({
      packaged,
      environment,
      userDataSwitch: bySwitch,
      userData,
    }),
    devEnvFile,
    devServerUrl,
    mainDir,
    version: manifest.version,
    // Imported on call, not with the static imports above: a module that throws while those load
    // would stop this file before its catch exists.
    loadServices: async () => (await import("./core/service-registry.ts")).ALL_SERVICES,
  });
} catch (error) {
  await reportFailedStart(error);
}

/**
 * Digits only: "9222" gives 9222 and "0" gives 0, while "", "-1" and "92a" give null, which stands
 * for no port.
 */
function readPort(text: string | undefined): number | null {
  return text && /^\d+$/.test(text) ? Number(text) : null;
}

function readIfThere(path: string | null): string {
  try {
    return path === null ? "" : readFileSync(path, "utf8");
  } catch {
    return "";
  }
}

/** Without this the process would live on unseen, and every further start would hand over to it. */
async function reportFailedStart(error: unknown): Promise<void> {
  const message = messageOf(error);
  createLogger().error("Torvel could not start", { message, userData });
  const box = platform.dialogs.ask({
    title: "Torvel",
    message: "Torvel could not start",
    detail: `${message}\n\nTorvel keeps its data in ${userData}.`,
    buttons: ["Quit"],
    default: 0,
    escape: 0,
  });
  // The answer isn't used, since Quit is the only choice. A rejection is swallowed because the
  // exit below must be reached however the box ends.
  await withTimeout(box, ERROR_BOX_MS).catch(() => {});
  process.exit(1);
}
