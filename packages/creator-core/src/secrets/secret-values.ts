/** Tells credentials from other values by their shape alone. */
import { PLACEHOLDER } from "./placeholder-form.ts";

const MAX_TOKEN = 4096;

/** Names such as `customer_name` or `Orders.Amount2`. */
export const IDENTIFIER_LIKE = /^[A-Za-z]+(?:[_.-][A-Za-z]+)*(?:[_.-]?\d{1,4})?$/;

const DUMMY_WORD =
  /^(?:null|true|false|undefined|none|n\/a|na|test|demo|sample|example|changeme|password|secret|token|api_?key)$/i;
const DUMMY_SHAPE = /^(?:your[_ -][^]*|<[^]*>|\*+|x+|\.+|-+|\s*)$/i;
/** Text that asks for a password, such as "Enter your password". */
const PROMPT =
  /^(?:enter|please|type|confirm|re-?enter|choose|set|reset|forgot|change|new|old|current|invalid|wrong|incorrect|the|an?|your)\s[^]*(?:password|passcode|pin|secret)(?!\w)/i;
const TEMPLATE_MARK = /\$\{|\{\{|<%/;

const DATE_START = /^(?:\d{4}-\d{2}-\d{2}|\d{1,2}[-/]\d{1,2}[-/]\d{2,4})/;
const DOTTED_NAME = /^[A-Za-z_]\w*(?:\.[A-Za-z_]\w*)+$/;
const WORD_RUN = /[A-Z]?[a-z]{3,}/g;
const SECRET_PARAMETER = /[?&](?:key|token|secret|sig|signature|password|api_?key)=/i;

/** A template, a prompt or a dummy value rather than a real credential. */
export function isTemplateValue(v: string): boolean {
  return (
    DUMMY_WORD.test(v) ||
    DUMMY_SHAPE.test(v) ||
    TEMPLATE_MARK.test(v) ||
    PLACEHOLDER.test(v) ||
    PROMPT.test(v)
  );
}

/** Bits per character. */
export function shannonEntropy(s: string): number {
  const counts = new Map<string, number>();
  let length = 0;
  for (const char of s) {
    counts.set(char, (counts.get(char) ?? 0) + 1);
    length += 1;
  }
  let bits = 0;
  for (const count of counts.values()) bits -= (count / length) * Math.log2(count / length);
  return bits;
}

export function credentialLike(v: string, minLength = 12): boolean {
  if (v.length < minLength || /\s/.test(v) || !/\d/.test(v) || !/[A-Za-z]/.test(v)) return false;
  if (IDENTIFIER_LIKE.test(v) || DATE_START.test(v) || PLACEHOLDER.test(v)) return false;
  if (v.includes("@") || v.includes("://") || v.startsWith("/")) return false;
  if (shannonEntropy(v) < 3) return false;
  const mixesCase = /[a-z]/.test(v) && /[A-Z]/.test(v);
  return mixesCase || v.length >= 20 || /^[0-9a-f-]{16,}$/i.test(v);
}

export function strongRandomToken(v: string): boolean {
  if (v.length < 24 || v.length > MAX_TOKEN || !/^[\w+/=.~-]+$/.test(v)) return false;
  if (!/[a-z]/.test(v) || !/[A-Z]/.test(v) || !/\d/.test(v)) return false;
  if (IDENTIFIER_LIKE.test(v) || PLACEHOLDER.test(v)) return false;
  if (DOTTED_NAME.test(v) && !/\d{3}/.test(v)) return false;
  const inWords = (v.match(WORD_RUN) ?? []).reduce((length, word) => length + word.length, 0);
  return inWords < 0.6 * v.length && shannonEntropy(v) >= 4;
}

/** Whether the value of a key that is named like a secret is plainly something else. */
export function looksLikeNonSecretValue(v: string): boolean {
  if (isTemplateValue(v) || /^(?:#[0-9a-f]{3,8}|\d+)$/i.test(v)) return true;
  if (/^https?:\/\//i.test(v)) {
    return !/^https?:\/\/[^/\s:@]*:[^/\s@]+@/i.test(v) && !SECRET_PARAMETER.test(v);
  }
  return /\s/.test(v.trim()) && !/^\s*(?:Bearer|Basic|Zoho-oauthtoken)\s/i.test(v);
}

/** The password of an address is filled in later. */
export function templatedUserinfo(v: string): boolean {
  // A percent sign before two hexadecimal digits is an encoded character of a real password.
  return /^(?:\$\{|\{\{|%(?![0-9a-f]{2})|%[A-Za-z_]\w*%$)/i.test(v);
}

const BASE64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/** The printable text that a base64 token stands for, null when it stands for none. */
export function decodeBase64Ascii(token: string): string | null {
  const padding = /=*$/.exec(token.slice(-3))?.[0].length ?? 0;
  if (padding > 2 || (padding > 0 && token.length % 4 !== 0)) return null;
  let digits = token.slice(0, token.length - padding);
  if (/[-_]/.test(digits)) {
    if (/[+/]/.test(digits)) return null;
    digits = digits.replaceAll("-", "+").replaceAll("_", "/");
  }
  if (digits.length % 4 === 1 || digits.length < 2) return null;

  let text = "";
  let bits = 0;
  let held = 0;
  for (const digit of digits) {
    const value = BASE64.indexOf(digit);
    if (value < 0) return null;
    held = (held << 6) | value;
    bits += 6;
    if (bits < 8) continue;
    bits -= 8;
    const byte = held >> bits;
    if (byte < 32 || byte > 126) return null;
    text += String.fromCharCode(byte);
    held &= (1 << bits) - 1;
  }
  return held === 0 ? text : null;
}

/** Whether a base64 token stands for `user:password`. The strict test also refuses unlikely pairs. */
export function decodesToCredential(token: string, strict: boolean): boolean {
  const pair = decodeBase64Ascii(token);
  const colon = pair?.indexOf(":") ?? -1;
  if (pair === null || colon < 0) return false;
  const user = pair.slice(0, colon);
  const password = pair.slice(colon + 1);
  if (password.startsWith("//")) return false;
  if (!strict) return user.trim().length + password.trim().length >= 2;

  const isTime = /^\d+$/.test(user) && /^[\d:.]+Z?$/.test(password);
  const isDate = /^\d{4}-\d{2}-\d{2}[T ]\d{2}$/.test(user);
  return (
    /^[\w.@+~!$*-]{1,128}$/.test(user) &&
    /^[^"{}<>]{4,256}$/.test(password) &&
    password === password.trim() &&
    !isTemplateValue(password) &&
    !isTime &&
    !isDate &&
    (/[A-Za-z]/.test(password) || password.length >= 6)
  );
}
