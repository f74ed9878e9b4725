/**
 * Builds the desktop application into `desktop/dist`. Each half is built only when one of its
 * sources has changed since its last build; `--all` builds both anyway.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build as bundle } from "rolldown";

const root = join(import.meta.dirname, "..");
const dist = join(root, "desktop/dist");
const shared = ["package-lock.json", "packages/contracts/src", "packages/creator-core/src"];

async function buildMain(): Promise<void> {
  await Promise.all([
    bundle({
      input: {
        main: join(root, "desktop/src/main/main.ts"),
        worker: join(root, "desktop/src/main/worker/worker.ts"),
      },
      platform: "node",
      // Native add-ons load their binaries from beside themselves.
      external: ["better-sqlite3", "@napi-rs/keyring"],
      output: { dir: dist, format: "esm", chunkFileNames: "chunks/[name]-[hash].js" },
    }),
    bundle({
      input: join(root, "desktop/src/window-bridge/bridge.ts"),
      platform: "browser",
      output: { file: join(dist, "window-bridge.js"), format: "iife" },
    }),
  ]);
}

async function buildWindow(): Promise<void> {
  const { build } = await import("vite");
  await build({
    configFile: join(root, "desktop/src/renderer/vite.config.ts"),
    logLevel: "warn",
  });
}

interface Half {
  name: string;
  sources: string[];
  build: () => Promise<void>;
}

const HALVES: Half[] = [
  {
    name: "main",
    sources: [...shared, "desktop/src/main", "desktop/src/window-bridge"],
    build: buildMain,
  },
  { name: "window", sources: [...shared, "desktop/src/renderer"], build: buildWindow },
];

/** A digest of the sources' names, sizes and times: reading them whole would cost more than it saves. */
function stateOf(sources: string[]): string {
  const hash = createHash("sha256");
  const visit = (path: string) => {
    const stat = statSync(path);
    if (stat.isDirectory()) {
      for (const name of readdirSync(path).sort()) visit(join(path, name));
    } else if (!/\.test\.tsx?$/.test(path)) {
      hash.update(`${path} ${stat.size} ${stat.mtimeMs}\n`);
    }
  };
  for (const source of sources) visit(join(root, source));
  return hash.digest("hex");
}

export async function buildChanged(options: { all?: boolean } = {}): Promise<void> {
  await Promise.all(
    HALVES.map(async (half) => {
      const stamp = join(dist, `.built-${half.name}`);
      const state = stateOf(half.sources);
      if (!options.all && existsSync(stamp) && readFileSync(stamp, "utf8") === state) return;
      const started = performance.now();
      rmSync(stamp, { force: true });
      await half.build();
      writeFileSync(stamp, state);
      console.log(`Built the ${half.name} half in ${Math.round(performance.now() - started)} ms`);
    }),
  );
}

if (import.meta.main) await buildChanged({ all: process.argv.includes("--all") });
