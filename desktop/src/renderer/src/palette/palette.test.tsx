/*
 * Runs the real palette against a fake bridge and checks what the keyboard does to it.
 * `openPalette` sets up the fixtures, the workspace and the stores, renders the palette and
 * returns helpers for typing, pressing keys and reading rows. Opening a row is observed from
 * outside, through the file shown in the navigation store. Those stores outlive a test, so each
 * run puts back what it changed.
 */
import type { SearchHit } from "@torvel/contracts/mirror/search-results";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { qnameOf, type ComponentRef } from "../creator/kinds.ts";
import { useNavigation } from "../navigation/navigation.ts";
import { answerLater, installFakeBridge, type Fixtures } from "../rpc/fake-bridge.ts";
import { useAppState } from "../state/app-state.ts";
import { CommandPalette } from "./palette.tsx";
import { paletteStore } from "./store.ts";

declare global {
  var IS_REACT_ACT_ENVIRONMENT: boolean;
}
// Tells React that updates are wrapped in `act`; without it React warns about them.
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

const hitOf = (ref: ComponentRef): SearchHit => ({
  qname: qnameOf(ref),
  ref,
  title: ref.name,
  score: 50,
  flags: [],
});
const form = (name: string) => hitOf({ kind: "form", name });

async function openPalette(fixtures: Fixtures) {
  installFakeBridge(fixtures);
  // The look-out for the opened code goes on for a while; it must not outlive its test.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  useAppState.setState({ state: { activeWorkspaceId: "ws" } as never });
  paletteStore.getState().open();
  // This element never joins the document. The palette is a portal into `document.body`, which is
  // why the helpers search the document.
  const root = createRoot(document.createElement("div"));
  function Host() {
    // Follows `paletteOpen` as the window does, so closing really unmounts the palette.
    return useNavigation(({ paletteOpen }) => paletteOpen) && <CommandPalette />;
  }
  await act(async () => root.render(<Host />));
  // Registered here, the clean-up also runs when an expectation fails.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    vi.useRealTimers();
    useNavigation.getState().closeAllFiles();
    useAppState.setState({ state: null });
  });
  const input = () => document.querySelector<HTMLInputElement>('[data-testid="palette-input"]');
  return {
    // Writes the store directly and so passes by the palette's own `type`, which would also clear
    // the selection and a waiting Enter.
    type: (text: string) => act(async () => paletteStore.setState({ text })),
    press: (key: string, modifiers: KeyboardEventInit = {}) =>
      act(async () => {
        // The event has to bubble, as the handler sits on the dialog around the field.
        input()?.dispatchEvent(
          new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...modifiers }),
        );
      }),
    rows: () =>
      [...document.querySelectorAll(".palette-row-text")].map(({ textContent }) => textContent),
    isOpen: () => input() !== null,
  };
}

const opened = () => useNavigation.getState().right.fileRef?.name;

test("Enter means the text that was typed, not the list of an older one", async () => {
  const late = answerLater<SearchHit[]>();
  const palette = await openPalette({
    "mirror.search": ({ query }: { query: string }) =>
      query === "o" ? [form("Old")] : late.promise,
  });
  await palette.type("o");
  expect(palette.rows()[0]).toBe("Old");
  await palette.type("ord");
  await palette.press("Enter");
  // The search for "ord" is unanswered, so Enter is only remembered, and "Old" isn't opened.
  expect(opened()).toBeUndefined();
  await act(async () => late.answer([form("Orders")]));
  expect(opened()).toBe("Orders");
  expect(palette.isOpen()).toBe(false);
});

test("keys move, open a row's actions and lead back", async () => {
  const palette = await openPalette({ "mirror.search": [form("One"), form("Two")] });
  await palette.type("o");
  await palette.press("ArrowDown");
  // Ctrl is the modifier wherever `isMacWindow` is false.
  await palette.press("k", { ctrlKey: true });
  expect(palette.rows()).toEqual(["Open", "Find references", "Copy name"]);
  await palette.press("Escape");
  expect(palette.rows().slice(0, 2)).toEqual(["One", "Two"]);
  // Leaving the actions selected "Two" again, the row they belonged to.
  await palette.press("Enter");
  expect(opened()).toBe("Two");
});
