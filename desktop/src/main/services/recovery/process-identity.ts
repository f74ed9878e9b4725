/**
 * Tells whether the process that wrote its number into a file is still the one that runs under that
 * number: numbers are used again, and all of them are after a restart of the machine.
 */
import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";

export interface ProcessIdentity {
  /** Another value after each start of the machine; null where the system doesn't tell. */
  boot(): Promise<string | null>;
  /** When the process started, in whatever form the system gives; null when it doesn't tell. */
  start(pid: number): Promise<string | null>;
  isAlive(pid: number): boolean;
}

const LINUX = {
  boot: () => readLine("/proc/sys/kernel/random/boot_id"),
  start: async (pid: number) => startTimeOfProcStat((await readLine(`/proc/${pid}/stat`)) ?? ""),
};

const MACOS = {
  boot: () => run("sysctl", ["-n", "kern.boottime"]),
  start: (pid: number) => run("ps", ["-o", "lstart=", "-p", String(pid)]),
};

const SILENT = { boot: async () => null, start: async () => null };

const { platform } = process;
export const systemProcessIdentity: ProcessIdentity = {
  ...(platform === "linux" ? LINUX : platform === "darwin" ? MACOS : SILENT),
  isAlive(pid) {
    try {
      return process.kill(pid, 0);
    } catch (error) {
      // It is somebody else's.
      return (error as NodeJS.ErrnoException).code === "EPERM";
    }
  },
};

/** The command's name stands in parentheses and may itself hold blanks and parentheses. */
export function startTimeOfProcStat(stat: string): string | null {
  const time = stat
    .slice(stat.lastIndexOf(")") + 1)
    .trim()
    .split(/\s+/)[19];
  return time !== undefined && /^\d+$/.test(time) ? time : null;
}

async function readLine(path: string): Promise<string | null> {
  try {
    return (await readFile(path, "utf8")).trim() || null;
  } catch {
    return null;
  }
}

function run(command: string, args: string[]): Promise<string | null> {
  return new Promise((resolve) => {
    execFile(command, args, { timeout: 2000, windowsHide: true }, (error, output) =>
      resolve(error ? null : output.trim() || null),
    );
  });
}
