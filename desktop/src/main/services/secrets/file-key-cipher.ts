/**
 * AES-256-GCM under a key that lies in a file. For test runs and for developers who ask for it:
 * the key lies beside the data, so it protects from little.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { atomicWriteFileSync } from "@torvel/creator-core/files/atomic-write";
import type { SecretCipher } from "./secret-cipher.ts";

const ALGORITHM = "aes-256-gcm";
/** A record holds this mark, the vector, the tag and the ciphertext. */
const MAGIC = Buffer.from("ZK1");
const VECTOR_BYTES = 12;
const TAG_BYTES = 16;
const VECTOR_END = MAGIC.length + VECTOR_BYTES;
const TAG_END = VECTOR_END + TAG_BYTES;

export function createFileKeyCipher(keyPath: string): SecretCipher {
  let key: Buffer | null = null;

  return {
    kind: "file-key",

    async encrypt(text) {
      key ??= loadKey(keyPath);
      const vector = randomBytes(VECTOR_BYTES);
      const cipher = createCipheriv(ALGORITHM, key, vector, { authTagLength: TAG_BYTES });
      const ciphertext = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([MAGIC, vector, cipher.getAuthTag(), ciphertext]);
    },

    async decrypt(bytes) {
      const record = Buffer.from(bytes);
      if (!record.subarray(0, MAGIC.length).equals(MAGIC)) {
        throw new Error("Unknown secret encoding");
      }
      key ??= loadKey(keyPath);
      const vector = record.subarray(MAGIC.length, VECTOR_END);
      // Without the length, a tag cut down to four bytes would pass.
      const decipher = createDecipheriv(ALGORITHM, key, vector, { authTagLength: TAG_BYTES });
      decipher.setAuthTag(record.subarray(VECTOR_END, TAG_END));
      const text = Buffer.concat([decipher.update(record.subarray(TAG_END)), decipher.final()]);
      return { text: text.toString("utf8"), shouldReEncrypt: false };
    },

    warning: async () => null,
  };
}

function loadKey(path: string): Buffer {
  if (!existsSync(path)) {
    const key = randomBytes(32);
    atomicWriteFileSync(path, key.toString("hex"), { mode: 0o600 });
    return key;
  }
  const digits = readFileSync(path, "utf8").trim();
  // Decoding alone would stop quietly at the first wrong letter.
  if (!/^[0-9a-f]{64}$/i.test(digits)) throw new Error("Invalid secrets key file");
  return Buffer.from(digits, "hex");
}
