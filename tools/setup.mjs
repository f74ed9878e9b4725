/**
 * Makes a fresh clone ready, then runs the script that it is given: installs the locked packages
 * when they are missing, stale or half installed, and goes on with the project's own Node.
 *
 * Plain JavaScript, since it may start on whatever Node is on the machine.
 */
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import module from "node:module";
import { delimiter, dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath, pathToFileURL } from "node:url";

const NODE_MAJOR = 24;

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const packages = join(root, "node_modules");
const shell = process.platform === "win32";
const [script = "", ...args] = process.argv.slice(2);

if (!isInstalled()) await install();
if (majorOf(process.versions.node) >= NODE_MAJOR) await runHere();
else await runWithOwnNode();

function isInstalled() {
  const stamp = stampFile();
  return existsSync(stamp) && readFileSync(stamp, "utf8") === lockedPackages();
}

/** It lies among the packages, since an installation begins by removing them all. */
function stampFile() {
  return join(packages, ".installed-lock");
}

function lockedPackages() {
  const lock = readFileSync(join(root, "package-lock.json"));
  return createHash("sha256").update(lock).digest("hex");
}

async function install() {
  // Names the process that installs: two at once would remove each other's files.
  const mark = join(root, ".installing");
  while (!tryWrite(mark)) {
    if (!isRunning(Number(readIfThere(mark)))) rmSync(mark, { force: true });
    await sleep(200);
  }
  if (!isInstalled()) {
    console.log("Installing the packages that Torvel is made of. This takes a minute.");
    const locked = lockedPackages();
    const npm = spawn("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
      cwd: root,
      stdio: ["ignore", "ignore", "inherit"],
      shell,
    });
    writeFileSync(mark, String(npm.pid));
    if ((await endOf(npm)) !== 0) {
      console.error("The packages could not be installed. The next try starts afresh.");
      rmSync(mark, { force: true });
      process.exit(1);
    }
    writeFileSync(stampFile(), locked);
  }
  rmSync(mark, { force: true });
}

async function runHere() {
  // Compiled code is kept, which makes every later start quicker.
  module.enableCompileCache?.(join(packages, ".cache", "node"));
  const path = join(root, script);
  process.argv.splice(1, 2, path);
  await import(pathToFileURL(path).href);
}

async function runWithOwnNode() {
  const path = `${join(packages, ".bin")}${delimiter}${process.env.PATH}`;
  const options = { cwd: root, env: { ...process.env, PATH: path }, shell };
  const { stdout } = spawnSync("node", ["--version"], { ...options, encoding: "utf8" });
  if (majorOf(stdout) < NODE_MAJOR) {
    console.error(`On this machine Torvel needs Node ${NODE_MAJOR} or newer.`);
    process.exit(1);
  }
  const child = spawn("node", [join(root, script), ...args], { ...options, stdio: "inherit" });
  process.exit(await endOf(child));
}

/** The exit code. The terminal sends Ctrl+C to both; the child decides when it ends. */
function endOf(child) {
  const stop = () => child.kill("SIGTERM");
  const wait = () => {};
  process.on("SIGTERM", stop).on("SIGINT", wait);
  return new Promise((resolve) => {
    child.on("error", () => resolve(1));
    child.on("exit", (code) => {
      process.off("SIGTERM", stop).off("SIGINT", wait);
      resolve(code ?? 1);
    });
  });
}

function tryWrite(mark) {
  try {
    writeFileSync(mark, String(process.pid), { flag: "wx" });
    return true;
  } catch {
    return false;
  }
}

function isRunning(id) {
  try {
    return id > 0 && process.kill(id, 0);
  } catch {
    return false;
  }
}

function readIfThere(path) {
  return existsSync(path) ? readFileSync(path, "utf8") : "";
}

/** Of "v24.1.0" or "24.1.0". */
function majorOf(version) {
  return Number(/\d+/.exec(version ?? "")?.[0] ?? 0);
}
