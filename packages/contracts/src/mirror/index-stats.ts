/** Counts over the workspace's code index, as of its last pull. Hidden components don't count. */
export interface IndexStats {
  /** ISO-8601, UTC. */
  syncedAt?: string;
  functions: number;
  namespaces: number;
  forms: number;
  fields: number;
  reports: number;
  pages: number;
  workflows: number;
  schedules: number;
  actions: number;
  lintErrors: number;
  secretsFound: number;
  parserVersion: string;
}
