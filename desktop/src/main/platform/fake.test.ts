/*
 * Runs every entry of the shared behaviours table as its own test against the in-memory platform.
 * Each test builds a fresh stage, so windows, queued answers and life state don't carry over.
 */
import { test } from "vitest";
import { BEHAVIOURS } from "./test-behaviours.ts";
import type { Stage } from "./test-behaviours.ts";
import { createFakePlatform } from "./fake.ts";

for (const [title, behaviour] of Object.entries(BEHAVIOURS)) {
  test(title, () => behaviour(fakeStage()));
}

function fakeStage(): Stage {
  const platform = createFakePlatform();
  const { hands } = platform;
  const newest = () => {
    const window = hands.windows.at(-1);
    if (!window) throw new Error("No window is open");
    return window;
  };
  return {
    platform,
    async openWindow() {
      const window = await platform.openWindow({
        title: "Torvel",
        size: { x: 20, y: 20, width: 900, height: 600 },
        minimum: { width: 600, height: 400 },
        background: "#0B0A0F",
        args: [],
      });
      await window.load("app://torvel/index.html");
      return window;
    },
    call: (method, params) => hands.request("torvel:rpc", { method, params }),
    clickClose: async () => void newest().clickClose(),
    crashPage: async () => newest().crash(),
    async answerQuestion(label, ask) {
      const buttons = ["Save", "Discard", "Cancel"];
      // A dialog answer is the button's index, so "Discard" queues 1. It must be queued before ask
      // runs; null queues nothing, and the dialog falls back to its escape button.
      if (label !== null) hands.answers.push(buttons.indexOf(label));
      return ask();
    },
  };
}
