/** Runs work one after another among all work of the same key, whether it succeeds or fails. */
export type SerialQueues = <T>(key: string, work: () => T | Promise<T>) => Promise<T>;

export function createSerialQueues(): SerialQueues {
  /** Settles when the last work asked for has ended; never fails. */
  const endByKey = new Map<string, Promise<void>>();

  return (key, work) => {
    const result = (endByKey.get(key) ?? Promise.resolve()).then(work);
    const end = result.then(
      () => {},
      () => {},
    );
    endByKey.set(key, end);
    void end.then(() => {
      if (endByKey.get(key) === end) endByKey.delete(key);
    });
    return result;
  };
}
