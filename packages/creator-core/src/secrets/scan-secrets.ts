/**
 * Finds credentials in any text: Deluge, exports, JSON, notes, log lines. It works on characters and
 * never parses, takes time in proportion to the text, and never fails.
 *
 * A finding covers the credential alone, not its quotes or its key.
 */
import { computeLineStarts, lineOfOffset } from "../ds/line-starts.ts";
import { PLACEHOLDER } from "./placeholder-form.ts";
import { findAssignments } from "./secret-assignments.ts";
import { CONFIDENCE_RANK, type SecretCandidate, type SecretKind } from "./secret-finding.ts";
import {
  credentialLike,
  decodesToCredential,
  isTemplateValue,
  shannonEntropy,
  strongRandomToken,
} from "./secret-values.ts";
import { forEachStringLiteral, topLevelArgs } from "./string-literals.ts";
import { findTokens } from "./token-detectors.ts";
import { urlUserinfoInConcatenations } from "./url-credentials.ts";

export type { SecretConfidence, SecretKind } from "./secret-finding.ts";

export interface SecretFinding extends SecretCandidate {
  /** Counted from 1. */
  line: number;
  /** The credential, masked. */
  preview: string;
}

/** Which of two findings at one place counts. */
const KIND_RANK: Readonly<Record<SecretKind, number>> = {
  private_key: 10,
  zoho_oauth_token: 9,
  jwt: 9,
  slack_token: 9,
  provider_api_key: 9,
  webhook_url: 8,
  connector_secret: 8,
  basic_auth: 7,
  bearer_literal: 7,
  password_assignment: 6,
  url_query_secret: 5,
  secretish_assignment: 4,
  high_entropy: 1,
};

/** The findings in the order of the text; none overlaps another. */
export function scanSecrets(text: string): SecretFinding[] {
  if (text === "") return [];
  const candidates: SecretCandidate[] = [];
  for (const detect of DETECTORS) {
    for (const found of detect(text)) {
      if (found.end > found.start && !PLACEHOLDER.test(text.slice(found.start, found.end))) {
        candidates.push(found);
      }
    }
  }
  if (candidates.length === 0) return [];
  const lineStarts = computeLineStarts(text);
  return withoutOverlaps(candidates).map((found) => ({
    ...found,
    line: lineOfOffset(lineStarts, found.start),
    preview: maskPreview(text.slice(found.start, found.end)),
  }));
}

/** Of equally good findings the one whose detector stands first here counts. */
const DETECTORS: readonly ((text: string) => Iterable<SecretCandidate>)[] = [
  findTokens,
  findAssignments,
  findEncryptionKeys,
  findEncodedPairs,
  findBase64Credentials,
  findConcatenatedPasswords,
  findUnquotedAssignments,
  findRandomLiterals,
  findRandomUrlSegments,
];

function withoutOverlaps(candidates: SecretCandidate[]): SecretCandidate[] {
  const score = (found: SecretCandidate) =>
    KIND_RANK[found.kind] * 10 + CONFIDENCE_RANK[found.confidence];
  const kept: SecretCandidate[] = [];
  for (const found of candidates.sort((a, b) => a.start - b.start || b.end - a.end)) {
    const last = kept.at(-1);
    if (!last || found.start >= last.end) kept.push(found);
    else if (score(found) > score(last)) kept[kept.length - 1] = found;
  }
  return kept;
}

