/*
 * Tests which news the app state store believes when a load's answer, a pushed event, a second
 * `init` and a failure meet. A fake bridge plays the main process, and promises answered by hand
 * fix the order of arrival. The store is shared by the whole module, so the tests work on one
 * instance.
 */
import type { AppState } from "@torvel/contracts/app-state";
import { torvelDefaults } from "@torvel/contracts/settings/settings-schema";
import { expect, test } from "vitest";
import { answerLater, failure, installFakeBridge } from "../rpc/fake-bridge.ts";
import { useAppState } from "./app-state.ts";

const state = (activeWorkspaceId: string) => ({ activeWorkspaceId }) as AppState;
const active = () => useAppState.getState().state?.activeWorkspaceId;

test("an event during the first load is newer than the load's answer", async () => {
  const first = answerLater<AppState>();
  const bridge = installFakeBridge({
    "app.getState": () => first.promise,
    "settings.get": torvelDefaults(),
  });
  useAppState.getState().init();
  bridge.emit("app.state", state("newer"));
  first.answer(state("older"));
  // Waiting for the settings gives the older answer, sent just before, time to arrive.
  await expect.poll(() => useAppState.getState().settings).not.toBeNull();
  expect(active()).toBe("newer");
});

test("a second start drops the first one's answers", async () => {
  const answers = [answerLater<AppState>(), answerLater<AppState>()];
  let asked = 0;
  installFakeBridge({
    "app.getState": () => answers[asked++]?.promise as Promise<AppState>,
    "settings.get": torvelDefaults(),
  });
  useAppState.getState().init();
  useAppState.getState().init();
  answers[1]?.answer(state("second"));
  await expect.poll(() => active()).toBe("second");
  answers[0]?.answer(state("first"));
  // Promise callbacks run before the timer does, so a wrongly accepted "first" would show by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(active()).toBe("second");
});

test("a failed start says why, and hears nothing more", async () => {
  const bridge = installFakeBridge({
    "app.getState": () => {
      throw failure("The database is locked");
    },
    "settings.get": torvelDefaults(),
  });
  useAppState.setState({ state: null });
  useAppState.getState().init();
  await expect.poll(() => useAppState.getState().error).toBe("The database is locked");
  // The failure has stopped both feeds, so this event must leave the state null.
  bridge.emit("app.state", state("late"));
  expect(useAppState.getState().state).toBeNull();
});
