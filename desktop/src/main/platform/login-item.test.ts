/*
 * Switches the login item on and off in a temporary home folder for Linux and macOS and reads the
 * written file back. Platform and home are passed in, so the real home stays untouched.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createLoginItem } from "./login-item.ts";

/**
 * The space, dollar, percent, quotes and backslash each need care in at least one file format.
 */
const COMMAND = ["/opt/my app/node", '/home/a$b/100%/"q"\\.js'];
const FILES = {
  linux: {
    path: ".config/autostart/torvel.desktop",
    line: String.raw`Exec="/opt/my app/node" "/home/a\\$b/100%%/\\"q\\"\\\\.js"`,
  },
  darwin: {
    path: "Library/LaunchAgents/torvel.plist",
    line: String.raw`<array><string>/opt/my app/node</string><string>/home/a$b/100%/"q"\.js</string></array>`,
  },
} as const;

for (const [platform, { path, line }] of Object.entries(FILES)) {
  test(`the start with the session is switched on and off on ${platform}`, () => {
    const home = mkdtempSync(join(tmpdir(), "torvel-login-"));
    const item = createLoginItem("Torvel", COMMAND, platform as keyof typeof FILES, home);
    expect(item.get()).toBe(false);
    item.set(true);
    expect(item.get()).toBe(true);
    expect(readFileSync(join(home, path), "utf8")).toContain(line);
    item.set(false);
    // The second switch-off finds no file and must not throw.
    item.set(false);
    expect(readdirSync(join(home, path, ".."))).toEqual([]);
    rmSync(home, { recursive: true });
  });
}
