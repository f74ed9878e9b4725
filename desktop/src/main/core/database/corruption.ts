import { scrub } from "../secret-scrubber.ts";

/** SQLITE_CORRUPT and SQLITE_NOTADB. */
const CORRUPTION_CODES = [11, 26];

// "malformed JSON" and "malformed MATCH expression" tell of a bad argument, not of a bad file.
const CORRUPTION_MESSAGE =
  /malformed(?! (?:json|match))|not a database|SQLITE_CORRUPT|SQLITE_NOTADB/i;

/** Whether a failure says that the database file itself is damaged. */
export function isCorruptionError(failure: unknown): boolean {
  if (failure === null || typeof failure !== "object") {
    return CORRUPTION_MESSAGE.test(String(failure));
  }
  const { code, message } = failure as { code?: unknown; message?: unknown };
  // An extended code holds its primary code in the low byte; as text it begins with its name.
  if (typeof code === "number" && CORRUPTION_CODES.includes(code & 0xff)) return true;
  if (typeof code === "string" && /^SQLITE_(?:CORRUPT|NOTADB)/.test(code)) return true;
  return typeof message === "string" && CORRUPTION_MESSAGE.test(message);
}

/** A database failure as it stands in logs, in notes of backups and on screen. */
export function summarizeDbError(failure: unknown): string {
  return shortNote(failure instanceof Error ? failure.message : String(failure));
}

export function shortNote(text: string): string {
  return scrub(text).replace(/\s+/g, " ").slice(0, 300);
}
