/*
 * Checks `useRpcQuery` against a fake bridge: when reads share a request, which answer stays, what
 * a failure leaves in view, and what a disabled read does. Each test mounts small readers through
 * `show`, then changes what they ask or emits a topic, and compares their lines of text, in some
 * tests also the count of calls.
 */
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { answerLater, failure, installFakeBridge, type Fixtures } from "./fake-bridge.ts";
import { useRpcQuery, type QueryOptions } from "./query.ts";

declare global {
  var IS_REACT_ACT_ENVIRONMENT: boolean;
}
// React warns about `act` in an environment that doesn't set this flag.
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

interface Ask extends QueryOptions {
  id: string;
}

/** Shows what each asker sees, in place of a screen. */
async function show(fixtures: Fixtures, ...first: Ask[]) {
  const bridge = installFakeBridge(fixtures);
  const page = document.createElement("div");
  const root = createRoot(page);
  // The cache is module state and outlives a test. Unmounting releases its entries, so the next
  // test that asks for "a" doesn't find an old answer.
  onTestFinished(() => act(() => root.unmount()));
  function Reader({ id, ...options }: Ask) {
    // Any method will do that takes a text and answers one.
    const { data, error, loading } = useRpcQuery("app.pickFolder", { title: id }, options);
    return <p>{[String(data), error?.message, loading && "loading"].filter(Boolean).join(" ")}</p>;
  }
  // oxlint-disable-next-line react/no-array-index-key -- a reader stays in its place
  const readers = (asks: Ask[]) =>
    asks.map((ask, place) => <Reader key={String(place)} {...ask} />);
  // A reader keeps its key by place, so rendering again changes its props and doesn't mount a new
  // one.
  const render = (...asks: Ask[]) => act(async () => root.render(readers(asks)));
  const lines = () => [...page.children].map((line) => line.textContent);
  await render(...first);
  return { bridge, render, lines };
}

const echo: Fixtures = { "app.pickFolder": ({ title }: { title: string }) => `text of ${title}` };

test("equal reads share one request, and a topic repeats it", async () => {
  const refetchOn = ["tasks.changed"] as const;
  const { bridge, lines } = await show(echo, { id: "a", refetchOn }, { id: "a" }, { id: "b" });
  expect(lines()).toEqual(["text of a", "text of a", "text of b"]);
  // Three readers make two calls, since `refetchOn` is no part of the cache key.
  expect(bridge.calls).toHaveLength(2);
  await act(async () => bridge.emit("tasks.changed", []));
  // Only the first reader listens, and its repeat serves the second as well: 2 + 1 = 3.
  expect(bridge.calls).toHaveLength(3);
});

test("of two reads the newer one stays, whichever answer comes last", async () => {
  const late = answerLater<string>();
  const { render, lines } = await show(
    {
      "app.pickFolder": ({ title }: { title: string }) =>
        title === "slow" ? late.promise : `is ${title}`,
    },
    { id: "slow" },
  );
  expect(lines()).toEqual(["undefined loading"]);
  await render({ id: "fast" });
  // By now the reader has let go of the "slow" entry, so this answer reaches no watcher.
  await act(async () => late.answer("is slow"));
  expect(lines()).toEqual(["is fast"]);
});

test("a failed repeat keeps the old answer, unless its subject is gone", async () => {
  // The fixture calls whatever `next` holds at that moment, so one mounted reader can meet an
  // answer and then two failures.
  let next: () => string = () => "old";
  const { bridge, lines } = await show(
    { "app.pickFolder": () => next() },
    { id: "a", refetchOn: ["tasks.changed"] },
  );
  next = () => {
    throw failure("The mirror is busy");
  };
  await act(async () => bridge.emit("tasks.changed", []));
  expect(lines()).toEqual(["old The mirror is busy"]);
  next = () => {
    throw failure("No such component", "not_found");
  };
  await act(async () => bridge.emit("tasks.changed", []));
  expect(lines()).toEqual(["undefined No such component"]);
});

test("a read that isn't enabled asks nothing", async () => {
  const { bridge, render, lines } = await show(echo, { id: "a", enabled: false });
  expect([bridge.calls.length, lines()]).toEqual([0, ["undefined"]]);
  await render({ id: "a" });
  expect(lines()).toEqual(["text of a"]);
});
