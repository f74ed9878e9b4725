import type { Settings } from "@torvel/contracts/settings/settings-schema";
import type { ServiceContext } from "../../core/service-context.ts";

/** Menus and dialogs follow the theme too; the main window watches its own colours. */
export function applyNativeTheme(
  { platform, log }: ServiceContext,
  theme: Settings["appearance"]["theme"],
): void {
  try {
    platform.theme.setSource(theme);
  } catch (error) {
    log.debug("native theme not applied", { message: String(error) });
  }
}
