/*
 * Pins which first lines count as a function signature, how one is taken apart, and the default
 * value for a return type.
 */
import { expect, test } from "vitest";
import { defaultValueFor, parseSignature } from "./signature.ts";

test("reads a signature", () => {
  expect(
    parseSignature("\ufeff map Orders.Submit(int id, Customers who = f(1), note) {\nx"),
  ).toEqual({
    returnType: "map",
    qname: "Orders.Submit",
    namespace: "Orders",
    name: "Submit",
    params: [
      { name: "id", type: "int" },
      { name: "who", type: "Customers", isFormType: true },
      { name: "note", type: "" },
    ],
  });
  expect(parseSignature("void run()")).toMatchObject({ namespace: null, name: "run", params: [] });
});

// `return f(1)` has the shape of a signature and fails only on its first word; `a(b(c))` nests one
// level deeper than a default may.
test.each([
  "if (x > 1)",
  "return f(1)",
  "void f(int 1a)",
  "void f(int a",
  "void f(a(b(c)))",
  "f()",
  "void f() x",
])("%s is no signature", (line) => {
  expect(parseSignature(line)).toBeNull();
});

test("gives each return type a value", () => {
  // `constructor` is a name that plain objects inherit, so a lookup without the own-key check
  // would find a function.
  const types = ["INT", "string", "list:string", "Map", "void", "Customers", "constructor"];
  expect(types.map(defaultValueFor)).toEqual([
    "0",
    '""',
    "List()",
    "Map()",
    "null",
    "null",
    "null",
  ]);
});
