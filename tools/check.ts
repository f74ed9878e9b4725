/**
 * The checks of the project, side by side. `npm run check` runs the everyday ones in half a minute;
 * `npm run check -- types lint` only those named; `npm test` also those of the whole application.
 */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";

/**
 * Each name holds a list of commands, and each command is a program with its arguments. Programs
 * such as `tsc` are found because npm puts the project's own tools on the path.
 */
const CHECKS: Record<string, string[][]> = {
  types: [
    ["tsc", "-p", "packages"],
    ["tsc", "-p", "desktop"],
    ["tsc", "-p", "desktop/src/renderer"],
  ],
  lint: [["oxlint", "--type-aware", "--quiet"]],
  format: [["oxfmt", "--check", "."]],
  borders: [["node", "tools/check-borders.ts"]],
  tests: [["vitest", "run", "--reporter=minimal", "--project=!application"]],
  application: [["vitest", "run", "--reporter=minimal", "--project=application"]],
};
/**
 * Derived from the table, so a check added there becomes an everyday one by itself.
 */
const EVERYDAY = Object.keys(CHECKS).filter((name) => name !== "application");

function run(command: string[]): Promise<{ ok: boolean; output: string }> {
  const [program = "", ...args] = command;
  return new Promise((resolve) => {
    // On Windows the tools that npm installs are command scripts, which need a shell. The output
    // goes through a pipe, where tools tend to drop their colours, so the environment tells them
    // whether a terminal is at the end.
    const child = spawn(program, args, {
      shell: process.platform === "win32",
      env: { ...process.env, ...(process.stdout.isTTY ? { FORCE_COLOR: "1" } : { NO_COLOR: "1" }) },
    });
    let output = "";
    child.stdout.on("data", (chunk: Buffer) => (output += chunk.toString()));
    child.stderr.on("data", (chunk: Buffer) => (output += chunk.toString()));
    // A program that can't be started counts as a failed check instead of a rejection, so
    // `Promise.all` below still waits for the others.
    child.on("error", (error) => resolve({ ok: false, output: error.message }));
    // "close" comes after both streams have ended, unlike "exit", so the output is whole. A
    // process ended by a signal has the code null and fails.
    child.on("close", (code) => resolve({ ok: code === 0, output }));
  });
}

const asked = process.argv.slice(2);
const unknown = asked.filter((name) => !(name in CHECKS));
if (unknown.length > 0) {
  console.error(
    `No check named ${unknown.join(", ")}. There are: ${Object.keys(CHECKS).join(", ")}`,
  );
  process.exit(2);
}
if (!existsSync("package.json")) throw new Error("Run the checks from the project's folder");

const names = asked.length > 0 ? asked : EVERYDAY;
const started = performance.now();
const results = await Promise.all(
  names.flatMap((name) =>
    (CHECKS[name] ?? []).map(async (command) => {
      const result = await run(command);
      // Counted from the common start, not from the start of this command.
      const seconds = ((performance.now() - started) / 1000).toFixed(1);
      console.log(`${result.ok ? "ok    " : "FAILED"} ${name} (${seconds} s)`);
      if (!result.ok || command[0] === "vitest") console.log(result.output.trim());
      return result.ok;
    }),
  ),
);
process.exit(results.every(Boolean) ? 0 : 1);
