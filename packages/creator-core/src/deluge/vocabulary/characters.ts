/**
 * The characters of Deluge, as UTF-16 code units. Nothing outside ASCII is a letter or a digit;
 * line feed and carriage return are never spaces.
 */
import { OPS1, OPS2, PUNCT } from "./words.ts";

const START = 1;
const DIGIT = 2;
const SPACE = 4;
const PUNCTUATION = 8;
const OPERATOR = 16;

/** The classes of each ASCII character, so that a test is one look-up. */
const CLASSES = new Uint8Array(128);
for (let code = 0; code < 128; code++) {
  const char = String.fromCharCode(code);
  if (/[A-Za-z_]/.test(char)) CLASSES[code] = START;
  else if (/[0-9]/.test(char)) CLASSES[code] = DIGIT;
  else if (" \t\v\f".includes(char)) CLASSES[code] = SPACE;
  else if (PUNCT.includes(char)) CLASSES[code] = PUNCTUATION;
  else if (OPS1.includes(char)) CLASSES[code] = OPERATOR;
}

const OPERATOR_PAIRS = new Uint8Array(128 * 128);
for (const pair of OPS2) OPERATOR_PAIRS[pair.charCodeAt(0) * 128 + pair.charCodeAt(1)] = 1;

function hasClass(code: number, wanted: number): boolean {
  return code < 128 && ((CLASSES[code] ?? 0) & wanted) !== 0;
}

export function isIdentStart(code: number): boolean {
  return hasClass(code, START);
}

export function isIdentPart(code: number): boolean {
  return hasClass(code, START | DIGIT);
}

export function isDigit(code: number): boolean {
  return hasClass(code, DIGIT);
}

export function isSpace(code: number): boolean {
  if (code < 128) return hasClass(code, SPACE);
  return (
    code === 0xa0 ||
    code === 0xfeff ||
    (code >= 0x2000 && code <= 0x200b) ||
    code === 0x202f ||
    code === 0x205f ||
    code === 0x3000
  );
}

export function isPunctuation(code: number): boolean {
  return hasClass(code, PUNCTUATION);
}

export function isOperator(code: number): boolean {
  return hasClass(code, OPERATOR);
}

export function isOperatorPair(first: number, second: number): boolean {
  return first < 128 && second < 128 && OPERATOR_PAIRS[first * 128 + second] === 1;
}
