/** What services may rely on: the platform in memory and the one over a browser do the same. */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { createFakePlatform } from "./fake.ts";
import { openTestDesktop, whyNoDesktop } from "./test-desktop.ts";
import type { TestDesktop } from "./test-desktop.ts";
import type { Off, Platform, ShellWindow } from "./types.ts";

/** A platform, and the hands of its user. */
interface Stage {
  platform: Platform;
  openWindow(): Promise<ShellWindow>;
  /** The page of the newest window calls the main process. */
  call(method: string, params: unknown): Promise<unknown>;
  /**
   * Resolves once the click is delivered, not once the window has closed; behaviours subscribe to
   * the outcome before they click.
   */
  clickClose(): Promise<void>;
  /**
   * Does not wait for the crash to be reported; onRendererGone tells that.
   */
  crashPage(): Promise<void>;
  /** Chooses the button with this label, or cancels with Escape. */
  answerQuestion(label: string | null, ask: () => Promise<number>): Promise<number>;
}

/**
 * Each call builds a new platform, so behaviours in memory share no state.
 */
function fakeStage(): Stage {
  const platform = createFakePlatform();
  const { hands } = platform;
  // Looked up at every use, since the newest window changes as windows open.
  const newest = () => {
    const window = hands.windows.at(-1);
    if (!window) throw new Error("No window is open");
    return window;
  };
  return {
    platform,
    async openWindow() {
      const window = await platform.openWindow({
        title: "Torvel",
        size: { x: 20, y: 20, width: 900, height: 600 },
        minimum: { width: 600, height: 400 },
        background: "#0B0A0F",
        args: [],
      });
      await window.load("app://torvel/index.html");
      return window;
    },
    call: (method, params) => hands.request("torvel:rpc", { method, params }),
    clickClose: async () => void newest().clickClose(),
    crashPage: async () => newest().crash(),
    async answerQuestion(label, ask) {
      // Must match the order of the buttons in the question, because the fake is answered by
      // index: "Discard" becomes 1. For Escape nothing is queued.
      const buttons = ["Save", "Discard", "Cancel"];
      if (label !== null) hands.answers.push(buttons.indexOf(label));
      return ask();
    },
  };
}

/**
 * Serves all behaviours with one browser. `newest` and `open` carry the standing window from one
 * behaviour to the next, so `openWindow` has to come before any other hand is used.
 */
function realStage(desktop: TestDesktop): Stage {
  const { platform, hands } = desktop;
  let newest: ShellWindow;
  let open = false;
  // Builds page code that clicks a button inside the dialog's shadow root, which a plain document
  // query does not reach. JSON.stringify makes the label a valid string literal.
  const click = (label: string): string => `
    [...document.querySelector("torvel-dialog").shadowRoot.querySelectorAll("button")]
      .find((button) => button.textContent === ${JSON.stringify(label)}).click()`;
  return {
    platform,
    // A window costs half a second, so one that stands serves the next behaviour too.
    async openWindow() {
      if (!open) {
        newest = await desktop.openWindow();
        open = true;
        // Once a behaviour closes the window, the next `openWindow` makes a new one.
        newest.onClosed(() => void (open = false));
      }
      return newest;
    },
    // Method and parameters are written into the page's code as JSON literals.
    call: (method, params) =>
      desktop.run(newest, `torvel.invoke(${JSON.stringify(method)}, ${JSON.stringify(params)})`),
    async clickClose() {
      // A page answers nothing while the browser still asks about an earlier click.
      await desktop.run(newest, "0");
      await hands().send("Page.close");
    },
    // Its answer never comes: the page dies of it.
    crashPage: async () =>
      void hands()
        .send("Page.crash")
        .catch(() => {}),
    async answerQuestion(label, ask) {
      // Not awaited yet: the answer comes only after the click below, so waiting here would never
      // end.
      const answer = ask();
      // The dialog appears some time after the question, so the page looks for it every 5 ms.
      await desktop.run(
        newest,
        `new Promise((resolve) => {
          const look = () => document.querySelector("torvel-dialog") ? resolve() : setTimeout(look, 5);
          look();
        })`,
      );
      if (label === null) {
        const key = { key: "Escape", code: "Escape", windowsVirtualKeyCode: 27 };
        await hands().send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key });
      } else {
        await desktop.run(newest, click(label));
      }
      return answer;
    },
  };
}

