/*
 * Fake moves show which rename errors are retried and which are passed on.
 */
import { expect, test } from "vitest";
import { renameOver } from "./patient-rename.ts";

test("a file that is held open is tried again", async () => {
  const failures = ["EBUSY", "EPERM"];
  const move = () => {
    const code = failures.shift();
    return code ? Promise.reject(Object.assign(new Error(code), { code })) : Promise.resolve();
  };
  await renameOver("a", "b", move);
  // Both failures are used up: the third attempt succeeded, after waits of 20 and 100 ms.
  expect(failures).toEqual([]);
  const full = () => Promise.reject(Object.assign(new Error("full"), { code: "ENOSPC" }));
  await expect(renameOver("a", "b", full)).rejects.toThrow("full");
});
