/**
 * Puts secret placeholders in place of credentials, and finds where placeholders are used.
 * Nothing is stored here: the caller keeps each value under its placeholder.
 */
import { SECRET_PLACEHOLDER_RE } from "@torvel/contracts/features/secret-placeholder";
import { isQuoted } from "../ds/values.ts";
import { sha256Hex } from "../hashes/digests.ts";
import type { DsStrippedSecret } from "../model/parse-result.ts";
import { isPlaceholder, makePlaceholder, PLACEHOLDER_PREFIX } from "./placeholder-form.ts";
import { scanSecrets, type SecretFinding } from "./scan-secrets.ts";
import { CONFIDENCE_RANK, type SecretConfidence } from "./secret-finding.ts";

export { isPlaceholder, makePlaceholder, PLACEHOLDER } from "./placeholder-form.ts";

/** Every use; a placeholder at the start of a longer identifier is none. */
export const PLACEHOLDER_IN_TEXT = /TORVEL_SECRET_[0-9a-f]{8}(?!\w)/g;

/** Settings of an export whose value is a credential. */
const SECRET_CONFIG_KEYS: ReadonlySet<string> = new Set([
  "client secret",
  "client_secret",
  "secret",
  "secret key",
  "api key",
  "api_key",
  "apikey",
  "password",
  "passwd",
  "access token",
  "refresh token",
  "private key",
  "token",
]);

const REPORTS_CONFIGURATION = "reports configuration";

/** The same value gives the same placeholder everywhere: stored mirrors rely on it. */
export function structuralPlaceholder(value: string): string {
  return makePlaceholder(sha256Hex(value).slice(0, 8));
}

export interface SecretReplacement {
  placeholder: string;
  kind: SecretFinding["kind"];
  /** Where the placeholder stands in the redacted text; the end is exclusive. */
  start: number;
  end: number;
}

/**
 * Replaces credentials. `findings` saves a second scan when the caller has scanned the text; of
 * findings that overlap only the first counts.
 */
export function redactSecrets(
  text: string,
  placeholderFor: (value: string, finding: SecretFinding) => string,
  options: { minConfidence?: SecretConfidence; findings?: readonly SecretFinding[] } = {},
): { text: string; replacements: SecretReplacement[] } {
  const minRank = CONFIDENCE_RANK[options.minConfidence ?? "low"];
  const findings = (options.findings ?? scanSecrets(text))
    .filter((finding) => CONFIDENCE_RANK[finding.confidence] >= minRank)
    .sort((a, b) => a.start - b.start);
  const replacements: SecretReplacement[] = [];
  let redacted = "";
  let from = 0;
  for (const finding of findings) {
    if (finding.start < from) continue;
    const placeholder = placeholderFor(text.slice(finding.start, finding.end), finding);
    if (!isPlaceholder(placeholder)) {
      throw new Error("placeholderFor must return TORVEL_SECRET_<8 lowercase hex>");
    }
    redacted += text.slice(from, finding.start);
    const start = redacted.length;
    redacted += placeholder;
    replacements.push({ placeholder, kind: finding.kind, start, end: redacted.length });
    from = finding.end;
  }
  return { text: redacted + text.slice(from), replacements };
}

/** Each placeholder of the text once, in the order in which they first appear. */
export function placeholdersIn(text: string): string[] {
  if (!text.includes(PLACEHOLDER_PREFIX)) return [];
  return [...new Set(text.match(SECRET_PLACEHOLDER_RE))];
}

export interface PlaceholderUse {
  placeholder: string;
  /** Counted from 1. */
  line: number;
  /** The line with single blanks, trimmed. */
  text: string;
}

export function forEachPlaceholderUse(
  text: string,
  visit: (placeholder: string, line: number, lineText: string) => void,
): void {
  if (!text.includes(PLACEHOLDER_PREFIX)) return;
  for (const [index, line] of text.split("\n").entries()) {
    if (!line.includes(PLACEHOLDER_PREFIX)) continue;
    const lineText = line.replace(/\s+/g, " ").trim();
    for (const [placeholder] of line.matchAll(PLACEHOLDER_IN_TEXT)) {
      visit(placeholder, index + 1, lineText);
    }
  }
}

/**
 * The uses in a draft that its base doesn't have. A moved or indented line is old; an edited line and
 * the second copy of a line are new.
 */
export function newPlaceholderUses(base: string, draft: string): PlaceholderUse[] {
  const known = new Map<string, number>();
  forEachPlaceholderUse(base, (placeholder, _line, text) => {
    const use = `${placeholder} ${text}`;
    known.set(use, (known.get(use) ?? 0) + 1);
  });
  const added: PlaceholderUse[] = [];
  forEachPlaceholderUse(draft, (placeholder, line, text) => {
    const use = `${placeholder} ${text}`;
    const left = known.get(use) ?? 0;
    if (left > 0) known.set(use, left - 1);
    else added.push({ placeholder, line, text });
  });
  return added;
}

/** `key` is lower case with single blanks. */
export function isSecretConfigKey(key: string): boolean {
  return SECRET_CONFIG_KEYS.has(key);
}

/** Whether a setting of a section that is kept as text holds a credential. */
export function isSecretRawKey(sectionName: string, key: string): boolean {
  return isSecretConfigKey(key) || (sectionName === REPORTS_CONFIGURATION && key === "key");
}

/** Whether credentials of a section may stand there without quotes. */
export function stripsUnquotedSecrets(sectionName: string): boolean {
  return sectionName === REPORTS_CONFIGURATION || /^connect(?:or|ion)s\b/.test(sectionName);
}

const SETTING_KEY = /^[A-Za-z_][\w\s]*$/;
const UNQUOTED_VALUE = /^[^\s"{}()[\];,]+$/;

export interface StripOptions {
  keyTest: (key: string) => boolean;
  /** Names the text in what is found, such as its section. */
  where: string;
  /** The line of the export on which the text begins. */
  firstLine: number;
  kind?: string;
  /** Values without quotes count too. */
  unquoted?: boolean;
}

/** Takes credentials out of the lines of a text that hold one whole `key = value` each. */
export function stripSecretAssignments(
  text: string,
  { keyTest, where, firstLine, kind = "connector_secret", unquoted = false }: StripOptions,
): { text: string; found: DsStrippedSecret[] } {
  const found: DsStrippedSecret[] = [];
  const lines = text.split("\n");
  for (const [index, line] of lines.entries()) {
    const sign = line.indexOf("=");
    if (sign < 0) continue;
    const key = line.slice(0, sign).trim().replace(/\s+/g, " ").toLowerCase();
    if (!SETTING_KEY.test(key) || !keyTest(key)) continue;
    const written = line.slice(sign + 1).trim();
    const quoted = isQuoted(written);
    if (!quoted && !(unquoted && UNQUOTED_VALUE.test(written))) continue;
    const value = quoted ? written.slice(1, -1) : written;
    if (value === "" || isPlaceholder(value)) continue;

    const placeholder = structuralPlaceholder(value);
    found.push({ placeholder, kind, where: `${where} › ${key}`, line: firstLine + index, value });
    const start = line.indexOf(written, sign + 1) + (quoted ? 1 : 0);
    lines[index] = line.slice(0, start) + placeholder + line.slice(start + value.length);
  }
  return found.length > 0 ? { text: lines.join("\n"), found } : { text, found };
}
