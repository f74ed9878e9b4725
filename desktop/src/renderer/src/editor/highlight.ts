/**
 * Colours Deluge line by line with the same scanner and word classifier that the linter and the index
 * use. Each line begins in the state in which the line before it ended, so that typing colours
 * only what it changes.
 */
import { HighlightStyle, StreamLanguage, syntaxHighlighting } from "@codemirror/language";
import type { Extension } from "@codemirror/state";
import { Tag } from "@lezer/highlight";
import { classifyWord } from "@torvel/creator-core/deluge/classifier";
import { scanDelugeToken, type ScanMode } from "@torvel/creator-core/deluge/tokenizer";
import { isIdentStart } from "@torvel/creator-core/deluge/vocabulary/characters";
import { BUILTIN_FUNCTIONS, BUILTIN_METHODS } from "@torvel/creator-core/deluge/vocabulary/methods";
import { isTypeName } from "@torvel/creator-core/deluge/vocabulary/words";

const TOKEN_CLASSES = [
  "comment",
  "string",
  "date",
  "number",
  "atom",
  "keyword",
  "typeName",
  "builtin",
  "builtinMethod",
  "call",
  "property",
  "form",
  "variable",
  "bracket",
  "separator",
  "punctuation",
  "operator",
  "invalid",
] as const;
export type TokenClass = (typeof TOKEN_CLASSES)[number];

export interface HighlightState {
  mode: ScanMode;
  /** How many brackets are open. */
  depth: number;
  /** The significant tokens before this one, as written. */
  prev: string;
  prev2: string;
  prevClass: TokenClass | null;
  /** The first word of the chain that the place belongs to, such as `thisapp`, in lower case. */
  root: string;
  /** Between `range from` and its `to`. */
  inRange: boolean;
}

export function startHighlighting(): HighlightState {
  return {
    mode: "code",
    depth: 0,
    prev: "",
    prev2: "",
    prevClass: null,
    root: "",
    inRange: false,
  };
}

/** Takes one token from `pos` of a line; changes the state to that after it. */
export function highlightToken(
  line: string,
  pos: number,
  state: HighlightState,
): { end: number; tokenClass: TokenClass | null } {
  const before = state.mode;
  const { type, end, mode } = scanDelugeToken(line, pos, before);
  state.mode = mode;
  if (before !== "code") {
    if (before === "string" && mode === "code") follow(state, '"', "string");
    return { end, tokenClass: before === "blockComment" ? "comment" : "string" };
  }
  const text = line.slice(pos, end);
  const take = (tokenClass: TokenClass, followedAs = text) => {
    follow(state, followedAs, tokenClass);
    return { end, tokenClass };
  };
  switch (type) {
    case "whitespace":
    case "newline":
      return { end, tokenClass: null };
    case "comment":
    case "invalid":
      return { end, tokenClass: type };
    case "string":
      return mode === "code" ? take("string", '"') : { end, tokenClass: "string" };
    case "date":
      return take("date", "'");
    case "number":
      return take("number");
    case "operator":
      state.root = "";
      return take("operator");
    case "punctuation":
      return take(punctuation(text, state));
    default:
      return take(word(line, text, end, state));
  }
}

function follow(state: HighlightState, text: string, tokenClass: TokenClass): void {
  state.prev2 = state.prev;
  state.prev = text;
  state.prevClass = tokenClass;
}

function punctuation(text: string, state: HighlightState): TokenClass {
  if (text === "." || text === ":") return "punctuation";
  state.root = "";
  if (text === ";" || text === ",") return "separator";
  state.depth = "([{".includes(text) ? state.depth + 1 : Math.max(0, state.depth - 1);
  return "bracket";
}

function word(line: string, text: string, end: number, state: HighlightState): TokenClass {
  const { prev, prev2, prevClass, inRange } = state;
  const [next, next2] = nextTokens(line, end);
  const lower = text.toLowerCase();
  const isMember = prev === "." || (prev === ":" && lower === "ui");
  if (!isMember) state.root = lower;
  const { root } = state;

  const type = classifyWord(text, { prev, prev2, next, inRange });
  if (type === "keyword") {
    if (lower === "range") state.inRange = next.toLowerCase() === "from";
    else if (lower === "to") state.inRange = false;
    return lower === "true" || lower === "false" || lower === "null" ? "atom" : "keyword";
  }
  if (type === "type") return "typeName";
  if (type === "builtin") return "builtin";
  if (isMember) return member(lower, root, next);
  if (prevClass === "typeName" && (next === "." || next === "(")) {
    // The name that a function's own signature declares reads like a call of it.
    state.root = "thisapp";
    return "call";
  }
  if (next === "(") return BUILTIN_FUNCTIONS.has(lower) || lower === "if" ? "builtin" : "call";
  if (next === ":" && /^(?:list|map|collection)$/.test(lower) && isTypeName(next2)) {
    return "builtin";
  }
  const before = `${prev2} ${prev}`.toLowerCase();
  if (next === "[" || before === "insert into" || before === "delete from") return "form";
  const isParameterType = (prev === "(" || prev === ",") && startsWord(next) && endsItem(next2);
  return isParameterType ? "typeName" : "variable";
}

function member(lower: string, root: string, next: string): TokenClass {
  if (root === "zoho") return "builtin";
  if (root === "thisapp") return next === "(" || next === "." ? "call" : "property";
  if (next !== "(") return "property";
  return BUILTIN_METHODS.has(lower) ? "builtinMethod" : "call";
}

const startsWord = (text: string) => text !== "" && isIdentStart(text.charCodeAt(0));
const endsItem = (text: string) => text === "," || text === ")";

/** The next two significant tokens of the line; "" where there is none. */
function nextTokens(line: string, from: number): [string, string] {
  const found: string[] = [];
  let pos = from;
  while (found.length < 2 && pos < line.length) {
    const { type, end } = scanDelugeToken(line, pos);
    if (type !== "whitespace" && type !== "comment") found.push(line.slice(pos, end));
    pos = end;
  }
  return [found[0] ?? "", found[1] ?? ""];
}

/** Bare names such as `builtin` would meet the stream parser's own. */
const styleOf = (tokenClass: TokenClass) => `tvx-${tokenClass}`;
const TAGS = Object.fromEntries(TOKEN_CLASSES.map((name) => [styleOf(name), Tag.define(name)]));

const delugeLanguage = StreamLanguage.define<HighlightState>({
  name: "deluge",
  startState: startHighlighting,
  copyState: (state) => ({ ...state }),
  token(stream, state) {
    const { end, tokenClass } = highlightToken(stream.string, stream.pos, state);
    stream.pos = end;
    return tokenClass && styleOf(tokenClass);
  },
  tokenTable: TAGS,
  languageData: { commentTokens: { line: "//", block: { open: "/*", close: "*/" } } },
});

const classes = HighlightStyle.define(
  Object.entries(TAGS).map(([name, tag]) => ({ tag, class: name })),
);

export const delugeHighlighting: Extension = [delugeLanguage, syntaxHighlighting(classes)];
