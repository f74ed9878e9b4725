/*
 * Runs the window's bridge against a link made of plain functions, with no main process behind it.
 * `openBridge` keeps what the bridge posts and returns a `hear` that plays an event from the other
 * side. The tests then check how events reach listeners, when a path is posted and what turns
 * `perf` on.
 */
import { expect, test, vi } from "vitest";
import { createTorvelBridge } from "./torvel-bridge.ts";

/**
 * `createTorvelBridge` hands over its event listener while it is being built, which replaces the
 * empty `hear`; the returned wrapper looks the variable up at each call. `packaged: null` stands
 * for a start without any startup record.
 */
function openBridge(options: { packaged?: boolean | null; args?: string[]; path?: string } = {}) {
  const posted: unknown[][] = [];
  let hear = (_event: unknown): void => {};
  const bridge = createTorvelBridge(
    {
      request: async (...message) => message,
      post: (...message) => void posted.push(message),
      onEvent: (_channel, listener) => void (hear = listener),
    },
    {
      atLoad: { "torvel:perf-startup": options.packaged === null ? null : options },
      args: options.args ?? [],
      platform: "linux",
    },
    () => options.path ?? "",
  );
  return { bridge, posted, hear: (topic: string, payload?: unknown) => hear({ topic, payload }) };
}

test("a failing listener stops nobody else, and a listener can leave twice", () => {
  const { bridge, hear } = openBridge();
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const heard: unknown[] = [];
  const failure = new Error("broken");
  const leave = bridge.on("app.state", () => {
    throw failure;
  });
  const listener = (payload: unknown): void => void heard.push(payload);
  bridge.on("app.state", listener);
  // The same function again: listeners are kept in a set, so event 1 is heard once, not twice.
  bridge.on("app.state", listener);

  hear("app.state", 1);
  hear("nobody.listens", 2);
  expect(heard).toEqual([1]);
  expect(errors.mock.calls).toEqual([["[torvel] event listener failed", "app.state", failure]]);
  leave();
  leave();
  hear("app.state", 3);
  expect(heard).toEqual([1, 3]);
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});

test("only a file with a path is granted to the main process", () => {
  const file = new File([], "a.ds");
  const dropped = openBridge({ path: "/home/a.ds" });
  expect(dropped.bridge.pathForFile(file)).toBe("/home/a.ds");
  expect(dropped.posted).toEqual([["torvel:path-grant", "/home/a.ds"]]);
  const made = openBridge();
  expect(made.bridge.pathForFile(file)).toBe("");
  expect(made.posted).toEqual([]);
});

test("performance is measured only in a development build that asks for it", () => {
  const args = ["--torvel-perf"];
  expect(openBridge({ packaged: false, args }).bridge.perf).toBe(true);
  expect(openBridge({ packaged: true, args }).bridge.perf).toBe(false);
  // Without a record `packaged` is undefined, and only an explicit `false` turns measuring on.
  expect(openBridge({ packaged: null, args }).bridge.perf).toBe(false);
  expect(openBridge({ packaged: false }).bridge.perf).toBe(false);
});
