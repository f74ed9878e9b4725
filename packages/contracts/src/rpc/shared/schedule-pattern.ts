import * as v from "valibot";
import { integer, textUpTo } from "./building-blocks.ts";

const timeZone = textUpTo(100);

/** When a scheduled run fires. Ranges, cron and time zone are checked when the schedule is saved. */
export const schedulePattern = v.variant("kind", [
  v.object({ kind: v.literal("times"), cron: textUpTo(200), timeZone }),
  v.object({ kind: v.literal("repeat"), everySeconds: integer() }),
  /** Calls the function again and again until it returns 0, then rests. */
  v.object({
    kind: v.literal("until-done"),
    waitSeconds: integer(),
    restMinutes: integer(),
    nightRestMinutes: integer(),
    // The window may wrap past midnight; equal hours mean no night.
    nightStartHour: integer(),
    nightEndHour: integer(),
    timeZone,
  }),
]);
export type SchedulePattern = v.InferOutput<typeof schedulePattern>;
