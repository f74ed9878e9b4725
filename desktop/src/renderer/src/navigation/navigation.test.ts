/*
 * Drives the real `useNavigation` store and the edit-target helpers without rendering anything.
 * The first two tests call the store's operations and read the tabs back through `getState`. Since
 * that store is one module-wide object, both close every file at the end, and the next test starts
 * with no tabs. The third test is pure: it turns component refs into edit keys and matches the
 * keys back.
 */
import { expect, test } from "vitest";
import { editTargetFor, editTargetMatcher } from "../edits/edit-target.ts";
import { useNavigation } from "./navigation.ts";

const file = (name: string) => ({ kind: "function", name }) as const;
const names = () => useNavigation.getState().right.files.map((open) => open.name);

test("closing the shown file shows its neighbour, and a tab moves within the tabs there are", () => {
  const { openFile, closeFile, moveFile, closeAllFiles } = useNavigation.getState();
  // The second "b" finds its tab already open, so it is shown again and not added.
  for (const name of ["a", "b", "c", "b"]) openFile(file(name));
  expect(names()).toEqual(["a", "b", "c"]);
  closeFile(file("b"));
  // Tabs a, b, c lose index 1; "c" moves into that index and is shown.
  expect(useNavigation.getState().right.fileRef?.name).toBe("c");
  closeFile(file("c"));
  // Nothing follows index 1 any more, so the tab before it is taken.
  expect(useNavigation.getState().right.fileRef?.name).toBe("a");
  openFile(file("d"));
  moveFile(file("a"), -1);
  expect(names()).toEqual(["a", "d"]);
  // The index is clamped after the tab is taken out: one other tab is left, so 9 becomes 1.
  moveFile(file("a"), 9);
  expect(names()).toEqual(["d", "a"]);
  closeAllFiles();
});

test("a component has one tab, whether or not its form is named", () => {
  const { openFile, closeAllFiles } = useNavigation.getState();
  openFile({ kind: "workflow", name: "On_Save", parent: "Orders" });
  openFile({ kind: "workflow", name: "On_Save" }, 4);
  const { right, lineRequest } = useNavigation.getState();
  expect(right.files).toHaveLength(1);
  // The ref without a parent finds the open tab, and the request takes that tab's key, form
  // included.
  expect(lineRequest?.fileKey).toBe("workflow:Orders:On_Save");
  openFile({ kind: "field", name: "Total", parent: "Orders" });
  openFile({ kind: "field", name: "Total", parent: "Items" });
  expect(names()).toEqual(["On_Save", "Total", "Total"]);
  closeAllFiles();
});

test("an edit is found again by its component", () => {
  const cases = {
    "Orders.sync": { kind: "function", name: "fn:Orders.sync" },
    "page:Home#script": { kind: "page", name: "Home" },
    "wf:Orders/On_Create#0": { kind: "workflow", name: "On_Create", parent: "Orders" },
    "sched:Nightly#0": { kind: "schedule", name: "Nightly" },
  } as const;
  for (const [key, ref] of Object.entries(cases)) {
    expect(editTargetFor(ref)?.key).toBe(key);
    // Matching must hold without the `fn:` prefix and in another case.
    const shown = { ...ref, name: ref.name.replace("fn:", "").toUpperCase() };
    expect(editTargetMatcher(shown)(key), key).toBe(true);
  }
  const onCreate = editTargetMatcher({ kind: "workflow", name: "On_Create", parent: "Customers" });
  expect(onCreate("wf:Orders/On_Create#1")).toBe(false);
  // A key that names no form fits whichever parent is asked for.
  expect(onCreate("wf:On_Create#1")).toBe(true);
});
