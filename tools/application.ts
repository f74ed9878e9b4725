/**
 * Runs the built application for the tools and the end-to-end tests, and lets them see and drive
 * its real window.
 */
import { spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import type {} from "../desktop/src/window-bridge/torvel-bridge.ts";
import { findBrowser } from "../desktop/src/main/platform/browser.ts";
import { buildChanged } from "./build.ts";
import { installFromSystem } from "./system-packages.ts";

export const MAIN = join(import.meta.dirname, "../desktop/dist/main.js");
const WINDOW_LIMIT_MS = 30_000;

/** All that the application needs before it can start. */
export async function prepare(): Promise<void> {
  if (!findBrowser()) installFromSystem("browser");
  await buildChanged();
}

export interface RunningApplication {
  process: ChildProcess;
  userData: string;
  /** The shell window's page. */
  page: Page;
  /** The exit code, once the application has ended; null after a signal. */
  ended: Promise<number | null>;
  /** Ends the application and removes its profile, unless the caller brought one. */
  close(): Promise<void>;
}

export interface StartOptions {
  env?: Record<string, string>;
  /** A profile to use again; without it each run gets a new one. */
  userData?: string;
  /** Another script than the built application's own. */
  main?: string;
  showLog?: boolean;
}

/** Starts the application with a profile of its own and a debugging port for its window. */
export async function startApplication(options: StartOptions = {}): Promise<RunningApplication> {
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), "torvel-run-"));
  const child = spawn(process.execPath, [options.main ?? MAIN], {
    stdio: ["ignore", options.showLog ? "inherit" : "ignore", "inherit"],
    env: {
      ...process.env,
      TORVEL_E2E: "1",
      TORVEL_USER_DATA: userData,
      TORVEL_DEBUG_PORT: "0",
      ...options.env,
    },
  });
  const ended = new Promise<number | null>((resolve) => child.once("exit", resolve));
  const view = await connect(userData, child);
  return {
    process: child,
    userData,
    page: view.page,
    ended,
    async close() {
      child.kill("SIGTERM");
      await ended;
      await view.disconnect();
      if (!options.userData) rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Calls a method of the main process as the window does; throws its refusal. */
export async function call(page: Page, method: string, params?: unknown): Promise<unknown> {
  const answer = await page.evaluate(
    (request) => globalThis.torvel?.invoke(request.method, request.params),
    { method, params },
  );
  if (answer?.ok) return answer.result;
  throw new Error(`${method}: ${answer?.error.message ?? "the window has no bridge"}`);
}

/** Runs one of the window's commands, as a menu would. */
export async function runCommand(page: Page, command: string, args?: unknown): Promise<void> {
  await call(page, "test.emit", {
    topic: "shell.command",
    payload: { command, args, source: "menu" },
  });
}

/**
 * Looks into the window of an application that was started with a debugging port, once there is
 * something to see: before that, the browser throws keys and clicks away.
 */
export async function connect(
  userData: string,
  child?: ChildProcess,
): Promise<{ page: Page; disconnect: () => Promise<void> }> {
  // Loading this takes longer than everything else that `npm start` does.
  const { chromium } = await import("playwright-core");
  const deadline = Date.now() + WINDOW_LIMIT_MS;
  while (Date.now() < deadline && !hasEnded(child)) {
    const port = readPort(join(userData, "browser", "DevToolsActivePort"));
    const browser =
      port && (await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null));
    if (browser) {
      for (const page of browser.contexts().flatMap((context) => context.pages())) {
        if (page.url().startsWith("https://torvel.invalid")) {
          // Whether the page may go is the application's to answer.
          page.on("dialog", () => {});
          await page.waitForFunction(() => performance.getEntriesByName("first-paint").length > 0);
          return { page, disconnect: () => browser.close() };
        }
      }
      await browser.close();
    }
    await sleep(50);
  }
  throw new Error(
    hasEnded(child) ? `Torvel ended with code ${child?.exitCode}` : "No window appeared",
  );
}

function hasEnded(child: ChildProcess | undefined): boolean {
  return child !== undefined && (child.exitCode !== null || child.signalCode !== null);
}

function readPort(file: string): string | null {
  try {
    return readFileSync(file, "utf8").split("\n")[0] ?? null;
  } catch {
    return null;
  }
}
