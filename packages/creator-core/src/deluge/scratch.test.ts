/*
 * Checks which scratch code runs unasked, which needs approval and which is turned away, then how
 * the finished script is built and recognised. Each case is reduced to a short verdict, so line,
 * kind and order of the refusals are compared at once.
 */
import { expect, test } from "vitest";
import {
  checkScratchCode,
  isScratchFunction,
  SCRATCH_CODE_CHAR_CAP,
  SCRATCH_HEAD_LINES,
  scratchAppNames,
} from "./scratch.ts";

/**
 * Gives `Orders` from the forms and `Billing` from the `qname`; the key `billing.close` isn't
 * used.
 */
const appNames = scratchAppNames({
  forms: { Orders: { fields: {} } },
  functions: { "billing.close": { qname: "Billing.close", params: [], returnType: "void" } },
});

/** "runs", or for each refusal its line and kind; in brackets when no approval helps. */
function verdict(code: string): string {
  const { ok, script, refused } = checkScratchCode(code, { appNames });
  const reasons = refused.map(({ line, kind }) => `${line} ${kind}`).join(", ");
  return ok ? "runs" : script === null ? `[${reasons}]` : reasons;
}

test("code that only computes runs, all else needs approval or can't run", () => {
  // The order within a verdict matters: arguments are judged before the callee, so `input.Module`
  // comes before `zoho.crm`. The last two cases stand on either side of the cap: `info 1;` has 7
  // characters, so 7 fewer blanks fill it exactly and 6 fewer exceed it by one.
  const cases: [string, string][] = [
    ["x = 1; x += 1; info x;", "runs"],
    ['l = List:String(); l.add("a"); for each i in l { info i.toUpperCase(); }', "runs"],
    ["info zoho.currentdate.addDay(1); info ifnull(today,now);", "runs"],
    ["try { x = 1 / 0; } catch (e) { info e.toString(); }", "runs"],
    ["/* two\r\nlines */\r\ny += 1; info y;", "3 unknown"],
    ["info zoho.loginuser;", "1 outside"],
    ["x = zoho.crm.getRecords(input.Module);", "1 records, 1 outside"],
    ["info input.Name;\nrec = Orders[ID == 1];", "1 records, 2 records"],
    ["x = thisapp.Billing.close(1);", "1 app"],
    ['x = invokeurl\n[\nurl :"https://example.com"\ntype :GET\n];', "1 outside"],
    ['x = getUrl("https://example.com");', "1 outside"],
    ["x = other.thing; x = 1.compress();", "1 unknown, 1 unknown"],
    ["Orders = 1; Billing = 2; today = 3;", "1 unknown, 1 unknown, 1 unknown"],
    ["m = Map(); m.field = 1;", "1 records"],
    ["info 1;\nwhile(true) { x = 1; }", "[2 syntax]"],
    ["info (1;", "[1 syntax]"],
    ["} void more() {", "[1 syntax]"],
    ["x = 1;\rinfo x;", "[1 syntax]"],
    ['info 1;\ninfo "a\\\\";', "[2 syntax]"],
    ["x = '1//2';", "[1 syntax]"],
    ["// TORVEL_SECRET_0a1b2c3d\ninfo 1;", "[1 syntax]"],
    ["(".repeat(SCRATCH_CODE_CHAR_CAP), "[1 syntax]"],
    [`info 1;${" ".repeat(SCRATCH_CODE_CHAR_CAP - 7)}`, "runs"],
    [`info 1;${" ".repeat(SCRATCH_CODE_CHAR_CAP - 6)}`, "[1 syntax]"],
  ];
  for (const [code, expected] of cases) expect(verdict(code), code.slice(0, 80)).toBe(expected);
});

test("the script holds the code on lines that can be told, and is known as Torvel's own", () => {
  // The head takes three lines, so index 3 holds the first line of the code and index 4 the
  // second.
  const { script } = checkScratchCode("info 1; // secret thoughts\ninfo 2;");
  expect(script?.split("\n")[SCRATCH_HEAD_LINES + 1]).toBe("info 2;");
  expect(script).not.toContain("thoughts");
  expect(isScratchFunction(script?.replaceAll("\n", "\r\n\t") ?? "")).toBe(true);
  // The function's name alone isn't enough; the marker line decides.
  expect(isScratchFunction("void Torvel_Scratch.Run()\n{\n}")).toBe(false);
});
