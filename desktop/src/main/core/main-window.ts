/** The one window: made at start-up, and on macOS again after it was closed. */
import type { Rect, ShellWindow } from "../platform/types.ts";
import { messageOf } from "./error-shape.ts";
import { watchShellRenderer } from "./renderer-crash-policy.ts";
import type { ServiceContext } from "./service-context.ts";
import { SHELL_START } from "./shell-scheme.ts";
import { windowBackground, windowSizeFor, type WindowSize } from "./window-chrome.ts";
import { guardWindowClose } from "./window-close-guard.ts";

export interface MainWindowOptions {
  /** Unpackaged builds may load the interface from its development server. */
  devServerUrl: string | null;
}

export async function createMainWindow(
  ctx: ServiceContext,
  { devServerUrl }: MainWindowOptions,
): Promise<ShellWindow> {
  const { bus, flags, platform, windows } = ctx;
  applyTheme(ctx);
  const workArea = flags.e2e ? null : platform.workArea();
  const size = windowSizeFor(workArea);
  const window = await platform.openWindow({
    title: "Torvel",
    size: centred(size, workArea),
    minimum: { width: size.minWidth, height: size.minHeight },
    background: windowBackground(platform.theme.dark()),
    // Handed on to the window of an application that was started with it.
    args: process.argv.filter((arg) => arg === "--torvel-perf"),
  });

  const showColours = () => window.setBackground(windowBackground(platform.theme.dark()));
  const offTheme = platform.theme.onChange(showColours);
  const offSettings = bus.on("settings.changed", () => {
    applyTheme(ctx);
    showColours();
  });

  let open = true;
  let died = false;
  windows.add({
    pageId: window.id,
    send: (channel, payload) => {
      if (open) window.send(channel, payload);
    },
    isFocused: () => open && window.isFocused(),
  });
  windows.main = window;
  window.onRendererGone(() => void (died = true));
  watchShellRenderer(window, ctx);
  guardWindowClose(window, ctx);
  window.onClosed(() => {
    open = false;
    offTheme();
    offSettings();
    windows.remove(window.id);
    if (windows.main === window) windows.main = null;
  });

  try {
    await window.load(devServerUrl ?? SHELL_START);
  } catch (error) {
    // A closed window needs no page any more, and a page that died is loaded again by itself.
    if (open && !died) throw error;
  }
  return window;
}

/** Shows the main window and gives it the focus; does nothing without one. */
export function focusMainWindow(ctx: ServiceContext): void {
  ctx.windows.main?.show();
  ctx.windows.main?.focus();
}

function applyTheme({ log, platform, services }: ServiceContext): void {
  try {
    const settings = services.find("settings");
    if (settings) platform.theme.setSource(settings.get().appearance.theme);
  } catch (error) {
    // The window must open all the same: a damaged database is mended from there.
    log.warn("theme not applied", { message: messageOf(error) });
  }
}

function centred({ width, height }: WindowSize, workArea: Rect | null): Rect {
  const area = workArea ?? { x: 0, y: 0, width, height };
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
  };
}
