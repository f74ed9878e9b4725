/** Puts placeholders in place of secrets. Plain functions: the vault keeps what they find. */
import { isPlaceholder, redactSecrets } from "@torvel/creator-core/secrets/placeholders";
import type { SecretFinding } from "@torvel/creator-core/secrets/scan-secrets";
import type { FoundSecret } from "./secret-vault.ts";

export interface Redaction {
  text: string;
  /** The secrets by their placeholders. */
  secrets: Map<string, FoundSecret>;
  count: number;
  /** Placeholders that stood for two values; the first value is in `secrets`. */
  collisions: string[];
}

export function redactText(
  text: string,
  findings: readonly SecretFinding[],
  placeholderOf: (value: string) => string,
): Redaction {
  const secrets = new Map<string, FoundSecret>();
  const collisions = new Set<string>();
  const whole = joinOverlapping(findings).filter(
    ({ start, end }) => !isPlaceholder(text.slice(start, end)),
  );
  const redacted = redactSecrets(
    text,
    (value, { kind }) => {
      const placeholder = placeholderOf(value);
      const earlier = secrets.get(placeholder);
      if (!earlier) secrets.set(placeholder, { value, kind });
      else if (earlier.value !== value) collisions.add(placeholder);
      return placeholder;
    },
    { findings: whole },
  );
  return { text: redacted.text, secrets, count: whole.length, collisions: [...collisions] };
}

/** Where two findings overlap, nothing of either may stay: they become one. */
function joinOverlapping(findings: readonly SecretFinding[]): SecretFinding[] {
  const joined: SecretFinding[] = [];
  for (const finding of findings.toSorted((a, b) => a.start - b.start || b.end - a.end)) {
    const last = joined.at(-1);
    if (last && finding.start < last.end) last.end = Math.max(last.end, finding.end);
    else if (finding.end > finding.start) joined.push({ ...finding });
  }
  return joined;
}
