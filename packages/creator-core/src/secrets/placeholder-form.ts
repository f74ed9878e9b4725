/**
 * A secret placeholder stands in text for a credential that the secrets vault holds:
 * `TORVEL_SECRET_` and eight lowercase hexadecimal digits.
 */

export const PLACEHOLDER_PREFIX = "TORVEL_SECRET_";

/** Finds a placeholder anywhere in a text. */
export const PLACEHOLDER = /TORVEL_SECRET_[0-9a-f]{8}/;
const PLACEHOLDER_EXACT = /^TORVEL_SECRET_[0-9a-f]{8}$/;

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
