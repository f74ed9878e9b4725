/** A section of the settings screen. Each stands in a file of its own in the folder `sections`. */
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import { gather, type Gathered } from "../gather.ts";

/** The headings of the left column, in their order. */
export const SETTINGS_GROUPS = ["Application", "Creator", "AI", "Data"] as const;

export interface SettingsSection extends Gathered {
  label: string;
  /** One line under the heading. */
  description: string;
  group: (typeof SETTINGS_GROUPS)[number];
  icon: LucideIcon;
  /** The parts of the settings record that "Reset to defaults" resets; without any it isn't offered. */
  resets: readonly (keyof Settings)[];
  /** What the section keeps across a reset, as a patch. */
  afterReset?: (before: Settings) => Record<string, unknown> | null;
  Body: ComponentType;
}

export const SETTINGS_SECTIONS = gather<SettingsSection>(
  import.meta.glob("./sections/*.tsx", { eager: true }),
);

/** An id that is missing or unknown opens the first section. */
export function settingsSection(id: string | undefined): SettingsSection | undefined {
  return SETTINGS_SECTIONS.find((section) => section.id === id) ?? SETTINGS_SECTIONS[0];
}
