/**
 * What a distribution of Torvel settles once. Null means that this distribution has no such
 * service, and whoever would call it says so or stays silent.
 */
export const BUILD_SETTINGS: {
  /** Remote configuration, updates and diagnostics. */
  apiBase: string | null;
  /** The relay through which colleagues see each other. */
  realtimeOrigin: string | null;
} = {
  apiBase: null,
  realtimeOrigin: null,
};
