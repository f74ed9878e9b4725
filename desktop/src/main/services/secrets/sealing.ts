/** Texts that leave the database encrypted, such as recovery copies of unsaved work. */
import type { Logger } from "../../core/logger.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { isTemporarilyUnavailable } from "./keychain-waiting.ts";
import type { SecretCipher } from "./secret-cipher.ts";
import type { SecretsLock } from "./secrets-lock.ts";

export function createSealing(log: Logger, cipher: SecretCipher, lock: SecretsLock) {
  /** Null when this system can't keep a secret. */
  async function seal(text: string): Promise<string | null> {
    try {
      return Buffer.from(await cipher.encrypt(text)).toString("base64");
    } catch (error) {
      if (!(error instanceof TorvelError)) throw error;
      log.debug("recovery: a checkpoint could not be sealed", { message: error.message });
      return null;
    }
  }

  /** Null for what another key sealed, or for damaged bytes; that locks nothing. */
  async function open(sealed: string): Promise<string | null> {
    lock.requireUnlocked();
    try {
      return (await cipher.decrypt(Buffer.from(sealed, "base64"))).text;
    } catch (error) {
      if (error instanceof TorvelError || isTemporarilyUnavailable(error)) throw error;
      return null;
    }
  }

  return { seal, open };
}
