/*
 * Runs single lint rules over short Deluge scripts in which « and » enclose the exact span of each
 * expected finding. One table also applies the fix of the first finding and compares the whole
 * script, the next checks positions alone, and the closing test reads the messages. Findings of
 * other rules are filtered out, so a row may trip those freely.
 */
import { expect, test } from "vitest";
import { expectFindings, expectFix } from "../expect-findings.ts";

// An undefined third column demands a finding without a fix. The mended `subString` writes its
// receiver twice, so that form would call `thisapp.Codes.next()` twice.
test.each([
  ["DLG006", 'parts = email.«split("@")»;', 'parts = email.toList("@");'],
  ["DLG007", "t = 1.5; x = «t.round()»;", "t = 1.5; x = t.round(2);"],
  ["DLG007", "x = «item.Total.round( )»;", "x = item.Total.round( 0);"],
  ["DLG007", "x = «round(a + b)»;", "x = (a + b).round(0);"],
  ["DLG007", "x = «round(a /* net */)»;", undefined],
  ["DLG015", "d = d.«ADDMINUTE(5)»;", "d = d.addMinutes(5);"],
  ["DLG022", 'l = «List("a", b)»;', 'l = {"a", b};'],
  ["DLG022", "«List(a, b)».add(c);", undefined],
  ["DLG026", "x = «urlEncode(y)»;", "x = zoho.encryption.urlEncode(y);"],
  ["DLG033", "m = «JSON.parse(a + b)»;", "m = (a + b).toMap();"],
  ["DLG033", "x = «pow(2, 3)»;", "x = power(2, 3);"],
  ["DLG033", "items.«Push(x)»;", "items.add(x);"],
  ["DLG033", "x = items.«map(y)»;", undefined],
  ["DLG050", "x = name.subString(0, «10»);", "x = name.subString(0, min(name.length(), 10));"],
  ["DLG050", "x = thisapp.Codes.next().subString(0, «4»);", undefined],
] as const)("%s mends %s", (ruleId, marked, fixed) => {
  // The marks are compared before the fix, so undefined can't pass just because the finding is
  // absent.
  expectFix(ruleId, marked, fixed);
});

// A row without marks requires silence. Lengths decide some rows: "yyyyMMdd" yields 8 characters,
// so an end of 8 fits, while "yyyy" yields 4 and an end of 5 is reported.
test.each([
  ["DLG006", "x = thisapp.Util.split(y);"],
  ["DLG007", "x = thisapp.Util.round() + y.round(2) + round(a, b);"],
  ["DLG008", "x = d.«toStartOfDay()»;"],
  ["DLG022", 'x = List(); y = List("a,b");'],
  ["DLG024", "«Wait(5)»; «Thread.sleep(5)»; thread.sleep(5);"],
  ["DLG026", "x = zoho.encryption.urlEncode(y);"],
  ["DLG027", "for each index «i» in {5, 6} { } for each index «j» in thisapp.Util.range(5, 9) { }"],
  ["DLG027", "for each index i in {0, 1} { } for each index j in thisapp.Util.range(0, 9) { }"],
  ["DLG027", "for each index i in items { } for each i in {5, 6} { }"],
  ["DLG033", "«console.log(x)»; x = «Math.max(1, 2)»; «print(x)»; input.Tags:ui.append(x);"],
  ["DLG048", 'x = «email.getSuffix("@").toLowerCase()»;'],
  ["DLG048", 'if(email.contains("@")) { x = email.getSuffix("@").toLowerCase(); }'],
  ["DLG048", 'x = if(email.contains("@"), email.getSuffix("@").trim(), "");'],
  ["DLG050", 'x = "abc".subString(0, 2) + name.subString(0, 0) + name.subString(0, n);'],
  ["DLG050", "if(name.length() >= 10) { x = name.subString(0, 10); y = code.subText(0, «3»); }"],
  ["DLG050", 'x = d.toString("yyyyMMdd").subString(2, 8) + d.toString("yyyy").subString(0, «5»);'],
  ["DLG053", "x = «urlDecode(y)» + «y.urlDecode()» + thisapp.urlDecode(y);"],
])("%s in %s", (ruleId, marked) => void expectFindings(ruleId, marked));

// The 30 is the end index, not the 28 characters taken from index 2.
test("names both calls of a chain, and the text that may be short", () => {
  const [chain] = expectFindings("DLG048", 'x = «a.getPrefixIgnoreCase("-").toLong()»;');
  expect(chain?.message).toContain('`getPrefix(…)` gives "" and `.toLong()` runs');
  const long = "order.Customer_Name.concatenated_name";
  const [cut] = expectFindings("DLG050", `x = ${long}.subString(2, «30»);`);
  expect(cut?.message).toMatch(/fails when the text is shorter than 30 characters$/);
});
