/*
 * Tests both ciphers, the choice between them and the waiting for a slow keychain. The file cipher
 * works on a real key file in the folder of a test context, and a second cipher on the same path
 * plays another run. The keychain cipher gets a fake platform whose keyring can be taken away, and
 * the waiting runs on a clock that moves only when it is told to sleep.
 */
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestContext } from "../../core/test-context.ts";
import { createFakePlatform } from "../../platform/fake.ts";
import { selectCipher } from "./cipher-choice.ts";
import { createFileKeyCipher } from "./file-key-cipher.ts";
import { createSafeStorageCipher } from "./keychain-cipher.ts";
import { untilAvailable } from "./keychain-waiting.ts";

const TEXT = "clé ✓ 1234";
const keyPathIn = (ctx: ReturnType<typeof createTestContext>) =>
  join(ctx.paths.userData, "test-secrets.key");

test("the file's key opens what it closed, in another run too", async () => {
  const keyPath = keyPathIn(createTestContext());
  const cipher = createFileKeyCipher(keyPath);
  const [one, two] = [await cipher.encrypt(TEXT), await cipher.encrypt(TEXT)];
  // Counted in bytes: the ten characters of the text take 13 in UTF-8, so the record has 44.
  expect(one).toHaveLength(31 + Buffer.byteLength(TEXT));
  expect(one).not.toEqual(two);
  if (process.platform !== "win32") expect(statSync(keyPath).mode & 0o777).toBe(0o600);
  // A line break after the key, as an editor may leave it, must not make the file invalid.
  writeFileSync(keyPath, `${readFileSync(keyPath, "utf8")}\n`);
  for (const record of [one, two]) {
    const opened = await createFileKeyCipher(keyPath).decrypt(record);
    expect(opened).toEqual({ text: TEXT, shouldReEncrypt: false });
  }
});

test("a record that was touched does not open", async () => {
  const cipher = createFileKeyCipher(keyPathIn(createTestContext()));
  const record = Buffer.from(await cipher.encrypt(TEXT));
  const touched = Buffer.from(record);
  // Flips one bit of the last byte; the record must be refused as a whole rather than open as
  // altered text.
  touched[touched.length - 1]! ^= 1;
  // Keeps just the first 19 bytes, so the record ends too early.
  const shortTag = Buffer.concat([record.subarray(0, 15), record.subarray(15, 19)]);
  await expect(cipher.decrypt(touched)).rejects.toThrow();
  await expect(cipher.decrypt(shortTag)).rejects.toThrow();
  await expect(cipher.decrypt(record.subarray(1))).rejects.toThrow("Unknown secret encoding");
});

// In order: 62 digits, which is too short; 64 characters of which the last is not hexadecimal; and
// 64 good digits with one character too many.
test.each(["ab".repeat(31), `${"ab".repeat(31)}ag`, `${"ab".repeat(32)}g`])(
  "%s is no key",
  async (digits) => {
    const keyPath = keyPathIn(createTestContext());
    writeFileSync(keyPath, digits);
    await expect(createFileKeyCipher(keyPath).encrypt("x")).rejects.toThrow(
      "Invalid secrets key file",
    );
  },
);

test("without a keyring nothing new is stored, and that is said", async () => {
  const platform = createFakePlatform();
  const cipher = createSafeStorageCipher(() => platform.strings);
  const stored = await cipher.encrypt(TEXT);
  expect(await cipher.decrypt(stored)).toEqual({ text: TEXT, shouldReEncrypt: false });
  expect(await cipher.warning()).toBeNull();
  platform.hands.setKeyring("missing");
  await expect(cipher.encrypt(TEXT)).rejects.toThrow("No system keyring was found");
  expect(await cipher.warning()).toContain("no keyring");
});

test("a keychain that is not ready yet is waited for, but not for ever", async () => {
  let now = 0;
  const pauses: number[] = [];
  const clock = {
    now: () => now,
    // Sleeping moves the time forward at once, so half a minute of waiting costs the test nothing.
    sleep: async (ms: number) => {
      now += ms;
      pauses.push(ms);
    },
  };
  let failures = 3;
  const failing = async () => {
    if (failures-- > 0) throw new Error("Keychain Temporarily Unavailable");
    return "open";
  };
  expect(await untilAvailable(failing, clock)).toBe("open");
  // Three failures mean three pauses, each twice as long as the one before, and the fourth attempt
  // succeeds.
  expect(pauses).toEqual([250, 500, 1000]);

  failures = Infinity;
  now = 0;
  await expect(untilAvailable(failing, clock)).rejects.toThrow("Temporarily Unavailable");
  expect(now).toBeGreaterThanOrEqual(30_000);
  // The last pause may run past the half minute, hence a range instead of an exact time.
  expect(now).toBeLessThan(33_000);

  const denied = () => Promise.reject(new Error("denied"));
  const before = now;
  await expect(untilAvailable(denied, clock)).rejects.toThrow("denied");
  // Time stood still, so an error that doesn't speak of being unavailable for now is passed on
  // without a pause.
  expect(now).toBe(before);
});

test.each([
  ["file-key", { e2e: true }, {}],
  ["file-key", {}, { TORVEL_DEV_FILE_SECRETS: "1" }],
  ["safe-storage", {}, { TORVEL_DEV_FILE_SECRETS: "0" }],
  ["safe-storage", { packaged: true }, { TORVEL_DEV_FILE_SECRETS: "1" }],
  ["safe-storage", { packaged: true, e2e: true }, {}],
])("%s for flags %j and environment %j", (kind, flags, environment) => {
  expect(selectCipher(createTestContext({ flags }), environment).kind).toBe(kind);
});
