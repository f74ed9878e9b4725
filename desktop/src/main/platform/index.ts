/** The platform over an installed browser: the only place that puts its parts together. */
import { readFileSync, writeFileSync } from "node:fs";
import type { Server } from "node:net";
import { join } from "node:path";
import { findBrowser } from "./browser.ts";
import { createChannelTable } from "./channels.ts";
import { createFace } from "./face.ts";
import { lockInstance } from "./instance-lock.ts";
import { createLife } from "./life.ts";
import { PlatformError } from "./platform-error.ts";
import { listenToSystem } from "./system-notices.ts";
import { createTheme } from "./theme.ts";
import type { Theme } from "./theme.ts";
import type { Platform } from "./types.ts";
import { createShellWindow } from "./window.ts";
import type { LayerWindow } from "./window.ts";

export interface PlatformOptions {
  /** As the user knows the application. */
  name: string;
  /** Holds the browser's profile and the mark of the running instance. */
  userData: string;
  /** Whether the user may open the browser's developer tools. */
  devTools: boolean;
  /** The program and its arguments that start the application with the computer. */
  startCommand?: string[];
  /** Ends the process; the browsers have ended by then. */
  exit?: (code: number) => void;
}

export function createPlatform(options: PlatformOptions): Platform {
  const profile = join(options.userData, "browser");
  const table = createChannelTable();
  const theme = rememberTheme(join(options.userData, "system-theme"));
  const windows = new Map<number, LayerWindow>();
  const exit = options.exit ?? ((code: number) => process.exit(code));
  const face = createFace({ program: findBrowser(), profile, devTools: options.devTools });
  let lock: Server | null = null;
  let lastWindowId = 0;

  const { life, notices } = createLife({
    async takeSingleInstance(onSecondStart) {
      lock = await lockInstance(options.userData, onSecondStart);
      return lock !== null;
    },
    ready: face.start,
    hasWindow: () => windows.size > 0,
    end() {
      lock?.close();
      void face.close().finally(() => exit(0));
    },
  });
  listenToSystem(life, notices);

  return {
    versions: {
      shell: process.versions.node,
      get engine() {
        return face.product()?.split("/")[1] ?? "n/a";
      },
    },
    life,
    channels: table.channels,
    serve: (_scheme, handler) => face.serve(handler),
    async openWindow(windowOptions) {
      lastWindowId += 1;
      const id = lastWindowId;
      const onClosed = (): void => {
        windows.delete(id);
        if (windows.size === 0) notices.allWindowsClosed();
      };
      const { devTools } = options;
      const window = createShellWindow(windowOptions, {
        id,
        face,
        table,
        theme,
        devTools,
        onClosed,
      });
      windows.set(id, window);
      return window;
    },
    session: () => refuse("Web sessions"),
    fetch,
    theme: theme.theme,
    workArea: face.workArea,
    get dialogs(): never {
      return refuse("Dialogs");
    },
    get desktop(): never {
      return refuse("The desktop's services");
    },
    get strings(): never {
      return refuse("String encryption");
    },
  };
}

function refuse(what: string): never {
  throw new PlatformError("not_implemented", `${what}: not built yet`);
}

/** The system's theme is known only when a page is open, so a start begins with the last one. */
function rememberTheme(file: string): Theme {
  const theme = createTheme(readIfThere(file) === "dark");
  theme.theme.onChange(() => {
    if (theme.source() === "system") writeFileSync(file, theme.theme.dark() ? "dark" : "light");
  });
  return theme;
}

function readIfThere(file: string): string | null {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return null;
  }
}
