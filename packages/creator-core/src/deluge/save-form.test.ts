/*
 * Pins the predicted text with pairs of source and stored form, then strains it with scripts
 * damaged at random. The pairs go through one helper that also checks that the result settles and
 * still means the same. The random part judges the plain layout and the save form separately, so a
 * failure shows which of the two went wrong.
 */
import { expect, test } from "vitest";
import { ACME_MODEL } from "../demo/sample-application.ts";
import { commentsOf, zohoEquivalent } from "./equivalence.ts";
import { formatDeluge } from "./formatter.ts";
import { toLf } from "./line-feeds.ts";
import { zohoSaveForm } from "./save-form.ts";
import { tokenizeDeluge } from "./tokenizer.ts";

function expectSaved(cases: Record<string, string>): void {
  for (const [code, saved] of Object.entries(cases)) {
    expect(zohoSaveForm(code), code).toBe(saved);
    expect(zohoSaveForm(saved), saved).toBe(saved);
    // Compares the expected text itself with the source, so a wrong expectation that changes the
    // code's meaning fails too.
    expect(zohoEquivalent(code, saved), code).toBe(true);
  }
}

test("only the parentheses that Creator's operator order needs are kept", () => {
  // In `(a - b) - ((c - d))` the left pair goes, as a sum on the left of `-` has level 5 and needs
  // 5. The right side needs 6, so one of its two pairs stays.
  expectSaved({
    "if (((a))) x = (a + b);": "if(a) x = a + b;",
    "x = (a || b) && c;": "x = a || b && c;",
    "x = a || (b && c);": "x = a || (b && c);",
    "x = !(a == b);": "x = !a == b;",
    'x = "t" + !(a == b);': 'x = "t" + !(a == b);',
    "x = (a - b) - ((c - d));": "x = a - b - (c - d);",
    "x = -(a + b) * (-(-c));": "x = - (a + b) * - -c;",
    "x = ((a + b)).toString() + f((a),(b));": "x = (a + b).toString() + f(a,b);",
    "f((Orders[a] sort by b),c);": "f((Orders[a] sort by b),c);",
    "x = (a || b) is null;": "x = (a || b) is null;",
  });
});

test("compound assignments are written out, whatever stands beside them", () => {
  expectSaved({
    "x -= a - b;": "x = x - (a - b);",
    "x += (a * b);": "x = x + a * b;",
    "x += If(a,1,2);": "x = x + if(a,1,2);",
    "m.Total *= /* rate */ r;": "m.Total=m.Total * /* rate */ r;",
  });
});

test("spellings and the fields of inserts are Creator's", () => {
  expectSaved({
    "INFO Zoho.LoginUser; Return True;": "info zoho.loginuser;\nreturn True;",
    "x = zoho.crm.getRecords(map(),MAP()); l.getAll();":
      "x = zoho.crm.getRecords(Map(),MAP());\nl.getall();",
    "insert into Orders [\nName=(a)\n];":
      "insert into Orders\n[\n\tName=a\n\tAdded_User=zoho.loginuser\n]",
    "id = insert into Orders\n[\nadded_user=a\n];":
      "id = insert into Orders\n[\n\tadded_user=a\n];",
  });
});

test("comments behind a statement and catch are placed by tokens, not by lines", () => {
  expectSaved({
    "if(a) { x = 1; // one\n}": "if(a)\n{\n\tx = 1;\n\t// one\n}",
    "x = 1; /* a */ // b": "x = 1; /* a */ // b",
    "if(a) { try { } catch (e) { } }": "if(a)\n{\n\ttry \n\t{\n\t}\tcatch (e)\n\t{\n\t}\n}",
    'x = "a; // b\n}\ncatch (c";': 'x = "a; // b\n}\ncatch (c";',
  });
});

test("code that doesn't parse is only laid out", () => {
  expect(zohoSaveForm("If ((a)) { x = ((1)) }")).toBe("If((a))\n{\n\tx = ((1))\n}");
  expect(zohoSaveForm(`x = ${"(".repeat(20_000)}1${")".repeat(20_000)};`)).toContain("((1))");
});

test("changed scripts of an application keep each token and comment, and settle at once", () => {
  const scripts = ACME_MODEL.functions.map(({ code }) => code);
  // A fixed seed gives the same 600 rounds on each run, so a failure can be repeated. The first
  // step yields 7 * 48271 = 337897, and the products stay small enough to be exact.
  let seed = 7;
  const pick = <T>(list: readonly T[]): T => {
    seed = (seed * 48271) % 0x7fffffff;
    return list[seed % list.length]!;
  };
  const wedges = ["(", ")", "{", "}", "[", "]", '"', "/*", "/* c */", "// c\n", "\n", "\r", " "];
  const more = [";", "=", "+=", "-", "/", "!", " in ", " if ", ".5", "", "", "", "", "", ""];
  for (let round = 0; round < 600; round++) {
    let text = pick(scripts);
    for (let change = 0; change < 3; change++) {
      // Tokenized anew for each change, because the one before has moved the offsets.
      const { start, end, value } = pick(tokenizeDeluge(text));
      const kept = pick([value, value, `(${value})`, ""]);
      text = text.slice(0, start) + pick([...wedges, ...more]) + kept + text.slice(end);
    }
    const laidOut = formatDeluge(text);
    const saved = zohoSaveForm(text);
    // Comments count as tokens here. The source goes through `toLf` first, so that line endings
    // alone make no difference.
    expect(meaningful(laidOut)).toEqual(meaningful(toLf(text)));
    expect(commentsOf(saved)).toEqual(commentsOf(text));
    expect(formatDeluge(laidOut)).toBe(laidOut);
    expect(zohoSaveForm(saved)).toBe(saved);
  }
});

function meaningful(text: string): string[] {
  return tokenizeDeluge(text).flatMap(({ type, value }) =>
    type === "whitespace" || type === "newline" ? [] : [value],
  );
}
