import { expect, test } from "vitest";
import { expectFindings, expectFix } from "../expect-findings.ts";

test.each([
  ["DLG011", "x = «“»Open«”»«；» y = ‘it’;".replace("‘it’", "«‘»it«’»"), 'x = "Open"; y = "it";'],
  ["DLG011", "x = «“»Open;", null],
  ["DLG028", 'x = name.replaceAll(«"."», "_");', 'x = name.replaceAll(".", "_", true);'],
  ["DLG056", String.raw`x = y.matches(«"^\\d+$"»);`, String.raw`x = y.matches("^\d+$");`],
  ["DLG056", String.raw`x = matches(y, "^" + «"\\+1"»);`, String.raw`x = matches(y, "^" + "\+1");`],
  [
    "DLG056",
    String.raw`p = «"\\d"»; x = y.replaceAll(p, ""); x = y.matches(p);`,
    String.raw`p = "\d"; x = y.replaceAll(p, ""); x = y.matches(p);`,
  ],
  ["DLG056", String.raw`x = y.matches(«"\\n"»);`, null],
  ["DLG056", String.raw`x = y.matches(«"a\\"»);`, null],
])("%s mends %s", (ruleId, marked, fixed) => expectFix(ruleId, marked, fixed ?? undefined));

test.each([
  ["DLG011", 'x = "“Open”"; // “Open”'],
  [
    "DLG028",
    String.raw`a.replaceAll("\\s+", " "); a.replaceAll("^x", ""); a.replaceAll("a+", ""); a.replaceAll("-", "");`,
  ],
  ["DLG028", 'x = a.replaceAll(".", "_", true) + thisapp.replaceAll(".", "_");'],
  ["DLG031", 'path = "C:«\\"»;\nname = "x";\n'],
  ["DLG031", 'path = f("C:«\\"»);'],
  ["DLG031", 'x = "a\\"b"; y = "he said \\"hi\\", then";'],
  ["DLG031", 'page = "<script>show(\\"a\\");\n</script>"; x = 1'],
  ["DLG056", String.raw`x = y.replaceAll("\\.", "", true) + y.contains("\\d");`],
  ["DLG056", String.raw`p = "\\d"; p = "a"; x = y.matches(p);`],
  ["DLG060", 'info "🚀 start"; alert "🚀"; info "a" + «𐀀»;'.replace("«𐀀»", '"«𐀀»"')],
])("%s in %s", (ruleId, marked) => void expectFindings(ruleId, marked));

test("counts the characters that Creator can't store", () => {
  const findings = expectFindings("DLG060", 'x = "a«😀»"; // «😀»😀😀');
  expect(findings.map(({ message }) => message)).toEqual([
    expect.stringMatching(/Creator saves `😀` in this text as `\?`; .* ✅ or ⚠️$/),
    expect.stringContaining("Creator saves 3 characters such as `😀` in this comment"),
  ]);
});
