/** The channels between the shell window and the main process. */
export const IPC_CHANNELS = {
  rpc: "torvel:rpc",
  fire: "torvel:fire",
  event: "torvel:event",
  pathGrant: "torvel:path-grant",
  perfStartup: "torvel:perf-startup",
} as const;
