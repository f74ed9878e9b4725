/*
 * Checks in two tables how a namespace filter picks components and how matches are cut out of a
 * text.
 */
import { expect, test } from "vitest";
import { highlightMatches, namespaceFilter, type SearchPattern } from "./search-text.ts";

test("a namespace filter includes and excludes", () => {
  // Upper case and a space after the "!" make no difference, and crm doesn't take in crm_old.
  const cases: [filter: string, accepted: string[]][] = [
    ["", ["fn:crm.sync", "fn:crm_old.sync", "fn:billing.sync", "fn:plain"]],
    ["CRM, !crm_old", ["fn:crm.sync"]],
    ["! crm_old", ["fn:crm.sync", "fn:billing.sync", "fn:plain"]],
    ["plain", ["fn:plain"]],
  ];
  // The empty filter accepts everything, so its expected list doubles as the input of every case.
  const all = cases[0]?.[1] ?? [];
  for (const [filter, accepted] of cases) {
    expect(all.filter(namespaceFilter(filter)), filter).toEqual(accepted);
  }
});

test("matches are marked as the search found them", () => {
  // "x*" also matches the empty string, which marks nothing; "(" as an expression can't be read,
  // so the text stays whole.
  const cases: [text: string, pattern: SearchPattern, marked: string][] = [
    ["a.b axb", { pattern: "a.b" }, "[a.b] axb"],
    ["a.b axb", { pattern: "a.b", regex: true }, "[a.b] [axb]"],
    ["axa", { pattern: "x*", regex: true }, "a[x]a"],
    ["Total total", { pattern: "total" }, "[Total] [total]"],
    ["Total total", { pattern: "total", caseSensitive: true }, "Total [total]"],
    ["a (b", { pattern: "(", regex: true }, "a (b"],
    ["a (b", { pattern: "(" }, "a [(]b"],
    ["text", { pattern: "" }, "text"],
  ];
  for (const [text, pattern, marked] of cases) {
    const pieces = highlightMatches(text, pattern);
    // Joining all pieces also shows that no text is lost.
    expect(pieces.map((piece) => (piece.hit ? `[${piece.text}]` : piece.text)).join("")).toBe(
      marked,
    );
  }
});
