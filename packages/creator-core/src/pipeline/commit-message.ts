/** What the history says of a pull. */
import { QNAME_PREFIX } from "../components/qualified-names.ts";
import type { IndexDelta } from "../index/facts.ts";
import type { PullHistory } from "./pull-records.ts";

/** By the prefix of qualified names, in the order of the message. */
const KIND_LABEL: readonly (readonly [prefix: string, label: string])[] = [
  [QNAME_PREFIX.function, "functions"],
  [QNAME_PREFIX.form, "forms"],
  [QNAME_PREFIX.field, "fields"],
  [QNAME_PREFIX.workflow, "workflows"],
  [QNAME_PREFIX.schedule, "schedules"],
  [QNAME_PREFIX.action, "actions"],
  [QNAME_PREFIX.report, "reports"],
  [QNAME_PREFIX.page, "pages"],
  [QNAME_PREFIX.page_snippet, "page snippets"],
  [QNAME_PREFIX.approval, "approvals"],
  [QNAME_PREFIX.blueprint, "blueprints"],
  [QNAME_PREFIX.batch, "batch workflows"],
  [QNAME_PREFIX.connection, "connections"],
  [QNAME_PREFIX.variable, "variables"],
];

/**
 * The head tells what kind of pull ran and when, the brackets what it changed: a full pull that
 * added two functions gives `Pull 2026-10-09 14:05 (Δ +2 functions)`.
 */
export function pullCommitMessage({
  mode,
  at,
  origin,
  delta,
}: Pick<PullHistory, "mode" | "origin"> & { at: Date; delta: IndexDelta }): string {
  const summary = deltaSummary(delta);
  // The summary is also empty when the delta holds only names whose prefix `KIND_LABEL` doesn't
  // list; the message then says "re-rendered" too.
  return `${headOf(mode, origin, stampOf(at))} (${summary === "" ? "re-rendered" : `Δ ${summary}`})`;
}

/**
 * The order of the checks matters: a rebuild is named as such in whatever mode it ran, and a full
 * pull ignores any other origin.
 */
function headOf(mode: PullHistory["mode"], origin: string | undefined, stamp: string): string {
  if (origin === "rebuild") return `Re-render mirror ${stamp} (parser update)`;
  if (mode === "full") return `Pull ${stamp}`;
  // An undefined origin counts as an export.
  return origin === "demo" ? `Import demo fixture ${stamp}` : `Import .ds export ${stamp}`;
}

/** Local time, to the minute. */
function stampOf(at: Date): string {
  const two = (value: number) => String(value).padStart(2, "0");
  // `getMonth` counts from 0, so October is 9 and needs the 1 to become "10".
  const day = [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join("-");
  return `${day} ${two(at.getHours())}:${two(at.getMinutes())}`;
}

/** Such as `+2 ~5 functions, −1 forms`; empty when nothing changed. */
export function deltaSummary({ added, removed, modified }: IndexDelta): string {
  // The colon belongs to the match: without it, a prefix would also count the names of a longer
  // prefix that begins with it.
  const count = (qnames: readonly string[], prefix: string) =>
    qnames.filter((qname) => qname.startsWith(`${prefix}:`)).length;
  return KIND_LABEL.flatMap(([prefix, label]) => {
    const parts = [
      ["+", count(added, prefix)] as const,
      ["−", count(removed, prefix)] as const,
      ["~", count(modified, prefix)] as const,
    ].filter(([, number]) => number > 0);
    // A kind without changes adds no entry, so `join` leaves no stray comma.
    return parts.length > 0 ? [`${parts.map((part) => part.join("")).join(" ")} ${label}`] : [];
  }).join(", ");
}
