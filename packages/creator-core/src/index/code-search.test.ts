/*
 * Checks the code search against an in-memory index filled with the scripts of a sample
 * application. A plain line-by-line scan of the same texts gives the expected hits, so the
 * shortcuts the search takes through the database must not lose a match. Two further tests cover a
 * pattern that backtracks without end and the cutting of long lines.
 */
import { expect, test } from "vitest";
import { ACME_MODEL } from "../demo/sample-application.ts";
import { renderMirrorFiles } from "../mirror/render.ts";
import { searchCode, snippetOf } from "./code-search.ts";
import { openIndexForWrite } from "./schema.ts";
import { processorMs } from "../test-processor-time.ts";

const texts = Object.entries(renderMirrorFiles(ACME_MODEL)).filter(([path]) =>
  path.endsWith(".deluge"),
);

function openSample() {
  const { db } = openIndexForWrite(":memory:");
  // The search skips files without a `qname`, so a fixed one is enough here.
  const addFile = db.prepare("INSERT INTO files (id, path, qname) VALUES (?, ?, 'fn:a')");
  const addText = db.prepare("INSERT INTO code_fts (rowid, body) VALUES (?, ?)");
  // The same id goes into both tables, since the search joins them by `rowid`.
  for (const [id, [path, text]] of texts.entries()) {
    addFile.run(id, path);
    addText.run(id, text);
  }
  return db;
}

const PATTERNS = [
  String.raw`\x22Cancelled\x22`,
  String.raw`Cance\u006Cled`,
  String.raw`"Open"|"Paid"`,
  String.raw`Order_?Number`,
  String.raw`order[_ ]total{0,1}`,
  String.raw`thisapp\.Audit\.Log\(`,
  String.raw`(Total){2}|Total \* \d+`,
  String.raw`(["'])Error\1`,
  String.raw`^\s*return\b.*;$`,
  String.raw`x*info+ "`,
];

test("the search finds what a plain scan finds", () => {
  const db = openSample();
  let found = 0;
  const scan = (matcher: RegExp) =>
    texts.flatMap(([path, text]) =>
      text.split("\n").flatMap((line, at) => (matcher.test(line) ? [`${path}:${at + 1}`] : [])),
    );
  // Both sides are sorted as text before they are compared, because the search returns hits in the
  // order of its files and lines.
  const hits = (query: { pattern: string; regex?: boolean }) =>
    searchCode(db, { ...query, limit: 500 }, 5000).hits.map(({ path, line }) => `${path}:${line}`);
  for (const pattern of PATTERNS) {
    const expected = scan(new RegExp(pattern, "i")).sort();
    found += expected.length;
    expect(hits({ pattern, regex: true }).sort(), pattern).toEqual(expected);
  }
  for (const pattern of ['"Open"', "__", "%", 'a"', "[", "RETURN ", "é"]) {
    // Of these plain patterns, only `[` and `%` get a backslash; the others hold nothing special
    // to a regular expression.
    const escaped = pattern.replace(/[[%]/g, "\\$&");
    expect(hits({ pattern }).sort(), pattern).toEqual(scan(new RegExp(escaped, "i")).sort());
  }
  // Without this, the comparisons above would also pass if both sides found nothing.
  expect(found).toBeGreaterThan(100);
  db.close();
});

test("a match that never ends is interrupted", () => {
  const { db } = openIndexForWrite(":memory:");
  db.exec(`INSERT INTO files (id, path, qname) VALUES (1, 'mirror/a.deluge', 'fn:a')`);
  // The closing `!` keeps `$` from matching, so the nested `+` tries a vast number of ways to
  // split the 60 letters.
  db.prepare("INSERT INTO code_fts (rowid, body) VALUES (1, ?)").run(`${"a".repeat(60)}!`);
  const search = () => {
    const found = searchCode(db, { pattern: "(a+)+$", regex: true }, 50);
    expect(found).toEqual({ hits: [], isCutOff: true });
  };
  expect(processorMs(search)).toBeLessThan(1000);
  db.close();
});

test("a long line is cut around the match", () => {
  // `HIT` stands at 300. Less 2 for the indentation and 60 for the lead, the cut starts at 238 of
  // 500 characters: 60 `x`, `HIT` and 137 `y` make 200.
  const line = `  ${"x".repeat(298)}HIT${"y".repeat(199)}`;
  const snippet = snippetOf(line, 300);
  expect(snippet).toMatch(/^…x{60}HITy{137}…$/);
  expect(snippetOf(line, 0)).toMatch(/^x{200}…$/);
});
