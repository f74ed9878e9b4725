/** A screen for the window: the machine's own, or a virtual one where there is none. */
import { spawn } from "node:child_process";
import type { Readable } from "node:stream";
import { installFromSystem, onPath } from "./system-packages.ts";

export interface Display {
  /** What a program needs in its environment to show on it. */
  env: Record<string, string>;
  close(): void;
}

export function hasDisplay(): boolean {
  if (process.platform !== "linux") return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** For windows that nobody is to look at: out of the user's way, unless there is no such place. */
export async function quietDisplay(size?: string): Promise<Display> {
  const isLinux = process.platform === "linux";
  if (!isLinux || (hasDisplay() && !onPath("Xvfb"))) return { env: {}, close() {} };
  return virtualDisplay(size);
}

export async function virtualDisplay(size = "1600x1000"): Promise<Display> {
  if (!onPath("Xvfb")) installFromSystem("display");
  const screen = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", `${size}x24`, "-nolisten", "tcp"],
    {
      stdio: ["ignore", "ignore", "ignore", "pipe"],
    },
  );
  // It writes the number that it chose when it is ready.
  const number = await new Promise<string>((resolve, reject) => {
    (screen.stdio[3] as Readable).once("data", (chunk: Buffer) => resolve(chunk.toString().trim()));
    screen.once("error", reject);
    screen.once("exit", (code) => reject(new Error(`Xvfb ended with code ${code}`)));
  });
  return {
    env: { DISPLAY: `:${number}`, WAYLAND_DISPLAY: "", XDG_SESSION_TYPE: "x11" },
    close: () => void screen.kill(),
  };
}
