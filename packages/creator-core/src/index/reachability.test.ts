/*
 * Checks the walk over a small graph written as text, the entry points collected from the sample
 * application, and the links found in a script. The expected values pin down order as well as
 * content, since ties must be settled the same way each time.
 */
import { expect, test } from "vitest";
import { ACME_MODEL } from "../demo/sample-application.ts";
import { collectEntryPoints, computeReachability, extractComponentLinks } from "./reachability.ts";

/**
 * `r2>b` is a call; a third part names another kind, as in `d>e>reads_field`.
 */
const edges = (text: string) =>
  text.split(" ").map((edge) => {
    const [src = "", dst = "", kind = "calls"] = edge.split(">");
    return { src, dst, kind };
  });

test("the walk finds the shortest way, the same each time", () => {
  const reach = computeReachability({
    nodes: ["d", "c", "b", "a", "e", "dead"],
    edges: edges("r2>b r1>c b>d c>d a>a d>e>reads_field dead>d r1>gone r1>r2"),
    roots: ["r2", "r1"],
  });
  // Roots count as nodes even if they aren't listed; `gone` is neither, so its edge is ignored.
  expect([...reach.keys()]).toEqual(["a", "b", "c", "d", "dead", "e", "r1", "r2"]);
  // Both `b` and `c` lead to `d` in two steps. `r1` is walked before `r2`, so `c` is queued before
  // `b` and wins. `dead` is the third caller, but not a live one.
  expect(reach.get("d")).toEqual({
    reachable: true,
    depth: 2,
    via: "c",
    viaKind: "calls",
    root: "r1",
    callers: 3,
    liveCallers: 2,
  });
  expect(reach.get("r2")).toMatchObject({ depth: 0, root: "r2", callers: 1 });
  // An edge to itself doesn't count for `a`, and `reads_field` isn't a kind that is followed to
  // `e`.
  for (const unreached of ["a", "e", "dead"]) {
    expect(reach.get(unreached)).toEqual({ reachable: false, callers: 0, liveCallers: 0 });
  }
});

test("menus and profiles start what they show", () => {
  const { uiSource, roots, hidden } = collectEntryPoints(ACME_MODEL);
  expect(uiSource).toBe("navigation");
  expect(hidden).toContain("form:Order_Items");
  expect(roots).toContainEqual({
    qname: "page:Ops_Dashboard",
    kind: "navigation",
    enabled: true,
    detail: "web",
    group: "Overview",
  });
  const support = roots.filter(({ detail }) => detail === "Support Agent");
  expect(support.map(({ qname }) => qname)).toContain("form:Support_Tickets");
  expect(support.map(({ qname }) => qname)).not.toContain("form:Invoices");

  const assumed = collectEntryPoints({ ...ACME_MODEL, rawSections: [] });
  expect(assumed.uiSource).toBe("assumed");
  expect(assumed.roots).toHaveLength(
    ACME_MODEL.forms.length + ACME_MODEL.reports.length + ACME_MODEL.pages.length,
  );
});

test("links are found once, on their first line", () => {
  const code =
    'a = "#Form:Orders";\r\n\r\nopenUrl("#View:All?x=#form:Orders");\n#form:orders #page:Home';
  // A `\r\n` is one line break, and `#View` counts as a report. The second `#form:Orders` is a
  // repeat, while `orders` differs in case and stands on its own.
  expect(extractComponentLinks(code)).toEqual([
    { kind: "form", linkName: "Orders", line: 1 },
    { kind: "report", linkName: "All", line: 3 },
    { kind: "form", linkName: "orders", line: 4 },
    { kind: "page", linkName: "Home", line: 4 },
  ]);
});
