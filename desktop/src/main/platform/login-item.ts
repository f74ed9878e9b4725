/** Starts the application when the user signs in. */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import type { Desktop } from "./types.ts";

/**
 * Entries under HKCU belong to the signed-in user and need no administrator rights.
 */
const RUN_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`;

export function createLoginItem(
  name: string,
  command: string[],
  platform: NodeJS.Platform = process.platform,
  home = homedir(),
): Desktop["loginItem"] {
  if (platform === "win32") return registryEntry(name, command);
  // The lower-case name is both the file name and the launch agent's label, so changing the name
  // orphans an entry already written.
  const id = name.toLowerCase();
  const [file, content] =
    platform === "darwin"
      ? [join(home, `Library/LaunchAgents/${id}.plist`), launchAgent(id, command)]
      : [join(home, `.config/autostart/${id}.desktop`), autostartEntry(name, command)];
  return {
    get: () => existsSync(file),
    set(on) {
      if (!on) {
        // With force, switching off twice is no error.
        rmSync(file, { force: true });
        return;
      }
      // A fresh home may lack the folder, and writeFileSync would then fail.
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, content);
    },
  };
}

function autostartEntry(name: string, command: string[]): string {
  // The command line is quoted by its own rules first, then as any text of the file.
  const quoted = command.map(
    (part) => `"${part.replaceAll("%", "%%").replace(/["`$\\]/g, String.raw`\$&`)}"`,
  );
  // The file format unescapes backslashes before the quoting rules apply, so each one is doubled
  // again: a$b became a\$b above and becomes a\\$b here.
  const exec = quoted.join(" ").replaceAll("\\", "\\\\");
  return `[Desktop Entry]\nType=Application\nName=${name}\nExec=${exec}\n`;
}

function launchAgent(id: string, command: string[]): string {
  // The ampersand goes first, or the one in a fresh &lt; would itself be escaped to &amp;lt;.
  const escape = (text: string): string =>
    text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
  // Each part is its own string element, so spaces need no quoting.
  const args = command.map((part) => `<string>${escape(part)}</string>`).join("");
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0"><dict>
<key>Label</key><string>${escape(id)}</string>
<key>ProgramArguments</key><array>${args}</array>
<key>RunAtLoad</key><true/>
</dict></plist>
`;
}

function registryEntry(name: string, command: string[]): Desktop["loginItem"] {
  // True when reg.exe ends with code 0; a failing code or a missing program throws and gives
  // false. `get` relies on this, as querying an absent value fails.
  const reg = (...args: string[]): boolean => {
    try {
      execFileSync("reg.exe", args, { stdio: "ignore" });
      return true;
    } catch {
      return false;
    }
  };
  const line = command.map((part) => `"${part}"`).join(" ");
  return {
    get: () => reg("query", RUN_KEY, "/v", name),
    set(on) {
      // /f overwrites or deletes without a prompt, which nobody could answer here.
      if (on) reg("add", RUN_KEY, "/v", name, "/t", "REG_SZ", "/d", line, "/f");
      else reg("delete", RUN_KEY, "/v", name, "/f");
    },
  };
}
