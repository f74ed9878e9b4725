/*
 * Checks how Deluge functions are read from an export, both in their exact frame and when that
 * frame is damaged. frame builds the indented lines of one function, parse sets such lines into a
 * whole application and runs parseDs, and codes reduces the diagnostics to short strings that are
 * easy to compare. The tests then look at those strings and at the functions of the model.
 */
import { expect, test } from "vitest";
import type { DsParseResult } from "../model/parse-result.ts";
import { parseDs } from "./parse-document.ts";

const SIGNATURE = "\t\t\t\t ";
const BODY = " ".repeat(17);

/** An export with these lines as its Deluge block. */
function parse(lines: string[], header = "functions\n{\nDeluge\n{"): DsParseResult {
  return parseDs(`application "A"\n{\n${header}\n${lines.join("\n")}\n}\n}\n}\n`);
}

function codes({ diagnostics }: DsParseResult): string[] {
  // A diagnostic without a line yields just severity and code, as in "warning deluge_region".
  return diagnostics.map(({ severity, code, line }) =>
    [severity, code, line].filter((part) => part !== undefined).join(" "),
  );
}

/**
 * An empty body line still gets the seventeen blanks, so it counts as framed; a truly blank line
 * must be added outside this helper.
 */
const frame = (signature: string, ...body: string[]) => [
  SIGNATURE + signature,
  ...["{", ...body, "}"].map((line) => BODY + line),
];

test("functions are cut at lines, whatever their strings hold", () => {
  const result = parse([
    ...frame("map Orders.Check(Orders rec, int n)", "\tx = '}' + \"{(\";", "", "}", "return m;"),
    ...frame("void Stub()", "", "Return  collection( ) ;"),
  ]);
  expect(codes(result)).toEqual([]);
  expect(result.model.functions).toEqual([
    {
      qname: "Orders.Check",
      namespace: "Orders",
      name: "Check",
      returnType: "map",
      params: [
        { name: "rec", type: "Orders" },
        { name: "n", type: "int" },
      ],
      signature: "map Orders.Check(Orders rec, int n)",
      code: "map Orders.Check(Orders rec, int n)\n{\n\tx = '}' + \"{(\";\n\n}\nreturn m;\n}",
      opaque: false,
      range: { startLine: 7, endLine: 13 },
    },
    expect.objectContaining({ qname: "Stub", namespace: null, params: [], opaque: true }),
  ]);
});

test("a parameter whose type is a form is its record", () => {
  const functions = frame("void A(orders rec, string text)").join("\n");
  const text = `application "A"\n{\nforms\n{\nform Orders\n{\n}\nform Text\n{\n}\n}
functions\n{\nDeluge\n{\n${functions}\n}\n}\n}`;
  // Forms are matched regardless of letter case, but the type keeps its spelling. The second
  // parameter shows that a name equal to a form, here Text, doesn't count.
  expect(parseDs(text).model.functions[0]?.params).toEqual([
    { name: "rec", type: "orders", isFormType: true },
    { name: "text", type: "string" },
  ]);
});

test("each damage to the frame is named, and the code is kept", () => {
  const good = frame("void A()", "a = 1;");
  const cases: Record<string, [lines: string[], codes: string[], code?: string]> = {
    "line with too little indent": [
      [...good.slice(0, 2), `${BODY.slice(1)}a = 1;`, ...good.slice(3)],
      ["error function_framing 9"],
      "void A()\n{\na = 1;\n}",
    ],
    "blank line between functions": [
      [...good, "", ...frame("void B()")],
      ["warning function_framing 11", "error function_framing 7"],
    ],
    "blank lines at the end": [[...good, "", "\t"], []],
    "signature with too little indent": [
      ["\t\tvoid A.b.c ()", ...good.slice(1)],
      ["warning signature_framing 7", "warning function_count_global"],
      "void A.b.c ()\n{\na = 1;\n}",
    ],
    "lost signature": [
      good.slice(1),
      [
        "error function_orphan_body 7",
        "error function_orphan_body 8",
        "error function_orphan_body 9",
        "error functions_roundtrip",
      ],
    ],
  };
  for (const [title, [lines, expected, code]] of Object.entries(cases)) {
    const result = parse(lines);
    // Order matters too: a blank line is reported at once, but a bad frame only when the next
    // signature or the end closes the function, so 11 comes before 7.
    expect(codes(result), title).toEqual(expected);
    if (code !== undefined) expect(result.model.functions[0]?.code, title).toBe(code);
  }
});

test("functions outside Creator's frame are still found, or missed aloud", () => {
  const good = frame("void A()", "a = 1;");
  // The blank line after "functions" breaks the expected header, yet the function is still found,
  // with a warning.
  const loose = parse(good, "functions\n\n{\nDeluge\n{");
  expect(codes(loose)).toEqual(["warning deluge_region"]);
  expect(loose.model.functions).toHaveLength(1);
  expect(codes(parse(good, "functions\n{\nJava\n{"))).toContain("error functions_missing");
});
