/** Encryption whose key the system's keychain holds. Without a keychain, nothing is stored. */
import { TorvelError } from "../../core/torvel-error.ts";
import type { StringEncryption } from "../../platform/types.ts";
import { untilAvailable } from "./keychain-waiting.ts";
import type { SecretCipher } from "./secret-cipher.ts";

/** `strings` is asked for at each use: it may need the desktop to be ready. */
export function createSafeStorageCipher(strings: () => StringEncryption): SecretCipher {
  /** The platform would then encrypt with a key that everybody knows. */
  async function hasNoKeyring(): Promise<boolean> {
    const backend = await strings()
      .backend()
      .catch(() => "");
    return backend === "basic_text";
  }

  return {
    kind: "safe-storage",

    async encrypt(text) {
      if (await hasNoKeyring()) {
        throw new TorvelError(
          "conflict",
          "No system keyring was found (Linux basic_text). Torvel will not store keys unprotected; install a keyring (libsecret / KWallet) or use dev.env in a development build.",
        );
      }
      if (!(await strings().available())) {
        throw new TorvelError(
          "conflict",
          "Secure storage is unavailable on this system, so Torvel cannot save keys yet.",
        );
      }
      return untilAvailable(() => strings().encrypt(text));
    },

    async decrypt(bytes) {
      // Asking makes the platform prepare its key; what it answers does not matter.
      await strings()
        .available()
        .catch(() => false);
      const { text, reEncrypt } = await untilAvailable(() => strings().decrypt(bytes));
      return { text, shouldReEncrypt: reEncrypt };
    },

    warning: async () =>
      (await hasNoKeyring())
        ? "Your system has no keyring; secrets cannot be stored securely."
        : null,
  };
}
