/**
 * The platform over a real browser: what it has in common with the one in memory, and what only a
 * browser can show: deaths, ways out of the shell, files of the user. All share one browser.
 */
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { createPlatform } from "./index.ts";
import { BEHAVIOURS } from "./test-behaviours.ts";
import type { Stage } from "./test-behaviours.ts";
import { browsersOf, openTestDesktop } from "./test-desktop.ts";
import type { TestDesktop } from "./test-desktop.ts";
import type { ShellWindow } from "./types.ts";

// Processes are found as Linux lists them.
describe.skipIf(process.platform !== "linux")("the platform over a browser", () => {
  let desktop: TestDesktop;
  let stage: Stage;
  // Opened by the first test below the shared behaviours and used by those after it, so these
  // tests depend on their order and can't run alone.
  let window: ShellWindow;
  beforeAll(async () => {
    desktop = await openTestDesktop();
    stage = stageOf(desktop);
  });
  afterAll(() => desktop.close());

  // The shared behaviours run first, on the same browser as the tests below.
  for (const [title, behaviour] of Object.entries(BEHAVIOURS)) {
    test(title, () => behaviour(stage));
  }

  test("a page can't replace the bridge, nor reach beneath it", async () => {
    window = await stage.openWindow();
    const code = `(() => {
      const before = torvel;
      try { globalThis.torvel = null; } catch {}
      try { delete globalThis.torvel; } catch {}
      try { torvel.invoke = null; } catch {}
      const frame = document.body.appendChild(document.createElement("iframe"));
      return {
        kept: torvel === before && typeof torvel.invoke === "function",
        binding: typeof torvelSend,
        inFrame: typeof frame.contentWindow.torvel,
      };
    })()`;
    // The bridge script deletes the raw binding before the page's own code runs, and it returns
    // early in any frame that is not the top one.
    expect(await desktop.run(window, code)).toEqual({
      kept: true,
      binding: "undefined",
      inFrame: "undefined",
    });
  });

  test("no page leaves the shell or opens a window", async () => {
    let askedToClose = false;
    // The listener is asked only when the page is left without a navigation having been noted. If
    // a refused navigation were taken for a close, it would show here.
    const off = window.onClose((hold) => {
      askedToClose = true;
      hold();
    });
    // A mark on the global object lives as long as its document, so finding it later proves that
    // the page was not replaced.
    await desktop.run(window, "globalThis.same = true");
    for (const attempt of [
      `location.href = "https://example.com/"`,
      `location.href = "/index.html?other"`,
      `open("/index.html"); 0`,
      `open("https://example.com/"); 0`,
    ]) {
      await desktop.run(window, attempt);
      // Nothing is reported for a navigation that is refused, so the test gives it a moment to
      // happen before it looks for the mark.
      await sleep(150);
      expect(await desktop.run(window, "globalThis.same"), attempt).toBe(true);
    }
    const { targetInfos } = await desktop.hands().send("Target.getTargets");
    expect(targetInfos.filter(({ type }) => type === "page").map(({ url }) => url)).toEqual([
      "https://torvel.invalid/index.html",
    ]);
    // Leaving the page is not the wish to close the window.
    expect(askedToClose).toBe(false);
    // Otherwise the hold would reach the later tests, which close this window.
    off();
  });

  test("a page is loaded again by its own button or a tool, though closing is held", async () => {
    // Held on purpose: a reload must be accepted as a reload, without asking the listeners that
    // guard the close.
    const off = window.onClose((hold) => hold());
    for (const reload of [
      () => desktop.run(window, "location.reload()"),
      () => desktop.hands().send("Page.reload"),
    ]) {
      await desktop.run(window, "globalThis.same = true");
      const loaded = new Promise<void>((resolve) => window.onLoaded(resolve));
      // Not awaited, because the answer to location.reload() can be lost together with its
      // document. The load notice is what counts.
      void reload();
      await loaded;
      // The mark is gone and the bridge is there again: "undefined" and "object" joined.
      expect(await desktop.run(window, "typeof same + typeof torvel")).toBe("undefinedobject");
    }
    off();
  });

  test("the interface decides first on a key, then the browser loses its commands", async () => {
    const code = `(() => {
      const press = (key) => {
        const event = new KeyboardEvent("keydown", { key, ctrlKey: true, bubbles: true, cancelable: true });
        document.body.dispatchEvent(event);
        return event.defaultPrevented;
      };
      const seen = [];
      addEventListener("keydown", (event) => seen.push(event.defaultPrevented));
      return { prevented: [press("r"), press("c")], seen };
    })()`;
    // Neither key was prevented when the page's own listener saw it. Once the dispatch is over,
    // Ctrl+R is prevented, while Ctrl+C is left to the browser.
    expect(await desktop.run(window, code)).toEqual({
      prevented: [true, false],
      seen: [false, false],
    });
  });

  test("a dropped file and a dropped folder have their paths at once", async () => {
    const file = join(desktop.userData, "Orders & more.ds");
    const folder = join(desktop.userData, "a folder");
    writeFileSync(file, "application");
    mkdirSync(folder);
    // The page must prevent the default of "dragover", or no "drop" follows. The promise is kept
    // on the global object and the code ends in 0, because run() would otherwise wait for a drop
    // that has not been sent yet.
    await desktop.run(
      window,
      `addEventListener("dragover", (event) => event.preventDefault());
       globalThis.dropped = new Promise((resolve) => addEventListener("drop", (event) => {
         const files = [...event.dataTransfer.files];
         resolve({ paths: files.map(torvel.pathForFile), made: torvel.pathForFile(new File(["x"], "x")) });
       })); 0`,
    );
    const granted: unknown[] = [];
    desktop.platform.channels.take("torvel:path-grant", (path) => void granted.push(path));
    // A drop counts only after the drag has entered and moved over the page, so the order is
    // fixed.
    for (const type of ["dragEnter", "dragOver", "drop"] as const) {
      const data = { items: [], files: [file, folder], dragOperationsMask: 1 };
      await desktop.hands().send("Input.dispatchDragEvent", { type, x: 300, y: 300, data });
    }
    // A file made by a script has no place on the disk, so its path is empty; it is not among the
    // granted paths either.
    expect(await desktop.run(window, "dropped")).toEqual({ paths: [file, folder], made: "" });
    expect(granted).toEqual([file, folder]);
  });

  test("a picked file gives its path", async () => {
    const session = desktop.hands();
    const file = join(desktop.userData, "picked.ds");
    writeFileSync(file, "application");
    // Keeps the system's own picker from opening, which nobody could answer here; the session gets
    // an event instead.
    await session.send("Page.setInterceptFileChooserDialog", { enabled: true });
    // Listening starts before the question, so the event can't be missed. The file is then put
    // into the input that asked for it.
    const chosen = new Promise<void>((resolve) => {
      session.on("Page.fileChooserOpened", ({ backendNodeId }) => {
        void session.send("DOM.setFileInputFiles", { files: [file], backendNodeId }).then(resolve);
      });
    });
    const filters = [{ name: "Applications", extensions: ["ds"] }];
    expect(await desktop.platform.dialogs.pickFile({ filters })).toBe(file);
    await chosen;
  });

  test("a second start reaches the first and opens nothing", async () => {
    const told = new Promise<void>((resolve) => desktop.platform.life.onSecondStart(resolve));
    // The first platform must hold the claim before the second one tries.
    expect(await desktop.platform.life.takeSingleInstance()).toBe(true);
    const { userData } = desktop;
    const ended = Promise.withResolvers<number>();
    // It has the name and the user folder of the first, but runs in this same process. A browser
    // of its own would therefore be counted by browsersOf below.
    const second = createPlatform({
      name: "Torvel",
      userData,
      bridgeScript: "",
      devTools: false,
      exit: ended.resolve,
    });
    expect(await second.life.takeSingleInstance()).toBe(false);
    await told;
    second.life.quit();
    expect(await ended.promise).toBe(0);
    expect(browsersOf(process.pid)).toHaveLength(1);
  });

  test("a window made too small springs back", async () => {
    const session = desktop.hands();
    const { windowId } = await session.send("Browser.getWindowForTarget");
    // Below the minimum of 600 by 400 on both sides, so both are raised: max(520, 600) = 600 and
    // max(300, 400) = 400.
    await session.send("Browser.setWindowBounds", {
      windowId,
      bounds: { width: 520, height: 300 },
    });
    await until(async () => {
      const { bounds } = await session.send("Browser.getWindowForTarget");
      return bounds.width === 600 && bounds.height === 400;
    });
    // The window notes its corrected size only after the browser has confirmed it, so this can
    // come a little later than the bounds read above.
    await until(() => window.bounds().width === 600);
  });

  test("when the browser is killed, a reload opens the window again", async () => {
    const gone = new Promise((resolve) => window.onRendererGone(resolve));
    const [browser = 0] = browsersOf(process.pid);
    process.kill(browser, "SIGKILL");
    // The reason comes from the signal that ended the browser; an end with exit code 0 would have
    // closed the window instead.
    expect(await gone).toMatchObject({ reason: "killed" });
    // No page is left to reload, so the window opens a new one at its last address, in a new
    // browser.
    await window.reload();
    expect(await desktop.run(window, "6 * 7")).toBe(42);
  });

  test("without a window, a question gets one of its own", async () => {
    const closed = new Promise<void>((resolve) => window.onClosed(resolve));
    window.close();
    await closed;
    // The session of the closed window. Once hands() gives another one, the question's own page
    // has attached.
    const before = desktop.hands();
    const answer = desktop.platform.dialogs.ask({
      message: "This window stopped again",
      buttons: ["Reload", "Quit Torvel"],
      default: 0,
      escape: 0,
    });
    await until(() => desktop.hands() !== before);
    // Gives false until the dialog is in the document, so it can be repeated; when it is there,
    // the second button is clicked and the polling ends.
    const expression = `(() => {
      const dialog = document.querySelector("torvel-dialog");
      dialog?.shadowRoot.querySelectorAll("button")[1].click();
      return dialog !== null;
    })()`;
    await until(async () => {
      // The test has no ShellWindow for this page, so run() can't reach it and the session
      // evaluates the code directly.
      const { result } = await desktop.hands().send("Runtime.evaluate", { expression });
      return result.value === true;
    });
    // Default and escape are both 0, so 1 can only come from the click.
    expect(await answer).toBe(1);
  });

  test("the browser ends with a main process that is killed", async () => {
    const userData = join(desktop.userData, "other");
    // It runs in a process of its own, since the test can't kill the one it runs in. The line it
    // prints tells that the platform is ready.
    const script = `
      import { createPlatform } from ${JSON.stringify(join(import.meta.dirname, "index.ts"))};
      const platform = createPlatform({ name: "Torvel", userData: ${JSON.stringify(userData)}, bridgeScript: "", devTools: false });
      await platform.life.ready();
      console.log("ready");`;
    const main = spawn(process.execPath, ["--input-type=module-typescript", "-e", script], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    await new Promise((resolve) => main.stdout.once("data", resolve));
    const browsers = browsersOf(main.pid ?? 0);
    // Needed for the last check: on an empty list `every` is true at once and would prove nothing.
    expect(browsers).not.toEqual([]);
    // This signal can't be caught, so no cleanup of the main process runs; the browser has to end
    // without being told.
    main.kill("SIGKILL");
    await until(() => browsers.every((id) => !isRunning(id)));
  });
});

function isRunning(id: number): boolean {
  try {
    // Signal 0 sends nothing and only asks whether the process can be reached; for one that is
    // gone it throws.
    return process.kill(id, 0);
  } catch {
    return false;
  }
}

function stageOf(desktop: TestDesktop): Stage {
  const { platform, hands } = desktop;
  let newest: ShellWindow;
  let open = false;
  // The label must match the button's whole text. It goes in as a JSON string, so quotes in it
  // can't break the code.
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
        // After a real close the next behaviour gets a new window.
        newest.onClosed(() => void (open = false));
      }
      return newest;
    },
    call: (method, params) =>
      desktop.run(newest, `torvel.invoke(${JSON.stringify(method)}, ${JSON.stringify(params)})`),
    async clickClose() {
      // A page answers nothing while the browser still asks about an earlier click.
      await desktop.run(newest, "0");
      // Page.close runs the page's question before leaving, as a click on the close button does.
      // It does not tell whether the window then closed.
      await hands().send("Page.close");
    },
    // Its answer never comes: the page dies of it.
    crashPage: async () =>
      void hands()
        .send("Page.crash")
        .catch(() => {}),
    async answerQuestion(label, ask) {
      // Behind another window a page may stay undrawn for seconds, and until it is drawn the
      // browser throws keys away: nobody can mean them.
      newest.focus();
      // Started but not awaited: it resolves only after the button or key below, so waiting here
      // would never end.
      const answer = ask();
      await desktop.run(
        newest,
        `new Promise((resolve) => {
          const isShown = () =>
            document.querySelector("torvel-dialog") && performance.getEntriesByType("paint").length > 0;
          const look = () => isShown() ? resolve() : setTimeout(look, 5);
          look();
        })`,
      );
      if (label === null) {
        const key = { key: "Escape", code: "Escape", windowsVirtualKeyCode: 27 };
        // The key goes through the browser's input rather than a scripted event, so it takes the
        // way of a real key press.
        await hands().send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...key });
      } else {
        await desktop.run(newest, click(label));
      }
      return answer;
    },
  };
}

/**
 * Looks again every 20 ms until the result is truthy, and returns it. It has no limit of its own,
 * so the test's timeout ends a wait in vain; an error from `look` ends it at once.
 */
async function until<T>(look: () => T | Promise<T>): Promise<T> {
  for (;;) {
    const found = await look();
    if (found) return found;
    await sleep(20);
  }
}
