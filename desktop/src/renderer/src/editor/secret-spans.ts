/** Where a text holds credentials, or the placeholders that stand for them. */
import { SECRET_PLACEHOLDER_RE } from "@torvel/contracts/features/secret-placeholder";
import { scanSecrets } from "@torvel/creator-core/secrets/scan-secrets";

export interface SecretSpan {
  from: number;
  to: number;
  /** `placeholder`, or what the scanner takes the credential for. */
  kind: string;
  /** What tooltips call it: never the credential itself. */
  label: string;
}

/** In the order of the text. */
export function findSecretSpans(text: string): SecretSpan[] {
  const placeholders = Array.from(
    text.matchAll(SECRET_PLACEHOLDER_RE),
    ({ 0: placeholder, index }): SecretSpan => ({
      from: index,
      to: index + placeholder.length,
      kind: "placeholder",
      label: placeholder,
    }),
  );
  const isPlaceholder = (from: number, to: number) =>
    placeholders.some((span) => span.from < to && from < span.to);
  const found = scanSecrets(text)
    .filter(({ start, end }) => !isPlaceholder(start, end))
    .map(({ start, end, kind, preview }) => ({ from: start, to: end, kind, label: preview }));
  return [...placeholders, ...found].sort((a, b) => a.from - b.from);
}
