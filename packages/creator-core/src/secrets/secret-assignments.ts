/** Finds quoted values that are given to a key named like a credential. */
import { PLACEHOLDER } from "./placeholder-form.ts";
import type { SecretCandidate } from "./secret-finding.ts";
import {
  credentialLike,
  isTemplateValue,
  looksLikeNonSecretValue,
  shannonEntropy,
} from "./secret-values.ts";

const MAX_VALUE = 4000;
const DOUBLE = String.raw`"([^"\\\n]*(?:\\[^\n][^"\\\n]*)*)"`;
const SINGLE = String.raw`'([^'\\\n]*(?:\\[^\n][^'\\\n]*)*)'`;
const QUOTED_KEY = String.raw`"([A-Za-z_][\w\s.-]{0,40})"`;
/** Bounded, because a key may hold hyphens and so begin at each of them. */
const PLAIN_KEY = String.raw`([A-Za-z_][\w-]{0,80})`;

/** Begins at the sign and looks back for the key: few words of a text have a sign behind them. */
function keyAndSign(key: string, sign: string): string {
  return String.raw`${sign}(?<=${key}[ \t]*${sign})[ \t]*`;
}

const ASSIGNMENTS: readonly RegExp[] = [
  // put("key", "value")
  String.raw`\(\s*${QUOTED_KEY}\s*,\s*${DOUBLE}`,
  // {"key": "value"}
  String.raw`${QUOTED_KEY}\s*:\s*${DOUBLE}`,
  // key = "value", and the two-word keys of exports
  keyAndSign(String.raw`(?<![\w."])([A-Za-z_]\w*(?:[ \t]+[A-Za-z_]\w*)?)`, "=") + DOUBLE,
  // key: "value"
  keyAndSign(String.raw`(?<![\w."'])${PLAIN_KEY}`, ":") + DOUBLE,
  keyAndSign(String.raw`(?<![\w."'])${PLAIN_KEY}`, "[:=]") + SINGLE,
].map((pattern) => new RegExp(pattern, "g"));

const PASSWORD_KEY =
  /^(?:pass|password|passwd|pwd|user_?pass|user_?password|passphrase|pass_?code)$/;
const SECRETISH_KEY =
  /api_?key|secret|token|password|passwd|private_?key|signature|dev_?key|app_?key|access_?key|credential|bearer|signing_?key|auth(?:orization)?$/;
const NOT_SECRET_KEY =
  /(?:id|url|uri|name|type|label|count|length|field|header|endpoint|prefix|status|time|date|scope|format|flag|enabled)$|expir|(?:^|_)(?:is|has)_|^connection$/;
const LOOSE_KEY =
  /^(?:key|hmac|salt|creds?|passphrase|pass_?code|auth_?(?:string|str|header|info|code|value|data|pair|basic)|basic_?auth|hmac_?\w+|enc(?:ryption)?_?key\w*)$|_(?:key|hmac|salt|creds?|passphrase)$/;
const LOOSE_KEY_CAMEL = /[a-z0-9](?:Key|Hmac|Salt|Creds?|Passphrase|Auth)$/;
const NOT_LOOSE_KEY =
  /(?:^|_)(?:sort|primary|foreign|group|map|lookup|cache|partition|idempotency|unique|row|column|search|order|dedupe?|composite|natural|parent|child|index|hash_?map|object|json|config|setting|lang|locale|translation|i18n|display|label)_?key$|^(?:monkey|turkey|hockey|jockey|whiskey|donkey)$/;
const AUTHORIZATION_SCHEME = /^(?:Bearer|Basic|Zoho-oauthtoken)\s/i;

export function* findAssignments(text: string): Generator<SecretCandidate> {
  for (const pattern of ASSIGNMENTS) {
    for (const { index, 0: match, 1: key = "", 2: value = "" } of text.matchAll(pattern)) {
      if (value === "" || value.length > MAX_VALUE) continue;
      const found = judgeAssignment(key, value);
      if (!found) continue;
      const end = index + match.length - 1;
      yield { ...found, start: end - value.length, end };
    }
  }
}

/** What a value is, given its key; null when it is no credential. */
export function judgeAssignment(
  key: string,
  value: string,
): Pick<SecretCandidate, "kind" | "confidence"> | null {
  const name = key
    .trim()
    .replace(/[\s-]+/g, "_")
    .toLowerCase();
  const isPassword = PASSWORD_KEY.test(name);
  const namesSecret = !NOT_SECRET_KEY.test(name);
  const isStrict = namesSecret && SECRETISH_KEY.test(name);
  const isLoose =
    !isStrict &&
    namesSecret &&
    (LOOSE_KEY.test(name) || LOOSE_KEY_CAMEL.test(key.trim())) &&
    !NOT_LOOSE_KEY.test(name);
  if (!isPassword && !isStrict && !isLoose) return null;
  if (name === "connection" || PLACEHOLDER.test(key)) return null;
  if (name === "authorization" && AUTHORIZATION_SCHEME.test(value)) return null;

  if (isPassword) {
    const isReal = value.length >= 4 && !isTemplateValue(value);
    return isReal ? { kind: "password_assignment", confidence: "high" } : null;
  }
  if (looksLikeNonSecretValue(value)) return null;
  const entropy = shannonEntropy(value);
  const isRandom = value.length >= 20 && entropy >= 3.5;
  if (isLoose) {
    if (!credentialLike(value)) return null;
    return isRandom
      ? { kind: "high_entropy", confidence: "high" }
      : { kind: "secretish_assignment", confidence: "medium" };
  }
  if (value.length < 8 || (value.length < 24 && /^[a-z][a-z_]*$/.test(value))) return null;
  const confidence = isRandom ? "high" : entropy >= 3 ? "medium" : "low";
  if (name === "client_secret") {
    return { kind: "connector_secret", confidence: confidence === "low" ? "medium" : "high" };
  }
  return { kind: isRandom ? "high_entropy" : "secretish_assignment", confidence };
}
