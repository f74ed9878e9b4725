/*
 * Offers the settings screen as the centre view with id `settings`.
 */
import { SettingsScreen } from "../../settings/settings-screen.tsx";
import type { CentreView } from "../views.ts";

export const settingsView: CentreView = { id: "settings", order: 30, View: SettingsScreen };
