/*
 * Checks that `realRefs` drops calls into other applications, and that hosts that differ in case
 * alone come out once, in lower case and sorted.
 */
import { expect, test } from "vitest";
import { realRefs } from "./code-references.ts";

test("calls into other applications are left out; hosts stand once, in order", () => {
  const web = (host: string) => `x = invokeurl\n[\n\turl: "https://${host}/a"\n\ttype: GET\n];\n`;
  const code = `thisapp.Orders.Close(1, 2);\nother.Shop.Open(1);\n${web("B.example")}${web("a.example")}${web("b.example")}`;
  expect(realRefs(code)).toMatchObject({
    calls: [{ target: "Orders.Close", line: 1, argCount: 2 }],
    urls: ["a.example", "b.example"],
  });
});
