/*
 * Checks the three views that are drawn from the index's edges: calls, usages of a form and the
 * surroundings of a plan. Each test pulls a model into a mirror and queries the resulting handle.
 * The call graph gets a model made to exceed its limit, while the other two read the default one.
 * The limits matter as much as the content: what is cut must be reported, and no edge may lead to
 * a component that isn't shown.
 */
import { expect, test } from "vitest";
import { callGraph } from "./call-graph.ts";
import { planGraph } from "./plan-graph.ts";
import { modelWith, openPulled } from "./test-mirror.ts";
import { whoUses } from "./usages.ts";

test("a call graph shows 60 components at most", async () => {
  // Two digits in each name make the order by name the order by number, c00 to c79.
  const callers = Array.from(
    { length: 80 },
    (_, index) => `void Many.c${String(index).padStart(2, "0")}()\n{\n\tthisapp.hub();\n}`,
  );
  // The hub calls one of its own callers, which closes a cycle, and a function that doesn't exist.
  const hub = "void hub()\n{\n\tthisapp.Many.c79();\n\tthisapp.gone();\n}";
  const { handle } = await openPulled(modelWith([...callers, hub]));

  const full = callGraph(handle, "HUB", "callers");
  expect(full).toMatchObject({ root: "fn:hub", truncated: true });
  expect(full.nodes).toHaveLength(60);
  // Sixty nodes are the hub and 59 callers, with one edge each. The other 21 callers get neither
  // node nor edge.
  expect(full.edges).toHaveLength(59);
  const known = new Set(full.nodes.map(({ qname }) => qname));
  expect(full.edges.every(({ from }) => known.has(from))).toBe(true);

  // The first level finds the hub and both directions of the cycle. The second reads the hub's own
  // calls before its callers, so the missing function gets its node before the 80 callers fill the
  // graph.
  const { nodes, edges } = callGraph(handle, "fn:Many.c79", "both", 2);
  expect(nodes.slice(0, 2).map(({ label }) => label)).toEqual(["Many.c79", "hub"]);
  expect(edges.slice(0, 2)).toEqual([
    { from: "fn:Many.c79", to: "fn:hub", kind: "calls", line: 3 },
    { from: "fn:hub", to: "fn:Many.c79", kind: "calls", line: 3 },
  ]);
  expect(nodes).toContainEqual({ qname: "fn:gone", kind: "function", label: "gone" });
});

test("who uses a form, and how", async () => {
  const { handle } = await openPulled();
  const uses = whoUses(handle, "orders");
  // Collects the modes that are left after filtering: a write shows up as the more exact insert or
  // update.
  const modes = (mode: "read" | "write") =>
    new Set(whoUses(handle, "Invoices", undefined, mode).map((use) => use.mode));
  expect(modes("read")).toEqual(new Set(["read"]));
  expect(modes("write")).toEqual(new Set(["insert", "update"]));
  expect(uses).toContainEqual({
    qname: "report:All_Orders",
    ref: { kind: "report", name: "All_Orders", parent: "Orders" },
    line: 0,
    mode: "read",
    snippet: "report of Orders",
  });
  expect(uses).toContainEqual(
    expect.objectContaining({ qname: "field:Invoices.Order", snippet: "lookup → Orders" }),
  );
  const insert = whoUses(handle, "Invoices").find(({ mode }) => mode === "insert");
  expect(insert?.snippet).toMatch(/insert into Invoices/);
  const written = whoUses(handle, "orders", "status", "write");
  expect(written.map(({ qname }) => qname)).toContain("fn:Orders.Update_Status");
});

test("the surroundings of a plan", async () => {
  const { handle } = await openPulled();
  // An unknown name given twice is reported as missing once. The context field isn't in the index,
  // and its form stands in for it.
  const graph = planGraph(handle, {
    qnames: ["Reports.Dashboard_Kpis", "page:Ops_Dashboard", "nobody", "nobody"],
    contextQnames: ["field:Orders.Not_Yet_Made"],
    maxNeighbors: 5,
  });
  expect(graph).toMatchObject({ indexed: true, missing: ["nobody"], truncated: true });
  const roles = Object.groupBy(graph.nodes, ({ role }) => role);
  expect(roles.seed?.map(({ qname }) => qname)).toEqual([
    "fn:Reports.Dashboard_Kpis",
    "page:Ops_Dashboard",
  ]);
  expect(roles.context?.map(({ qname }) => qname)).toEqual(["form:Orders"]);
  expect(roles.neighbor).toHaveLength(5);

  const names = new Set(graph.nodes.map(({ qname }) => qname));
  for (const { from, to } of graph.edges) expect(names.has(from) && names.has(to)).toBe(true);
  // A snippet of the page calls it.
  const [from, to] = ["page:Ops_Dashboard", "fn:Reports.Dashboard_Kpis"];
  expect(graph.edges).toContainEqual({ from, to, kind: "calls", line: 5, count: 1 });
  expect(graph.totals[to]?.in).toBeGreaterThan(0);
  // With no room for neighbours, those left out must still be counted.
  const { omitted } = planGraph(handle, { qnames: ["Orders.Update_Status"], maxNeighbors: 0 });
  expect(omitted).toBeGreaterThan(0);
});
