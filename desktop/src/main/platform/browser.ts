/**
 * Finds an installed browser, starts it with a pipe instead of a listening port, and reports its
 * death. The browser ends when its pipe closes, so none outlives the main process.
 */
import { spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { openPipe } from "./pipe.ts";
import type { Pipe } from "./pipe.ts";
import { PlatformError } from "./platform-error.ts";

const PROGRAM_NAMES = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
];
const MAC_PROGRAMS = [
  "Google Chrome.app/Contents/MacOS/Google Chrome",
  "Chromium.app/Contents/MacOS/Chromium",
  "Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
];
const WINDOWS_PROGRAMS = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Chromium\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
];

/** Each of these would start a process or load something that the shell never shows. */
const UNUSED_FEATURES = ["PreloadTopChromeWebUI", "MediaRouter", "Translate", "OptimizationHints"];

const START_ATTEMPTS = 40;
const CLOSE_LIMIT_MS = 2000;
const OUTPUT_LENGTH = 2000;
const LAST_WORDS_MS = 300;

export interface BrowserExit {
  code: number | null;
  signal: NodeJS.Signals | null;
  /** The last lines that the browser wrote about its troubles. */
  output: string;
}

export interface Browser {
  readonly pipe: Pipe;
  readonly pid: number;
  /** Such as "Chrome/156.0.8078.159". */
  readonly product: string;
  readonly exited: Promise<BrowserExit>;
  /** Starts the program again with the same profile: it hands the address over and ends. */
  openApp(address: string): Promise<void>;
  close(): Promise<void>;
}

export interface BrowserOptions {
  program: string;
  /** The folder of the browser's profile; one running browser for each. */
  profile: string;
  /** What its first window shows. The browser ends with its last window, except on macOS. */
  firstPage: string;
  flags?: string[];
}

type Environment = Record<string, string | undefined>;

/** The path of an installed browser; TORVEL_BROWSER names another one. */
export function findBrowser(
  env: Environment = process.env,
  platform: NodeJS.Platform = process.platform,
): string | null {
  if (env.TORVEL_BROWSER) return isProgram(env.TORVEL_BROWSER) ? env.TORVEL_BROWSER : null;
  return usualPlaces(env, platform).find(isProgram) ?? null;
}

function usualPlaces(env: Environment, platform: NodeJS.Platform): string[] {
  if (platform === "win32") {
    const folders = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA];
    return WINDOWS_PROGRAMS.flatMap((program) =>
      folders.flatMap((folder) => (folder ? [join(folder, program)] : [])),
    );
  }
  const folders = (env.PATH ?? "").split(delimiter).filter((folder) => folder !== "");
  const onPath = PROGRAM_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  if (platform !== "darwin") return [...onPath, ...PROGRAM_NAMES.map((name) => `/usr/bin/${name}`)];
  const applications = ["/Applications", join(env.HOME ?? "/", "Applications")];
  return [
    ...MAC_PROGRAMS.flatMap((program) => applications.map((folder) => join(folder, program))),
    ...onPath,
  ];
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function commonFlags(profile: string): string[] {
  return [
    `--user-data-dir=${profile}`,
    "--no-first-run",
    "--no-default-browser-check",
    "--disable-extensions",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    "--disable-default-apps",
    "--disable-component-extensions-with-background-pages",
    "--disable-domain-reliability",
    "--disable-field-trial-config",
    "--disable-breakpad",
    `--disable-features=${UNUSED_FEATURES.join(",")}`,
    "--hide-crash-restore-bubble",
    // Docks and window lists know the window by this name, apart from the user's own browser.
    "--class=Torvel",
    // The profile holds no secrets, so the browser needn't ask for the user's keychain.
    "--password-store=basic",
    ...(process.platform === "darwin" ? ["--use-mock-keychain"] : []),
    // The sandbox refuses to start for root; the second flag hides the warning about that.
    ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
  ];
}

/** Starts the browser with one window; fails with its own words when it doesn't come up. */
export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  for (let attempt = 1; ; attempt += 1) {
    const launched = launch(options);
    try {
      const { product } = await launched.pipe.browser.send("Browser.getVersion");
      return { ...launched, product };
    } catch (error) {
      const exit = await launched.exited;
      // An earlier browser is still leaving this profile, and took the start for its own.
      if (exit.code !== 0 || attempt === START_ATTEMPTS) {
        const reason = exit.output || String(error);
        throw new PlatformError("internal", `${options.program} did not start: ${reason}`);
      }
      await sleep(100);
    }
  }
}

function launch({
  program,
  profile,
  firstPage,
  flags = [],
}: BrowserOptions): Omit<Browser, "product"> {
  const child = spawn(
    program,
    ["--remote-debugging-pipe", `--app=${firstPage}`, ...commonFlags(profile), ...flags],
    {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Ctrl+C in a terminal is for the main process, which ends the browser in its own time.
      detached: process.platform !== "win32",
    },
  );
  const [, , errors, commands, answers] = child.stdio;
  const pipe = openPipe(answers as Readable, commands as Writable);
  const exited = exitOf(child, errors as Readable);
  void exited.then(() => pipe.close("the browser has ended"));

  async function close(): Promise<void> {
    void pipe.browser.send("Browser.close").catch(() => {});
    const limit = setTimeout(() => child.kill("SIGKILL"), CLOSE_LIMIT_MS);
    await exited;
    clearTimeout(limit);
  }

  function openApp(address: string): Promise<void> {
    const second = spawn(program, [`--app=${address}`, ...commonFlags(profile)], {
      stdio: "ignore",
      detached: process.platform !== "win32",
    });
    // Without the first browser, this one would stay, with nobody to drive it.
    void exited.then(() => second.kill());
    return new Promise((resolve, reject) => {
      second.on("error", reject);
      second.on("exit", (code) => {
        if (code === 0) resolve();
        else reject(new PlatformError("internal", `The window did not open (code ${code})`));
      });
    });
  }

  return { pipe, pid: child.pid ?? 0, exited, openApp, close };
}

function exitOf(child: ChildProcess, errors: Readable): Promise<BrowserExit> {
  let output = "";
  errors.on("data", (chunk: Buffer) => {
    output = (output + chunk.toString()).slice(-OUTPUT_LENGTH);
  });
  return new Promise((resolve) => {
    child.on("error", (error) => resolve({ code: null, signal: null, output: error.message }));
    child.on("exit", (code, signal) => {
      const end = (): void => resolve({ code, signal, output: output.trim() });
      child.on("close", end);
      // Helper processes that outlive the browser may hold its output open.
      setTimeout(end, LAST_WORDS_MS).unref();
    });
  });
}