const QUOTED = /^\s*(?:"([^"\\\n]*(?:\\[^\n][^"\\\n]*)*)"|'([^'\\\n]*(?:\\[^\n][^'\\\n]*)*)')\s*$/;
const MAX_LITERAL = 4000;
const ENCODING_WORD = /^(?:base64|base64url|hex|utf-?8|ascii|binary|raw|text|string)$/i;
const ENCRYPTION_CALL =
  /\bzoho\.encryption\.(?:(hmac)(?:sha1|sha256|sha512|md5)|aes(?:en|de)code(?:128)?)\s*\(/gi;

/** Keys that are written into a call of `zoho.encryption`. */
function* findEncryptionKeys(text: string): Generator<SecretCandidate> {
  for (const call of text.matchAll(ENCRYPTION_CALL)) {
    const args = topLevelArgs(text, call.index + call[0].length);
    for (const { start, end } of args.slice(0, call[1] === undefined ? 1 : 2)) {
      const arg = text.slice(start, end);
      const literal = QUOTED.exec(arg);
      const value = literal?.[1] ?? literal?.[2] ?? "";
      if (value === "" || value.length > MAX_LITERAL) continue;
      if (isTemplateValue(value) || ENCODING_WORD.test(value)) continue;
      const from = start + arg.search(/["']/) + 1;
      const to = from + value.length;
      yield { kind: "secretish_assignment", start: from, end: to, confidence: "high" };
    }
  }
}

const BASE64_CALL = /\b(?:base64_?Encode|encodeBase64|b64encode|btoa)\s*\(/gi;
const PAIR = /^[\w.@+~!$*-]*:([^\s"'{}<>\\]{4,256})$/;

/** `user:password` pairs that are put together within a call that encodes them. */
function* findEncodedPairs(text: string): Generator<SecretCandidate> {
  for (const call of text.matchAll(BASE64_CALL)) {
    const [arg] = topLevelArgs(text, call.index + call[0].length);
    const expression = arg ? text.slice(arg.start, arg.end) : "";
    if (!arg || !expression.includes("+")) continue;
    const found: SecretCandidate[] = [];
    let afterColon = false;
    forEachStringLiteral(expression, (start, end) => {
      const literal = expression.slice(start + 1, end - 1);
      const password = afterColon ? literal : (PAIR.exec(literal)?.[1] ?? "");
      if (password.length >= 4 && !isTemplateValue(password) && !password.startsWith("//")) {
        const to = arg.start + end - 1;
        const from = to - password.length;
        found.push({ kind: "basic_auth", start: from, end: to, confidence: "high" });
      }
      afterColon ||= literal.endsWith(":");
    });
    yield* found;
  }
}

const QUOTED_BASE64 = /(["'])([A-Za-z0-9+/_-]{8,1024}={0,2})\\?\1/g;

function* findBase64Credentials(text: string): Generator<SecretCandidate> {
  for (const { index, 2: token = "" } of text.matchAll(QUOTED_BASE64)) {
    if (!decodesToCredential(token, true)) continue;
    const start = index + 1;
    yield { kind: "basic_auth", start, end: start + token.length, confidence: "high" };
  }
}

function findConcatenatedPasswords(text: string): SecretCandidate[] {
  const found: SecretCandidate[] = [];
  urlUserinfoInConcatenations(text, (start, end) => {
    found.push({ kind: "basic_auth", start, end, confidence: "high" });
  });
  return found;
}

const SECRET_NAME = "(?:key|token|secret|password|passwd|pwd|passphrase)";
/** Begins at the name's last word and looks back for the others, as few words are such a name. */
const UNQUOTED_ASSIGNMENT = new RegExp(
  SECRET_NAME +
    String.raw`(?<=(?<![\w.])(?:api|access|auth|secret|client|private|signing|webhook|app|dev|bot|bearer|refresh)?[ _-]?${SECRET_NAME})` +
    String.raw`(?:[ \t]+is[ \t]+|[ \t]*[:=][ \t]*)([\w+/=~.-]{16,512})(?=$|[\s,;)\]}"'\x60])`,
  "gim",
);

/** `api key: …` in notes and configuration files. */
function* findUnquotedAssignments(text: string): Generator<SecretCandidate> {
  for (const { index, 0: match, 1: value = "" } of text.matchAll(UNQUOTED_ASSIGNMENT)) {
    if (!credentialLike(value, 16) || shannonEntropy(value) < 3.5) continue;
    const end = index + match.length;
    const start = end - value.length;
    yield { kind: "secretish_assignment", start, end, confidence: "medium" };
  }
}

const QUOTED_TOKEN = /(["'])([\w+/=.~-]{24,4096})\1/g;

function* findRandomLiterals(text: string): Generator<SecretCandidate> {
  for (const { index, 2: token = "" } of text.matchAll(QUOTED_TOKEN)) {
    if (!strongRandomToken(token)) continue;
    const start = index + 1;
    yield { kind: "high_entropy", start, end: start + token.length, confidence: "medium" };
  }
}

const URL_ANY = /https?:\/\/[^\s"'<>\\]{10,4096}/g;
const URL_SEGMENT = /(?<=[/?#&=])[\w+.~-]{24,512}(?=$|[/?#&=;,])/g;
const HEX_DIGITS = /^(?=.*\d)(?=.*[a-f])[0-9a-f]{32,128}$/i;

/** Random-looking parts of addresses, such as the key in the path of a webhook. */
function* findRandomUrlSegments(text: string): Generator<SecretCandidate> {
  for (const { index, 0: url } of text.matchAll(URL_ANY)) {
    const query = url.indexOf("?");
    for (const { index: at, 0: segment } of url.matchAll(URL_SEGMENT)) {
      const isInPath = query < 0 || at < query;
      const isHexSecret = isInPath && isHex(segment) && shannonEntropy(segment) >= 3;
      if (!isHexSecret && !strongRandomToken(segment)) continue;
      const start = index + at;
      yield { kind: "high_entropy", start, end: start + segment.length, confidence: "medium" };
    }
  }
}

/** 32 to 128 hexadecimal digits of one case, letters and digits both. */
function isHex(segment: string): boolean {
  const isOneCase = segment === segment.toLowerCase() || segment === segment.toUpperCase();
  return isOneCase && HEX_DIGITS.test(segment);
}

/** Prefixes that tell whose key it is; more exact ones stand first. */
const KNOWN_PREFIX =
  /^(?:xox[abeprs]-|xapp-|sk-ant-|sk-proj-|sk-or-v1-|sk-|[sr]k_(?:live|test)_|whsec_|AIza|gh[pousr]_|github_pat_|A[KS]IA|SG\.|glpat-|npm_|shp[a-z]{2}_|eyJ|1000\.)/;

/** Enough of a credential to recognise it, too little to use it. */
export function maskPreview(v: string): string {
  const prefix = KNOWN_PREFIX.exec(v)?.[0];
  if (prefix !== undefined && v.length >= prefix.length + 6) return `${prefix}…${v.slice(-3)}`;
  if (v.length >= 16) return `${v.slice(0, 4)}…${v.slice(-3)}`;
  if (v.length >= 8) return `${v.slice(0, 2)}…${v.slice(-1)}`;
  return `${v.slice(0, 1)}…`;
}
