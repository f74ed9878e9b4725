/** Credentials by name: the keys of AI providers, sessions, tokens. */
import { messageOf } from "../../core/error-shape.ts";
import type { AppDatabase } from "../../core/database/app-database.ts";
import type { Logger } from "../../core/logger.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import type { SecretCipher } from "./secret-cipher.ts";
import type { SecretsLock } from "./secrets-lock.ts";

const PROVIDER_PREFIX = "provider:";

export function createNamedSecrets(
  { db, log }: { db: AppDatabase; log: Logger },
  cipher: SecretCipher,
  lock: SecretsLock,
) {
  async function read(name: string): Promise<string | null> {
    const ciphertext = db.raw
      .prepare<[string], Uint8Array>("SELECT ciphertext FROM secrets WHERE name = ?")
      .pluck()
      .get(name);
    // Without a row the name is simply unknown: null comes back and the lock is not asked.
    if (!ciphertext) return null;
    const { text, shouldReEncrypt } = await lock.decrypt(ciphertext);
    if (shouldReEncrypt) await renew(name, ciphertext, text);
    return text;
  }

  /** The value is good even when its renewal fails; what was written meanwhile stays. */
  async function renew(name: string, old: Uint8Array, text: string): Promise<void> {
    try {
      const ciphertext = await cipher.encrypt(text);
      // Encrypting is awaited, so a write may land in between. The row then no longer holds the
      // old bytes, the condition matches nothing, and the newer value survives.
      db.raw
        .prepare("UPDATE secrets SET ciphertext = ? WHERE name = ? AND ciphertext = ?")
        .run(ciphertext, name, old);
    } catch (error) {
      log.warn("a saved key could not be encrypted anew", { message: messageOf(error) });
    }
  }

  async function write(name: string, value: string): Promise<void> {
    // Stands before the encryption and the upsert, so a refusal leaves the stored row as it was.
    lock.requireUnlocked();
    // A cipher that fails, for example without a keyring, throws before the statement runs, and
    // the earlier value stays.
    const ciphertext = await cipher.encrypt(value);
    db.raw
      .prepare(
        `INSERT INTO secrets (name, ciphertext, updated_at) VALUES (?, ?, ?)
         ON CONFLICT(name) DO UPDATE SET ciphertext = excluded.ciphertext, updated_at = excluded.updated_at`,
      )
      .run(name, ciphertext, new Date().toISOString());
  }

  function remove(name: string): void {
    // Deleting needs the open lock as well, though nothing is decrypted; a name without a row is
    // no error.
    lock.requireUnlocked();
    db.raw.prepare("DELETE FROM secrets WHERE name = ?").run(name);
  }

  /** Decrypts any one of them, if there is one. */
  async function probe(): Promise<void> {
    const ciphertext = db.raw
      .prepare<[], Uint8Array>("SELECT ciphertext FROM secrets LIMIT 1")
      .pluck()
      .get();
    // One row is enough to try the key. A failure goes on to the caller; an empty table resolves
    // without a test.
    if (ciphertext) await lock.decrypt(ciphertext);
  }

  async function putSecret(name: string, value: string): Promise<void> {
    // Provider keys share the table under this prefix, and a plain write would pass by the
    // trimming and the empty check of setProviderKey.
    if (name.startsWith(PROVIDER_PREFIX)) {
      throw new TorvelError("invalid_params", "Use setProviderKey for provider keys");
    }
    await write(name, value);
  }

  async function setProviderKey(provider: string, key: string): Promise<void> {
    if (key.trim() === "") throw new TorvelError("invalid_params", "The key is empty");
    // Stored without outer blanks: " abc " becomes "abc".
    await write(PROVIDER_PREFIX + provider, key.trim());
  }

  return {
    getSecret: read,
    putSecret,
    deleteSecret: remove,
    getProviderKey: (provider: string) => read(PROVIDER_PREFIX + provider),
    setProviderKey,
    removeProviderKey: (provider: string) => remove(PROVIDER_PREFIX + provider),
    probe,
  };
}
