/**
 * A secret placeholder stands in text for a credential that the secrets vault holds:
 * `TORVEL_SECRET_` and eight lowercase hexadecimal digits.
 */
import { SECRET_PLACEHOLDER_RE } from "@torvel/contracts/features/secret-placeholder";

export const PLACEHOLDER_PREFIX = "TORVEL_SECRET_";

/** Finds a placeholder anywhere in a text. */
export const PLACEHOLDER = new RegExp(SECRET_PLACEHOLDER_RE.source);
const PLACEHOLDER_EXACT = new RegExp(`^${SECRET_PLACEHOLDER_RE.source}$`);

/** Fails unless it gets eight lowercase hexadecimal digits. */
export function makePlaceholder(hex8: string): string {
  const placeholder = `${PLACEHOLDER_PREFIX}${hex8}`;
  if (!isPlaceholder(placeholder)) {
    throw new Error("placeholder id must be 8 lowercase hex chars");
  }
  return placeholder;
}

export function isPlaceholder(value: string): boolean {
  return PLACEHOLDER_EXACT.test(value);
}
