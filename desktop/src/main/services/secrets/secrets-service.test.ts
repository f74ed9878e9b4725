/*
 * Exercises how the secrets service keeps, locks and renews saved values. Most of it runs on a
 * cipher with mutable state: a test flips the state between calls, so one service goes through
 * failure and recovery. The steps of the lock test build on each other, since the lock outlasts
 * the failure that caused it.
 */
import { expect, test, vi } from "vitest";
import { createTestContext } from "../../core/test-context.ts";
import { createFakePlatform } from "../../platform/fake.ts";
import { appServiceModule } from "../app/app-module.ts";
import { settingsServiceModule } from "../settings/settings-module.ts";
import type { SecretCipher } from "./secret-cipher.ts";
import { createSecretsService } from "./secrets-service.ts";

const LOCKED = expect.objectContaining({ code: "conflict", data: { secretsLocked: true } });

/** A keychain that the test can break, and ask to renew what it reads. */
function createCipher() {
  // The cipher reads this object on every call, so a change takes effect on a service that is
  // already built.
  const state = { broken: false, renew: false, duringEncrypt: async () => {} };
  const cipher: SecretCipher = {
    kind: "safe-storage",
    async encrypt(text) {
      await state.duringEncrypt();
      return Buffer.from(`${state.renew ? "new" : "old"}:${text}`);
    },
    async decrypt(bytes) {
      // The double space and the line break are there for the lock, which folds each run of
      // whitespace into one space: the degraded message reads "user denied access".
      if (state.broken) throw new Error("user  denied\naccess");
      const [age, text = ""] = Buffer.from(bytes).toString().split(":");
      return { text, shouldReEncrypt: state.renew && age === "old" };
    },
    warning: async () => null,
  };
  return { cipher, state };
}

function createSecrets() {
  const ctx = createTestContext({ platform: createFakePlatform() });
  settingsServiceModule.register(ctx);
  // The lock reports through the app service and stays silent where there is none, so the
  // `app.state` events need this registration.
  appServiceModule.register(ctx);
  const { cipher, state } = createCipher();
  return { ctx, state, secrets: createSecretsService(ctx, { cipher }) };
}

test("keys are kept by name, and never in the clear", async () => {
  const ctx = createTestContext({ flags: { e2e: true } });
  const secrets = createSecretsService(ctx);
  await secrets.setProviderKey("openai", "  key-one ");
  await secrets.setProviderKey("openai", "key-two");
  await secrets.putSecret("bridge.identity", "me");
  // A second service on the same database has to read the stored row, not something the first one
  // remembers.
  expect(await createSecretsService(ctx).getProviderKey("openai")).toBe("key-two");
  expect(ctx.db.raw.serialize().includes("key-two")).toBe(false);
  secrets.deleteSecret("bridge.identity");
  expect(await secrets.getSecret("bridge.identity")).toBeNull();
  await expect(secrets.setProviderKey("openai", "  ")).rejects.toThrow("The key is empty");
  await expect(secrets.putSecret("provider:openai", "x")).rejects.toThrow("Use setProviderKey");
});

test("one value that can't be decrypted locks all, until the keychain answers again", async () => {
  const { ctx, state, secrets } = createSecrets();
  await secrets.putSecret("a", "1");
  const sealed = (await secrets.seal("draft")) ?? "";
  const generation = secrets.keyGeneration();
  const published = vi.fn();
  ctx.bus.on("app.state", published);

  state.broken = true;
  // A sealed text that fails to open gives null and leaves the lock alone; the failed read of a
  // saved value below is what locks.
  expect(await secrets.open(sealed)).toBeNull();
  expect(secrets.keysAvailable()).toBe(true);
  await expect(secrets.getSecret("a")).rejects.toEqual(LOCKED);
  expect(secrets.keyGeneration()).toBe(generation + 1);
  expect(published.mock.lastCall?.[0].degraded).toEqual([
    {
      service: "secrets",
      message: "A saved value could not be decrypted (safe-storage: user denied access)",
    },
  ]);
  expect(await secrets.retryUnlock()).toBe(false);
  // Still one entry after a second failure, because the lock clears its old mark before it sets
  // the new one.
  expect(published.mock.lastCall?.[0].degraded).toHaveLength(1);

  state.broken = false;
  // A working keychain is not enough: the lock holds until `retryUnlock` succeeds.
  await expect(secrets.getSecret("a")).rejects.toEqual(LOCKED);
  await expect(secrets.putSecret("a", "2")).rejects.toEqual(LOCKED);
  await expect(secrets.open(sealed)).rejects.toEqual(LOCKED);
  expect(() => secrets.deleteSecret("a")).toThrow(LOCKED);
  expect(await secrets.seal("still works")).toEqual(expect.any(String));

  const unlocking = secrets.retryUnlock();
  // `retryUnlock` has already dropped the lock here, but its probe is pending, and `unlocking`
  // keeps the keys unavailable.
  expect(secrets.keysAvailable()).toBe(false);
  expect(await unlocking).toBe(true);
  expect(published.mock.lastCall?.[0].degraded).toEqual([]);
  expect(await secrets.getSecret("a")).toBe("1");
  expect(await secrets.open(sealed)).toBe("draft");
});

test("renewing an old encryption never undoes a write", async () => {
  const { state, secrets } = createSecrets();
  await secrets.putSecret("a", "first");
  state.renew = true;
  state.duringEncrypt = async () => {
    // Resets itself first, since the `putSecret` below encrypts too and would otherwise call this
    // hook without end.
    state.duringEncrypt = async () => {};
    await secrets.putSecret("a", "second");
  };
  // The read began with "first" and returns it, though "second" was written during the renewal;
  // the next read must find "second".
  expect(await secrets.getSecret("a")).toBe("first");
  expect(await secrets.getSecret("a")).toBe("second");

  await secrets.putSecret("b", "kept");
  state.duringEncrypt = () => Promise.reject(new Error("no room"));
  expect(await secrets.getSecret("b")).toBe("kept");
});
