import type { BackgroundTask } from "@torvel/contracts/background-task";
import { expect, test } from "vitest";
import { createEventBus } from "./event-bus.ts";
import { createLogger } from "./logger.ts";
import { createTaskRegistry } from "./task-registry.ts";

function createBus() {
  const lines: string[] = [];
  return { lines, bus: createEventBus(createLogger("bus", "info", (line) => lines.push(line))) };
}

test("a failing listener stops nobody, and one that is removed under way still hears the event", () => {
  const { bus, lines } = createBus();
  const heard: string[] = [];
  const twice = () => heard.push("twice");
  bus.onAny((topic) => heard.push(topic));
  bus.on("app.closeState", () => {
    off();
    throw new Error("broken");
  });
  const off = bus.on("app.closeState", twice);
  bus.on("app.closeState", twice);
  bus.emit("app.closeState", { phase: "idle" });
  bus.emit("app.closeState", { phase: "idle" });
  off();
  expect(heard).toEqual(["twice", "app.closeState", "app.closeState"]);
  expect(lines[0]).toContain(`event listener for app.closeState failed {"message":"broken"}`);
});

test("a task is announced at every step and only its owner ends it", () => {
  const { bus } = createBus();
  const announced: BackgroundTask[][] = [];
  bus.on("tasks.changed", (tasks) => announced.push(tasks));
  const tasks = createTaskRegistry(bus);

  const fixed = tasks.start({ kind: "other", title: "Fixed", cancellable: false });
  const pull = tasks.start({ kind: "sync", title: "Reading", cancellable: true });
  pull.update({ fraction: 0.5 });
  tasks.cancel(fixed.id);
  tasks.cancel(pull.id);
  tasks.cancel("task_99");
  expect([fixed.signal.aborted, pull.signal.aborted]).toEqual([false, true]);
  expect(tasks.list().map(({ id }) => id)).toEqual(["task_1", "task_2"]);
  pull.finish();
  pull.finish();
  pull.update({ label: "late" });

  expect(announced.map((list) => list.at(-1)?.progress)).toEqual([
    { fraction: null, label: "Fixed" },
    { fraction: null, label: "Reading" },
    { fraction: 0.5, label: "Reading" },
    { fraction: null, label: "Fixed" },
  ]);
});
