/**
 * The words and symbols of Deluge. Few are reserved: most act as keywords only beside certain neighbours.
 * Sets hold lower case; look a word up in lower case.
 */

/** The words in lower case. */
export function lower(words: readonly string[]): ReadonlySet<string> {
  return new Set(words.map((word) => word.toLowerCase()));
}

/** Words that no variable should be named after. */
export const DELUGE_KEYWORDS: readonly string[] = [
  "if",
  "else",
  "for",
  "each",
  "in",
  "return",
  "break",
  "continue",
  "try",
  "catch",
  "throw",
  "void",
  "info",
  "insert",
  "into",
  "update",
  "delete",
  "from",
  "sort",
  "by",
  "range",
  "to",
  "invokeurl",
  "sendmail",
  "true",
  "false",
  "null",
  "cancel",
  "submit",
  "alert",
  "openUrl",
];

/** Keywords wherever they stand, except directly after a point. */
export const RESERVED = lower([
  "if",
  "else",
  "for",
  "each",
  "return",
  "break",
  "continue",
  "try",
  "catch",
  "throw",
  "true",
  "false",
  "null",
  "invokeurl",
  "sendmail",
]);

export const DELUGE_TYPES: readonly string[] = [
  "void",
  "string",
  "text",
  "int",
  "bigint",
  "long",
  "float",
  "decimal",
  "number",
  "bool",
  "boolean",
  "date",
  "datetime",
  "time",
  "map",
  "list",
  "collection",
  "file",
  "key-value",
];

export const TYPE_SET = lower(DELUGE_TYPES);

export const DELUGE_BUILTIN_ROOTS: readonly string[] = ["thisapp", "input", "zoho", "info"];

/** Words whose kind depends on their neighbours; any other word is an identifier. */
export const SPECIAL_WORDS: ReadonlySet<string> = new Set([
  ...RESERVED,
  ...TYPE_SET,
  "thisapp",
  "zoho",
  "input",
  "info",
  "in",
  "index",
  "not",
  "sort",
  "by",
  "range",
  "from",
  "to",
  "desc",
  "asc",
  "descending",
  "ascending",
  "into",
  "insert",
  "update",
  "delete",
  "cancel",
  "submit",
  "alert",
  "ui",
]);

/** The tokens after which a statement may begin; the empty text is the start of the script. */
export const STATEMENT_START_PREV: ReadonlySet<string> = new Set(["", ";", "{", "}", ")", "else"]);

/** A line that begins with one of these begins a statement, also after broken code. */
export const STATEMENT_KEYWORDS = lower([
  "if",
  "for",
  "return",
  "break",
  "continue",
  "try",
  "throw",
  "info",
  "insert",
  "update",
  "delete",
  "alert",
  "cancel",
  "else",
  "catch",
]);

/** Statements that act on the form in the browser, such as `hide Name;`. */
export const CLIENT_COMMANDS = lower([
  "hide",
  "show",
  "enable",
  "disable",
  "clear",
  "select",
  "deselect",
  "selectall",
  "deselectall",
  "reload",
  "focus",
  "setvisible",
]);

/** Words that open a block of `key: value` parameters. */
export const TASK_BLOCKS = lower([
  "invokeurl",
  "sendmail",
  "sendsms",
  "pushnotification",
  "invokeapi",
  "postmessage",
  "sendpush",
]);

export const PUNCT: readonly string[] = ["(", ")", "[", "]", "{", "}", ";", ",", ".", ":"];

/** The bracket that closes each opening one. */
export const CLOSER: Readonly<Record<string, string>> = { "(": ")", "[": "]", "{": "}" };

export const OPS2: readonly string[] = [
  "==",
  "!=",
  "<=",
  ">=",
  "&&",
  "||",
  "+=",
  "-=",
  "*=",
  "/=",
  "%=",
  "++",
  "--",
];

export const OPS1: readonly string[] = "=<>+-*/%!?&|^~@#$".split("");

export const ASSIGN_OPS: ReadonlySet<string> = new Set(["=", "+=", "-=", "*=", "/=", "%="]);

export const COMPARE_OPS: ReadonlySet<string> = new Set(["==", "!=", "<", ">", "<=", ">="]);

export function isTypeName(word: string): boolean {
  return TYPE_SET.has(word.toLowerCase());
}
