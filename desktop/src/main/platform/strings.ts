/**
 * Encrypts texts with a key that only the system's keyring holds. Keyrings limit a value's length,
 * so they keep one random key and the texts are encrypted here. Without a keyring nothing is
 * encrypted: a key in a file beside its texts would protect nothing.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { StringEncryption } from "./types.ts";

/** The name under which users meet the key in their keychain. */
const KEY_NAME = "Torvel Safe Storage";
const KEY_BYTES = 32;
const MAGIC = Buffer.from("TK1");
const VECTOR_BYTES = 12;
const TAG_BYTES = 16;
const TEXT_START = MAGIC.length + VECTOR_BYTES + TAG_BYTES;

const BACKEND_NAME: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "keychain",
  win32: "credential_manager",
};

/** Where the key is kept; both fail with the keyring's own errors. */
export interface KeyStore {
  read(): Promise<Uint8Array | null>;
  write(key: Uint8Array): Promise<void>;
}

export async function openSystemKeyring(): Promise<KeyStore> {
  const { AsyncEntry } = await import("@napi-rs/keyring");
  // Any other store on Linux forgets the key when the computer restarts.
  const options = { linux: { store: "secret-service" as const } };
  const entry = new AsyncEntry(KEY_NAME, "Torvel", options);
  return {
    read: async () => {
      const key = await entry.getSecret();
      return key && Uint8Array.from(key);
    },
    write: (key) => entry.setSecret(key),
  };
}

export function createStringEncryption(
  openStore: () => Promise<KeyStore> = openSystemKeyring,
): StringEncryption {
  let known: Promise<Uint8Array> | null = null;

  /** Kept from the first moment on, so that two first encryptions don't make two keys. */
  function keyForNew(): Promise<Uint8Array> {
    known ??= readKey(true).catch((error: unknown) => {
      known = null;
      throw error;
    });
    return known;
  }

  /** Nothing was encrypted before there was a key, so reading never makes one. */
  async function keyForStored(): Promise<Uint8Array> {
    const key = await (known ?? readKey(false));
    known ??= Promise.resolve(key);
    return key;
  }

  async function readKey(mayCreate: boolean): Promise<Uint8Array> {
    try {
      const store = await openStore();
      const stored = await store.read();
      if (stored?.length === KEY_BYTES) return stored;
      if (stored) throw new Error(`The key "${KEY_NAME}" in the system keyring is damaged`);
      if (!mayCreate) throw new Error(`The system keyring has no key "${KEY_NAME}"`);
      const created = randomBytes(KEY_BYTES);
      await store.write(created);
      return created;
    } catch (error) {
      throw isLocked(error)
        ? new Error("The system keyring is temporarily unavailable", { cause: error })
        : error;
    }
  }

  return {
    async available() {
      try {
        await openStore();
        return true;
      } catch (error) {
        // `backend` says what is missing, which helps the user more.
        return isMissing(error);
      }
    },
    async backend() {
      try {
        await keyForNew();
      } catch (error) {
        if (isMissing(error)) return "basic_text";
      }
      return BACKEND_NAME[process.platform] ?? "secret_service";
    },
    async encrypt(text) {
      const vector = randomBytes(VECTOR_BYTES);
      const cipher = createCipheriv("aes-256-gcm", await keyForNew(), vector);
      const encrypted = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([MAGIC, vector, cipher.getAuthTag(), encrypted]);
    },
    async decrypt(bytes) {
      const stored = Buffer.from(bytes);
      if (stored.length < TEXT_START || !stored.subarray(0, MAGIC.length).equals(MAGIC)) {
        throw new Error("These bytes were not encrypted with the system keyring's key");
      }
      const vector = stored.subarray(MAGIC.length, MAGIC.length + VECTOR_BYTES);
      const decipher = createDecipheriv("aes-256-gcm", await keyForStored(), vector, {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(stored.subarray(MAGIC.length + VECTOR_BYTES, TEXT_START));
      const text = Buffer.concat([decipher.update(stored.subarray(TEXT_START)), decipher.final()]);
      return { text: text.toString("utf8"), reEncrypt: false };
    },
  };
}

function keyringError(error: unknown): { code: string; message: string } {
  const { code = "", message = "" } = error as { code?: string; message?: string };
  return { code, message };
}

/** No session bus, or a keyring service that has no keyring yet. */
function isMissing(error: unknown): boolean {
  const { code, message } = keyringError(error);
  return code === "PlatformFailure" || (code === "NoStorageAccess" && /no result/i.test(message));
}

function isLocked(error: unknown): boolean {
  return keyringError(error).code === "NoStorageAccess" && !isMissing(error);
}
