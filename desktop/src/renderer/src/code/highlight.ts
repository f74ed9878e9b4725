/**
 * Colours a piece of Deluge where there is no editor, such as in a message or a preview. Pieces are
 * often cut off, so an unclosed string ends with its line and can't colour the rest.
 */
import {
  BUILTIN_METHODS,
  builtinMethodSpelling,
} from "@torvel/creator-core/deluge/vocabulary/methods";
import {
  DELUGE_BUILTIN_ROOTS,
  DELUGE_KEYWORDS,
  lower,
  TYPE_SET,
} from "@torvel/creator-core/deluge/vocabulary/words";

export type PreviewTokenType =
  | "comment"
  | "string"
  | "date"
  | "number"
  | "keyword"
  | "type"
  | "builtin"
  | "identifier"
  | "whitespace"
  | "operator"
  | "punctuation"
  | "invalid";

export interface PreviewToken {
  type: PreviewTokenType;
  value: string;
}

export type HighlightClass = Exclude<PreviewTokenType, "whitespace"> | "plain" | "call" | "form";

export interface HighlightRun {
  text: string;
  cls: HighlightClass;
}

const PREVIEW_NUMBER_WORDS: ReadonlySet<string> = new Set(["true", "false", "null"]);
const PREVIEW_KEYWORDS = lower(DELUGE_KEYWORDS.filter((word) => word !== "info"));
const PREVIEW_TYPES = TYPE_SET;
const PREVIEW_BUILTINS: ReadonlySet<string> = new Set([
  ...DELUGE_BUILTIN_ROOTS,
  "ifnull",
  "isnull",
]);
/** In the spelling of Creator's documentation. */
const PREVIEW_METHODS: ReadonlySet<string | null> = new Set(
  Array.from(BUILTIN_METHODS, builtinMethodSpelling),
);

/** The first alternative that matches counts; together they take every character. */
const TOKEN =
  /(?<comment>\/\/[^\n]*|\/\*[\s\S]*?(?:\*\/|$))|(?<string>"(?:[^"\\\n]|\\.)*"?)|(?<date>'(?:[^'\\\n]|\\.)*'?)|(?<number>\b\d+(?:\.\d+)?\b)|(?<word>[A-Za-z_]\w*)|(?<whitespace>\s+)|(?<operator>[=!<>]=|&&|\|\||[-+*/%=<>!])|(?<punctuation>[()[\]{};,.:])|(?<invalid>[\s\S])/g;

/** Joined, the tokens give back the text. */
export function tokenizeForPreview(text: string): PreviewToken[] {
  return Array.from(text.matchAll(TOKEN), ({ 0: value, groups = {} }) => {
    const group = Object.keys(groups).find((name) => groups[name] !== undefined);
    return { type: group === "word" ? wordType(value) : (group as PreviewTokenType), value };
  });
}

function wordType(word: string): PreviewTokenType {
  const key = word.toLowerCase();
  if (PREVIEW_NUMBER_WORDS.has(key)) return "number";
  if (PREVIEW_KEYWORDS.has(key)) return "keyword";
  if (PREVIEW_TYPES.has(key)) return "type";
  return PREVIEW_BUILTINS.has(word) || PREVIEW_BUILTINS.has(key) ? "builtin" : "identifier";
}

/** One run for each token. Runs of the class `plain` need no element of their own. */
export function highlightCode(text: string): HighlightRun[] {
  const tokens = tokenizeForPreview(text);
  let prev = "";
  let prev2 = "";
  return tokens.map(({ type, value }, index) => {
    if (type === "whitespace") return { text: value, cls: "plain" };
    const next = type === "identifier" ? nextValue(tokens, index + 1) : "";
    const cls = type === "identifier" ? nameClass(value, prev, prev2, next) : type;
    prev2 = prev;
    prev = value;
    return { text: value, cls };
  });
}

function nextValue(tokens: readonly PreviewToken[], from: number): string {
  const next = tokens[tokens[from]?.type === "whitespace" ? from + 1 : from];
  return next?.value ?? "";
}

function nameClass(name: string, prev: string, prev2: string, next: string): HighlightClass {
  if (next === "(") return prev === "." && PREVIEW_METHODS.has(name) ? "builtin" : "call";
  const isInserted = prev.toLowerCase() === "into" && prev2.toLowerCase() === "insert";
  if (isInserted || (next === "[" && /^[A-Z]/.test(name))) return "form";
  return PREVIEW_BUILTINS.has(name) ? "builtin" : "identifier";
}
