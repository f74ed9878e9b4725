/*
 * Checks which addresses an end-to-end run may reach, first by asking the rule itself and then
 * through a fake platform with the guard installed. In the second test, requests go by two routes,
 * a session's filter and the platform's fetch, and both must end in the same log.
 */
import { expect, test } from "vitest";
import { createFakePlatform } from "../platform/fake.ts";
import type { WebSession } from "../platform/types.ts";
import { installNetworkGuard, isAllowedE2EUrl, networkLog } from "./network-guard.ts";

test("an end-to-end run reaches only this computer", () => {
  const allowed = (address: string) =>
    isAllowedE2EUrl(address, { devServerUrl: "http://dev.box:5173/" });
  expect(
    [
      "http://127.0.0.1:47823/x",
      "ws://localhost",
      "http://[::1]/",
      "http://dev.box:5173/index.html",
      "torvel-demo://crm/form",
      "data:text/plain,x",
    ].filter((address) => !allowed(address)),
  ).toEqual([]);
  // A name that merely starts with localhost isn't loopback, and dev.box on port 9 is another
  // origin than on port 5173. The ftp scheme is in neither set, even for localhost.
  expect(
    [
      "https://creator.zoho.com/",
      "http://localhost.evil.com/",
      "http://dev.box:9/",
      "ftp://localhost/",
      "rubbish",
    ].filter(allowed),
  ).toEqual([]);
});

test("every session and the plain fetch are guarded, and refusals are listed", async () => {
  const rules: Parameters<WebSession["filter"]>[0][] = [];
  const session = { filter: (rule: (typeof rules)[0]) => rules.push(rule) } as never;
  const sent: unknown[] = [];
  const platform = installNetworkGuard(
    {
      ...createFakePlatform(),
      session: () => session,
      fetch: async (address) => (sent.push(address), new Response("ok")),
    },
    { devServerUrl: null },
  );
  // Asking twice for the same session must install one rule, not two.
  platform.session("persist:zoho:1");
  platform.session("persist:zoho:1");
  const admits = (url: string) => rules[0]?.({ url, method: "GET", viewId: null });
  // The log belongs to the module and outlives a test, so the checks below compare against this
  // copy.
  const before = networkLog();
  expect([admits("https://creator.zoho.com/app?token=1"), admits("http://localhost/")]).toEqual([
    false,
    true,
  ]);
  await expect(platform.fetch("https://api.example.com/#x")).rejects.toThrow("leave the computer");
  await platform.fetch("http://127.0.0.1:9/");
  expect([rules.length, sent]).toEqual([1, ["http://127.0.0.1:9/"]]);
  const { allowedCount, blocked } = networkLog();
  // One comes from the filter for localhost, the other from the fetch to 127.0.0.1.
  expect(allowedCount - before.allowedCount).toBe(2);
  expect(blocked.slice(before.blocked.length)).toEqual([
    "https://creator.zoho.com/app",
    "https://api.example.com/",
  ]);
});
