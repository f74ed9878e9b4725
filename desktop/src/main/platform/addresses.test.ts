/*
 * Sends a table of address pairs through both conversions, so each row must hold in either
 * direction. The last two rows merely share a prefix with the shell's addresses and must come back
 * unchanged.
 */
import { expect, test } from "vitest";
import { toBrowserAddress, toOwnAddress } from "./addresses.ts";

test("own addresses survive the way through the browser, others stay as they are", () => {
  const pairs = {
    "app://torvel/index.html?a=1#b": "https://torvel.invalid/index.html?a=1#b",
    "torvel-demo://creator/form/Orders": "https://creator.torvel-demo.invalid/form/Orders",
    "https://torvel.invalid.example.com/": "https://torvel.invalid.example.com/",
    "app://torvel.example/": "app://torvel.example/",
  };
  for (const [own, inBrowser] of Object.entries(pairs)) {
    expect(toBrowserAddress(own)).toBe(inBrowser);
    expect(toOwnAddress(inBrowser)).toBe(own);
  }
});
