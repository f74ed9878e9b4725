/**
 * Programs that come from the system, not from npm: a browser, and a virtual display where there
 * is no real one. Debian and Ubuntu get them installed where that needs no password; everybody else
 * is told the command.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

type Wanted = "browser" | "display";

interface Manager {
  program: string;
  install: string;
  packages: Record<Wanted, string>;
}

const APT: Manager = {
  program: "apt-get",
  install: "apt-get install -y --no-install-recommends",
  packages: { browser: "chromium", display: "xvfb" },
};
const MANAGERS: Manager[] = [
  APT,
  {
    program: "dnf",
    install: "dnf install",
    packages: { browser: "chromium", display: "xorg-x11-server-Xvfb" },
  },
  {
    program: "zypper",
    install: "zypper install",
    packages: { browser: "chromium", display: "xorg-x11-server-Xvfb" },
  },
  {
    program: "pacman",
    install: "pacman -S",
    packages: { browser: "chromium", display: "xorg-server-xvfb" },
  },
  { program: "apk", install: "apk add", packages: { browser: "chromium", display: "xvfb" } },
  {
    program: "brew",
    install: "brew install --cask",
    packages: { browser: "google-chrome", display: "xquartz" },
  },
];

const WHY: Record<Wanted, string> = {
  browser:
    "Torvel shows its window in Chromium, Chrome or Edge, and this machine has none of them.",
  display: "This machine has no display, and Torvel needs Xvfb to make do without.",
};

export function onPath(program: string): string | null {
  for (const folder of (process.env.PATH ?? "").split(delimiter)) {
    const path = join(folder, program);
    if (folder && existsSync(path)) return path;
  }
  return null;
}

/** Installs it, or ends with the one command that does. */
export function installFromSystem(wanted: Wanted): void {
  const manager = MANAGERS.find(({ program }) => onPath(program));
  const isRoot = process.getuid?.() === 0;
  const command = manager && `${manager.install} ${manager.packages[wanted]}`;
  const mayInstall = isRoot || spawnSync("sudo", ["-n", "true"]).status === 0;
  if (manager === APT && mayInstall) {
    console.log(`${WHY[wanted]} Installing it…`);
    if (installWithApt(APT.packages[wanted], isRoot)) return;
  } else {
    console.error(WHY[wanted]);
  }
  const needsSudo = !isRoot && manager?.program !== "brew";
  console.error(
    command
      ? `Install it with this command, then try again:\n\n    ${needsSudo ? "sudo " : ""}${command}\n`
      : "Install one, then try again.",
  );
  process.exit(1);
}

function installWithApt(name: string, isRoot: boolean): boolean {
  const run = (command: string) => {
    // Another installation may hold the lock for a while.
    const words = [...command.split(" "), "-o", "DPkg::Lock::Timeout=300"];
    const [program = "", ...args] = isRoot ? words : ["sudo", "-n", ...words];
    return spawnSync(program, args, {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    }).status;
  };
  const install = `${APT.install} ${name}`;
  // A fresh machine knows no packages yet.
  return run(install) === 0 || (run("apt-get update") === 0 && run(install) === 0);
}
