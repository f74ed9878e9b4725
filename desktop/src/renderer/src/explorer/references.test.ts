/*
 * Checks two rules behind the references navigator on hand-made data, without rendering anything.
 * The first test draws a small call graph as lines of text, so that order, depth, line and repeats
 * are compared at once. The second runs every listed mode through each filter.
 */
import type { ComponentKind } from "@torvel/creator-core/components/qualified-names";
import { expect, test } from "vitest";
import { flattenCallTree, type CallDirection } from "./call-tree.ts";
import { usageMatches, type ReferenceMode } from "./usages.ts";

test("a call tree lists each component's own neighbours once", () => {
  const edge = (from: string, to: string, kind = "calls", line = 1) => ({ from, to, kind, line });
  // Only two components are described; b, c, d and z occur in edges alone and are still drawn.
  const nodes: [string, ComponentKind][] = [
    ["wf:On_Save", "workflow"],
    ["fn:a", "function"],
  ];
  const graph = {
    root: "fn:a",
    nodes: nodes.map(([qname, kind]) => ({ qname, kind, label: qname.split(":")[1] ?? "" })),
    edges: [
      edge("fn:a", "fn:a", "calls", 9),
      edge("fn:a", "fn:c"),
      edge("fn:a", "fn:c", "calls", 4),
      edge("fn:a", "fn:b", "calls", 2),
      edge("fn:b", "fn:c"),
      edge("fn:c", "fn:d"),
      edge("fn:d", "fn:e"),
      edge("wf:On_Save", "fn:a", "triggers"),
      edge("fn:b", "fn:a", "reads"),
      edge("fn:z", "fn:a"),
    ],
  };
  // One dash for each level, then label, line and a mark for repeats.
  const drawn = (direction: CallDirection, depth: number) =>
    flattenCallTree(graph, direction, depth).map(
      (row) => `${"-".repeat(row.depth)}${row.label} ${row.line}${row.repeat ? " again" : ""}`,
    );
  // The two edges from a to c give one row, d ends the third level so e is missing, and the
  // "reads" edge from b to a isn't followed.
  expect(drawn("callees", 3)).toEqual(["-a 9 again", "-b 2", "--c 1", "---d 1", "-c 1 again"]);
  // Functions stand before workflows, whatever their names.
  expect(drawn("callers", 1)).toEqual(["-a 9 again", "-z 1", "-On_Save 1"]);
});

test("a call counts as a read, everything that changes records as a write", () => {
  const modes: ReferenceMode[] = ["read", "write", "insert", "update", "delete", "call"];
  const shown = (filter: "any" | "read" | "write") =>
    modes.filter((mode) => usageMatches({ mode }, filter));
  expect(shown("any")).toEqual(modes);
  expect(shown("read")).toEqual(["read", "call"]);
  expect(shown("write")).toEqual(["write", "insert", "update", "delete"]);
});
