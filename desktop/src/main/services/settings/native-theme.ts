import type { Settings } from "@torvel/contracts/settings/settings-schema";
import type { ServiceContext } from "../../core/service-context.ts";

const WINDOW_BACKGROUND = { dark: "#0B0A0F", light: "#F3F2F7" };

/** Menus, dialogs and the window's first frame follow the theme too. */
export function applyNativeTheme(
  { platform, windows, log }: ServiceContext,
  theme: Settings["appearance"]["theme"],
): void {
  try {
    platform.theme.setSource(theme);
    const dark = theme === "system" ? platform.theme.dark() : theme === "dark";
    windows.main?.setBackground(WINDOW_BACKGROUND[dark ? "dark" : "light"]);
  } catch (error) {
    log.debug("native theme not applied", { message: String(error) });
  }
}
