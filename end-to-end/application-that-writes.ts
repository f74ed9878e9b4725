/**
 * Torvel with a write into Creator that lasts until the file `written` appears in the profile: no
 * service writes by itself in a test.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { resolveRuntimeFlags } from "../desktop/src/main/core/runtime-flags.ts";
import { ALL_SERVICES } from "../desktop/src/main/core/service-registry.ts";
import type { ServiceModule } from "../desktop/src/main/core/service-module.ts";
import { startUp } from "../desktop/src/main/core/start-up.ts";
import { writesOf } from "../desktop/src/main/core/write-registry.ts";
import { createPlatform } from "../desktop/src/main/platform/index.ts";

const mainDir = join(import.meta.dirname, "../desktop/dist");
const userData = process.env["TORVEL_USER_DATA"] ?? "";

const writer: ServiceModule = {
  name: "writer",
  // Returns at once and leaves the waiting to a timer, so registering does not hold up the start.
  register(ctx) {
    // From here until `release` the write counts as under way, and closing has to wait for it.
    const write = writesOf(ctx).admit("push");
    // Looks every 20 ms for the file that the test creates. The timer is stopped before the
    // release, so the write is released just once.
    const look = setInterval(() => {
      if (!existsSync(join(userData, "written"))) return;
      clearInterval(look);
      write.release();
    }, 20);
  },
};

await startUp({
  platform: createPlatform({
    name: "Torvel",
    userData,
    bridgeScript: join(mainDir, "window-bridge.js"),
    devTools: false,
    debuggingPort: 0,
  }),
  flags: resolveRuntimeFlags(process.env, { packaged: false }),
  environment: process.env,
  userData,
  workspacesRoot: join(userData, "workspaces"),
  devEnvFile: null,
  devServerUrl: null,
  mainDir,
  version: "0.0.0",
  // The writer is added to the real services, so all else runs as it does in the application.
  loadServices: async () => [...ALL_SERVICES, writer],
});
