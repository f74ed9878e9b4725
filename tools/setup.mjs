/**
 * Makes a fresh clone ready, then runs the script that it is given: installs the locked packages
 * when they are missing or stale, and goes on with the project's own Node.
 *
 * Plain JavaScript, since it may start on whatever Node is on the machine.
 */
import { execFileSync, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const onWindows = process.platform === "win32";
const stamp = join(root, "node_modules", ".installed-lock");
const locked = createHash("sha256")
  .update(readFileSync(join(root, "package-lock.json")))
  .digest("hex");

if (!existsSync(stamp) || readFileSync(stamp, "utf8") !== locked) {
  console.log("Installing the packages…");
  execFileSync("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    cwd: root,
    stdio: "inherit",
    shell: onWindows,
  });
  writeFileSync(stamp, locked);
}

const [script, ...args] = process.argv.slice(2);
const bin = join(root, "node_modules", ".bin");
const child = spawn("node", [join(root, script), ...args], {
  cwd: root,
  stdio: "inherit",
  shell: onWindows,
  env: { ...process.env, PATH: `${bin}${delimiter}${process.env.PATH}` },
});
// The terminal sends Ctrl+C to both; the child decides when it ends.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => child.kill("SIGTERM"));
child.on("exit", (code) => process.exit(code ?? 1));
