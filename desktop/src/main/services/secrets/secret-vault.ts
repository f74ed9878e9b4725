/**
 * The secret values found in Creator code, each behind a placeholder. A placeholder that two values
 * share is never turned back: a push fails rather than sending the wrong one.
 */
import { randomBytes } from "node:crypto";
import type { AppDatabase } from "../../core/database/app-database.ts";
import type { Logger } from "../../core/logger.ts";
import type { SecretCipher } from "./secret-cipher.ts";
import type { SecretsLock } from "./secrets-lock.ts";

const SALT_KEY = "secrets.installSalt";

export interface FoundSecret {
  value: string;
  kind: string;
}

export type SecretVault = ReturnType<typeof createSecretVault>;

export function createSecretVault(
  { db, log }: { db: AppDatabase; log: Logger },
  cipher: SecretCipher,
  lock: SecretsLock,
) {
  /** Values that were decrypted once: redaction looks for them in every text. */
  const valuesByRow = new Map<string, string>();
  const rowKey = (workspaceId: string, placeholder: string) => `${placeholder} ${workspaceId}`;

  /** Null on an installation that has never met a secret. */
  function existingKey(): string | null {
    return (db.kvGet(SALT_KEY) ?? null) as string | null;
  }

  function installationKey(): string {
    const existing = existingKey();
    if (existing !== null) return existing;
    const key = randomBytes(32).toString("hex");
    db.kvSet(SALT_KEY, key);
    return key;
  }

  /** `collisions` are placeholders that stood for two values within one text. */
  async function store(
    workspaceId: string,
    found: ReadonlyMap<string, FoundSecret>,
    collisions: readonly string[],
  ): Promise<void> {
    for (const placeholder of collisions) recordCollision(workspaceId, placeholder);
    for (const [placeholder, { value, kind }] of found) {
      const stored = await read(workspaceId, placeholder);
      if (stored === null && (await insert(workspaceId, placeholder, value, kind))) continue;
      // Another value may have come in while this one was being encrypted.
      if ((stored ?? (await read(workspaceId, placeholder))) !== value) {
        recordCollision(workspaceId, placeholder);
      }
    }
  }

  /** False when the placeholder is taken. */
  async function insert(
    workspaceId: string,
    placeholder: string,
    value: string,
    kind: string,
  ): Promise<boolean> {
    lock.requireUnlocked();
    const ciphertext = await cipher.encrypt(value);
    const { changes } = db.raw
      .prepare(
        `INSERT OR IGNORE INTO secret_vault (workspace_id, placeholder, kind, ciphertext, created_at)
         VALUES (?, ?, ?, ?, ?)`,
      )
      .run(workspaceId, placeholder, kind, ciphertext, new Date().toISOString());
    if (changes > 0) valuesByRow.set(rowKey(workspaceId, placeholder), value);
    return changes > 0;
  }

  function recordCollision(workspaceId: string, placeholder: string): void {
    const { changes } = db.raw
      .prepare(
        "INSERT OR IGNORE INTO secret_collisions (workspace_id, placeholder, at) VALUES (?, ?, ?)",
      )
      .run(workspaceId, placeholder, new Date().toISOString());
    if (changes === 0) return;
    log.warn("secret placeholder collision: the placeholder will not be restored", { placeholder });
  }

  async function read(
    workspaceId: string,
    placeholder: string,
    decrypt = lock.decrypt,
  ): Promise<string | null> {
    const key = rowKey(workspaceId, placeholder);
    const known = valuesByRow.get(key);
    if (known !== undefined) return known;
    const ciphertext = db.raw
      .prepare<[string, string], Uint8Array>(
        "SELECT ciphertext FROM secret_vault WHERE workspace_id = ? AND placeholder = ?",
      )
      .pluck()
      .get(workspaceId, placeholder);
    if (!ciphertext) return null;
    const { text } = await decrypt(ciphertext);
    valuesByRow.set(key, text);
    return text;
  }

  /** Whether the placeholder can be turned back: it has a value, and only one. */
  function holds(workspaceId: string, placeholder: string): boolean {
    const row = db.raw
      .prepare(
        `SELECT 1 FROM secret_vault WHERE workspace_id = :workspaceId AND placeholder = :placeholder
         AND NOT EXISTS (SELECT 1 FROM secret_collisions
           WHERE workspace_id = :workspaceId AND placeholder = :placeholder)`,
      )
      .get({ workspaceId, placeholder });
    return row !== undefined;
  }

  /** The value to put back; null when there is none, or when it can't be told from another. */
  async function valueOf(workspaceId: string, placeholder: string): Promise<string | null> {
    lock.requireUnlocked();
    return holds(workspaceId, placeholder) ? read(workspaceId, placeholder) : null;
  }

  /** The same for readers whose failure must not lock the saved keys. */
  async function peek(workspaceId: string, placeholder: string): Promise<string | null> {
    if (!holds(workspaceId, placeholder)) return null;
    lock.requireUnlocked();
    return read(workspaceId, placeholder, cipher.decrypt);
  }

  function placeholdersOf(workspaceId: string): string[] {
    return db.raw
      .prepare<[string], string>("SELECT placeholder FROM secret_vault WHERE workspace_id = ?")
      .pluck()
      .all(workspaceId);
  }

  /** Those that can be read: while the keys are locked, at least the ones that were read before. */
  async function readableValues(workspaceId: string): Promise<string[]> {
    const values: string[] = [];
    for (const placeholder of placeholdersOf(workspaceId)) {
      const value = await read(workspaceId, placeholder).catch(() => null);
      if (value !== null) values.push(value);
    }
    return values;
  }

  /** Those that could not be turned back. */
  function unknownPlaceholders(workspaceId: string, placeholders: readonly string[]): string[] {
    return placeholders.filter((placeholder) => !holds(workspaceId, placeholder));
  }

  return {
    existingKey,
    installationKey,
    store,
    valueOf,
    peek,
    readableValues,
    unknownPlaceholders,
    vaultSize: (workspaceId: string) => placeholdersOf(workspaceId).length,
  };
}
