/*
 * Holds the keys, hashes and comparisons of scripts to what Creator's printing may and may not
 * change. Pairs that must be equal are checked by key, by comparison and by hash, and pairs that
 * must differ by comparison. The rest covers comments, scripts that have no key, and the flat list
 * of statement keys.
 */
import { expect, test } from "vitest";
import {
  commentsDiffer,
  zohoEquivalent,
  zohoHash,
  zohoKey,
  zohoSame,
  zohoStatementKeys,
} from "./equivalence.ts";

test("what Creator prints anew is the same code", () => {
  const pairs: Record<string, [string, string]> = {
    parentheses: ["x = ((a || b)) && c;", "x = a || b && c;"],
    "single equals sign": ["if (x = 1) { info 1; }", "if(x == 1)\r\n{\r\n\tinfo 1;\r\n}"],
    "compound assignment": ["o.Total -= a - b;", "o.Total = o.Total - (a - b);"],
    "braces and empty statements": ["for each x in y { info x; };", "for each x in y info x;"],
    "letter case": [
      "Void f(Int a)\n{\nx = TRUE; y = IfNull(a.SUBSTRING(1),NULL); z = ZOHO.CurrentDate;\n}",
      "void f(int a)\n{\nx = true; y = ifnull(a.subString(1),null); z = zoho.currentdate;\n}",
    ],
    "added user": [
      "insert into Orders\n[\nName=1\n]",
      "insert into Orders\n[\nName=1\nAdded_User=(zoho.LoginUser)\n];",
    ],
    "null tests": ["x = a is null; y = not b;", "x = a is empty; y = !b;"],
    "characters that can't be stored": ['info "😀";', 'info "?";'],
  };
  for (const [title, [a, b]] of Object.entries(pairs)) {
    // Without this check a pair whose keys are null could still pass on equal tokens.
    expect(zohoKey(a), title).not.toBeNull();
    expect(zohoEquivalent(a, b), title).toBe(true);
    expect(zohoHash(a), title).toBe(zohoHash(b));
  }
});

test("other code is other code", () => {
  // The last pair lacks its semicolons and so has no key. Its tokens decide, and there the
  // parentheses count.
  const pairs: [string, string][] = [
    ["total = 1;", "Total = 1;"],
    ["thisapp.Orders.close(1);", "thisapp.Orders.Close(1);"],
    ['info "a";', 'info "a ";'],
    ["x = 1;", "x = 1.0;"],
    ["a = 1; b = 2;", "b = 2; a = 1;"],
    ["x = a - (b - c);", "x = a - b - c;"],
    ["x = Orders[ID == 1] sort by Name;", "x = Orders[ID == 1] sort by Name desc;"],
    ["x = 1", "x = (1)"],
  ];
  for (const [a, b] of pairs) expect(zohoEquivalent(a, b), `${a} | ${b}`).toBe(false);
});

test("comments tell scripts apart that are equivalent", () => {
  const [a, b] = ["x = 1; // one", "x = (1); // two"];
  expect([zohoEquivalent(a, b), zohoSame(a, b), commentsDiffer(a, b)]).toEqual([true, false, true]);
  expect(zohoHash(a)).not.toBe(zohoHash(b));
  // A comment may move to the other side of a statement, and the blanks around its lines may
  // change, but its text may not.
  expect(zohoSame("/* a\n   b */ x = 1;", "x = (1);\r\n/* a\r\nb */")).toBe(true);
});

test("a script that doesn't parse has no key, and equals only its own tokens", () => {
  // Nesting this deep must end in null, not in an error that reaches the caller.
  const deep = `x = ${"(".repeat(50_000)}1${")".repeat(50_000)};`;
  for (const broken of ["x = 1", 'x = "a;', "if(a {", deep]) {
    expect(zohoKey(broken)).toBeNull();
    expect(zohoStatementKeys(broken)).toBeNull();
    // The added blank makes the two texts unequal, so the comparison of tokens has to find them
    // the same.
    expect(zohoSame(broken, ` ${broken}`)).toBe(true);
  }
});

test("statements are listed flat, whatever block they stand in", () => {
  const inside = zohoStatementKeys("if (a) { x = 1; y = 2; }");
  expect(inside).toEqual(["IF(I:a)", "A(I:x=N:1)", "A(I:y=N:2)"]);
  // Moving `y = 2` out of the block leaves the list as it was: the list doesn't show where a block
  // ends.
  expect(zohoStatementKeys("if (a) { x = 1; } y = 2;")).toEqual(inside);
});
