/*
 * Checks the one-line summary of a schedule by comparing records, written as JSON, with the exact
 * text or null expected for them.
 */
import { expect, test } from "vitest";
import { scheduleSummary } from "./schedule-summary.ts";

test("a schedule tells when it runs", () => {
  // The inner quotes are part of the value, so the first case also checks that they are stripped.
  const start = '"2026-01-05 06:00:00"';
  const cases: [schedule: object, summary: string | null][] = [
    [
      { start, frequency: "daily", status: "inactive" },
      "Daily from 2026-01-05 06:00:00 · Disabled",
    ],
    [{ start: "09:00", form: "Orders" }, "On Orders records at 09:00"],
    [{ start: "09:00", form: "Orders", frequency: "Weekly" }, "On Orders records at 09:00, weekly"],
    [{ start: "09:00", status: "active" }, "Once at 09:00"],
    [{ start: '""', frequency: "daily" }, null],
    [{ frequency: "daily" }, null],
  ];
  for (const [schedule, summary] of cases) {
    expect(scheduleSummary(JSON.stringify(schedule))).toBe(summary);
  }
  expect(scheduleSummary("no json")).toBeNull();
});
