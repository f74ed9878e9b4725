/*
 * Picks the cipher for stored secrets from the flags and the environment, either with a key file
 * in the user data folder or with the system's safe storage.
 */
import { join } from "node:path";
import type { ServiceContext } from "../../core/service-context.ts";
import { createFileKeyCipher } from "./file-key-cipher.ts";
import { createSafeStorageCipher } from "./keychain-cipher.ts";
import type { SecretCipher } from "./secret-cipher.ts";

/** A packaged build never keeps its key in a file, whatever its environment says. */
export function selectCipher(
  ctx: Pick<ServiceContext, "flags" | "paths" | "platform">,
  environment: NodeJS.ProcessEnv = process.env,
): SecretCipher {
  const { flags, paths } = ctx;
  // Only the exact value `1` counts; `0` leaves safe storage in place.
  const keyInFile = flags.e2e || environment["TORVEL_DEV_FILE_SECRETS"] === "1";
  return keyInFile && !flags.packaged
    ? createFileKeyCipher(join(paths.userData, "test-secrets.key"))
    : createSafeStorageCipher(() => ctx.platform.strings);
}
