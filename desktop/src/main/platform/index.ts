/** The platform over an installed browser: the only place that puts its parts together. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { findBrowser } from "./browser.ts";
import { createChannelTable } from "./channels.ts";
import { createDesktop } from "./desktop.ts";
import { createDialogs } from "./dialogs.ts";
import { EMPTY_PAGE, createFace } from "./face.ts";
import type { Face } from "./face.ts";
import { lockInstance } from "./instance-lock.ts";
import type { InstanceLock } from "./instance-lock.ts";
import { createLife } from "./life.ts";
import { PlatformError } from "./platform-error.ts";
import { createStringEncryption } from "./strings.ts";
import { listenToSystem } from "./system-notices.ts";
import { createTheme } from "./theme.ts";
import type { Theme } from "./theme.ts";
import type { Platform, Rect, ShellWindow, WindowOptions } from "./types.ts";
import { createShellWindow } from "./window.ts";
import type { LayerWindow } from "./window.ts";

const DARK = "#0B0A0F";
const LIGHT = "#F3F2F7";
const SMALL_WINDOW = { width: 520, height: 300 };

export interface PlatformOptions {
  /** As the user knows the application. */
  name: string;
  /** Holds the browser's profile and the mark of the running instance. */
  userData: string;
  /** The file of the script that runs in each window before the page's own. */
  bridgeScript: string;
  /** Whether the user may open the browser's developer tools. */
  devTools: boolean;
  /** Lets tools look into the window through a port on this machine; 0 takes any free one. */
  debuggingPort?: number | null;
  /** Ends the process; the browsers have ended by then. */
  exit?: (code: number) => void;
}

export function createPlatform(
  options: PlatformOptions,
  watchFace = (face: Face): Face => face,
): Platform {
  // The colour of the last window: the next one shows it before anybody has read the settings.
  const backgroundFile = join(options.userData, "window-background");
  const face = watchFace(
    createFace({
      program: findBrowser(),
      profile: join(options.userData, "browser"),
      background: () => readIfThere(backgroundFile) ?? DARK,
      devTools: options.devTools,
      debuggingPort: options.debuggingPort ?? null,
    }),
  );
  const table = createChannelTable();
  const theme = rememberTheme(join(options.userData, "system-theme"));
  const windows = new Map<number, LayerWindow>();
  const exit = options.exit ?? ((code: number) => process.exit(code));
  let lock: InstanceLock | null = null;
  let lastWindowId = 0;

  const { life, notices } = createLife({
    async takeSingleInstance(onSecondStart) {
      lock = await lockInstance(options.userData, onSecondStart);
      return lock !== null;
    },
    ready: face.start,
    hasWindow: () => windows.size > 0,
    end() {
      lock?.release();
      void face.close().finally(() => exit(0));
    },
  });
  listenToSystem(life, notices);

  async function openWindow(windowOptions: WindowOptions): Promise<ShellWindow> {
    const { background } = windowOptions;
    if (readIfThere(backgroundFile) !== background) writeFileSync(backgroundFile, background);
    const onClosed = (): void => {
      windows.delete(window.id);
      if (windows.size === 0) notices.allWindowsClosed();
    };
    const window = newWindow(windowOptions, onClosed);
    windows.set(window.id, window);
    return window;
  }

  function newWindow(windowOptions: WindowOptions, onClosed: () => void): LayerWindow {
    lastWindowId += 1;
    const { bridgeScript, devTools } = options;
    const shared = { face, table, theme, bridgeScript, devTools };
    return createShellWindow(windowOptions, { ...shared, id: lastWindowId, onClosed });
  }

  function front(): LayerWindow | null {
    const living = [...windows.values()].filter((window) => window.hasPage());
    return living.find((window) => window.isFocused()) ?? living[0] ?? null;
  }

  async function openSmall(): Promise<LayerWindow> {
    await face.start();
    const size = centred(SMALL_WINDOW, face.workArea());
    const background = theme.theme.dark() ? DARK : LIGHT;
    const small = newWindow(
      { title: options.name, size, minimum: size, background, args: [] },
      () => {},
    );
    await small.load(EMPTY_PAGE);
    return small;
  }

  return {
    versions: {
      shell: process.versions.node,
      get engine() {
        return face.product()?.split("/")[1] ?? "n/a";
      },
    },
    life,
    channels: table.channels,
    dialogs: createDialogs({ front, openSmall }),
    desktop: createDesktop({
      name: options.name,
      front,
      setDockBadge: face.setDockBadge,
      setTitles: (title) => windows.forEach((window) => window.setTitle(title)),
    }),
    strings: createStringEncryption(),
    serve: (_scheme, handler) => face.serve(handler),
    openWindow,
    session() {
      throw new PlatformError("not_implemented", "Web sessions are not built yet");
    },
    fetch,
    theme: theme.theme,
    workArea: face.workArea,
  };
}

function centred({ width, height }: typeof SMALL_WINDOW, area: Rect | null): Rect {
  const x = Math.round((area?.x ?? 0) + ((area?.width ?? width) - width) / 2);
  const y = Math.round((area?.y ?? 0) + ((area?.height ?? height) - height) / 2);
  return { x, y, width, height };
}

/** The system's theme is known only when a page is open, so a start begins with the last one. */
function rememberTheme(file: string): Theme {
  const theme = createTheme(readIfThere(file) === "dark");
  theme.theme.onChange(() => {
    if (theme.source() !== "system") return;
    try {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, theme.theme.dark() ? "dark" : "light");
    } catch {
      // The message that Torvel can't write there must stay on the screen.
    }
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
