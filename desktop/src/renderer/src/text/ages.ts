/** How long ago something was, in the few words that each place has room for. */

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const monthAndDay = new Intl.DateTimeFormat("en-US", { month: "short", day: "numeric" });
const weekday = new Intl.DateTimeFormat("en-US", { weekday: "short" });

function timeOf(iso: string | null | undefined): number | null {
  const time = iso ? Date.parse(iso) : Number.NaN;
  return Number.isNaN(time) ? null : time;
}

/** For list rows: "now", "5m", "3h", "Yesterday", "Tue", "Mar 4". */
export function shortAge(iso: string | null | undefined, now = Date.now()): string {
  const time = timeOf(iso);
  if (time === null) return "";
  const age = now - time;
  if (age < MINUTE) return "now";
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m`;
  const today = new Date(now).setHours(0, 0, 0, 0);
  if (time >= today) return `${Math.floor(age / HOUR)}h`;
  // Days have 23 or 25 hours when clocks change, so they are counted by the calendar.
  const daysAgo = (days: number) => {
    const start = new Date(today);
    return start.setDate(start.getDate() - days);
  };
  if (time >= daysAgo(1)) return "Yesterday";
  return (time >= daysAgo(6) ? weekday : monthAndDay).format(time);
}

export interface SyncedLabel {
  label: string;
  /** More than a day has passed. */
  stale: boolean;
  never: boolean;
}

export function syncedLabel(iso: string | null | undefined, now = Date.now()): SyncedLabel {
  const time = timeOf(iso);
  if (time === null) return { label: "Not synced yet", stale: false, never: true };
  const age = now - time;
  return { label: `Synced ${wholeUnits(age, "just now")}`, stale: age > DAY, never: false };
}

function wholeUnits(age: number, recent: string): string {
  if (age < MINUTE) return recent;
  if (age < HOUR) return `${Math.floor(age / MINUTE)}m ago`;
  if (age < DAY) return `${Math.floor(age / HOUR)}h ago`;
  return `${Math.floor(age / DAY)}d ago`;
}

/** To the nearest unit: "just now", "2m ago", "3h ago", "5d ago", "Mar 4". */
export function relativeAgeLabel(iso: string | null | undefined, now = Date.now()): string {
  const time = timeOf(iso);
  if (time === null) return "";
  const age = now - time;
  if (age < 45 * SECOND) return "just now";
  const minutes = Math.round(age / MINUTE);
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.round(age / HOUR);
  if (hours < 24) return `${hours}h ago`;
  const days = Math.round(age / DAY);
  return days < 14 ? `${days}d ago` : monthAndDay.format(time);
}

/** In whole units, seconds included: "12s ago", "59m ago", "13d ago", "Mar 4". */
export function relativeTime(iso: string | null | undefined, now = Date.now()): string {
  const time = timeOf(iso);
  if (time === null) return "";
  const age = Math.max(0, now - time);
  if (age < 5 * SECOND) return "just now";
  if (age >= 14 * DAY) return monthAndDay.format(time);
  return wholeUnits(age, `${Math.floor(age / SECOND)}s ago`);
}
