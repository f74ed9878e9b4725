/*
 * Runs drafts against one shared base in which `key` carries the placeholder and a request
 * consumes it. Most cases append code to that base, so an expected line depends both on how values
 * pass between variables and on which lines count as changed.
 */
import { expect, test } from "vitest";
import { changedLines, newSecretUses } from "./secret-uses.ts";

const SECRET = "TORVEL_SECRET_0a1b2c3d";
const BASE = `key = "${SECRET}";\nr = getUrl("https://example.com?k=" + key);`;

/** Each use as `line via`, the line alone when the placeholder itself stands there. */
function uses(added: string, base = BASE): string[] {
  return newSecretUses(base, `${BASE}\n${added}`).map(({ line, via }) =>
    via === undefined ? `${line}` : `${line} ${via}`,
  );
}

test("a secret that reaches a new line is a use", () => {
  const cases: Record<string, [string, string[]]> = {
    "directly, once for a line": [`info "${SECRET}" + key;`, ["3"]],
    "through a variable": ["info Key;", ["3 Key"]],
    "through a chain written upwards": ["info c;\nc = b;\nb = key;", ["3 c", "4 b", "5 key"]],
    "through a map": ['m = Map();\nm.put("k",key);\ninfo m;', ["4 m", "5 m"]],
    "through a loop": ["for each x in key.toList()\n{\ninfo x;\n}", ["3 x", "5 x"]],
    "in code that doesn't parse": ["info key", ["3 key"]],
    "not by the answer of a request": ["info r;", []],
    "not by writing over the variable": ["key = 1;", []],
    "not as a field of the same name": ["info order.key;", []],
  };
  for (const [title, [added, expected]] of Object.entries(cases)) {
    expect(uses(added), title).toEqual(expected);
  }
  expect(newSecretUses("", BASE).map(({ line }) => line)).toEqual([1, 2]);
});

test("moved and indented lines are old, copies are new, however lines end", () => {
  expect([...changedLines("a\rb c\r\nd", "d\n\tb   c\na\na\rd")]).toEqual([4, 5]);
  expect(newSecretUses(BASE, BASE.replace("\n", "\r\r\t"))).toEqual([]);
});
