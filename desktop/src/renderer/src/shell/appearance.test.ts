/*
 * Checks the code size variables for sizes inside, outside and without a usable range, and the
 * theme that the first-paint script sets on the root element. The script comes in as raw text and
 * runs afresh for each case, after the stored theme and the system's preference are set up.
 */
import { expect, test, vi } from "vitest";
import script from "../../public/theme-first-paint.js?raw";
import { appearanceAttributes } from "./appearance.ts";

test("the code size stays within its bounds, and the usual one sets nothing", () => {
  const size = (codeFontSize: unknown) =>
    Object.values(appearanceAttributes({ codeFontSize: codeFontSize as number }).variables);
  // 25 is held at 20, and 20 × 1.6 = 32.
  expect(size(25)).toEqual(["20px", "32px"]);
  // 13 × 1.6 = 20.8, which rounds to 21.
  expect(size(13)).toEqual(["13px", "21px"]);
  expect(size(12.5)).toEqual([null, null]);
  expect(size("abc")).toEqual([null, null]);
});

test("the theme stands before the interface runs", () => {
  const root = document.documentElement;
  const themeAtStart = (stored: string | null, systemIsLight: boolean) => {
    vi.stubGlobal("matchMedia", () => ({ matches: systemIsLight }));
    localStorage.clear();
    if (stored) localStorage.setItem("torvel-theme", stored);
    // oxlint-disable-next-line no-implied-eval, typescript/no-implied-eval -- the page runs it as it is
    new Function(script)();
    return root.dataset["theme"];
  };
  // With nothing stored the theme is dark, even on a light system.
  expect(themeAtStart(null, true)).toBe("dark");
  expect(themeAtStart("system", true)).toBe("light");
  expect(themeAtStart("system", false)).toBe("dark");
  expect(themeAtStart("light", false)).toBe("light");
  vi.unstubAllGlobals();
});
