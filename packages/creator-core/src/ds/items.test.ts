import { expect, test } from "vitest";
import { groupInner, readItems, readRawSection, sourceOf } from "./items.ts";

/** Each item as its header and the inside of its group. */
function itemsOf(text: string): [header: string, group?: string][] {
  const source = sourceOf(text);
  return readItems(source, 0, text.length).map(({ header, body }) =>
    body ? [header, groupInner(source, body)] : [header],
  );
}

test("a text is read as headers with their groups", () => {
  const cases: Record<string, [string, [string, string?][]]> = {
    "group on the next line": ["form Orders\n\n// note\n{ a }", [["form Orders", " a "]]],
    "group on the same line": ["form Orders {\na\n}", [["form Orders", "\na\n"]]],
    "a list belongs to its setting": ['values = {"a",\n"b"}', [['values = {"a",\n"b"}']]],
    "a group below a setting is its own": ["toolbar = on\n[ x ]", [["toolbar = on", " x "]]],
    "second group": [
      "a (b)\n{ c }\n{ d }",
      [
        ["a (b)", " c "],
        ["", " d "],
      ],
    ],
    "several settings in a line": [
      'row = 1 displayname = "a b"',
      [["row = 1"], ['displayname = "a b"']],
    ],
    "two words before the last setting": ["a = b c d = e", [["a = b"], ["c d = e"]]],
    "comparison in a value": ["criteria = A == 1", [["criteria = A == 1"]]],
    "a statement stays whole": ["a = 1; b = 2;", [["a = 1; b = 2;"]]],
    "a string hides what it holds": ['a "// {" b // c', [['a "// {" b']]],
    "a bracket that never closes": ["a ( b\nc", [["a ( b"], ["c"]]],
  };
  for (const [title, [text, items]] of Object.entries(cases)) {
    expect(itemsOf(text), title).toEqual(items);
  }
});

test("a section kept as text can be read later", () => {
  expect(readRawSection("share\n{ a = 1\nb ( c ) }")?.items.map(({ header }) => header)).toEqual([
    "a = 1",
    "b",
  ]);
  expect(readRawSection("share")).toBeNull();
});
