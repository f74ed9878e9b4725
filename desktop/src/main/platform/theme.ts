/** Light or dark: as the system has it, unless the user's setting forces one. */
import { createSignal } from "./signal.ts";
import type { Platform } from "./types.ts";

export type ThemeSource = Parameters<Platform["theme"]["setSource"]>[0];

export interface Theme {
  theme: Platform["theme"];
  source(): ThemeSource;
  /** Tells how the system has it now. */
  systemIs(dark: boolean): void;
}

export function createTheme(systemDark: boolean): Theme {
  const change = createSignal();
  let source: ThemeSource = "system";
  const dark = (): boolean => (source === "system" ? systemDark : source === "dark");

  return {
    theme: {
      dark,
      setSource(wanted) {
        if (wanted === source) return;
        source = wanted;
        change.emit();
      },
      onChange: change.on,
    },
    source: () => source,
    systemIs(isDark) {
      if (isDark === systemDark) return;
      systemDark = isDark;
      if (source === "system") change.emit();
    },
  };
}
