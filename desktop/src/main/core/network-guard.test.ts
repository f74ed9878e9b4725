import { expect, test } from "vitest";
import { isAllowedE2EUrl } from "./network-guard.ts";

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
