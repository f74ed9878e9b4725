/*
 * Mounts the code viewer on the test page over a fake bridge, then reads back its text, focus and
 * tabs. The `view` helper does the mounting and returns ways to press a button and list the tabs.
 * Each test decides what the mirror answers, and two of them change the answer midway to see the
 * viewer recover.
 */
import type { ComponentDetail, FunctionDetail } from "@torvel/contracts/mirror/component-detail";
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { failure, installFakeBridge } from "../rpc/fake-bridge.ts";
import { CodeViewer } from "./code-viewer.tsx";
// Already loaded, the editor comes within the act that first shows it.
import "../editor/component-editor.tsx";

// React warns about `act` in an environment that doesn't set this flag.
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

const SYNC: FunctionDetail = {
  kind: "function",
  qname: "fn:Orders.Sync",
  signature: "void Orders.Sync()",
  returnType: "void",
  params: [],
  code: "void Orders.Sync()\n{\n}",
  path: "functions/Orders/Sync.deluge",
  contentHash: "",
  calledBy: [],
  calls: ["fn:Audit.Log"],
  lint: [],
  flags: [],
};
const ORDERS: ComponentDetail = {
  kind: "form",
  qname: "form:Orders",
  linkName: "Orders",
  displayName: null,
  fields: [],
  workflows: [],
  reports: ["All_Orders"],
  schedules: [],
  actions: [],
  path: "forms/Orders/form.json",
};
const sync: ComponentRef = { kind: "function", name: "Orders.Sync" };

/** The viewer over a mirror that answers as `answer` does at the time. */
async function view(fileRef: ComponentRef, answer: () => ComponentDetail) {
  installFakeBridge({ "mirror.getComponent": () => answer() });
  const page = document.createElement("div");
  document.body.append(page);
  const root = createRoot(page);
  // Runs when the test fails, too, so no mounted viewer is left over for the next test. React
  // unmounts before its element leaves the page.
  onTestFinished(() => {
    act(() => root.unmount());
    page.remove();
  });
  // The async `act` lets the first answer settle, so callers get a page past its loading state.
  await act(async () => root.render(<CodeViewer workspaceId="ws_1" fileRef={fileRef} />));
  const press = (name: string) =>
    act(async () => {
      // Matches the button's whole text; if there is none, nothing is clicked and no error is
      // thrown.
      [...page.querySelectorAll("button")].find((each) => each.textContent === name)?.click();
    });
  const tabs = () =>
    [...page.querySelectorAll(".kit-segment")].map((tab) => {
      // The star marks the tab that is shown, as in "Script*".
      const mark = tab.getAttribute("aria-pressed") === "true" ? "*" : "";
      return `${tab.textContent}${mark}`;
    });
  return { page, press, tabs };
}

test("a component that is gone can be looked for again, and the focus goes on to it", async () => {
  // The code `not_found` leads to the view for a component that is gone. A failure without it, as
  // in the next test, gets the general error message.
  const answer = vi.fn<() => ComponentDetail>(() => {
    throw failure("Orders is not in the mirror", "not_found");
  });
  // A form, since the test's page can't take a code editor's focus.
  const { page, press } = await view({ kind: "form", name: "Orders" }, answer);
  expect(page.textContent).toContain("Orders isn't in Creator any more");
  expect(document.activeElement?.textContent).toBe("Check again");
  answer.mockReturnValue(ORDERS);
  await press("Check again");
  // The pressed button disappears along with its view. A form has no `.cm-content`, so the focus
  // goes to the viewer's outer element.
  expect(document.activeElement).toBe(page.firstElementChild);
  expect(page.textContent).toContain("Reports (1)");
});

test("a failed read says why and can be repeated", async () => {
  const answer = vi.fn<() => ComponentDetail>(() => {
    throw failure("The disk is full");
  });
  const { page, press } = await view(sync, answer);
  expect(page.textContent).toContain("Couldn't open Orders.Sync");
  expect(page.textContent).toContain("The disk is full");
  // Replaces the throwing implementation, so the read that the button starts succeeds.
  answer.mockReturnValue(SYNC);
  await press("Try again");
  // The editor's code is loaded on its first use.
  const code = () => act(async () => page.querySelector(".cm-content")?.textContent ?? "");
  await expect.poll(code).toContain("void Orders.Sync()");
  // Text content runs together without spaces: the heading, the count 0 for an empty `calledBy`,
  // and the words for an empty list.
  expect(page.textContent).toContain("Called by0None in the mirror");
});

test("a component offers the texts that it has", async () => {
  const page: ComponentRef = { kind: "page", name: "Home" };
  const base = { kind: "page", qname: "page:Home", ref: page, title: "Home", path: "p" } as const;
  const pageScript = { path: "p", code: "a = 1;" };
  // The first two cases have a `pageScript` and go to the page view; the others go to the generic
  // view. There `code` gives the Layout tab, and `json` alone gives no tabs.
  const cases: [detail: ComponentDetail, tabs: string[]][] = [
    [{ ...base, pageScript, json: "{}" }, ["Script*", "Structure"]],
    [{ ...base, pageScript, pageLayout: "<zml/>", json: "{}" }, ["Script*", "Layout", "Structure"]],
    [{ ...base, code: "<zml/>", json: "{}" }, ["Layout*", "Structure"]],
    [{ ...base, json: "{}" }, []],
  ];
  for (const [place, [detail, expected]] of cases.entries()) {
    // Viewers stay mounted until the test ends, so names from Home_0 to Home_3 keep their requests
    // apart.
    const { tabs } = await view({ ...page, name: `Home_${place}` }, () => detail);
    expect(tabs()).toEqual(expected);
  }
  const { page: empty } = await view(page, () => base);
  expect(empty.textContent).toContain("Nothing to show");
});
