/*
 * Tries the instance lock on real temporary folders, with rival starts in this process and one
 * holder in a child process. The folder is what the starts compete for, so each test makes its
 * own, and all are removed afterwards.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { lockInstance } from "./instance-lock.ts";

const folders: string[] = [];
function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "torvel-lock-"));
  folders.push(folder);
  return folder;
}
afterEach(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true });
});

test("a second start reaches the first", async () => {
  const folder = newFolder();
  const told = Promise.withResolvers<void>();
  const first = await lockInstance(folder, told.resolve);
  expect(first).not.toBeNull();
  expect(await lockInstance(folder, () => {})).toBeNull();
  // The notice travels over a connection and may arrive after the second start has its null, so
  // the test waits for it before releasing.
  await told.promise;
  first?.release();
});

test("of many starts at once one wins, also after an instance was killed", async () => {
  const folder = newFolder();
  const script = `
    import { lockInstance } from ${JSON.stringify(join(import.meta.dirname, "instance-lock.ts"))};
    await lockInstance(${JSON.stringify(folder)}, () => {});
    console.log("locked"); setInterval(() => {}, 1000);`;
  const killed = spawn(process.execPath, ["--input-type=module-typescript", "-e", script]);
  await new Promise((resolve) => killed.stdout.once("data", resolve));
  killed.kill("SIGKILL");
  // kill only sends the signal. Until the process has exited it may still hold the lock, and the
  // eight starts could all lose.
  await new Promise((resolve) => killed.once("exit", resolve));

  const starts = await Promise.all(Array.from({ length: 8 }, () => lockInstance(folder, () => {})));
  const winners = starts.filter((lock) => lock !== null);
  expect(winners).toHaveLength(1);
  for (const lock of winners) lock.release();
});
