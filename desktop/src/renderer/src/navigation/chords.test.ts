/*
 * Drives the shortcut code with made-up key presses and a clock that the tests set by hand. Each
 * test builds a keyboard from one default table and the user's own keys, then compares the command
 * names that come back. The clock and the blocking switch sit in one state object that the
 * resolver reads at each press, so a test can change them between presses.
 */
import { expect, test } from "vitest";
import { buildKeyBindings, createChordResolver, formatChord, parseChord } from "./chords.ts";

const DEFAULTS = [
  { command: "palette", keys: "Mod+K" },
  { command: "keys", keys: "Mod+K Mod+S" },
  { command: "back", keys: "Mod+[" },
  { command: "all", keys: "Mod+A" },
  { command: "zoom", keys: "Ctrl++" },
  { command: "back", keys: "Alt+ArrowLeft" },
];

/** Presses keys, such as "Mod+K", and tells which commands they ran. */
function keyboard(overrides: Record<string, string> = {}) {
  // False stands for a system other than macOS, so Mod means Ctrl in all presses here.
  const bindings = buildKeyBindings(DEFAULTS, overrides, false);
  const state = { time: 0, blocked: false };
  const resolve = createChordResolver(() => bindings, {
    now: () => state.time,
    blocked: () => state.blocked,
  });
  const press = (
    text: string,
    target: HTMLElement = document.body,
    init: KeyboardEventInit = {},
  ) => {
    const { ctrl, alt, shift, key } = parseChord(text, false);
    const event = new KeyboardEvent("keydown", {
      key,
      ctrlKey: ctrl,
      altKey: alt,
      shiftKey: shift,
      ...init,
    });
    // The event is never dispatched and would have no target, yet the resolver asks whether the
    // press fell in a text field.
    Object.defineProperty(event, "target", { value: target });
    const found = resolve(event);
    return typeof found === "string" ? found : found.binding.command;
  };
  return { press, state };
}

test("keys follow the platform, and plus is a key too", () => {
  expect(parseChord("Mod+Shift+P", true)).toMatchObject({ meta: true, ctrl: false, key: "p" });
  expect(parseChord("CmdOrCtrl+K", false)).toMatchObject({ meta: false, ctrl: true, key: "k" });
  expect(parseChord("Ctrl++", false)).toMatchObject({ ctrl: true, key: "+" });
  expect(formatChord("Mod+Shift+P", true)).toBe("⇧⌘P");
  expect(formatChord("Mod+Shift+Enter", false)).toBe("Ctrl+Shift+Enter");
});

test("the user's keys replace all of a command's, and empty ones remove them", () => {
  const own = keyboard({ back: "Mod+J", palette: " " });
  // Back has two default lines: the first takes Mod+J and the second is dropped.
  expect(["Mod+J", "Mod+[", "Alt+ArrowLeft"].map((keys) => own.press(keys))).toEqual([
    "back",
    "none",
    "none",
  ]);
  expect(own.press("Mod+K")).toBe("pending");
});

test("a sequence has 1.2 seconds", () => {
  // With the palette's own Mod+K left in place, that single press would run at once and no
  // sequence could begin.
  const { press, state } = keyboard({ palette: "" });
  press("Mod+K");
  state.time = 1200;
  expect(press("Mod+S")).toBe("keys");
  press("Mod+K");
  // The second Mod+K came at 1200, so 1400 ms have passed and the first press no longer counts.
  state.time = 2600;
  expect(press("Mod+S")).toBe("none");
});

test("text fields keep their editing keys, and overlays hold all of them", () => {
  const { press, state } = keyboard();
  const input = document.createElement("input");
  expect([press("Mod+A", input), press("Mod+[", input), press("Mod+A")]).toEqual([
    "none",
    "back",
    "all",
  ]);
  state.blocked = true;
  expect(press("Mod+[")).toBe("none");
});

test("on a layout without Latin letters the key's place counts", () => {
  // "л" is no Latin sign, so KeyK gives "k".
  expect(keyboard().press("Mod+K", document.body, { key: "л", code: "KeyK" })).toBe("palette");
});
