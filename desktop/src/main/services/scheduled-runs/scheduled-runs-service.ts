/** What others ask of the functions that run on a schedule. */
export interface ScheduledRunsService {
  /** How many schedules are on and stop while Torvel is closed. */
  onCount(): number | Promise<number>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    scheduledRuns: ScheduledRunsService;
  }
}
