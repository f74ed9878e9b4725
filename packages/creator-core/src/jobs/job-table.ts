/** The heavy work that runs on worker threads, by name. One line a job. */
import type { JobName } from "@torvel/contracts/job-messages";

export interface JobContext {
  /** `fraction` runs from 0 to 1; null while unknown. */
  progress(fraction: number | null, label: string): void;
}

/** May fail with an error that carries a `code`. */
export type JobHandler = (input: unknown, context: JobContext) => unknown;

export const JOB_HANDLERS: Partial<Record<JobName, JobHandler>> = {};
