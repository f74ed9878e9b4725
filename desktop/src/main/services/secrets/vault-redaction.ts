/** Redaction with a workspace's vault: what leaves for a model, a log or a recovery copy. */
import { isPlaceholder, placeholdersIn } from "@torvel/creator-core/secrets/placeholders";
import type { SecretFinding } from "@torvel/creator-core/secrets/scan-secrets";
import { messageOf } from "../../core/error-shape.ts";
import type { Logger } from "../../core/logger.ts";
import { maskSecrets } from "./display-masking.ts";
import { findKnownValues, type TextRange } from "./known-values.ts";
import { type Redaction, redactText } from "./redaction.ts";
import type { SecretVault } from "./secret-vault.ts";

/** A shorter value is too likely to be an ordinary word somewhere else. */
const MIN_KNOWN_VALUE = 8;

export type SecretScanner = (text: string) => SecretFinding[];

export interface RedactionParts {
  log: Logger;
  vault: SecretVault;
  scan: SecretScanner;
  placeholderFor: (installationKey: string, value: string) => string;
}

export function createVaultRedaction({ log, vault, scan, placeholderFor }: RedactionParts) {
  async function findAndReplace(workspaceId: string, text: string): Promise<Redaction> {
    const key = vault.installationKey();
    const known = await vault.readableValues(workspaceId);
    const long = known.filter((value) => value.length >= MIN_KNOWN_VALUE);
    const copies = findKnownValues(text, long).map(asFinding);
    return redactText(text, [...scan(text), ...copies], (value) => placeholderFor(key, value));
  }

  /** The text without secrets. They go to the vault, so that a push can put them back. */
  async function redact(
    workspaceId: string,
    text: string,
  ): Promise<{ text: string; count: number }> {
    if (text === "") return { text, count: 0 };
    const redaction = await findAndReplace(workspaceId, text);
    const { count } = redaction;
    try {
      await vault.store(workspaceId, redaction.secrets, redaction.collisions);
    } catch (error) {
      // What matters most is done: the secret does not leave.
      log.warn("secret vault unavailable; placeholders cannot be restored", {
        message: messageOf(error),
        count,
      });
    }
    return { text: redaction.text, count };
  }

  /** Fails where a secret could not be put back later. */
  async function redactAndStore(workspaceId: string, text: string): Promise<string> {
    const redaction = await findAndReplace(workspaceId, text);
    await vault.store(workspaceId, redaction.secrets, redaction.collisions);
    return redaction.text;
  }

  /**
   * Replaces only what the vault can give back, and writes nothing: a recovery copy must not lose
   * what stands nowhere else.
   */
  async function redactKnown(workspaceId: string, text: string): Promise<string> {
    const key = vault.existingKey();
    if (text === "" || key === null) return text;
    const known = [];
    for (const finding of scan(text)) {
      const value = text.slice(finding.start, finding.end);
      if (isPlaceholder(value)) continue;
      if ((await vault.peek(workspaceId, placeholderFor(key, value))) === value) {
        known.push(finding);
      }
    }
    return redactText(text, known, (value) => placeholderFor(key, value)).text;
  }

  /** For the eye only; `also` holds the texts that are shown beside this one. */
  async function maskDisplay(
    workspaceId: string,
    text: string,
    also: readonly string[] = [],
  ): Promise<string> {
    const placeholders = new Set([text, ...also].flatMap(placeholdersIn));
    if (placeholders.size === 0) return text;
    const values = new Map<string, string>();
    for (const placeholder of placeholders) {
      const value = await vault.peek(workspaceId, placeholder);
      if (value !== null) values.set(placeholder, value);
    }
    return maskSecrets(text, also, values, scan);
  }

  return { redact, redactAndStore, redactKnown, maskDisplay };
}

function asFinding(range: TextRange): SecretFinding {
  return { ...range, kind: "high_entropy", confidence: "high", line: 0, preview: "" };
}
