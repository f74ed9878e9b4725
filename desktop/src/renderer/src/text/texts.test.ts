/*
 * Checks the age labels and the title rule at the edges where their answers change. Ages are given
 * in seconds before a fixed `now`, so the results don't depend on the day of the run.
 */
import { expect, test } from "vitest";
import { relativeAgeLabel, relativeTime, shortAge, syncedLabel } from "./ages.ts";
import { sentenceText } from "./sentence-text.ts";

/**
 * Months count from zero: this is Wednesday 18 March 2026, 15:00 local time. So 15 hours ago is
 * midnight, and one second more is "Yesterday".
 */
const now = new Date(2026, 2, 18, 15, 0).getTime();
const ago = (seconds: number) => new Date(now - seconds * 1000).toISOString();
const HOUR = 3600;
const DAY = 24 * HOUR;

test("ages fit their places", () => {
  // `relativeTime` cuts and `relativeAgeLabel` rounds: 59.9 seconds give "59s ago", but 91 seconds
  // give "2m ago", and 13.6 days round to 14, which is already a date.
  const cases: [typeof shortAge, number, string][] = [
    [shortAge, 59, "now"],
    [shortAge, HOUR - 1, "59m"],
    [shortAge, 15 * HOUR, "15h"],
    [shortAge, 15 * HOUR + 1, "Yesterday"],
    [shortAge, 3 * DAY, "Sun"],
    [shortAge, 14 * DAY, "Mar 4"],
    [relativeTime, -30, "just now"],
    [relativeTime, 5, "5s ago"],
    [relativeTime, 59.9, "59s ago"],
    [relativeTime, HOUR, "1h ago"],
    [relativeTime, 14 * DAY - HOUR, "13d ago"],
    [relativeTime, 14 * DAY, "Mar 4"],
    [relativeAgeLabel, 44, "just now"],
    [relativeAgeLabel, 91, "2m ago"],
    [relativeAgeLabel, 13.6 * DAY, "Mar 5"],
  ];
  for (const [label, seconds, text] of cases) expect(label(ago(seconds), now)).toBe(text);
  // Text that is no date parses to NaN and gives an empty label.
  for (const label of [shortAge, relativeTime, relativeAgeLabel]) expect(label("soon")).toBe("");
});

test("a sync is stale after a day", () => {
  expect(syncedLabel(ago(25 * HOUR), now)).toEqual({
    label: "Synced 1d ago",
    stale: true,
    never: false,
  });
  expect(syncedLabel(ago(23 * HOUR), now).stale).toBe(false);
  expect(syncedLabel(null).label).toBe("Not synced yet");
});

test("titles of several words become sentences", () => {
  // Only the first two gain a full stop.
  const cases = {
    " No threads ": "No threads.",
    "Retry (twice)": "Retry (twice).",
    Settings: "Settings",
    "Really gone?": "Really gone?",
    "Orders.sync is gone": "Orders.sync is gone",
    "send_mail is gone": "send_mail is gone",
    "Nothing in «Home»": "Nothing in «Home»",
  };
  for (const [title, text] of Object.entries(cases)) expect(sentenceText(title)).toBe(text);
});
