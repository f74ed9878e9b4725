/**
 * Takes secrets out of texts and records before they reach a log, an error message or a note.
 * Scrubbing a scrubbed text changes nothing.
 */
import { scanSecrets } from "@torvel/creator-core/secrets/scan-secrets";
import { TOKEN_SHAPES } from "./secret-token-shapes.ts";

const REDACTED = "[redacted]";
const MAX_DEPTH = 6;
const MAX_ENTRIES = 200;

const SECRET_NAME =
  "(?:token|secret|password|passwd|pwd|passphrase|api[_-]?key|client[_-]?secret|refresh[_-]?token|access[_-]?token|auth[_-]?token|private[_-]?key|signing[_-]?key|signing[_-]?secret|webhook[_-]?secret)";

// A quote mark that a backslash escapes belongs to the value: the rest of the secret follows it.
// When that reading finds no end, the first mark counts.
const QUOTED_VALUE = String.raw`(?<mark>["'])(?:(?:\\.|(?!\k<mark>)[^\\\r\n]){1,1000}|[^\r\n]{1,1000}?)(?=\k<mark>)`;
// The same one level down, in JSON that stands inside a quoted text.
const ESCAPED_QUOTED_VALUE = String.raw`\\(?<inner>["'])(?:(?:\\\\(?:\\\\|\\["']|[^\\\r\n])|\\[^\\"'\r\n]|[^\\\r\n]){1,1000}|[^\r\n]{1,1000}?)(?=\\\k<inner>)`;

const VALUE_UNDER_NAME = new RegExp(
  String.raw`(\b${SECRET_NAME}(?:\\?["'])?\s*[:=]\s*)(?:${ESCAPED_QUOTED_VALUE}|${QUOTED_VALUE})`,
  "gi",
);
const VALUE_BESIDE_NAME = new RegExp(
  String.raw`\(\s*(["'])(${SECRET_NAME})\1\s*,\s*${QUOTED_VALUE}`,
  "gi",
);
const SECRET_KEY = new RegExp(
  `^(?:${SECRET_NAME}|cookie|set-cookie|authorization|secret[_-]?key)$`,
  "i",
);

export function scrub(text: string): string {
  let clean = text
    .replace(
      VALUE_UNDER_NAME,
      (_match, name: string, escapedMark: string | undefined, mark: string | undefined) =>
        `${name}${escapedMark === undefined ? mark : `\\${escapedMark}`}${REDACTED}`,
    )
    .replace(VALUE_BESIDE_NAME, `($1$2$1, $3${REDACTED}`);
  for (const { shape, replacement, needs } of TOKEN_SHAPES) {
    if (needs === undefined || clean.includes(needs)) {
      clean = clean.replace(shape, replacement ?? REDACTED);
    }
  }
  return withoutFindings(clean);
}

/** The scanner also finds secrets without a known shape or name. */
function withoutFindings(text: string): string {
  let clean = "";
  let done = 0;
  for (const { start, end, confidence } of scanSecrets(text)) {
    if (confidence === "low") continue;
    clean += text.slice(done, start) + REDACTED;
    done = end;
  }
  return clean + text.slice(done);
}

/** A copy without secrets, fit for JSON. `key` is the name under which the value stands. */
export function scrubData(value: unknown, key = "", depth = 0): unknown {
  if (typeof value === "string") {
    return value !== "" && SECRET_KEY.test(key) ? REDACTED : scrub(value);
  }
  if (typeof value !== "object" || value === null) return value;
  if (depth > MAX_DEPTH) return "[…]";
  if (value instanceof Error) return { name: value.name, message: scrub(value.message) };
  if (Array.isArray(value)) {
    return value.slice(0, MAX_ENTRIES).map((element) => scrubData(element, key, depth + 1));
  }
  return Object.fromEntries(
    Object.entries(value)
      .slice(0, MAX_ENTRIES)
      .map(([name, entry]) => [name, scrubData(entry, name, depth + 1)]),
  );
}
