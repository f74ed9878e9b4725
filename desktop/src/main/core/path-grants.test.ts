/*
 * Drives the grant store with a clock set by hand and a small limit, to check single use, expiry,
 * path spelling and the order of removal.
 */
import { expect, test } from "vitest";
import { createPathGrants } from "./path-grants.ts";

test("a choice is good for one use, for ten minutes, however its path is written", () => {
  let now = 0;
  const grants = createPathGrants({ now: () => now });
  grants.grant("/home/ada/./x/../app.ds/");
  expect([grants.has("/home/ada/app.ds"), grants.consume("/home/ada/app.ds")]).toEqual([
    true,
    true,
  ]);
  expect(grants.consume("/home/ada/app.ds")).toBe(false);
  grants.grant("/a");
  // Exactly ten minutes later the expiry equals the clock, and a grant lives only while its expiry
  // is greater.
  now += 10 * 60_000;
  expect(grants.consume("/a")).toBe(false);
  for (const path of ["a.ds", "", "/a\0b", 5 as never]) {
    grants.grant(path);
    expect(grants.has(path)).toBe(false);
  }
});

test("beyond the limit the oldest goes, and renewing makes a grant young", () => {
  const grants = createPathGrants({ max: 2 });
  // Granting /a again moves it behind /b, so /c pushes out /b.
  for (const path of ["/a", "/b", "/a", "/c"]) grants.grant(path);
  expect(["/a", "/b", "/c"].map(grants.has)).toEqual([true, false, true]);
});
