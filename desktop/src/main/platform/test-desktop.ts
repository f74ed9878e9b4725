/**
 * An installed browser for tests, with a page that does what it is told. The display and the built
 * bridge are there when these tests run.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { FacePage } from "./face.ts";
import { createPlatform } from "./index.ts";
import type { PipeSession } from "./pipe.ts";
import type { Platform, ShellWindow } from "./types.ts";

const BRIDGE = join(import.meta.dirname, "../../../dist/window-bridge.js");

/** Runs code inside the page; it answers JSON. */
const TEST_PAGE = `<!doctype html><html lang="en"><title>Torvel</title><body><input id="field"><script type="module">
torvel.on("run", async ({ id, code }) => {
  const answer = await Promise.resolve().then(() => (0, eval)(code)).then((value) => ({ value }), (error) => ({ error: String(error) }));
  torvel.fire("ran", { id, ...answer });
});
torvel.fire("ready");
</script>`;

export interface TestDesktop {
  platform: Platform;
  userData: string;
  openWindow(): Promise<ShellWindow>;
  run(window: ShellWindow, code: string): Promise<unknown>;
  /** The newest page's own session, to do what a user's hands would. */
  hands(): PipeSession;
  /** Resolves when the application has ended, with its exit code. */
  ended: Promise<number>;
  close(): Promise<void>;
}

/**
 * Builds a platform on a fresh user folder and serves it one test page. Code travels to that page
 * as a "run" event and its result comes back as a "ran" message, matched by id.
 */
export async function openTestDesktop(): Promise<TestDesktop> {
  const userData = mkdtempSync(join(tmpdir(), "torvel-desktop-"));
  const ended = Promise.withResolvers<number>();
  const pages: FacePage[] = [];
  const platform = createPlatform(
    { name: "Torvel", userData, bridgeScript: BRIDGE, devTools: false, exit: ended.resolve },
    (face) => ({
      ...face,
      // Wraps the opening of pages to note each one as it attaches. The result of host.attached
      // must be passed on, so that whoever waits for the attachment still does.
      openPage: (address, host) =>
        face.openPage(address, {
          ...host,
          attached(page) {
            pages.push(page);
            return host.attached(page);
          },
        }),
    }),
  );
  const answers = new Map<number, PromiseWithResolvers<unknown>>();
  // Resolvers stay here after their page is ready; calling them again at a later page's notice has
  // no effect.
  const ready = new Set<() => void>();
  let lastRun = 0;

  platform.serve("app", async ({ url }) => {
    // Only the path counts, so a query such as "/index.html?other" still gets the test page; other
    // paths get an empty 404.
    const found = new URL(url).pathname === "/index.html";
    const headers = { "content-type": "text/html; charset=utf-8" };
    return { status: found ? 200 : 404, headers, body: found ? TEST_PAGE : "" };
  });
  platform.channels.take("torvel:fire", (message) => {
    const { method, params } = message as { method: string; params: Record<string, unknown> };
    if (method === "ready") for (const resolve of ready) resolve();
    if (method !== "ran") return;
    const answer = answers.get(Number(params.id));
    // The presence of the key decides, not its value: code that gives undefined, null or false
    // still resolves.
    if ("error" in params) answer?.reject(new Error(String(params.error)));
    else answer?.resolve(params.value);
  });

  return {
    platform,
    userData,
    async openWindow() {
      const window = await platform.openWindow({
        title: "Torvel",
        size: { x: 20, y: 20, width: 900, height: 600 },
        minimum: { width: 600, height: 400 },
        background: "#0B0A0F",
        args: ["--torvel-perf"],
      });
      // Registered before the load begins, or the page's notice could come too early. It shows
      // that the page's script has run and listens for "run".
      const isReady = new Promise<void>((resolve) => ready.add(resolve));
      await Promise.all([window.load("app://torvel/index.html"), isReady]);
      return window;
    },
    run(window, code) {
      lastRun += 1;
      const answer = Promise.withResolvers<unknown>();
      // Stored before the code is sent, so the answer finds its promise. There is no time limit:
      // if the document goes away first, the promise stays pending.
      answers.set(lastRun, answer);
      window.send("torvel:event", { topic: "run", payload: { id: lastRun, code } });
      return answer.promise;
    },
    hands: () => {
      const page = pages.at(-1);
      if (!page) throw new Error("No page was opened yet");
      return page.session;
    },
    ended: ended.promise,
    async close() {
      // The order matters: the folder is in use until the application has ended, so it is removed
      // only after the exit code has come.
      platform.life.quit();
      await ended.promise;
      rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** The browsers that this process has started. */
export function browsersOf(parent: number): number[] {
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name))
    .filter((id) => {
      // The program's name stands in brackets and may hold anything.
      const stat = readProcess(`/proc/${id}/stat`).split(")").at(-1)?.trim().split(" ");
      const command = readProcess(`/proc/${id}/cmdline`);
      // After the last bracket come the state and then the parent's id: "42 (a) b) S 7 …" leaves
      // "S 7 …", so index 1 is "7". Only direct children count, and the flag tells the browser
      // from other programs that the tests start.
      return stat?.[1] === String(parent) && command.includes("--remote-debugging-pipe");
    })
    .map(Number);
}

function readProcess(file: string): string {
  try {
    return readFileSync(file, "utf8");
  } catch {
    // A process may end between the listing and the reading. Empty text has no parent field, so
    // such a process is filtered out.
    return "";
  }
}
