/*
 * Makes valid settings out of whatever was stored, giving up as little as it can. The whole record
 * is tried first, then each section by itself, then the sections that passed together.
 */
import { checkRecord } from "@torvel/contracts/check-record";
import { isJsonObject } from "@torvel/contracts/json-object";
import {
  type Settings,
  settingsSchema,
  torvelDefaults,
  withThemeDefault,
} from "@torvel/contracts/settings/settings-schema";

/** Reads a stored record. Sections that don't fit get their defaults, the others stay. */
export function salvage(raw: unknown): { settings: Settings; resetSections: string[] } {
  const stored = isJsonObject(raw) ? raw : {};
  const whole = checkRecord(settingsSchema, withThemeDefault(stored));
  if (whole.ok) return { settings: whole.value, resetSections: [] };

  const defaults = torvelDefaults();
  const sections = Object.keys(defaults);
  const present = sections.filter((section) => Object.hasOwn(stored, section));
  // Each section is checked alone, so a bad one can't drag down its neighbours.
  const kept = present.filter(
    (section) => checkRecord(settingsSchema, { [section]: stored[section] }).ok,
  );
  const rest = checkRecord(
    settingsSchema,
    withThemeDefault(Object.fromEntries(kept.map((section) => [section, stored[section]]))),
  );
  // Sections that pass alone may still fail together. Then nothing stored is kept, and all
  // sections are reported as reset.
  if (!rest.ok) return { settings: defaults, resetSections: sections };
  return {
    settings: rest.value,
    resetSections: present.filter((section) => !kept.includes(section)),
  };
}
