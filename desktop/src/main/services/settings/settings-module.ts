/*
 * Puts the settings service at the disposal of the main process and answers the window's calls to
 * it. What goes to the window passes through onePushView, while the service keeps the record as
 * stored. A patch from the window is checked for foreign paths before it reaches update; code that
 * calls the service directly does not meet that check.
 */
import { defaultSettings } from "@torvel/contracts/settings/settings-schema";
import type { ServiceModule } from "../../core/service-module.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { onePushView } from "./one-push-view.ts";
import { protectedPathsInPatch, unknownPathsInPatch } from "./settings-patch.ts";
import { createSettingsService, type SettingsService } from "./settings-service.ts";

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    settings: SettingsService;
  }
}

export const settingsServiceModule: ServiceModule = {
  name: "settings",

  register(ctx) {
    const settings = createSettingsService(ctx);
    ctx.services.provide("settings", settings);
    ctx.rpc.handle("settings.get", () => onePushView(ctx, settings.get()));
    ctx.rpc.handle("settings.update", ({ patch }) => {
      refuseForeignPaths(patch);
      return onePushView(ctx, settings.update(patch));
    });
    ctx.rpc.handle("settings.reset", ({ section }) => onePushView(ctx, settings.reset(section)));
    // The stored settings have not changed here, but the window's view of them may have. The event
    // goes out without a commit, so onChange listeners are not called.
    ctx.bus.on("remoteConfig.changed", () => {
      ctx.bus.emit("settings.changed", onePushView(ctx, settings.get()));
    });
  },
};

/** The window may change what the user sees on the settings screen, and nothing else. */
function refuseForeignPaths(patch: Record<string, unknown>): void {
  const protectedPaths = protectedPathsInPatch(patch);
  if (protectedPaths.length > 0) {
    throw new TorvelError(
      "invalid_params",
      "These settings can only be changed through their dedicated, confirmed actions",
      { protectedPaths },
    );
  }
  // The defaults serve as the shape, and just their own keys count, so a patch of `constructor` is
  // unknown too.
  const unknownPaths = unknownPathsInPatch(patch, defaultSettings());
  if (unknownPaths.length > 0) {
    const label = unknownPaths.length === 1 ? "Unknown setting" : "Unknown settings";
    throw new TorvelError("invalid_params", `${label}: ${unknownPaths.join(", ")}`, {
      unknownPaths,
    });
  }
}
