/** What leaves the main process when something fails: no secret and no URL query goes along. */
import type { ErrorShape } from "@torvel/contracts/rpc/envelope";
import { scrub } from "./secret-scrubber.ts";
import { TorvelError } from "./torvel-error.ts";

const URL_QUERY = /\b((?:https?|torvel-demo):\/\/[^\s"'<>?#]+)[?#][^\s"'<>]*/gi;

export function toErrorShape(failure: unknown): ErrorShape {
  if (failure instanceof TorvelError) {
    return { ...failure.toShape(), message: scrub(stripUrlQueries(failure.message)) };
  }
  if (isNotImplemented(failure)) {
    return { code: "not_implemented", message: String(failure.message) };
  }
  // Cut after scrubbing: half a key would no longer look like one.
  return { code: "internal", message: scrub(stripUrlQueries(messageOf(failure))).slice(0, 300) };
}

/** SQLite calls it a disk error when there is no room to share its log. */
const FULL_DISK = new Set<unknown>(["ENOSPC", "EDQUOT", "SQLITE_FULL", "SQLITE_IOERR_SHMSIZE"]);

/** The message of anything that was thrown. */
export function messageOf(failure: unknown): string {
  if (FULL_DISK.has(Object(failure).code)) return "There is no room left on the disk";
  if (failure instanceof Error) return failure.message;
  try {
    return String(failure);
  } catch {
    return "unknown failure";
  }
}

export function stripUrlQueries(text: string): string {
  return text.replace(URL_QUERY, "$1?…");
}

function isNotImplemented(failure: unknown): failure is { message?: unknown } {
  return (
    typeof failure === "object" &&
    failure !== null &&
    "code" in failure &&
    failure.code === "not_implemented"
  );
}
