/** How the references view speaks of uses, and which of them it shows. */
import type { UsageHit } from "@torvel/contracts/mirror/search-results";

export type ReferenceMode = UsageHit["mode"] | "call";
export type UsageFilter = "any" | "read" | "write";

export const REFERENCE_MODE_WORDS: Record<ReferenceMode, string> = {
  read: "reads",
  write: "writes",
  insert: "inserts",
  update: "updates",
  delete: "deletes",
  call: "calls",
};

/**
 * Calls are muted like reads; what changes records warns, and deleting stands out most.
 */
export const REFERENCE_MODE_TONE: Record<ReferenceMode, "muted" | "warning" | "danger"> = {
  read: "muted",
  call: "muted",
  write: "warning",
  insert: "warning",
  update: "warning",
  delete: "danger",
};

export function usageMatches({ mode }: { mode: ReferenceMode }, filter: UsageFilter): boolean {
  if (filter === "any") return true;
  // Both sides are yes or no, and a use matches when they agree. A call goes with the reads; under
  // "write", an insert, update or delete matches as well as a write.
  return (filter === "read") === (mode === "read" || mode === "call");
}
