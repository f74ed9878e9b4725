/*
 * Plays the setup through the real `Onboarding` component, with a fake bridge answering its calls.
 * `begin` mounts it with answers for a plain run, which each test changes where it needs to, and
 * the tests then look at the calls made, the stores and the page. The last test checks the choice
 * of the first function by itself.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { useNavigation } from "../navigation/navigation.ts";
import { failure, installFakeBridge, type Fixtures } from "../rpc/fake-bridge.ts";
import { useAppState } from "../state/app-state.ts";
import { mostConnected } from "./first-look.ts";
import { Onboarding } from "./onboarding.tsx";

declare global {
  var IS_REACT_ACT_ENVIRONMENT: boolean;
}
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

/**
 * `lastSync` only has to be there: it is what marks a workspace as filled.
 */
const workspace = { id: "ws_1", displayName: "Shop", lastSync: { at: "" } } as Workspace;
const state = (activeWorkspaceId: string | null) =>
  ({ info: {}, activeWorkspaceId, onboarding: { completed: false, step: "welcome" } }) as never;

async function begin(fixtures: Fixtures) {
  const bridge = installFakeBridge({
    "workspaces.list": [],
    "workspaces.setActive": state(workspace.id),
    "app.completeOnboarding": state(workspace.id),
    "mirror.tree": [
      { id: "fn:A.b", label: "b", kind: "function", ref: { kind: "function", name: "A.b" } },
    ],
    ...fixtures,
  });
  // With no active workspace the setup looks in "workspaces.list". That list is empty by default,
  // so the ways to connect stay on screen.
  useAppState.setState({ state: state(null) });
  const page = document.createElement("div");
  const root = createRoot(page);
  // The stores are shared by the tests, so the state and the open files are cleared once the
  // screen is gone.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    useAppState.setState({ state: null });
    useNavigation.getState().closeAllFiles();
  });
  await act(async () => root.render(<Onboarding />));
  const click = (id: string) =>
    act(async () => page.querySelector<HTMLElement>(`[data-testid="${id}"]`)?.click());
  const calls = () => bridge.calls.map(({ method }) => method);
  return { page, click, calls };
}

test("one click on the demo ends the setup in its code", async () => {
  const { click, calls } = await begin({ "demo.ensureWorkspace": workspace });
  await click("connect-option-demo");
  // Completion has to be the last call, after the workspace was made active and its code looked
  // up.
  expect(calls().at(-1)).toBe("app.completeOnboarding");
  expect(useAppState.getState().state?.activeWorkspaceId).toBe(workspace.id);
  expect(useNavigation.getState()).toMatchObject({
    route: { name: "explorer" },
    right: { fileRef: { name: "A.b" } },
  });
});

test("a demo or an import that fails says why and leaves the setup open", async () => {
  const broken = () => {
    throw failure("The disk is full");
  };
  const { page, click, calls } = await begin({
    "demo.ensureWorkspace": broken,
    "app.pickFile": "/home/me/shop.ds",
    "workspaces.create": broken,
  });
  await click("connect-option-demo");
  expect(page.querySelector("[role=alert]")?.textContent).toBe("The disk is full");
  await click("connect-option-ds-file");
  await click("ds-import-choose");
  expect(page.querySelector("[role=alert]")?.textContent).toContain(
    "shop.ds could not be imported",
  );
  expect(calls()).not.toContain("app.completeOnboarding");
});

test("a setup that was cut off goes on with the application it had read", async () => {
  // A single workspace with a sync is taken up. One that never finished its sync is not, and with
  // two there is no telling which one the setup had filled.
  const cases: [Workspace[], boolean][] = [
    [[workspace], true],
    [[{ ...workspace, lastSync: null }], false],
    [[workspace, { ...workspace, id: "ws_2" }], false],
  ];
  for (const [workspaces, finishes] of cases) {
    const { calls } = await begin({ "workspaces.list": workspaces });
    expect(calls().includes("app.completeOnboarding")).toBe(finishes);
  }
});

test("the first function shown both calls and is called", () => {
  // The smaller count weighs a hundredfold, then both are added: "b" gets 2 × 100 + 3 + 2 = 205,
  // "a" and "c" get 9 each, and "unknown", without totals, gets 0.
  const totals = { a: { in: 9, out: 0 }, b: { in: 3, out: 2 }, c: { in: 0, out: 9 } };
  expect(mostConnected(["a", "b", "c", "unknown"], totals)).toBe("b");
});
