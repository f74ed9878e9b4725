/*
 * Checks the explorer's tree model and its key handling on a small made-up application, without
 * rendering anything. The constants form the tree as it would be delivered; the view model turns
 * it into rows, and a drawing helper turns the rows into text, so that an expected value reads
 * like the screen. The workflow group and the path search are checked on the nodes themselves. The
 * key test builds bare rows of its own, since moving a cursor needs no tree.
 */
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { qnameOf, type ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { expect, test } from "vitest";
import { moveTreeCursor } from "./tree-keys.ts";
import {
  addWorkflowsGroup,
  explorerViewModel,
  pathToComponent,
  type TreeRow,
} from "./tree-model.ts";

/**
 * The id is the qualified name, so a workflow held in two places would have the same id twice
 * unless one of them is changed.
 */
const leaf = (ref: ComponentRef, children?: TreeNode[]): TreeNode => ({
  id: qnameOf(ref),
  label: ref.name.split(".").at(-1) ?? "",
  kind: ref.kind,
  ref,
  ...(children && { children }),
});
/**
 * A group has no ref, which is why a filter never matches it by its own label. Its meta is the
 * number of its direct children, the number that filtering later replaces.
 */
const group = (id: string, label: string, children: TreeNode[]): TreeNode => ({
  id: `group:${id}`,
  label,
  kind: "group",
  meta: String(children.length),
  children,
});
const field = (parent: string, name: string) => leaf({ kind: "field", name, parent });
const workflow = (name: string) => leaf({ kind: "workflow", name });

const FUNCTIONS = group("functions", "Functions", [
  group("ns:Orders", "Orders", [
    leaf({ kind: "function", name: "Orders.Create" }),
    leaf({ kind: "function", name: "Orders.Cancel" }),
  ]),
  group("ns:_global", "Global", [leaf({ kind: "function", name: "Format_Total" })]),
]);
/**
 * Orders holds workflows and Items holds none, so that a form without workflows is covered too.
 */
const FORMS = group("forms", "Forms", [
  leaf({ kind: "form", name: "Orders" }, [
    group("form:Orders:fields", "Fields", [field("Orders", "Total")]),
    group("form:Orders:workflow", "Workflows", [workflow("On_Create"), workflow("On_Edit")]),
  ]),
  leaf({ kind: "form", name: "Items" }, [
    group("form:Items:fields", "Fields", [field("Items", "Price")]),
  ]),
]);
const SCHEDULES = group("schedules", "Schedules", [leaf({ kind: "schedule", name: "Nightly" })]);

/** One line a row, indented: "- Functions 2". */
function drawn(rows: readonly TreeRow[]): string[] {
  // A closed row gets "+", an open one "-", and a row without children a blank, so the labels of
  // one depth line up.
  return rows.map(({ node, depth, expandable, expanded }) => {
    const sign = expandable ? (expanded ? "-" : "+") : " ";
    return `${"  ".repeat(depth)}${sign} ${node.label}${node.meta ? ` ${node.meta}` : ""}`;
  });
}

/**
 * `opened` goes in as the overrides, which count only under a query; without one, `expanded: null`
 * leaves just the first group open.
 */
function shown(query: string, nodes = [FUNCTIONS, FORMS], opened: [string, boolean][] = []) {
  const state = { nodes, query, expanded: null, overrides: new Map(opened) };
  return drawn(explorerViewModel(state).rows);
}

test("the first group is open until the user opens or closes anything", () => {
  expect(shown("")).toEqual(["- Functions 2", "  + Orders 2", "  + Global 1", "+ Forms 2"]);
});

test("a filter keeps what matches and what leads there, and counts it", () => {
  expect(shown("total")).toEqual([
    "- Functions 1",
    "  - Global 1",
    "      Format_Total",
    "- Forms 1",
    "  - Orders",
    "    - Fields 1",
    "        Total",
  ]);
  // All words must match; a namespace counts as part of its functions' names.
  expect(shown("orders can")).toEqual(["- Functions 1", "  - Orders 1", "      Cancel"]);
  // A component that matches alone keeps what it holds, closed.
  expect(shown("items")).toEqual(["- Forms 1", "  + Items"]);
  // The dot makes a field match by its form as well. "orders.create" and "orders.cancel" lack
  // "orders.t", so no function is left.
  expect(shown("orders.t")).toEqual(["- Forms 1", "  - Orders", "    - Fields 1", "        Total"]);
  // The user's closing wins over the filter, which would open the group; the count of matches
  // stays.
  expect(shown("total", [FUNCTIONS], [["group:functions", false]])).toEqual(["+ Functions 1"]);
  expect(shown("nothing")).toEqual([]);
});

test("the workflows of all forms get a group between the pages and the schedules", () => {
  const nodes = addWorkflowsGroup([FUNCTIONS, FORMS, SCHEDULES]);
  expect(nodes.map(({ label }) => label)).toEqual(["Functions", "Forms", "Workflows", "Schedules"]);
  const added = nodes[2];
  // Items has no workflows and so gets no entry here; the total of 2 comes from Orders alone.
  expect(added).toMatchObject({ meta: "2", children: [{ label: "Orders", meta: "2" }] });
  const ids = added?.children?.[0]?.children?.map(({ id }) => id);
  // The same workflow also stands under its form.
  expect(ids).not.toContain("wf:On_Create");
  // A second pass finds the group by its id and adds no other.
  expect(addWorkflowsGroup(nodes)).toHaveLength(4);
  expect(addWorkflowsGroup([SCHEDULES])).toHaveLength(1);
});

test("a component is found where the tree first holds it", () => {
  const nodes = addWorkflowsGroup([FUNCTIONS, FORMS]);
  expect(pathToComponent(nodes, "wf:On_Edit")).toEqual([
    "group:forms",
    "form:Orders",
    "group:form:Orders:workflow",
    "wf:On_Edit",
  ]);
  expect(pathToComponent(nodes, "wf:Gone")).toBeNull();
});

test("keys move the cursor, and open and close what it stands on", () => {
  const row = (id: string, parentId: string | null, state?: "open" | "closed") => ({
    node: { id },
    parentId,
    expandable: state !== undefined,
    expanded: state === "open",
  });
  // On screen this is "a" open over "a1" and "a2", then "b" closed: four rows, at 0 to 3.
  const rows = [row("a", null, "open"), row("a1", "a"), row("a2", "a"), row("b", null, "closed")];
  const cases: [from: string | null, key: string, to: string, expand?: boolean][] = [
    [null, "ArrowDown", "a"],
    ["gone", "ArrowDown", "a1"],
    ["b", "ArrowDown", "b"],
    ["a", "ArrowUp", "a"],
    ["a", "PageDown", "b"],
    ["a2", "PageUp", "a"],
    ["a", "ArrowRight", "a1"],
    ["a1", "ArrowRight", "a1"],
    ["b", "ArrowRight", "b", true],
    ["a2", "ArrowLeft", "a"],
    ["a", "ArrowLeft", "a", false],
    ["b", "ArrowLeft", "b"],
  ];
  // The page of 5 is longer than the list, so both page keys run into the ends: from "a" to 5,
  // held at 3, and from "a2" to -3, held at 0.
  for (const [from, key, cursor, expand] of cases) {
    const move = { cursor, ...(expand !== undefined && { expand }) };
    expect(moveTreeCursor(rows, from, key, 5), `${key} from ${from}`).toEqual(move);
  }
  expect(moveTreeCursor(rows, "a", "x", 5)).toBeNull();
});
