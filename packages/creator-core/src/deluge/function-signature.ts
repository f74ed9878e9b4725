/** Finds the signature of a function's text, which comments and blank lines may precede. */
import { toLf } from "./line-feeds.ts";
import { parseSignature, type Signature } from "./signature.ts";

export interface LocatedSignature extends Signature {
  /** Counted from 1. */
  line: number;
}

/** Reads the first meaningful line only; null when that is no signature. */
export function functionSignatureOf(code: string): LocatedSignature | null {
  const lines = toLf(code).split("\n");
  for (let index = 0; index < lines.length; index += 1) {
    let text = (lines[index] ?? "").trim();
    if (text.startsWith("/*")) {
      const close = text.indexOf("*/", 2);
      if (close >= 0) {
        // Text after a comment on one line goes to the signature reader with the comment.
        if (text.slice(close + 2).trim() === "") continue;
      } else {
        const end = lines.findIndex((line, after) => after > index && line.includes("*/"));
        if (end < 0) return null;
        const last = lines[end] ?? "";
        text = last.slice(last.indexOf("*/") + 2).trim();
        index = end;
      }
    }
    if (text === "" || text.startsWith("//")) continue;
    const signature = parseSignature(text);
    return signature && { ...signature, line: index + 1 };
  }
  return null;
}
