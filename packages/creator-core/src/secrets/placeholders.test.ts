import { expect, test } from "vitest";
import {
  makePlaceholder,
  newPlaceholderUses,
  redactSecrets,
  stripSecretAssignments,
} from "./placeholders.ts";

const A = makePlaceholder("aaaaaaaa");
const B = makePlaceholder("bbbbbbbb");

test("redaction replaces each credential once and tells where its placeholder stands", () => {
  const text = 'password = "my quite long phrase 1"; passwd = "hunter2";';
  const placeholders = [A, B];
  const redacted = redactSecrets(text, () => placeholders.shift() ?? "");
  expect(redacted.text).toBe(`password = "${A}"; passwd = "${B}";`);
  expect(redacted.replacements.map(({ start, end }) => redacted.text.slice(start, end))).toEqual([
    A,
    B,
  ]);

  const finding = { kind: "jwt", confidence: "low", line: 1, preview: "" } as const;
  const findings = [
    { ...finding, start: 4, end: 8 },
    { ...finding, start: 0, end: 6 },
  ];
  expect(redactSecrets("0123456789", () => A, { findings }).text).toBe(`${A}6789`);
  expect(redactSecrets("0123456789", () => A, { findings, minConfidence: "high" }).text).toBe(
    "0123456789",
  );
  expect(() => redactSecrets("0123456789", () => "x", { findings })).toThrow(
    "placeholderFor must return TORVEL_SECRET_<8 lowercase hex>",
  );
});

test("a placeholder is newly used where its line is new", () => {
  const base = `a = "${A}";\nb = 1;`;
  const drafts: Record<string, [draft: string, newLines: number[]]> = {
    "moved and indented": [`b = 1;\n\t a  = "${A}";`, []],
    copied: [`a = "${A}";\na = "${A}";`, [2]],
    edited: [`c = "${A}";`, [1]],
    "part of a longer name": [`c = ${A}_x;`, []],
  };
  for (const [title, [draft, lines]] of Object.entries(drafts)) {
    expect(
      newPlaceholderUses(base, draft).map(({ line }) => line),
      title,
    ).toEqual(lines);
  }
});

test("only the value of a whole-line setting is taken out", () => {
  const strip = (text: string, unquoted: boolean) =>
    stripSecretAssignments(text, {
      keyTest: (key) => key === "api key",
      where: "web",
      firstLine: 10,
      unquoted,
    });
  const text = '\tx = 1\n\tApi  Key  = "a\\"b" \napi key = bare\napi key = ""\nx api key = "c"';
  const quotedOnly = strip(text, false);
  expect(quotedOnly.found).toMatchObject([{ where: "web › api key", line: 11, value: 'a\\"b' }]);
  expect(quotedOnly.text).toBe(
    text.replace('a\\"b', quotedOnly.found[0]?.placeholder ?? "nothing found"),
  );
  expect(strip(text, true).found.map(({ value }) => value)).toEqual(['a\\"b', "bare"]);
  expect(strip(quotedOnly.text, false)).toEqual({ text: quotedOnly.text, found: [] });
});
