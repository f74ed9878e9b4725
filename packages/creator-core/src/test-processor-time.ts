/** For tests that judge how long something takes: other work on the machine must not fail them. */
declare const process: {
  threadCpuUsage(since?: object): { user: number; system: number };
};

/** Milliseconds that the processor spent on it. */
export function processorMs(run: () => void): number {
  const before = process.threadCpuUsage();
  run();
  const { user, system } = process.threadCpuUsage(before);
  return (user + system) / 1000;
}
