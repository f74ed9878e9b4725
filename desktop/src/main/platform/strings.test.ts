/*
 * Checks string encryption against a keyring in memory whose key and error the tests set by hand.
 * Separate encryption objects over one store stand for separate runs of the application, as each
 * remembers the key only for itself. Setting `error` makes reads and writes fail like a locked or
 * missing keyring.
 */
import { expect, test } from "vitest";
import { createStringEncryption } from "./strings.ts";
import type { KeyStore } from "./strings.ts";

/** Errors as the keyring's package reports them. */
const failure = (code: string, message: string) => Object.assign(new Error(message), { code });
/**
 * This and the next error share a code; only the message tells a locked keyring from one that does
 * not exist.
 */
const LOCKED = failure("NoStorageAccess", "Secret Service: unlock prompt was dismissed");
const NO_KEYRING = failure("NoStorageAccess", "Secret Service: no result found");
const NO_BUS = failure("PlatformFailure", "DBus error");

function keyring(): KeyStore & { key: Uint8Array | null; error: Error | null } {
  return {
    key: null,
    error: null,
    async read() {
      if (this.error) throw this.error;
      return this.key;
    },
    async write(key) {
      if (this.error) throw this.error;
      this.key = key;
    },
  };
}

test("texts come back in a later run, whatever they hold, and damaged ones are refused", async () => {
  const store = keyring();
  const first = createStringEncryption(async () => store);
  // Two first encryptions at once must not make two keys.
  const texts = ["", "käse \u{1f511}".repeat(10_000)];
  // Both calls start before any key exists. With two keys, one text could not be decrypted below.
  const stored = await Promise.all(texts.map((text) => first.encrypt(text)));

  const later = createStringEncryption(async () => store);
  for (const [index, text] of texts.entries()) {
    expect(await later.decrypt(stored[index]!)).toEqual({ text, reEncrypt: false });
  }
  const damaged = Uint8Array.from(stored[1]!);
  // The header takes 3 + 12 + 16 = 31 bytes, so byte 40 lies in the encrypted text and the flipped
  // bit breaks the authentication tag.
  damaged[40]! ^= 1;
  await expect(later.decrypt(damaged)).rejects.toThrow();
  // Three bytes are shorter than the header and are refused before the keyring is asked.
  await expect(later.decrypt(new Uint8Array(3))).rejects.toThrow("not encrypted");
});

test("reading never replaces a key that is gone", async () => {
  const store = keyring();
  const stored = await createStringEncryption(async () => store).encrypt("secret");
  // A new encryption object is needed below, since the first still remembers the key.
  store.key = null;
  await expect(createStringEncryption(async () => store).decrypt(stored)).rejects.toThrow("no key");
  expect(store.key).toBeNull();
});

test("a locked keyring can be waited for, a missing one is named", async () => {
  const store = keyring();
  const strings = createStringEncryption(async () => store);
  store.error = LOCKED;
  await expect(strings.encrypt("x")).rejects.toThrow("temporarily unavailable");
  // Locked is not missing, so the real backend is still named.
  expect(await strings.backend()).not.toBe("basic_text");
  store.error = NO_KEYRING;
  expect(await strings.backend()).toBe("basic_text");
  await expect(strings.encrypt("x")).rejects.toThrow("no result found");
  store.error = null;
  // The same object recovers, because a failed attempt to get the key is not remembered.
  expect(await strings.decrypt(await strings.encrypt("x"))).toMatchObject({ text: "x" });

  const withoutBus = createStringEncryption(() => Promise.reject(NO_BUS));
  // A missing keyring counts as available so that the backend's name can tell what is wrong.
  expect([await withoutBus.available(), await withoutBus.backend()]).toEqual([true, "basic_text"]);
});
