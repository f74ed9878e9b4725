/*
 * Checks the explorer's tree in two ways. The first test prints the tree of the sample application
 * as an indented outline, compares it with snapshots and makes sure no id occurs twice. The second
 * fills an index with thousands of functions and watches whether a timer still fires during the
 * build.
 */
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { openIndexForWrite } from "@torvel/creator-core/index/schema";
import { expect, test } from "vitest";
import { buildTree } from "./component-tree.ts";
import { modelWith, openPulled } from "./test-mirror.ts";

/** Labels with the short text beside them, indented; of long lists the first few. */
function outline(nodes: readonly TreeNode[], depth: number, most: number, indent = ""): string[] {
  // Depth 1 prints the nodes alone. The cut applies at every level, so of 12 forms three are
  // shown, each with at most three entries per group.
  return nodes
    .slice(0, most)
    .flatMap(({ label, meta, children }) => [
      `${indent}${label}${meta === undefined ? "" : ` (${meta})`}`,
      ...(children && depth > 1 ? outline(children, depth - 1, most, `${indent}  `) : []),
    ]);
}

const find = (nodes: readonly TreeNode[], label: string) =>
  nodes.find((node) => node.label === label)?.children ?? [];

test("the sample application", async () => {
  const { handle } = await openPulled();
  const tree = await buildTree(handle);
  expect(outline(tree, 1, 20)).toMatchInlineSnapshot(`
    [
      "Functions (60)",
      "Forms (12)",
      "Reports (14)",
      "Pages (2)",
      "Schedules (8)",
      "Approvals (1)",
      "Blueprints (1)",
      "Batch workflows (1)",
      "Connections (3)",
      "Variables (3)",
    ]
  `);
  expect(outline(find(tree, "Forms"), 3, 3)).toMatchInlineSnapshot(`
    [
      "Audit_Log (9 fields)",
      "  Fields (9)",
      "    Event_Section (section)",
      "    Event_Type (picklist)",
      "    Entity (text)",
      "  Reports (1)",
      "    All_Audit_Entries (list)",
      "Customers (47 fields)",
      "  Fields (47)",
      "    Company_Section (section)",
      "    Company_Name (text)",
      "    Contact (name)",
      "  Workflows (1)",
      "    Customer_On_Load",
      "  Reports (1)",
      "    All_Customers (list)",
      "Inventory (12 fields)",
      "  Fields (12)",
      "    Stock_Section (section)",
      "    Product (picklist)",
      "    Warehouse (picklist)",
      "  Reports (2)",
      "    All_Inventory (list)",
      "    Low_Stock (list)",
    ]
  `);

  // A report stands both in the top group and under its form, so ids could clash; the walk covers
  // the whole tree.
  const ids: string[] = [];
  const collect = (node: TreeNode) => {
    ids.push(node.id);
    node.children?.forEach(collect);
  };
  tree.forEach(collect);
  expect(new Set(ids).size).toBe(ids.length);
});

test("other work goes on while a large application is read", async () => {
  const { handle } = await openPulled(modelWith([]));
  // The handle only reads, so the rows go in through a second connection.
  const { db } = openIndexForWrite(handle.db.name);
  // 7500 rows fill three reads of 2500, and readRows gives way after each full one.
  db.exec(`
    WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 7500)
    INSERT INTO components (qname, kind, name) SELECT 'fn:a' || n, 'function', 'a' || n FROM numbers`);
  db.close();
  let turns = 0;
  // The callback can run only while buildTree gives up its turn; a build in one piece would leave
  // the count at 0.
  const timer = setInterval(() => turns++, 0);
  const tree = await buildTree(handle);
  clearInterval(timer);
  expect(find(find(tree, "Functions"), "Global")).toHaveLength(7500);
  expect(turns).toBeGreaterThan(0);
});
