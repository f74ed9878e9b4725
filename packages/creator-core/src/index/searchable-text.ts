/** A mirror file's text as it may be searched: credentials are replaced before it is stored. */
import { createHmac } from "node:crypto";
import type { CoreDeps } from "../jobs/core-deps.ts";
import { makePlaceholder } from "../secrets/placeholder-form.ts";

export interface SearchableText {
  body: string;
  secrets: { line: number; kind: string; placeholder: string }[];
}

/** Shorter values may stand in the text by chance, such as a year. */
const MIN_REPEATED = 8;

/** `placeholderFor` gives equal values equal placeholders, so that they can be found again. */
export function searchableText(
  text: string,
  placeholderFor: (value: string) => string,
  deps: Pick<CoreDeps, "scanSecrets" | "redactSecrets">,
): SearchableText {
  const findings = deps.scanSecrets(text);
  if (findings.length === 0) return { body: text, secrets: [] };
  let { text: body } = deps.redactSecrets(text, placeholderFor, { findings });
  const secrets = findings.map(({ start, end, line, kind }) => {
    const value = text.slice(start, end);
    const placeholder = placeholderFor(value);
    // The same value may stand where nothing gives it away as a secret.
    if (value.length >= MIN_REPEATED) body = body.replaceAll(value, placeholder);
    return { line, kind, placeholder };
  });
  return { body, secrets };
}

/** The key is the installation's own: without it, nobody can guess a value by its placeholder. */
export function indexPlaceholder(key: string): (value: string) => string {
  const known = new Map<string, string>();
  return (value) => {
    let placeholder = known.get(value);
    if (placeholder === undefined) {
      const digest = createHmac("sha256", key).update(value, "utf8").digest("hex");
      known.set(value, (placeholder = makePlaceholder(digest.slice(0, 8))));
    }
    return placeholder;
  };
}
