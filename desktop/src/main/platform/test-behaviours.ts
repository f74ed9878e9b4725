/** What services may rely on: the platform in memory and the one over a browser do the same. */
import { expect } from "vitest";
import type { Off, Platform, ShellWindow } from "./types.ts";

/** A platform, and the hands of its user. */
export interface Stage {
  platform: Platform;
  /**
   * May hand back a window that still stands from an earlier behaviour, so a behaviour must take
   * off any listener that holds the close.
   */
  openWindow(): Promise<ShellWindow>;
  /** The page of the newest window calls the main process. */
  call(method: string, params: unknown): Promise<unknown>;
  clickClose(): Promise<void>;
  /**
   * Resolving does not mean that the page is dead yet; a behaviour waits for onRendererGone to
   * know.
   */
  crashPage(): Promise<void>;
  /** Chooses the button with this label, or cancels with Escape. */
  answerQuestion(label: string | null, ask: () => Promise<number>): Promise<number>;
}

/** Resolves at the next notice. */
function next<A extends unknown[]>(on: (listener: (...args: A) => void) => Off): Promise<A> {
  // The listener is attached as soon as next() is called, so call it before the action whose
  // notice is wanted: an earlier notice is missed. It takes itself off after one notice and gives
  // that notice's arguments.
  return new Promise((resolve) => {
    const off = on((...args) => {
      off();
      resolve(args);
    });
  });
}

export const BEHAVIOURS: Record<string, (stage: Stage) => Promise<void>> = {
  "a page's call comes with its sender, in the application's own addresses": async (stage) => {
    const window = await stage.openWindow();
    stage.platform.channels.answer("torvel:rpc", async (message, from) => ({ message, from }));
    expect(await stage.call("app.getState", { deep: [1, null] })).toMatchObject({
      message: { method: "app.getState", params: { deep: [1, null] } },
      from: { pageId: window.id, mainFrame: true, url: "app://torvel/index.html" },
    });
  },
  "a held close keeps the window, the next one closes it and reports the last window": async ({
    platform,
    openWindow,
    clickClose,
  }) => {
    const window = await openWindow();
    let closed = false;
    window.onClosed(() => void (closed = true));
    const off = window.onClose((hold) => hold());
    // Two clicks, because a veto must hold more than once: each is asked about, and neither closes
    // the window.
    for (let click = 0; click < 2; click += 1) {
      const asked = next(window.onClose);
      await clickClose();
      await asked;
    }
    expect(closed).toBe(false);
    // Without this the third click would be held as well, and the wait for the last window would
    // not end.
    off();
    const allClosed = next(platform.life.onAllWindowsClosed);
    await clickClose();
    await allClosed;
    expect(closed).toBe(true);
  },
  "close() goes through without a question": async ({ openWindow }) => {
    const window = await openWindow();
    let asked = false;
    window.onClose(() => void (asked = true));
    const closed = next(window.onClosed);
    window.close();
    await closed;
    expect(asked).toBe(false);
  },
  "a page that died is reported, and a reload brings it back": async (stage) => {
    const window = await stage.openWindow();
    const gone = next(window.onRendererGone);
    await stage.crashPage();
    expect((await gone)[0].reason).toBe("crashed");
    // Subscribed before the reload, because the load can be reported before reload() resolves.
    const loaded = next(window.onLoaded);
    await window.reload();
    await loaded;
    stage.platform.channels.answer("torvel:rpc", async () => "alive");
    expect(await stage.call("app.getState", null)).toBe("alive");
  },
  "a question gives the number of the chosen button, and Escape its own": async (stage) => {
    await stage.openWindow();
    const ask = () =>
      stage.platform.dialogs.ask({
        message: "One edit is not saved",
        buttons: ["Save", "Discard", "Cancel"],
        default: 0,
        escape: 2,
      });
    // "Discard" stands at index 1 of the buttons. Escape gives the `escape` value, here 2, which
    // is also the place of "Cancel".
    expect(await stage.answerQuestion("Discard", ask)).toBe(1);
    expect(await stage.answerQuestion(null, ask)).toBe(2);
  },
  "a forced theme holds, whatever the system has": async ({ platform: { theme } }) => {
    // Setting the source that is already in force tells nobody, so this wait needs a source other
    // than "dark" at the start.
    const changed = next(theme.onChange);
    theme.setSource("dark");
    await changed;
    expect(theme.dark()).toBe(true);
    theme.setSource("light");
    expect(theme.dark()).toBe(false);
    // Put back, because later behaviours may run on the same platform.
    theme.setSource("system");
  },
};
