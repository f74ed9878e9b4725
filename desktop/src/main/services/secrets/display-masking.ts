/**
 * What a person sees of a recovery copy: every secret hidden, also copies of it that the scanner
 * alone would miss. Never what a restore writes.
 */
import { isPlaceholder } from "@torvel/creator-core/secrets/placeholders";
import { findKnownValues, type TextRange } from "./known-values.ts";
import type { SecretScanner } from "./vault-redaction.ts";

const REDACTED = "TORVEL_SECRET_REDACTED";
/** Shorter values would hide half the text. */
const MIN_DISPLAY_VALUE = 4;

interface Hit extends TextRange {
  replacement: string;
  /** Found by what it looks like, and not as a copy of a known value. */
  scanned: boolean;
}

/** `also` holds texts that are shown beside this one; `vault` the values by their placeholders. */
export function maskSecrets(
  text: string,
  also: readonly string[],
  vault: ReadonlyMap<string, string>,
  scan: SecretScanner,
): string {
  const replacementByValue = new Map<string, string>();
  const remember = (value: string, replacement: string) => {
    if (value.length < MIN_DISPLAY_VALUE || replacementByValue.has(value)) return;
    replacementByValue.set(value, replacement);
  };
  for (const [placeholder, value] of vault) remember(value, placeholder);

  const scanned = findSecrets(text, scan);
  const hits: Hit[] = scanned.map(({ value, ...range }) => ({
    ...range,
    replacement: replacementByValue.get(value) ?? REDACTED,
    scanned: true,
  }));
  for (const { value } of [...scanned, ...also.flatMap((other) => findSecrets(other, scan))]) {
    remember(value, REDACTED);
  }
  for (const range of findKnownValues(text, replacementByValue.keys())) {
    const replacement = replacementByValue.get(text.slice(range.start, range.end)) ?? REDACTED;
    hits.push({ ...range, replacement, scanned: false });
  }
  return replaceHits(text, hits);
}

function findSecrets(text: string, scan: SecretScanner): (TextRange & { value: string })[] {
  return scan(text)
    .map(({ start, end }) => ({ start, end, value: text.slice(start, end) }))
    .filter(({ value }) => value !== "" && !isPlaceholder(value));
}

/** Overlapping hits become one; what the scanner saw says more than a copy of a part. */
function replaceHits(text: string, hits: Hit[]): string {
  const spans: Hit[] = [];
  for (const hit of hits.sort((a, b) => a.start - b.start || b.end - a.end)) {
    const span = spans.at(-1);
    if (!span || hit.start >= span.end) {
      spans.push({ ...hit });
      continue;
    }
    span.end = Math.max(span.end, hit.end);
    if (hit.scanned && !span.scanned) {
      span.replacement = hit.replacement;
      span.scanned = true;
    }
  }
  let masked = "";
  let position = 0;
  for (const { start, end, replacement } of spans) {
    masked += text.slice(position, start) + replacement;
    position = end;
  }
  return masked + text.slice(position);
}
