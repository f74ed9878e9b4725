/** Reads the signature that the first line of a function holds. */
import type { DsFunctionParam } from "../model/app-model.ts";
import { isPrimitiveType } from "./vocabulary/fields-and-types.ts";

export interface Signature {
  returnType: string;
  /** With its namespace, as in `Orders.submit`. */
  qname: string;
  namespace: string | null;
  name: string;
  params: DsFunctionParam[];
}

const IDENTIFIER = /^[A-Za-z_]\w*$/;
const HEAD = /^(\S+)[ \t]+([A-Za-z_]\w*(?:\.[A-Za-z_]\w*)*)[ \t]*\(/;

/** First words of lines that look like a signature but are statements. */
const NOT_A_TYPE: ReadonlySet<string> = new Set([
  "if",
  "for",
  "while",
  "return",
  "else",
  "catch",
  "try",
  "switch",
  "info",
  "throw",
]);

/** The signature on the first line of a text, or null. */
export function parseSignature(text: unknown): Signature | null {
  if (typeof text !== "string") return null;
  const line = (/^\ufeff?([^\r\n]*)/.exec(text)?.[1] ?? "").trim();
  const head = HEAD.exec(line);
  if (!head) return null;
  const [before, returnType = "", qname = ""] = head;
  if (NOT_A_TYPE.has(returnType.toLowerCase())) return null;
  const close = closingParen(line, before.length);
  if (close < 0 || !/^[ \t]*\{?[ \t]*$/.test(line.slice(close + 1))) return null;
  const params = splitParams(line.slice(before.length, close));
  if (!params) return null;
  const dot = qname.lastIndexOf(".");
  const namespace = dot < 0 ? null : qname.slice(0, dot);
  return { returnType, qname, namespace, name: qname.slice(dot + 1), params };
}

/** The parenthesis that closes a parameter list; defaults may hold one more level. */
function closingParen(line: string, from: number): number {
  let depth = 0;
  for (let i = from; i < line.length; i++) {
    const char = line.charAt(i);
    if (char === "(" && ++depth > 1) return -1;
    if (char === ")" && depth-- === 0) return i;
  }
  return -1;
}

/** The parameters of a list without its parentheses; null when one has no proper name. */
export function splitParams(text: string): DsFunctionParam[] | null {
  const params: DsFunctionParam[] = [];
  for (const part of splitAtCommas(text)) {
    const words = (part.split("=", 1)[0] ?? "").trim().split(/\s+/);
    const name = words.pop() ?? "";
    if (name === "") continue;
    if (!IDENTIFIER.test(name)) return null;
    const type = words.join(" ");
    params.push(
      type === "" || isPrimitiveType(type) ? { name, type } : { name, type, isFormType: true },
    );
  }
  return params;
}

function splitAtCommas(text: string): string[] {
  const parts: string[] = [];
  let depth = 0;
  let from = 0;
  for (let i = 0; i < text.length; i++) {
    const char = text.charAt(i);
    if ("([{".includes(char)) depth++;
    else if (")]}".includes(char)) depth--;
    else if (char === "," && depth === 0) {
      parts.push(text.slice(from, i));
      from = i + 1;
    }
  }
  parts.push(text.slice(from));
  return parts;
}

const DEFAULT_VALUES: Readonly<Record<string, string>> = {
  int: "0",
  bigint: "0",
  long: "0",
  float: "0",
  decimal: "0",
  number: "0",
  string: '""',
  text: '""',
  bool: "false",
  boolean: "false",
  map: "Map()",
  "key-value": "Map()",
  list: "List()",
  collection: "Collection()",
};

/** Code for a value that a function of this return type may answer with. */
export function defaultValueFor(returnType: string): string {
  const type = returnType.toLowerCase();
  if (type.startsWith("list:")) return "List()";
  return Object.hasOwn(DEFAULT_VALUES, type) ? DEFAULT_VALUES[type]! : "null";
}
