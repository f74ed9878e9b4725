/*
 * Checks the palette's two ranking functions with hand-made hits and titles. The cases pin the
 * resulting order rather than the scores, so the constants in the ranking may shift as long as the
 * order holds.
 */
import type { SearchHit } from "@torvel/contracts/mirror/search-results";
import { expect, test } from "vitest";
import { parseQname } from "../creator/kinds.ts";
import { rerankComponents, titleScore } from "./ranking.ts";

const hit = (qname: string, score: number): SearchHit => {
  const ref = parseQname(qname);
  if (!ref) throw new Error(qname);
  return { qname, ref, title: ref.name, score, flags: [] };
};

test("a form stands before the fields that are named after it", () => {
  // For "customer" the field is capped at 70 and loses 10, which gives 60; the form gets 80 + 15 =
  // 95 and the function keeps 78.
  const field = hit("field:Orders.Customer", 101);
  const form = hit("form:Customers", 80);
  const call = hit("fn:Customers.Check_Credit", 78);
  const cases: [string, SearchHit[], SearchHit[]][] = [
    ["customer", [field, form, call], [form, call, field]],
    ["Customers.", [field, call], [field, call]],
    ["  ", [field, form], [field, form]],
  ];
  for (const [text, given, expected] of cases)
    expect(rerankComponents(text, given)).toEqual(expected);
});

test("every word has to stand in a command's title, best at its beginning", () => {
  expect(titleScore("Search all code", ["code", "xyz"])).toBe(0);
  // Already in the expected order: for "code" they score 99.89, 59.85 and 19.94.
  const titles = ["Code layout", "Search all code", "Decode"];
  const byScore = titles.toSorted((a, b) => titleScore(b, ["code"]) - titleScore(a, ["code"]));
  expect(byScore).toEqual(titles);
});
