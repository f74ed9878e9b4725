/** Starts programs of the system. Arguments are a list, so no text of a user becomes a command. */
import { spawn } from "node:child_process";

export interface ProgramResult {
  /** Null when the program is missing. */
  code: number | null;
  output: string;
}

export interface Command {
  program: string;
  args: string[];
  env?: Record<string, string>;
}

/** Waits for the program's end. */
export function runProgram({ program, args, env }: Command): Promise<ProgramResult> {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      stdio: ["ignore", "pipe", "ignore"],
      env: { ...process.env, ...env },
    });
    let output = "";
    child.stdout.on("data", (chunk: Buffer) => (output += chunk.toString()));
    child.on("error", () => resolve({ code: null, output: "" }));
    child.on("close", (code) => resolve({ code: code ?? 1, output }));
  });
}

/** An opener may live as long as what it opens: after this time it has surely done its work. */
const OPENER_LIMIT_MS = 3000;

/** Resolves with "" once the program took the work over, else with what went wrong. */
export function handOver({ program, args }: Command): Promise<string> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true });
    const limit = setTimeout(() => resolve(""), OPENER_LIMIT_MS);
    const end = (failure: string): void => {
      clearTimeout(limit);
      resolve(failure);
    };
    child.on("error", () => end(`${program} is missing on this computer`));
    child.on("exit", (code) => end(code === 0 ? "" : `${program} failed with code ${code}`));
    child.unref();
  });
}
