/*
 * Checks redaction against a real vault table, with a cipher that stores plain bytes and can be
 * made to fail. Text goes through `redact`, and the tests then look at the placeholders, the
 * vault's size and what a later call recognises. Some tests swap in a scanner that finds marked
 * text, or a fixed placeholder, to force overlaps and collisions. A restarted service shares the
 * database but starts with no decrypted values in memory.
 */
import type { SecretFinding } from "@torvel/creator-core/secrets/scan-secrets";
import { expect, test } from "vitest";
import { createTestContext } from "../../core/test-context.ts";
import type { SecretCipher } from "./secret-cipher.ts";
import { createSecretsService, type SecretsOptions } from "./secrets-service.ts";

/**
 * Used as a bare regular expression, this would not match itself, because `$` and `+` have a
 * meaning there. The search for known copies must take it literally.
 */
const KEY = "pk9-Xa7$&Qe2+Lm4";
const OTHER_KEY = "zz8-Tb3(Wd5*Rn6";
/**
 * Without the `g` flag `exec` keeps no position between calls, so each search starts at the
 * beginning.
 */
const PLACEHOLDER = /TORVEL_SECRET_[0-9a-f]{8}/;

function createSecrets(options: SecretsOptions = {}) {
  const state = { broken: false };
  const cipher: SecretCipher = {
    kind: "file-key",
    encrypt: async (text) => Buffer.from(text),
    async decrypt(bytes) {
      if (state.broken) throw new Error("denied");
      return { text: Buffer.from(bytes).toString(), shouldReEncrypt: false };
    },
    warning: async () => null,
  };
  const ctx = createTestContext();
  const create = () => createSecretsService(ctx, { cipher, ...options });
  // `restart` keeps the context and the cipher state, but its lock is open and its value cache
  // empty: it must decrypt what `secrets` still remembers.
  return { ctx, state, secrets: create(), restart: create };
}

/** Finds exactly what stands between the marks ‹ and ›, marks included. */
const markScanner = (text: string): SecretFinding[] =>
  [...text.matchAll(/‹[^›]*›/g)].map(({ 0: value, index }) => ({
    kind: "secretish_assignment",
    start: index,
    end: index + value.length,
    confidence: "high",
    line: 1,
    preview: "",
  }));

test("one secret has one placeholder, in every place and workspace", async () => {
  const { secrets } = createSecrets();
  const code = `apiKey = "${KEY}"; secretToken = "${KEY}";`;
  const { text, count } = await secrets.redact("w1", code);
  const [placeholder = ""] = PLACEHOLDER.exec(text) ?? [];
  expect(text).toBe(`apiKey = "${placeholder}"; secretToken = "${placeholder}";`);
  // Counts the places replaced, not the values: two here, for one row in the vault.
  expect(count).toBe(2);
  expect(await secrets.redact("w1", text)).toEqual({ text, count: 0 });
  // The placeholder depends on the installation key and the value, not on the workspace.
  expect((await secrets.redact("w2", code)).text).toBe(text);
  expect(secrets.vaultSize("w1")).toBe(1);
  expect(secrets.unknownPlaceholders("w1", [placeholder, "TORVEL_SECRET_00000000"])).toEqual([
    "TORVEL_SECRET_00000000",
  ]);
});

test("a known secret never leaves, wherever it stands", async () => {
  const { secrets, restart } = createSecrets();
  const { text } = await secrets.redact("w1", `apiKey = "${KEY}";`);
  const [placeholder] = PLACEHOLDER.exec(text) ?? [];
  for (const service of [secrets, restart()]) {
    // No assignment surrounds the key here; it is found as a copy of a stored value, even with an
    // `x` right behind it.
    const talk = await service.redact("w1", `Why does ${KEY} fail? // was ${KEY}x`);
    expect(talk.text).toBe(`Why does ${placeholder} fail? // was ${placeholder}x`);
  }
  // Known values are looked up per workspace, and "w2" has stored none.
  expect((await secrets.redact("w2", `Why does ${KEY} fail?`)).text).toContain(KEY);
});

test("what overlaps a known secret goes with it", async () => {
  const { secrets } = createSecrets({ scanner: markScanner });
  await secrets.redact("w1", "‹abcdefgh›");
  // The scanner reports 2 to 14 and the known value stands at 4 to 14. They must become one
  // replacement, or the stray `‹x` would stay behind.
  const { text, count } = await secrets.redact("w1", "1 ‹x‹abcdefgh› 2");
  expect(text).toMatch(/^1 TORVEL_SECRET_[0-9a-f]{8} 2$/);
  expect(count).toBe(1);
});

