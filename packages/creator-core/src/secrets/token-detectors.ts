/**
 * Credentials whose own text gives them away: the published token formats of known services, and
 * authorisation values.
 *
 * A pattern must take time in proportion to the text, whatever the text is: the log scrubber runs them
 * all on the main thread. So none may run far ahead from many starts. Patterns that would are cut in
 * two: a cheap start, and the rest from there.
 */
import type { SecretCandidate, SecretConfidence, SecretKind } from "./secret-finding.ts";
import {
  credentialLike,
  decodesToCredential,
  isTemplateValue,
  templatedUserinfo,
} from "./secret-values.ts";

/** Where a match stands in the scanned text. */
interface Place {
  text: string;
  start: number;
  end: number;
}

interface TokenDetector {
  kind: SecretKind;
  /** Its first group is what is found; without a group the whole match is. */
  pattern: RegExp;
  confidence?: SecretConfidence;
  accepts?: (found: string, match: Place) => boolean;
}

const B64URL = "[A-Za-z0-9_-]";

const TOKEN_DETECTORS: readonly TokenDetector[] = [
  { kind: "zoho_oauth_token", pattern: /\b1000\.[0-9a-f]{32}\.[0-9a-f]{32}\b/g },
  { kind: "slack_token", pattern: /\bxox[abeprs]-[A-Za-z0-9-]{10,}/g },
  { kind: "slack_token", pattern: /\bxapp-\d-[A-Za-z0-9-]{20,}/g },
  {
    kind: "provider_api_key",
    pattern: new RegExp(
      [
        // Anthropic
        `\\bsk-ant-${B64URL}{20,}`,
        // OpenAI and OpenRouter
        `\\bsk-(?:proj-|or-v1-|or-)?${B64URL}{20,}`,
        // Stripe
        "\\b[sr]k_(?:live|test)_\\w{8,}",
        "\\bwhsec_[A-Za-z0-9]{16,}",
        // Google
        `\\bAIza${B64URL}{35}\\b`,
        // GitHub
        "\\bgh[pousr]_[A-Za-z0-9]{36,}\\b",
        "\\bgithub_pat_\\w{22,}",
        // AWS
        "\\bA[KS]IA[A-Z0-9]{16}\\b",
        // SendGrid
        `\\bSG\\.${B64URL}{16,}\\.${B64URL}{16,}`,
        // GitLab
        `\\bglpat-${B64URL}{20,}`,
        // npm
        "\\bnpm_[A-Za-z0-9]{36}\\b",
        // Shopify
        "\\bshp(?:at|ca|pa|ss)_[0-9a-fA-F]{32}\\b",
        // Mailgun
        "\\bkey-[0-9a-f]{32}\\b",
        // Twilio
        "\\bSK[0-9a-f]{32}\\b",
      ].join("|"),
      "g",
    ),
  },
  {
    kind: "webhook_url",
    pattern: new RegExp(
      `https://(?:${[
        "hooks\\.slack\\.com/(?:services|workflows|triggers)/[A-Za-z0-9/_-]{10,}",
        `(?:discord|discordapp)\\.com/api/webhooks/\\d+/${B64URL}{20,}`,
        "hooks\\.zapier\\.com/hooks/catch/\\d+/[A-Za-z0-9]+/?",
        "[a-z0-9-]{1,63}\\.webhook\\.office\\.com/[^<>\"'\\s]{20,}",
        "outlook\\.office\\.com/webhook/[^<>\"'\\s]{20,}",
      ].join("|")})`,
      "g",
    ),
  },
  {
    kind: "basic_auth",
    pattern: /\bbasic[ \t]+([A-Za-z0-9+/_-]{4,}={0,2})(?![A-Za-z0-9+/_=-])/gi,
    accepts: isBasicToken,
  },
  { kind: "bearer_literal", pattern: /["']Bearer\s+([\w.~+/=-]{16,})["']/g },
  { kind: "zoho_oauth_token", pattern: /["']Zoho-oauthtoken\s+([\w.-]{16,})["']/g },
  {
    kind: "basic_auth",
    pattern: /["']basic\s+["']\s*\+\s*["']([^"'\\\n]{4,})["']/gi,
    accepts: (token) =>
      !isTemplateValue(token) && (token.length >= 6 || decodesToCredential(token, false)),
  },
  {
    kind: "bearer_literal",
    pattern: /["'](?:Bearer|Zoho-oauthtoken)\s+["']\s*\+\s*["']([^"'\\\n]{12,})["']/g,
  },
  { kind: "bearer_literal", pattern: /\bToken\s+token=["']?([\w.~+/=-]{16,})/g },
  {
    kind: "basic_auth",
    pattern:
      /\b(?:base64_?Encode|encodeBase64|b64encode|btoa)\s*\(\s*["']([^"'\\\n:]{2,}:[^"'\\\n]{4,})["']/gi,
    accepts: (pair) => !/^(?:\$\{|\{\{|%|https?:)/i.test(pair),
  },
  {
    // Telegram's bot tokens, which also stand in the paths of its addresses.
    kind: "provider_api_key",
    pattern: /(?<=^|[^\w:]|bot)\d{6,12}:[\w-]{35}(?![\w-])/g,
    accepts: (token) => /:.*[A-Za-z]/.test(token),
  },
  {
    // The key that an export of Creator holds for its reports.
    kind: "connector_secret",
    pattern: /reports configuration\s*\{[^}]{0,4000}?\bKey\s*=\s*"([^"\n]{8,})"/g,
  },
  {
    kind: "url_query_secret",
    confidence: "medium",
    pattern:
      /[?&](?:api_?key|access_?token|auth_?token|token|secret|client_secret|sig|signature|password|passwd|key)=([^&#<>\\"'\s]{6,})/gi,
    accepts: (value) =>
      !/^(?:\$\{|\{\{|%)/.test(value) &&
      !/^(?:null|true|false)$/i.test(value) &&
      !/^[a-z]+$/.test(value),
  },
  {
    kind: "url_query_secret",
    confidence: "medium",
    pattern:
      /[?&][\w.-]*(?:key|token|secret|auth|sig|signature|password|passwd|pwd)=([^&#<>\\"'\s]{12,512})/gi,
    accepts: (value) => credentialLike(value),
  },
];

/** `Basic` is also a word of plain text, so what follows it must look like a token. */
function isBasicToken(token: string, { text, start, end }: Place): boolean {
  if (decodesToCredential(token, false) || credentialLike(token)) return true;
  const before = text.charAt(start - 1);
  const after = text.charAt(end);
  const standsAlone = (before === '"' || before === "'") && (after === before || after === "\\");
  const isWord = /^(?:[A-Z]?[a-z]+|[A-Z]+)$/.test(token);
  return standsAlone && token.length >= 12 && !isWord && /^[A-Za-z0-9+/]+={0,2}$/.test(token);
}

export function* findTokens(text: string): Generator<SecretCandidate> {
  yield* findPrivateKeys(text);
  yield* findJsonWebTokens(text);
  yield* findUrlPasswords(text);
  for (const { kind, pattern, confidence = "high", accepts } of TOKEN_DETECTORS) {
    // Most texts hold none of these, and matchAll copies its pattern each time.
    if (text.search(pattern) < 0) continue;
    for (const match of text.matchAll(pattern)) {
      const found = match[1] ?? match[0];
      const end = match.index + match[0].length;
      if (accepts && !accepts(found, { text, start: match.index, end })) continue;
      // A group is the last thing in its match but for a closing quote.
      const start = match.index + match[0].lastIndexOf(found);
      yield { kind, start, end: start + found.length, confidence };
    }
  }
}

const KEY_BEGIN = /-----BEGIN (?:[A-Z]+ ){0,8}PRIVATE KEY-----/g;
const KEY_END = /-----END (?:[A-Z]+ ){0,8}PRIVATE KEY-----/g;

function* findPrivateKeys(text: string): Generator<SecretCandidate> {
  KEY_BEGIN.lastIndex = 0;
  for (let begin = KEY_BEGIN.exec(text); begin; begin = KEY_BEGIN.exec(text)) {
    KEY_END.lastIndex = KEY_BEGIN.lastIndex;
    if (!KEY_END.exec(text)) return;
    const end = KEY_END.lastIndex;
    KEY_BEGIN.lastIndex = end;
    yield { kind: "private_key", start: begin.index, end, confidence: "high" };
  }
}

const JWT_START = /\beyJ/g;
const JWT = /eyJ[\w-]{10,}\.[\w-]{10,}\.[\w-]{8,}/y;
const JWT_PART = /[\w-]+/y;

function* findJsonWebTokens(text: string): Generator<SecretCandidate> {
  JWT_START.lastIndex = 0;
  for (let start = JWT_START.exec(text); start; start = JWT_START.exec(text)) {
    JWT.lastIndex = start.index;
    if (JWT.test(text)) {
      JWT_START.lastIndex = JWT.lastIndex;
      yield { kind: "jwt", start: start.index, end: JWT.lastIndex, confidence: "high" };
    } else {
      // Another start within this part would fail for the same reason.
      JWT_PART.lastIndex = start.index;
      JWT_PART.test(text);
      JWT_START.lastIndex = JWT_PART.lastIndex;
    }
  }
}

const MAX_SCHEME = 64;
const SCHEME_BEFORE = /(?:^|\W)[a-z][a-z0-9+.-]*$/i;
const USERINFO = /:\/\/[^/:@<>"'\s]+:([^/@<>"'\s]{3,})@[^<>"'\s]/y;

/** Passwords such as that of `ftp://user:password@host`. */
function* findUrlPasswords(text: string): Generator<SecretCandidate> {
  for (let at = text.indexOf("://"); at >= 0; at = text.indexOf("://", at + 3)) {
    USERINFO.lastIndex = at;
    const password = USERINFO.exec(text)?.[1];
    if (password === undefined || templatedUserinfo(password)) continue;
    if (!SCHEME_BEFORE.test(text.slice(Math.max(0, at - MAX_SCHEME), at))) continue;
    // The match ends with the @ and one character of the host.
    const end = USERINFO.lastIndex - 2;
    yield { kind: "basic_auth", start: end - password.length, end, confidence: "high" };
  }
}
