/**
 * Builds the desktop application into `desktop/dist`: the main process with its worker and the
 * window's bridge, and the window. `--all` builds them even when nothing changed.
 */
import { join } from "node:path";
import { buildStale } from "./stale-parts.ts";
import type { Part } from "./stale-parts.ts";

const root = join(import.meta.dirname, "..");
const dist = join(root, "desktop/dist");
const sources = (...paths: string[]) =>
  ["package-lock.json", "packages/contracts/src", "packages/creator-core/src", ...paths].map(
    (path) => join(root, path),
  );

const PARTS: Part[] = [
  {
    name: "main",
    sources: sources("tools/build.ts", "desktop/src/main", "desktop/src/window-bridge"),
    entry: join(dist, "main.js"),
    pieces: join(dist, "chunks"),
    build: buildMain,
  },
  {
    name: "window",
    sources: sources("desktop/src/renderer"),
    entry: join(dist, "renderer/index.html"),
    pieces: join(dist, "renderer"),
    build: buildWindow,
  },
];

/** The bundlers are slow to load, so they come only when there is work. */
async function buildMain(): Promise<void> {
  const { build } = await import("rolldown");
  await Promise.all([
    build({
      input: {
        main: join(root, "desktop/src/main/main.ts"),
        worker: join(root, "desktop/src/main/worker/worker.ts"),
      },
      platform: "node",
      // Native add-ons load their binaries from beside themselves.
      external: ["better-sqlite3", "@napi-rs/keyring"],
      output: { dir: dist, format: "esm", chunkFileNames: "chunks/[name]-[hash].js" },
    }),
    build({
      input: join(root, "desktop/src/window-bridge/bridge.ts"),
      platform: "browser",
      output: { file: join(dist, "window-bridge.js"), format: "iife" },
    }),
  ]);
}

async function buildWindow(): Promise<void> {
  const { build } = await import("vite");
  const environment = process.env.NODE_ENV;
  // A test that builds would else get the slow development build of React, and users after it.
  process.env.NODE_ENV = "production";
  try {
    await build({
      configFile: join(root, "desktop/src/renderer/vite.config.ts"),
      logLevel: "warn",
    });
  } finally {
    if (environment === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = environment;
  }
}

export async function buildChanged(options: { all?: boolean } = {}): Promise<void> {
  const started = performance.now();
  const built = await buildStale(PARTS, dist, options);
  const seconds = ((performance.now() - started) / 1000).toFixed(1);
  if (built.length > 0) console.log(`Built Torvel in ${seconds} s`);
}

if (import.meta.main) await buildChanged({ all: process.argv.includes("--all") });
