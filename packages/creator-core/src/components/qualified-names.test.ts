import { expect, test } from "vitest";
import { type ComponentRef, parseQname, qnameOf, splitFunctionQname } from "./qualified-names.ts";

test("a reference and its qualified name convert both ways", () => {
  const names: Record<string, ComponentRef> = {
    "fn:Orders.Create": { kind: "function", name: "Orders.Create" },
    "field:Orders.Lines.Amount": { kind: "field", name: "Lines.Amount", parent: "Orders" },
    "snippet:Home/head.html": { kind: "page_snippet", name: "head.html", parent: "Home" },
    "wf:a:b": { kind: "workflow", name: "a:b" },
    "field:?.Amount": { kind: "field", name: "Amount", parent: "?" },
  };
  for (const [qname, ref] of Object.entries(names)) {
    expect(qnameOf(ref)).toBe(qname);
    expect(parseQname(qname)).toEqual(ref);
  }
  expect(qnameOf({ kind: "field", name: "Amount" })).toBe("field:?.Amount");
  expect(qnameOf({ kind: "schedule", name: "Daily", parent: "Orders" })).toBe("sched:Daily");
});

test("a text that is no qualified name gives none", () => {
  const texts = ["Orders", ":Orders", "FN:x", "function:x", "fn:", "constructor:x", "__proto__:x"];
  const withoutParent = ["field:Orders", "field:.x", "snippet:Home", "snippet:/x"];
  for (const text of [...texts, ...withoutParent]) expect(parseQname(text), text).toBeNull();
});

test("a function name splits at its first dot", () => {
  expect(splitFunctionQname("a.b.c")).toEqual({ namespace: "a", name: "b.c" });
  expect(splitFunctionQname("a")).toEqual({ namespace: null, name: "a" });
});
