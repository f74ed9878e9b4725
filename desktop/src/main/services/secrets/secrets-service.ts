/**
 * The only holder of credentials. They are stored encrypted; while one of them can't be decrypted,
 * all of them are locked, and nothing that is stored is changed.
 */
import { scanSecrets } from "@torvel/creator-core/secrets/scan-secrets";
import type { DbMigration } from "../../core/database/app-database.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { selectCipher } from "./cipher-choice.ts";
import { liveTextOf } from "./live-text.ts";
import { createIndexPlaceholderKey } from "./index-placeholder-key.ts";
import { createNamedSecrets } from "./named-secrets.ts";
import { placeholderFor as keyedPlaceholder } from "./placeholder-for.ts";
import { createSealing } from "./sealing.ts";
import type { SecretCipher } from "./secret-cipher.ts";
import { createSecretRestoring } from "./secret-restoring.ts";
import { createSecretVault } from "./secret-vault.ts";
import { createSecretsLock } from "./secrets-lock.ts";
import { createVaultRedaction, type SecretScanner } from "./vault-redaction.ts";

/**
 * The vault relies on the primary keys of `secret_vault` and `secret_collisions`: its INSERT OR
 * IGNORE changes no row when a placeholder is taken, which is how a second value is noticed. A
 * collision has its own table, so the first value keeps its row while the vault refuses to turn
 * the placeholder back.
 */
const MIGRATIONS: readonly DbMigration[] = [
  {
    version: 1,
    sql: `
      CREATE TABLE secrets (
        name TEXT PRIMARY KEY,
        ciphertext BLOB NOT NULL,
        updated_at TEXT NOT NULL
      );
      CREATE TABLE secret_vault (
        workspace_id TEXT NOT NULL,
        placeholder TEXT NOT NULL,
        kind TEXT NOT NULL,
        ciphertext BLOB NOT NULL,
        created_at TEXT NOT NULL,
        PRIMARY KEY (workspace_id, placeholder)
      );
      CREATE TABLE secret_shipped (
        workspace_id TEXT NOT NULL,
        qname TEXT NOT NULL,
        placeholder TEXT NOT NULL,
        at TEXT NOT NULL,
        PRIMARY KEY (workspace_id, qname, placeholder)
      );`,
  },
  {
    version: 2,
    sql: `
      CREATE TABLE secret_collisions (
        workspace_id TEXT NOT NULL,
        placeholder TEXT NOT NULL,
        at TEXT NOT NULL,
        PRIMARY KEY (workspace_id, placeholder)
      );`,
  },
];

export interface SecretsOptions {
  cipher?: SecretCipher;
  scanner?: SecretScanner;
  /**
   * A function that returns one constant makes any two values collide.
   */
  placeholderFor?: typeof keyedPlaceholder;
}

export type SecretsService = ReturnType<typeof createSecretsService>;

/**
 * Named secrets, vault and sealing share one cipher and one lock, so a saved value that fails to
 * decrypt in one of them closes the others as well.
 */
export function createSecretsService(
  ctx: ServiceContext,
  {
    cipher = selectCipher(ctx),
    scanner = scanSecrets,
    placeholderFor = keyedPlaceholder,
  }: SecretsOptions = {},
) {
  // Comes before the parts are built, as the vault's queries need these tables.
  ctx.db.migrate("secrets", MIGRATIONS);
  const log = ctx.log.child("secrets");
  const lock = createSecretsLock(ctx, cipher);
  // `probe` is kept out of the returned service; it only serves `retryUnlock` below.
  const { probe, ...named } = createNamedSecrets({ db: ctx.db, log }, cipher, lock);
  const vault = createSecretVault({ db: ctx.db, log }, cipher, lock);
  const sealing = createSealing(log, cipher, lock);
  // `redactAndStore` is split off for restoring, which gets the variant that fails when the vault
  // can't store. The `redact` left in the spread logs such a failure and still returns the
  // redacted text.
  const { redactAndStore, ...redaction } = createVaultRedaction({
    log,
    vault,
    scan: scanner,
    placeholderFor,
  });
  const restoring = createSecretRestoring({
    db: ctx.db,
    vault,
    // The context is consulted when a text is asked for, not while this service is being built.
    liveText: (workspaceId, qname) => liveTextOf(ctx, workspaceId, qname),
    redactAndStore,
  });

  return {
    cipherKind: cipher.kind,
    storageWarning: () => cipher.warning(),
    ...named,
    ...sealing,
    indexPlaceholderKey: createIndexPlaceholderKey(ctx, sealing),
    ...redaction,
    ...restoring,
    vaultSize: vault.vaultSize,
    unknownPlaceholders: vault.unknownPlaceholders,
    locked: lock.locked,
    keysAvailable: lock.keysAvailable,
    keyGeneration: lock.keyGeneration,
    // The lock opens before it runs the probe, and a probe that throws gives false.
    retryUnlock: () => lock.retryUnlock(probe),
  };
}
