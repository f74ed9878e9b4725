/** Carries the appearance settings to the page: attributes and variables that styles read. */
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import { useAppState } from "../state/app-state.ts";

type Appearance = Settings["appearance"];

/**
 * At this size both variables come out as null, so the page carries no size of its own.
 */
const USUAL_CODE_SIZE = 12.5;
/**
 * The first-paint script depends on the same key, so the two must change together.
 */
const STORAGE_KEY = "torvel-theme";

export interface AppearanceAttributes {
  /**
   * Null means that the attribute or variable is taken off the page.
   */
  attributes: Record<"data-density" | "data-motion" | "data-code-ligatures", string | null>;
  variables: Record<"--code-size" | "--code-line", string | null>;
}

/**
 * Works out the values without touching the page; `apply` puts them there. Missing settings have
 * an outcome too: no density gives "compact", and no code size gives the usual one.
 */
export function appearanceAttributes(appearance: Partial<Appearance>): AppearanceAttributes {
  const asked = Number(appearance.codeFontSize);
  // Number(undefined) and Number("abc") are NaN and fall back to 12.5; finite numbers are held
  // between 10 and 20, so 8 becomes 10.
  const size = Number.isFinite(asked) ? Math.min(Math.max(asked, 10), 20) : USUAL_CODE_SIZE;
  const own = size !== USUAL_CODE_SIZE;
  return {
    attributes: {
      "data-density": appearance.density === "comfortable" ? "comfortable" : "compact",
      "data-motion": appearance.reduceMotion ? "reduce" : null,
      "data-code-ligatures": appearance.codeLigatures ? "on" : null,
    },
    variables: {
      "--code-size": own ? `${size}px` : null,
      "--code-line": own ? `${Math.round(size * 1.6)}px` : null,
    },
  };
}

/**
 * A function, so that matchMedia is called on use and not when the module loads.
 */
const light = () => matchMedia("(prefers-color-scheme: light)");

function resolveTheme(theme: Appearance["theme"]): "light" | "dark" {
  if (theme === "system") return light().matches ? "light" : "dark";
  return theme;
}

function apply(appearance: Appearance): void {
  const root = document.documentElement;
  root.dataset["theme"] = resolveTheme(appearance.theme);
  const { attributes, variables } = appearanceAttributes(appearance);
  for (const [name, value] of Object.entries(attributes)) {
    if (value === null) root.removeAttribute(name);
    else root.setAttribute(name, value);
  }
  // Setting a property to null removes it.
  for (const [name, value] of Object.entries(variables)) root.style.setProperty(name, value);
  root.style.setProperty("zoom", appearance.uiScale === 1 ? null : String(appearance.uiScale));
  try {
    // Stores the setting and not the resolved theme: with "system" the first-paint script can then
    // ask the system again at the next start.
    localStorage.setItem(STORAGE_KEY, appearance.theme);
  } catch {
    // The next start then begins in the dark, and corrects itself.
  }
}

/** Once per window. Answers the function that ends it. */
export function installAppearanceSync(): () => void {
  // Does nothing while the settings are not loaded; the subscription below applies them once they
  // arrive.
  const applyNow = () => {
    const appearance = useAppState.getState().settings?.appearance;
    if (appearance) apply(appearance);
  };
  applyNow();
  const system = light();
  // Matters for the "system" theme; with a fixed one the same values are written again.
  system.addEventListener("change", applyNow);
  const end = useAppState.subscribe((now, before) => {
    // Compared by reference, so a change is seen only if the appearance object is replaced, not
    // altered in place.
    if (now.settings?.appearance !== before.settings?.appearance) applyNow();
  });
  return () => {
    end();
    system.removeEventListener("change", applyNow);
  };
}