/** Resolves at the next notice. */
function next<A extends unknown[]>(on: (listener: (...args: A) => void) => Off): Promise<A> {
  return new Promise((resolve) => {
    // `off` is set only when `on` returns, so a signal must not call the listener while it is
    // being added. Unsubscribing first makes this a single notice.
    const off = on((...args) => {
      off();
      resolve(args);
    });
  });
}

/**
 * Each behaviour runs against both platforms. Over the browser they share one stage in this order,
 * so each must leave it usable for those after it.
 */
const BEHAVIOURS: Record<string, (stage: Stage) => Promise<void>> = {
  "a page's call comes with its sender, in the application's own addresses": async (stage) => {
    const window = await stage.openWindow();
    // Echoes the message and its sender, so the test sees exactly what a handler receives.
    stage.platform.channels.answer("torvel:rpc", async (message, from) => ({ message, from }));
    expect(await stage.call("app.getState", { deep: [1, null] })).toEqual({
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
    // Holds every close until `off` is called.
    const off = window.onClose((hold) => hold());
    // Two rounds show that a held close does not use up the question: the next click asks again.
    for (let click = 0; click < 2; click += 1) {
      // Subscribed before the click, or the notice could pass unheard.
      const asked = next(window.onClose);
      await clickClose();
      await asked;
    }
    expect(closed).toBe(false);
    off();
    const allClosed = next(platform.life.onAllWindowsClosed);
    await clickClose();
    await allClosed;
    // Checked after the last-window notice, so the window must have reported its own closing by
    // then.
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
    // `next` resolves with the list of arguments, so the details are its first entry.
    expect((await gone)[0].reason).toBe("crashed");
    const loaded = next(window.onLoaded);
    await window.reload();
    await loaded;
    // Replaces the echo that an earlier behaviour may have left on a shared platform; the reply
    // shows that the reloaded page reaches the main process again.
    stage.platform.channels.answer("torvel:rpc", async () => "alive");
    expect(await stage.call("app.getState", null)).toBe("alive");
  },
  "a question gives the number of the chosen button, and Escape its own": async (stage) => {
    await stage.openWindow();
    // A function, because the question is asked anew for each answer and the stage decides when.
    const ask = () =>
      stage.platform.dialogs.ask({
        message: "One edit is not saved",
        buttons: ["Save", "Discard", "Cancel"],
        default: 0,
        escape: 2,
      });
    expect(await stage.answerQuestion("Discard", ask)).toBe(1);
    // 2 is the question's `escape` value, not a sign of failure.
    expect(await stage.answerQuestion(null, ask)).toBe(2);
  },
  "a forced theme holds, whatever the system has": async ({ platform: { theme } }) => {
    const changed = next(theme.onChange);
    theme.setSource("dark");
    await changed;
    expect(theme.dark()).toBe(true);
    // No notice is awaited this time: `dark` must follow a forced source at once.
    theme.setSource("light");
    expect(theme.dark()).toBe(false);
    // Given back to the system, as the platform over the browser outlives this test.
    theme.setSource("system");
  },
};

describe("the platform in memory", () => {
  for (const [title, behaviour] of Object.entries(BEHAVIOURS)) {
    // The stage is made inside the test, so each one starts fresh.
    test(title, () => behaviour(fakeStage()));
  }
});

/**
 * When no desktop can be opened, the reason stands in the title of the skipped group.
 */
const realTitle = `the platform over a browser${whyNoDesktop ? `: ${whyNoDesktop}` : ""}`;
describe.skipIf(whyNoDesktop)(realTitle, () => {
  let desktop: TestDesktop;
  let stage: Stage;
  beforeAll(async () => {
    desktop = await openTestDesktop();
    stage = realStage(desktop);
  });
  afterAll(() => desktop.close());

  for (const [title, behaviour] of Object.entries(BEHAVIOURS)) {
    // `stage` is read when the test runs; while tests are being registered, beforeAll has not set
    // it yet.
    test(title, () => behaviour(stage));
  }
});
