/*
 * Checks which keys count as commands of the browser, with plain objects in place of keyboard
 * events.
 */
import { expect, test } from "vitest";
import { isBrowserCommand } from "./browser-commands.ts";

const none = { ctrlKey: false, metaKey: false, shiftKey: false, altKey: false };

test("the browser's commands are told from the keys that text and window need", () => {
  const developer = { ...none, key: "I", ctrlKey: true, shiftKey: true };
  const removed = [
    { ...none, key: "r", ctrlKey: true },
    { ...none, key: "R", ctrlKey: true, shiftKey: true },
    { ...none, key: "F5" },
    { ...none, key: "w", ctrlKey: true },
    { ...none, key: "p", metaKey: true },
    developer,
  ];
  const kept = [
    { ...none, key: "c", ctrlKey: true },
    { ...none, key: "r" },
  ];
  // The key is the assertion's message, so a failure names it.
  for (const keys of removed) expect(isBrowserCommand(keys, false), keys.key).toBe(true);
  for (const keys of kept) expect(isBrowserCommand(keys, false), keys.key).toBe(false);
  expect(isBrowserCommand(developer, true)).toBe(false);
});
