/** What a job is given beside its input. */
export interface JobContext {
  /** `fraction` runs from 0 to 1; null while unknown. */
  progress(fraction: number | null, label: string): void;
}
