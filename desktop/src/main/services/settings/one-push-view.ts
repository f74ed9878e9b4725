import type { Settings } from "@torvel/contracts/settings/settings-schema";
import type { ServiceContext } from "../../core/service-context.ts";

/** The settings as the window sees them: the vendor can withdraw one-click push for everybody. */
export function onePushView(ctx: ServiceContext, settings: Settings): Settings {
  if (!settings.experimental.onePush || isOnePushOn(ctx)) return settings;
  return { ...settings, experimental: { ...settings.experimental, onePush: false } };
}

function isOnePushOn(ctx: ServiceContext): boolean {
  try {
    return ctx.services.find("remoteConfig")?.onePushEnabled() ?? true;
  } catch {
    return true;
  }
}
