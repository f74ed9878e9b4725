/*
 * Checks that a feed shows the newest value however answers and events are interleaved. Each test
 * starts a feed on a fake bridge, emits topics and settles the recorded loads in an order of its
 * choice, then compares the values that were shown.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { expect, test } from "vitest";
import { answerLater, installFakeBridge } from "./fake-bridge.ts";
import { feed, IGNORE, RELOAD } from "./feed.ts";

/**
 * Id and name are the same, so one string picks the branch in the topic's handler: "reload", the
 * current key or something else.
 */
const named = (displayName: string) => [{ id: displayName, displayName } as Workspace];
/**
 * A timer fires after the pending promise callbacks, so by then every settled answer has reached
 * the feed.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** Follows the name of a key's workspace; the test settles each load by hand. */
function follow(key: string | null) {
  // Installed before the feed is made, since the feed subscribes and loads at once.
  const bridge = installFakeBridge({});
  const loads: { key: string; answer: (name: string) => void }[] = [];
  const shown: string[] = [];
  const names = feed<string, string>({
    key,
    load(asked) {
      const { promise, answer } = answerLater<string>();
      loads.push({ key: asked, answer });
      return promise;
    },
    topic: {
      "workspaces.changed": ([first], current) =>
        first?.id === "reload" ? RELOAD : first?.id === current ? first.displayName : IGNORE,
    },
    onValue: (name) => shown.push(name),
  });
  return { bridge, loads, shown, names };
}

test("a topic that arrives during the load beats the load's older answer", async () => {
  const { bridge, loads, shown } = follow("a");
  // The load took turn 1 and this event raises the counter to 2, so the answer "older" no longer
  // counts.
  bridge.emit("workspaces.changed", named("a"));
  loads[0]?.answer("older");
  await settled();
  expect(shown).toEqual(["a"]);
});

test("the answer for an earlier key is dropped, even when it comes last", async () => {
  const { loads, shown, names } = follow("a");
  // Starts a second load at once, so index 0 belongs to "a" and index 1 to "b".
  names.follow("b");
  loads[1]?.answer("of b");
  loads[0]?.answer("of a");
  await settled();
  expect(loads.map((load) => load.key)).toEqual(["a", "b"]);
  expect(shown).toEqual(["of b"]);
});

test("an event without the value loads again, one about something else changes nothing", async () => {
  const { bridge, loads, shown } = follow("a");
  bridge.emit("workspaces.changed", named("other"));
  expect(loads).toHaveLength(1);
  // Starts the load at index 1, which makes the answer "first" outdated before it arrives.
  bridge.emit("workspaces.changed", named("reload"));
  loads[0]?.answer("first");
  loads[1]?.answer("second");
  await settled();
  expect(shown).toEqual(["second"]);
});

test("a stopped feed and one without a key stay silent", async () => {
  const { bridge, loads, shown, names } = follow("a");
  // Stopping ends the subscriptions and raises the counter, which silences both the event and the
  // load still under way.
  names.stop();
  bridge.emit("workspaces.changed", named("a"));
  loads[0]?.answer("late");
  await settled();
  expect(shown).toEqual([]);
  expect(follow(null).loads).toEqual([]);
});
