/**
 * Runs in the shell window before the interface's own scripts, built into one classic script.
 * The platform layer wraps it in a function, so `pageStart` is its alone.
 */
import type { PageStart } from "@torvel/contracts/page-link";
import { removeBrowserCommands } from "./browser-commands.ts";
import { watchDroppedFiles } from "./dropped-files.ts";
import { openPageLink } from "./page-link.ts";
import { pageServices } from "./page-services.ts";
import { createTorvelBridge } from "./torvel-bridge.ts";

declare const pageStart: PageStart;

const link = openPageLink(pageStart, pageServices);
const pathOf = watchDroppedFiles(link);
removeBrowserCommands(pageStart.devTools);

// Not writable and not configurable: no script of the page can put its own in this place.
Object.defineProperty(globalThis, "torvel", {
  value: createTorvelBridge(link, pageStart, pathOf),
  enumerable: true,
});

const dark = matchMedia("(prefers-color-scheme: dark)");
const tellState = (): void => link.tellState({ focused: document.hasFocus(), dark: dark.matches });
for (const type of ["focus", "blur", "resize", "DOMContentLoaded"])
  addEventListener(type, tellState);
dark.addEventListener("change", tellState);
