/**
 * Programs that come from the system, not from npm: a browser, and a virtual display where there
 * is no real one. Debian and Ubuntu get them installed where that needs no password.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

export function onPath(program: string): string | null {
  for (const folder of (process.env.PATH ?? "").split(delimiter)) {
    const path = join(folder, program);
    if (folder && existsSync(path)) return path;
  }
  return null;
}

/** Installs the packages, or ends with the one command that does. */
export function installSystemPackages(packages: string[], why: string): void {
  const isRoot = process.getuid?.() === 0;
  const command = ["apt-get", "install", "-y", "--no-install-recommends", ...packages];
  const manually = `sudo ${command.join(" ")}`;
  const allowed = isRoot || spawnSync("sudo", ["-n", "true"]).status === 0;
  if (!onPath("apt-get") || !allowed) {
    console.error(`${why}\nInstall it with:  ${onPath("apt-get") ? manually : packages.join(" ")}`);
    process.exit(1);
  }
  console.log(`${why} Installing ${packages.join(", ")}…`);
  const run = (args: string[]) => {
    const [program = "", ...rest] = isRoot ? args : ["sudo", "-n", ...args];
    // Another installation may hold the lock for a while.
    return spawnSync(program, [...rest, "-o", "DPkg::Lock::Timeout=300"], {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    }).status;
  };
  if (run(command) === 0) return;
  run(["apt-get", "update"]);
  if (run(command) !== 0) {
    console.error(`That did not work. Try it yourself:  ${manually}`);
    process.exit(1);
  }
}