test("two values behind one placeholder are never told apart again", async () => {
  const one = "TORVEL_SECRET_aaaaaaaa";
  const options = { scanner: markScanner, placeholderFor: () => one };
  const inOneText = createSecrets(options).secrets;
  // Both values still leave the text; only the way back is given up.
  expect((await inOneText.redact("w", "‹a› ‹b›")).text).toBe(`${one} ${one}`);
  expect(inOneText.unknownPlaceholders("w", [one])).toEqual([one]);

  const together = createSecrets(options).secrets;
  // Whichever insert comes second finds the placeholder taken, reads the other value and records a
  // collision. Its own value gets no row, hence the size of 1.
  await Promise.all([together.redact("w", "‹a›"), together.redact("w", "‹b›")]);
  expect(together.vaultSize("w")).toBe(1);
  expect(together.unknownPlaceholders("w", [one])).toEqual([one]);
});

test("a locked keychain lets no secret out", async () => {
  const { state, secrets, restart } = createSecrets();
  await secrets.redact("w1", `apiKey = "${KEY}";`);
  state.broken = true;
  const locked = restart();
  // The stored value can't be decrypted, so this relies on the scanner alone. Storing fails as
  // well, but `redact` only logs that and returns the redacted text.
  const { text } = await locked.redact("w1", `apiKey = "${KEY}"; password = "${OTHER_KEY}";`);
  expect(text).not.toContain(KEY);
  expect(text).not.toContain(OTHER_KEY);
  expect(locked.keysAvailable()).toBe(false);
  // `redactKnown` can't confirm the stored value while locked, and it rejects instead of handing
  // back the text with the key in it.
  await expect(locked.redactKnown("w1", `apiKey = "${KEY}";`)).rejects.toThrow("unlock");
});

test("a value that can't be read takes none of the known ones with it", async () => {
  const { state, secrets, restart } = createSecrets();
  await secrets.redact("w1", `apiKey = "${KEY}";`);
  // Stored through another service, so `secrets` has no decrypted copy of it and must fail on that
  // row, while KEY comes from its memory.
  await restart().redact("w1", `apiKey = "${OTHER_KEY}";`);
  state.broken = true;
  expect((await secrets.redact("w1", `Why does ${KEY} fail?`)).text).not.toContain(KEY);
});

test("a recovery copy keeps what the vault could not give back", async () => {
  const { ctx, secrets } = createSecrets();
  const draft = `apiKey = "${KEY}"; password = "${OTHER_KEY}";`;
  expect(await secrets.redactKnown("w1", draft)).toBe(draft);
  // With no installation key nothing can be known, and looking must not create one.
  expect(ctx.db.kvGet("secrets.installSalt")).toBeUndefined();
  await secrets.redact("w1", `apiKey = "${KEY}";`);
  const copy = await secrets.redactKnown("w1", draft);
  // Only KEY has a row to come back from, so the password stays readable in the copy.
  expect(copy).toMatch(/^apiKey = "TORVEL_SECRET_[0-9a-f]{8}"; password = "zz8/);
  expect(secrets.vaultSize("w1")).toBe(1);
});

test("the display hides every copy of a secret, and no innocent word", async () => {
  const { secrets } = createSecrets({ scanner: markScanner });
  const placeholderOf = async (value: string) => (await secrets.redact("w", value)).text;
  const phrase = await placeholderOf("‹open+sesame›");
  // Without a placeholder in any of the texts, masking returns early and leaves even what the
  // scanner would find.
  expect(await secrets.maskDisplay("w", "‹never seen›")).toBe("‹never seen›");
  expect(await secrets.maskDisplay("w", `${phrase} = ‹open+sesame› ‹new one›`)).toBe(
    `${phrase} = ${phrase} TORVEL_SECRET_REDACTED`,
  );
  // The other side of a comparison tells which value is secret here.
  expect(await secrets.maskDisplay("w", "x ‹ab› y", [`${phrase} ‹ab›`])).toBe(
    "x TORVEL_SECRET_REDACTED y",
  );
});

test("letters alone are a secret in quotes, not inside a word of code", async () => {
  // Leaves the marks out of the finding, so the vault holds the bare nine letters, long enough to
  // be searched for as a known value.
  const letters = (text: string): SecretFinding[] =>
    markScanner(text).map((found) => ({ ...found, start: found.start + 1, end: found.end - 1 }));
  const { secrets } = createSecrets({ scanner: letters });
  await secrets.redact("w", "‹swordfish›");
  const { text } = await secrets.redact("w", `swordfishing("my swordfishes") swordfish`);
  // Inside quotes the word goes even as part of "swordfishes", leaving "es"; in code
  // `swordfishing` stays and only the separate word is replaced. `replaceAll` throws on an
  // expression without `g`, hence the new one.
  expect(text.replaceAll(new RegExp(PLACEHOLDER, "g"), "*")).toBe(`swordfishing("my *es") *`);
});
