/**
 * The first saved value that can't be decrypted locks them all: a keychain that fails once tends to
 * fail for every key, and each failure may ask the user something. Unlocking tries again.
 */
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { SECRETS_LOCKED_MESSAGE } from "./locked-message.ts";
import type { AppService } from "../app/app-service.ts";
import type { SecretCipher } from "./secret-cipher.ts";

export type SecretsLock = ReturnType<typeof createSecretsLock>;

export function createSecretsLock(ctx: ServiceContext, cipher: SecretCipher) {
  let lockedSince: string | null = null;
  let unlocking = false;
  let keyGeneration = 0;

  function requireUnlocked(): void {
    if (lockedSince !== null) throw lockedError();
  }

  async function decrypt(bytes: Uint8Array): Promise<{ text: string; shouldReEncrypt: boolean }> {
    requireUnlocked();
    try {
      return await cipher.decrypt(bytes);
    } catch (failure) {
      lock(failure);
      throw lockedError();
    }
  }

  function lock(failure: unknown): void {
    if (lockedSince !== null) return;
    lockedSince = new Date().toISOString();
    keyGeneration += 1;
    const reason = messageOf(failure).replace(/\s+/g, " ").slice(0, 200);
    ctx.log.warn("secrets locked until the next launch: a saved value could not be decrypted", {
      cipher: cipher.kind,
      reason,
    });
    tellApp((app) => {
      // Each try to unlock that fails comes by here again.
      app.clearDegraded("secrets");
      app.markDegraded(
        "secrets",
        `A saved value could not be decrypted (${cipher.kind}: ${reason || "unknown"})`,
      );
    });
  }

  /** Answers whether the saved values can be read again; `probe` decrypts one of them. */
  async function retryUnlock(probe: () => Promise<unknown>): Promise<boolean> {
    if (lockedSince === null) return true;
    lockedSince = null;
    unlocking = true;
    keyGeneration += 1;
    try {
      await probe();
    } catch {
      return false;
    } finally {
      unlocking = false;
      keyGeneration += 1;
    }
    ctx.log.info("secrets unlocked again");
    tellApp((app) => app.clearDegraded("secrets"));
    return true;
  }

  function tellApp(tell: (app: AppService) => void): void {
    const app = ctx.services.find("app");
    if (!app) return;
    try {
      tell(app);
      app.publishState();
    } catch (error) {
      ctx.log.debug("the application state could not be published", { message: messageOf(error) });
    }
  }

  return {
    requireUnlocked,
    decrypt,
    retryUnlock,
    /** Null while unlocked. */
    locked: () =>
      lockedSince === null ? null : { since: lockedSince, message: SECRETS_LOCKED_MESSAGE },
    keysAvailable: () => lockedSince === null && !unlocking,
    /** Grows whenever the keys may have changed: compare it across an `await`. */
    keyGeneration: () => keyGeneration,
  };
}

/** Other services know the locked state by the error's data. */
function lockedError(): TorvelError {
  return new TorvelError("conflict", SECRETS_LOCKED_MESSAGE, { secretsLocked: true });
}
